#include "render/raster/pixel_memory.h"

#include <sys/mman.h>

#include <algorithm>
#include <cstdint>
#include <cstring>
#include <mutex>

#include "bse/heap.h"
#include "bse/memory_watch.h"

namespace REN {
namespace {

constexpr size_t HugePage = 2 << 20, LargestInHeap = 1536 << 10;

bool BelongsInHeap(size_t size) {
#ifdef __SANITIZE_ADDRESS__
  return size < 64 << 20;  // only the heap is guarded against overruns
#else
  return size <= LargestInHeap;
#endif
}

struct SBlock {
  Byte* data = nullptr;
  size_t size = 0;
};

size_t ToHugePages(size_t size) { return (size + HugePage - 1) / HugePage * HugePage; }

// The block is a number of huge pages long and begins at the border of one. A last one that would stay nearly empty is
// left to small pages.
SBlock Map(size_t needed) {
  const size_t size = ToHugePages(needed);
  void* mapped = mmap(nullptr, size + HugePage, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
  if (mapped == MAP_FAILED) return {};
  const size_t lead = -reinterpret_cast<uintptr_t>(mapped) % HugePage;
  Byte* data = static_cast<Byte*>(mapped) + lead;
  if (lead > 0) munmap(mapped, lead);
  munmap(data + size, HugePage - lead);
  madvise(data, size - needed > HugePage / 8 * 7 ? size - HugePage : size, MADV_HUGEPAGE);
  return {data, size};
}

class CSpareBlocks {
public:
  // The smallest block that is large enough, unless most of it would be wasted.
  SBlock Take(size_t size) {
    std::lock_guard lock(m_mutex);
    int best = -1;
    for (int i = 0; i < m_count; ++i) {
      const bool fits = m_blocks[i].size >= size && m_blocks[i].size <= 2 * size;
      if (fits && (best < 0 || m_blocks[i].size <= m_blocks[best].size)) best = i;
    }
    return best < 0 ? SBlock() : Remove(best);
  }

  void Keep(const SBlock& block) {
    if (block.size > MostBytes) return Unmap(block);
    std::lock_guard lock(m_mutex);
    while (m_count == MostBlocks || m_bytes + block.size > MostBytes) Unmap(Remove(0));
    m_blocks[m_count++] = block;
    m_bytes += block.size;
  }

  void Clear() {
    std::lock_guard lock(m_mutex);
    while (m_count > 0) Unmap(Remove(0));
  }

private:
  static constexpr int MostBlocks = 64;
  static constexpr size_t MostBytes = 128 << 20;  // holds an A4 page in RGB at 600 dpi

  static void Unmap(const SBlock& block) { munmap(block.data, block.size); }

  SBlock Remove(int index) {
    const SBlock block = m_blocks[index];
    std::copy(m_blocks + index + 1, m_blocks + m_count, m_blocks + index);
    --m_count;
    m_bytes -= block.size;
    return block;
  }

  std::mutex m_mutex;
  SBlock m_blocks[MostBlocks];  // the oldest first
  int m_count = 0;
  size_t m_bytes = 0;
};

constinit CSpareBlocks spareBlocks;

}  // namespace

Byte* CPixelMemory::Allocate(size_t size, EContents contents) {
  Release();
  size += RowPadding;
  const bool zeroed = contents == EContents::Zeros;
  if (BelongsInHeap(size)) {
    return m_data = static_cast<Byte*>(zeroed ? BSE::MallocZeros(size) : BSE::Malloc(size));
  }

  SBlock block = spareBlocks.Take(ToHugePages(size));
  if (!block.data)
    block = Map(size);
  else if (zeroed)
    memset(block.data, 0, size);
  if (!block.data) BSE::CMemoryWatch::NoteRefusal();
  m_mappedSize = block.size;
  return m_data = block.data;
}

void CPixelMemory::Release() {
  if (m_mappedSize > 0)
    spareBlocks.Keep({m_data, m_mappedSize});
  else
    BSE::Free(m_data);
  m_data = nullptr;
  m_mappedSize = 0;
}

void CPixelMemory::ReleaseSpareBlocks() { spareBlocks.Clear(); }

}  // namespace REN
