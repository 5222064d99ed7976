/*
 * Turns a null from the library's heap into the shared out-of-memory error, for new and resized
 * blocks alike.
 */
#include "bse/memory.h"

#include "bse/heap.h"

namespace BSE {

void* MallocOrThrow(size_t size) { return ReallocOrThrow(nullptr, size); }

void* ReallocOrThrow(void* block, size_t size) {
  void* moved = Realloc(block, size);
  if (!moved) ThrowOutOfMemory();
  return moved;
}

}  // namespace BSE
