#include "bse/memory_watch.h"

#include <cerrno>
#include <cstdlib>

#include "bse/work_limit.h"

namespace BSE {

bool HasMemoryFor(size_t size) {
  void* volatile block = malloc(size);  // else a compiler may leave out what nobody uses
  free(block);
  if (!block) CMemoryWatch::NoteRefusal();
  return block;
}

void CMemoryWatch::NoteRefusal() {
  ++s_refusals;
  CWorkLimit::NoteLoss();
}

void CMemoryWatch::NoteFailure(int number) {
  if (number == ENOMEM || number == EMFILE || number == ENFILE) NoteRefusal();
}

}  // namespace BSE
