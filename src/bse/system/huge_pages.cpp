#include "bse/system/huge_pages.h"

#include <malloc.h>
#include <sys/mman.h>
#include <sys/single_threaded.h>
#include <unistd.h>

#include <cstdlib>
#include <utility>

namespace BSE {
namespace {

bool isHeapPrepared = false;  // written only while there is one thread

}  // namespace

bool IsHeapPrepared() { return __libc_single_threaded && isHeapPrepared; }

void PrepareYoungHeap() {
  constexpr size_t Stretch = 15 * HugePage;  // the C library maps blocks of 32 MB apart from the heap in any case
  static bool isTried = false;
  static void* volatile block = nullptr;
  if (!__libc_single_threaded || std::exchange(isTried, true) || mallinfo2().arena > HugePage) return;

  // A large block is taken from the heap, and stays there when it is freed, once a larger one has come and gone.
  block = malloc(Stretch + HugePage / 2);
  free(block);
  char* const end = static_cast<char*>(sbrk(0));
  char* const start = static_cast<char*>(malloc(Stretch));
  const size_t lead = GetDistanceToHugePage(start);
  const bool isInHeap = start && sbrk(0) > end && start + Stretch <= sbrk(0);
  isHeapPrepared = isInHeap && madvise(start + lead, Stretch - HugePage, MADV_HUGEPAGE) == 0;
  if (isHeapPrepared) {
    block = realloc(start, lead);  // what lies before the first huge page stays taken, and is never touched
  } else {
    free(start);
  }
}

}  // namespace BSE
