// A growing array of objects of any class, mostly used as a stack.
#pragma once

#include <cstddef>
#include <utility>
#include <vector>

#include "bse/system/library.h"

namespace BSE {

// Room for FirstCapacity elements is taken with the first one. Growing moves the elements. The flag marks buffers that
// belong to the library as a whole.
template <class T, bool IsOfLibrary, size_t FirstCapacity>
class CObjectBuffer {
public:
  size_t GetCount() const { return m_elements.size(); }
  bool IsEmpty() const { return m_elements.empty(); }
  // The index is below the count.
  T& operator[](size_t index) { return m_elements[index]; }
  const T& operator[](size_t index) const { return m_elements[index]; }
  T& GetLast() { return m_elements.back(); }
  const T& GetLast() const { return m_elements.back(); }
  auto begin() { return m_elements.begin(); }
  auto end() { return m_elements.end(); }
  auto begin() const { return m_elements.begin(); }
  auto end() const { return m_elements.end(); }

  // The element may be one of this buffer.
  T& Add(T element) {
    m_elements.reserve(FirstCapacity);
    return m_elements.emplace_back(std::move(element));
  }
  // New elements have their defaults. 0 also frees the storage.
  void SetCount(size_t count) {
    if (count == 0) return CElements().swap(m_elements);
    m_elements.reserve(FirstCapacity);
    m_elements.resize(count);
  }

private:
  template <class U>
  struct SAllocator {
    using value_type = U;
    U* allocate(size_t count) {
      return static_cast<U*>((IsOfLibrary ? LibraryMallocOrThrow : MallocOrThrow)(BytesFor<U>(count)));
    }
    void deallocate(U* block, size_t) { (IsOfLibrary ? LibraryFree : Free)(block); }
    bool operator==(const SAllocator&) const = default;
  };
  using CElements = std::vector<T, SAllocator<T>>;

  CElements m_elements;
};

}  // namespace BSE
