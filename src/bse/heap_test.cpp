/*
 * Stresses the block pool alone and then the heap around it, with random sizes from fixed seeds so
 * that a failure can be repeated. Each block is filled with one byte value and checked before it
 * is freed or after it is resized, which reveals overlaps and lost copies. The heap cases also
 * pass blocks between two threads and ask for more than the heap's own pages hold.
 */
#include "bse/heap.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <future>
#include <random>
#include <utility>
#include <vector>

#include "bse/block_pool.h"

namespace BSE {
namespace {

// A block whose bytes are all the same, so that an overlap or a lost copy shows.
struct SFilled {
  void Fill(void* block, size_t size, int value) {
    bytes = {static_cast<unsigned char*>(memset(block, value, size)), size};
    filling = value;
  }
  // An empty entry counts as intact, so slots without a block need no special case. `filling`
  // keeps the low 8 bits of the value, just as memset does.
  bool IsIntact() const { return std::ranges::count(bytes, filling) == std::ssize(bytes); }

  std::span<unsigned char> bytes;
  unsigned char filling = 0;
};

TEST(BlockPool, KeepsBlocksApartAndJoinsThemAgain) {
  alignas(CBlockPool::Alignment) static std::byte memory[256 << 10];
  CBlockPool pool;
  pool.Assign(memory);
  std::mt19937 random(1);
  std::vector<SFilled> blocks(400);
  int refusals = 0;
  for (int step = 0; step < 20000; ++step) {
    SFilled& block = blocks[random() % blocks.size()];
    ASSERT_TRUE(block.IsIntact());
    // The entry is emptied as well, so a refused allocation below leaves no pointer to a freed
    // block.
    if (block.bytes.data()) pool.Free(std::exchange(block.bytes, {}).data());
    // Sizes run from 0 to 16383 with small ones favoured. They average about 1 KiB, so 400 blocks
    // want more than the 256 KiB there are and refusals must come.
    const size_t size = random() % (1 << random() % 15);
    void* const data = pool.Allocate(size);
    refusals += !data;
    if (!data) continue;
    ASSERT_EQ(uintptr_t(data) % CBlockPool::Alignment, 0u);
    ASSERT_GE(CBlockPool::GetSize(data), size);
    // Fills all that GetSize grants, not just what was asked for.
    block.Fill(data, CBlockPool::GetSize(data), step);
  }
  EXPECT_GT(refusals, 0) << "the pool was never full";
  for (SFilled& block : blocks)
    if (block.bytes.data()) pool.Free(block.bytes.data());
  EXPECT_EQ(pool.Allocate(SIZE_MAX), nullptr);
  // A block of nearly the whole memory fits only if all the freed pieces have been joined.
  EXPECT_NE(pool.Allocate(sizeof memory - 32), nullptr);
}

TEST(Heap, BlocksKeepTheirBytesWhenResizedAndPassedBetweenThreads) {
  auto resizeAll = [](std::vector<SFilled> blocks, unsigned seed) {
    std::mt19937 random(seed);
    for (SFilled& block : blocks) {
      // About one size in 500 gets 2 MiB on top.
      const size_t size = random() % (1 << random() % 14) + (random() % 500 ? 0 : 2 << 20);
      void* const moved = Realloc(block.bytes.data(), size);
      // Only the part common to the old and new size must have survived the move.
      block.bytes = {static_cast<unsigned char*>(moved), std::min(size, block.bytes.size())};
      EXPECT_TRUE(block.IsIntact());
      block.Fill(moved, size, random());
    }
    return blocks;
  };
  std::vector<SFilled> here = resizeAll(std::vector<SFilled>(300), 0), there(300);
  for (unsigned round = 1; round < 20; ++round) {
    // The two sets change threads each round, so blocks are resized and freed by a thread that
    // didn't allocate them. The sets share no block, and get() waits before the next exchange.
    auto other = std::async(std::launch::async, resizeAll, here, round);
    here = resizeAll(there, round + 100);
    there = other.get();
  }
  for (const auto& blocks : {here, there})
    for (const SFilled& block : blocks) Free(block.bytes.data());
}

TEST(Heap, GoesOnWhenItsOwnPagesAreFull) {
  std::vector<SFilled> blocks(50);
  // 100 MiB in all, more than the 64 MiB of the heap, so some blocks must come from malloc.
  for (size_t i = 0; i < blocks.size(); ++i) blocks[i].Fill(Malloc(2 << 20), 2 << 20, i);
  for (size_t i = 20; i < 40; ++i) Free(std::exchange(blocks[i].bytes, {}).data());
  TrimHeap();
  for (const SFilled& block : blocks) {
    if (block.bytes.empty()) continue;
    // Trimming too much would hit the edge of a neighbour first, so the first and last bytes are
    // tested.
    EXPECT_EQ(block.bytes.front(), block.filling);
    EXPECT_EQ(block.bytes.back(), block.filling);
    Free(block.bytes.data());
  }
  EXPECT_EQ(Malloc(SIZE_MAX), nullptr);
}

}  // namespace
}  // namespace BSE
