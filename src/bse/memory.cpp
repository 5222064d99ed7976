#include "bse/memory.h"

#include <cstdlib>

namespace BSE {

void* MallocOrThrow(size_t size) {
  void* block = malloc(size ? size : 1);
  if (!block) ThrowOutOfMemory();
  return block;
}

void* ReallocOrThrow(void* block, size_t size) {
  void* moved = realloc(block, size ? size : 1);
  if (!moved) ThrowOutOfMemory();
  return moved;
}

void Free(void* block) { free(block); }

}  // namespace BSE
