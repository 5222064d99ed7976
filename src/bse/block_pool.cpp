/*
 * Tiles the memory with blocks whose headers lead to both neighbours: forward by a block's own
 * size, back by sizeBefore. Free blocks also hang in doubly linked lists chosen by size, with a
 * bit mask of the lists that are not empty. Allocate unlinks a block and lists again what it can
 * split off; Free joins a block with free neighbours, which must leave their lists first because
 * their sizes change.
 */
#include "bse/block_pool.h"

#include <algorithm>
#include <bit>
#include <new>

namespace BSE {

// Blocks lie end to end. Their sizes include the header, and are multiples of the alignment.
struct CBlockPool::SBlock {
  static constexpr size_t HeaderSize = 8, SmallestSize = 32;

  uint32_t sizeBefore;  // 0 for the first block
  uint32_t size : 31;
  uint32_t isFree : 1;
  SBlock *next, *previous;  // in the list of a free block; the data of a used one begins here

  static SBlock* Of(const void* data) { return reinterpret_cast<SBlock*>(uintptr_t(data) - HeaderSize); }
  SBlock* At(ptrdiff_t offset) { return reinterpret_cast<SBlock*>(reinterpret_cast<std::byte*>(this) + offset); }
};

void CBlockPool::Assign(std::span<std::byte> memory) {
  // Blocks start 8 bytes past a multiple of 16, which aligns the data behind the header. Of 1024
  // bytes, 1008 are used.
  constexpr size_t Lead = Alignment - SBlock::HeaderSize;
  const size_t size = (memory.size() - Lead) / Alignment * Alignment;
  m_end = memory.data() + Lead + size;
  AddFree(memory.data() + Lead, 0, size);
}

// Four lists for each doubling of the size; the last takes all from 1.75 MB on, in any order.
inline int CBlockPool::ChooseList(size_t size) {
  // For example, 160 bytes are 10 units: the shift is 1, and 4 + 5 gives list 9, shared with 176
  // bytes.
  const size_t units = size / Alignment;
  const int shift = std::max<int>(std::bit_width(units), 3) - 3;
  return std::min<int>(4 * shift + (units >> shift), ListCount - 1);
}

inline CBlockPool::SBlock* CBlockPool::FindFree(size_t size) const {
  int list = ChooseList(size);
  if (list < ListCount - 1) {
    if (m_lists[list] && m_lists[list]->size >= size) return m_lists[list];
    // Any block of a higher list is large enough, so a bit scan replaces a search.
    const uint64_t larger = m_filledLists & ~uint64_t(1) << list;
    if (!larger) return nullptr;
    list = std::countr_zero(larger);
  }
  return list < ListCount - 1 ? m_lists[list] : FindLarge(size);
}

// The smallest that will do: the largest is the memory that was never touched.
CBlockPool::SBlock* CBlockPool::FindLarge(size_t size) const {
  SBlock* best = nullptr;
  for (SBlock* block = m_lists[ListCount - 1]; block; block = block->next)
    if (block->size >= size && (!best || block->size < best->size)) best = block;
  return best;
}

void CBlockPool::ForEachLargeGap(const std::function<void(std::span<std::byte>)>& visit) const {
  // The link is read after the visit, so `visit` must not allocate or free.
  for (SBlock* block = m_lists[ListCount - 1]; block; block = block->next)
    visit({reinterpret_cast<std::byte*>(block + 1), reinterpret_cast<std::byte*>(block->At(block->size))});
}

CBlockPool::SBlock* CBlockPool::GetNext(SBlock* block) const {
  SBlock* const next = block->At(block->size);
  return reinterpret_cast<std::byte*>(next) == m_end ? nullptr : next;
}

inline void CBlockPool::AddFree(void* place, uint32_t sizeBefore, uint32_t size) {
  const int list = ChooseList(size);
  auto* const block = new (place) SBlock{sizeBefore, size, true, m_lists[list], nullptr};
  if (block->next) block->next->previous = block;
  m_lists[list] = block;
  m_filledLists |= uint64_t(1) << list;
  if (SBlock* next = GetNext(block)) next->sizeBefore = size;
}

inline void CBlockPool::RemoveFree(SBlock* block) {
  // Works only while the size is still the one the block was listed under.
  const int list = ChooseList(block->size);
  (block->previous ? block->previous->next : m_lists[list]) = block->next;
  if (block->next) block->next->previous = block->previous;
  if (!m_lists[list]) m_filledLists &= ~(uint64_t(1) << list);
}

void* CBlockPool::Allocate(size_t size) {
  if (size > INT32_MAX) return nullptr;
  size = std::max((size + SBlock::HeaderSize + Alignment - 1) / Alignment * Alignment, SBlock::SmallestSize);
  SBlock* const block = FindFree(size);
  if (!block) return nullptr;
  RemoveFree(block);
  // A rest of 16 bytes could not hold the links, so it stays with the block and GetSize counts it.
  if (const size_t rest = block->size - size; rest >= SBlock::SmallestSize) {
    AddFree(block->At(size), size, rest);
    block->size = size;
  }
  block->isFree = false;
  return block->At(SBlock::HeaderSize);
}

void CBlockPool::Free(void* data) {
  SBlock* block = SBlock::Of(data);
  uint32_t size = block->size;
  if (SBlock* next = GetNext(block); next && next->isFree) {
    RemoveFree(next);
    size += next->size;
  }
  // In the first block sizeBefore is 0, which leads back to the block itself.
  if (SBlock* before = block->At(-ptrdiff_t(block->sizeBefore)); before != block && before->isFree) {
    RemoveFree(before);
    size += before->size;
    block = before;
  }
  AddFree(block, block->sizeBefore, size);
}

// Work on the neighbours changes only sizeBefore in a used block, never its size.
size_t CBlockPool::GetSize(const void* data) { return SBlock::Of(data)->size - SBlock::HeaderSize; }

}  // namespace BSE
