// Hands out blocks of any size from one stretch of memory, and joins those that
// come back with their free neighbours. Memory beyond the highest block is never touched. For one thread at a time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <span>

namespace BSE {

class CBlockPool {
public:
  static constexpr size_t Alignment = 16;

  // Once, before anything else. The memory is aligned, and smaller than 2 GB.
  void Assign(std::span<std::byte> memory);

  // Null when no free block is large enough. Even a block of no bytes has room for a pointer.
  void* Allocate(size_t size);
  void Free(void* data);

  // At least what was asked for. Whoever holds the block may ask, in any thread.
  static size_t GetSize(const void* data);

  // For each free block from 1.75 MB on, the part whose bytes may change.
  void ForEachLargeGap(const std::function<void(std::span<std::byte>)>& visit) const;

private:
  struct SBlock;
  static constexpr int ListCount = 64;

  static int ChooseList(size_t size);
  SBlock* FindFree(size_t size) const;
  SBlock* FindLarge(size_t size) const;
  SBlock* GetNext(SBlock* block) const;
  void AddFree(void* place, uint32_t sizeBefore, uint32_t size);
  void RemoveFree(SBlock* block);

  std::byte* m_end = nullptr;
  SBlock* m_lists[ListCount] = {};  // the free blocks by size; no two of them are neighbours
  uint64_t m_filledLists = 0;       // a bit for each
};

}  // namespace BSE
