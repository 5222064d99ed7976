/*
 * Serves blocks up to a size limit from a static array that a CBlockPool divides, and everything
 * else from the C library. The first thread that asks for such a block becomes the owner, and the
 * pool is touched by the owner alone. Other threads put the pool's blocks on a lock-free list,
 * which the owner empties when it next allocates or trims. The address of a block tells which side
 * must free or resize it.
 */
#include "bse/heap.h"

#include <pthread.h>
#include <sys/mman.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <cstring>
#include <new>
#include <utility>

#include "bse/block_pool.h"
#include "bse/memory_watch.h"

namespace BSE {
namespace {

class COwnHeap {
public:
  // An address below the array wraps to a huge number, so one comparison tests both ends.
  bool Contains(const void* block) const { return uintptr_t(block) - uintptr_t(m_memory) < sizeof m_memory; }

  // Null for what is left to malloc.
  void* Allocate(size_t size) {
    // The size is tested first, so a large request doesn't claim the heap.
    if (size > LargestBlock || !(IsOwner() || Claim())) return nullptr;
    // A relaxed look is enough: a block missed now is found by a later call, and the exchange in
    // FreeReturned does the synchronizing.
    if (m_returned.load(std::memory_order_relaxed)) FreeReturned();
    return m_pool.Allocate(size);
  }

  void Free(void* block) {
    if (IsOwner()) return m_pool.Free(block);
    // The link is written into the block itself, so returning it needs no memory. A failed
    // exchange stores the current head in `next`, which is why the loop has no body.
    auto* const returned = new (block) SReturned{m_returned.load()};
    while (!m_returned.compare_exchange_weak(returned->next, returned)) {
    }
  }

  void Trim() {
    if (!IsOwner()) return;
    // Returned blocks go first, so that they can join the gaps.
    FreeReturned();
    m_pool.ForEachLargeGap([this](std::span<std::byte> gap) {
      // Only whole huge pages go: a gap from 3 to 9 MiB after the aligned start loses 4 to 8.
      // `begin` may pass `end` in a short gap, hence the test below.
      std::byte* const begin = std::max(ToHugePage(gap.data()), ToHugePage(m_memory) + HugePage);
      std::byte* const end = gap.data() + gap.size();
      if (begin < end) madvise(begin, (end - begin) / HugePage * HugePage, MADV_DONTNEED);
    });
  }

private:
  static constexpr size_t HugePage = 2 << 20, Size = 64 << 20, LargestBlock = 8 << 20;
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  static constexpr bool IsEnabled = false;
#else
  static constexpr bool IsEnabled = true;
#endif

  // A block that another thread is done with, until the owner next allocates.
  struct SReturned {
    SReturned* next;
  };

  // The negated address modulo the page size is the distance up to the next boundary, 0 when
  // already on one.
  static std::byte* ToHugePage(std::byte* place) { return place + -uintptr_t(place) % HugePage; }

  // Cheaper than a variable of the thread. One that begins after the owner's end may get its number, and so the heap.
  bool IsOwner() const { return m_owner.load(std::memory_order_relaxed) == pthread_self(); }

  bool Claim() {
    pthread_t nobody = 0;
    if (!IsEnabled || m_owner.load(std::memory_order_relaxed) != nobody) return false;
    // Of several threads that get here at once one wins, and it alone assigns the pool.
    if (!m_owner.compare_exchange_strong(nobody, pthread_self())) return false;
    std::byte* const begin = ToHugePage(m_memory);
    madvise(begin, Size, MADV_HUGEPAGE);
    m_pool.Assign({begin, Size});
    return true;
  }

  void FreeReturned() {
    // `next` is read before the pool gets the block and may overwrite it.
    for (SReturned* block = m_returned.exchange(nullptr); block;) m_pool.Free(std::exchange(block, block->next));
  }

  std::atomic<pthread_t> m_owner = 0;
  std::atomic<SReturned*> m_returned = nullptr;
  CBlockPool m_pool;
  // One huge page more than Size, because rounding the start up can cost nearly that much.
  std::byte m_memory[Size + HugePage] = {};
};

constinit COwnHeap ownHeap;

}  // namespace

// Sizes that nobody could ever have say nothing about the memory there is.
static void* Checked(void* block) {
  if (!block) [[unlikely]]
    CMemoryWatch::NoteRefusal();
  return block;
}

void* Malloc(size_t size) {
  void* const block = ownHeap.Allocate(size);
  // At least 1 byte, since malloc(0) may return null, which would count as a refusal.
  return block || size > PTRDIFF_MAX ? block : Checked(malloc(std::max<size_t>(size, 1)));
}

void* MallocZeros(size_t size) {
  void* const block = ownHeap.Allocate(size);
  return block ? memset(block, 0, size) : Checked(calloc(std::max<size_t>(size, 1), 1));
}

void* Realloc(void* block, size_t size) {
  if (!block || size > PTRDIFF_MAX) return Malloc(size);
  if (!ownHeap.Contains(block)) return Checked(realloc(block, std::max<size_t>(size, 1)));
  const size_t oldSize = CBlockPool::GetSize(block);
  // Shrinking to no less than half stays in place: a block of 1024 is kept for 512 to 1024 and
  // moved for 511 or 1025.
  if (size <= oldSize && size >= oldSize / 2) return block;
  void* const moved = Malloc(size);
  // The old block is still whole here, as with realloc.
  if (!moved) return nullptr;
  memcpy(moved, block, std::min(size, oldSize));
  ownHeap.Free(block);
  return moved;
}

void Free(void* block) { ownHeap.Contains(block) ? ownHeap.Free(block) : free(block); }

void TrimHeap() { ownHeap.Trim(); }

}  // namespace BSE
