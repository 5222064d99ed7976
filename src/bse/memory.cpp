#include "bse/memory.h"

#include <cstdlib>

namespace BSE {

constexpr size_t LargestBlock = PTRDIFF_MAX;

void* MallocOrThrow(size_t size) {
  void* block = size <= LargestBlock ? malloc(size ? size : 1) : nullptr;
  if (!block) ThrowOutOfMemory();
  return block;
}

void* ReallocOrThrow(void* block, size_t size) {
  void* moved = size <= LargestBlock ? realloc(block, size ? size : 1) : nullptr;
  if (!moved) ThrowOutOfMemory();
  return moved;
}

void Free(void* block) { free(block); }

}  // namespace BSE
