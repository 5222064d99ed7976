// Heap memory that is there or throws: no caller tests an allocation for null.
#pragma once

#include <cstddef>
#include <cstdint>

namespace BSE {

// Throws the shared out-of-memory error (see error.h).
[[noreturn]] void ThrowOutOfMemory();

// `size` bytes; throws the shared out-of-memory error when there are none left.
void* MallocOrThrow(size_t size);
// Resizes a block from MallocOrThrow. When it throws, the old block is still there.
void* ReallocOrThrow(void* block, size_t size);
void Free(void* block);

// Bytes of so many elements; a size that no allocation grants when the product does not fit.
template <class T>
constexpr size_t BytesFor(size_t count) {
  return count > SIZE_MAX / sizeof(T) ? SIZE_MAX : count * sizeof(T);
}

// Pointers below 4096 count as null everywhere in the library.
template <class T>
inline bool IsNull(const T* pointer) {
  return reinterpret_cast<uintptr_t>(pointer) < 4096;
}

}  // namespace BSE
