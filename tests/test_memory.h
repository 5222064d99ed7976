// How much memory the process uses, also under a sanitizer, which has a heap of its own.
#pragma once

#include <malloc.h>
#include <sys/resource.h>

#include <cstddef>
#include <thread>

#include "bse/heap.h"

// Of the whole process so far: only for slow tests, which have one each.
inline long GetPeakKilobytes() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  return usage.ru_maxrss;
}

// The library serves the first thread that asks from a heap of its own (bse/heap.h), which GetHeapBytes does not see.
// The other heap keeps what is freed: giving it back to the system now and then takes longer than the work itself.
inline void RunOnVisibleHeap(void (*work)()) {
  mallopt(M_TRIM_THRESHOLD, 1 << 30);
  mallopt(M_TOP_PAD, 4 << 20);
  BSE::Free(BSE::Malloc(1));
  std::thread(work).join();
}

#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
inline constexpr bool IsSanitized = true;

extern "C" size_t __sanitizer_get_current_allocated_bytes();
inline size_t GetHeapBytes() { return __sanitizer_get_current_allocated_bytes(); }
#else
inline constexpr bool IsSanitized = false;

inline size_t GetHeapBytes() {
  const struct mallinfo2 heap = mallinfo2();
  return heap.uordblks + heap.hblkhd;
}
#endif
