// The library's own heap, behind its `new`, memory.h, FreeType and zlib.
//
// A short process pays more for the first touch of each page of memory than for all that it does there, and the heap of
// the C library is the host's, so it cannot be tuned. Blocks therefore come from a few huge pages in the library's own
// data, which go when it is unloaded. Only the first thread that asks gets them, so nobody ever waits for a lock. Other
// threads, large blocks and all that doesn't fit any more are served by malloc, as is everything under a sanitizer.
#pragma once

#include <cstddef>

#include "bse/memory.h"

namespace BSE {

// Like malloc and realloc: null when there is no memory. Any thread may resize a block, or give it to Free.
void* Malloc(size_t size);
void* MallocZeros(size_t size);
void* Realloc(void* block, size_t size);

// Hands large pieces of free memory back to the system, but for the beginning, which any document needs. In a thread
// that is served by malloc it does nothing.
void TrimHeap();

}  // namespace BSE
