// The `new` and `delete` of the shared library, which has a C++ library of its own and exports neither. That library's
// forms for arrays and without exceptions call these; those for wider alignments keep to malloc.
#include <new>

#include "bse/heap.h"

void* operator new(size_t size) {
  void* const block = BSE::Malloc(size);
  if (!block) throw std::bad_alloc();
  return block;
}

void operator delete(void* block) noexcept { BSE::Free(block); }
void operator delete(void* block, size_t) noexcept { BSE::Free(block); }
