// Storage of the small containers: up to N bytes lie within the object, more on the heap.
//
// It knows capacities in bytes and nothing of elements; the containers built on it count those (see array.h, string.h).
// Instances of unsigned char keep every byte zero that they add themselves.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <type_traits>

#include "bse/memory.h"

namespace BSE {

template <class T = char, size_t N = 8>
class CInlineArray {
  static constexpr bool ZeroFilled = std::is_same_v<T, unsigned char>;
  static constexpr size_t InlineBytes = N < sizeof(size_t) ? sizeof(size_t) : N;

public:
  CInlineArray() : m_data(Inline()) {
    if (ZeroFilled) memset(m_within, 0, InlineBytes);
  }
  explicit CInlineArray(size_t size) : CInlineArray() {
    if (size > N) Reallocate(N, GetCapacityFor(size));
  }
  CInlineArray(const CInlineArray& other) : CInlineArray() { CopyFrom(other); }
  CInlineArray(CInlineArray&& other) noexcept : CInlineArray() { *this = static_cast<CInlineArray&&>(other); }
  ~CInlineArray() {
    if (!IsInline()) Free(m_data);
  }
  CInlineArray& operator=(const CInlineArray& other) {
    if (this != &other) CopyFrom(other);
    return *this;
  }
  CInlineArray& operator=(CInlineArray&& other) noexcept {
    if (this == &other) return *this;
    if (!IsInline()) Free(m_data);
    memcpy(m_within, other.m_within, InlineBytes);  // the bytes, or the capacity of the heap block
    m_data = other.IsInline() ? Inline() : other.m_data;
    other.m_data = other.Inline();
    return *this;
  }

  // Bytes that a request for `size` bytes really gets: N, then 32, 64 and on by doubling.
  static size_t GetCapacityFor(size_t size) {
    if (size <= N) return N;
    if (N < 32 && size <= 32) return 32;
    size_t capacity = 64;
    while (capacity < size) {
      capacity *= 2;
      if (capacity == 0) return SIZE_MAX;  // no such block: the allocation fails
    }
    return capacity;
  }

  size_t GetCapacity() const {
    if (IsInline()) return N;
    size_t capacity;
    memcpy(&capacity, m_within, sizeof capacity);
    return capacity;
  }
  T* GetData() { return m_data; }
  const T* GetData() const { return m_data; }

  // Room for `size` bytes. With `exact` it also gives back what is more than the capacity rule asks for.
  void Reserve(size_t size, bool exact = false) {
    size_t current = GetCapacity();
    if (!exact && size <= current) return;
    size_t capacity = GetCapacityFor(size);
    if (capacity > current || (exact && capacity < current)) Reallocate(current, capacity);
  }

  // A capacity of exactly `size` bytes, never less than N.
  void SetCapacity(size_t size, bool allowShrink) {
    size_t current = GetCapacity();
    if (size > current || (allowShrink && size < current)) Reallocate(current, size);
  }

  // Moves the bytes between object and heap. When it throws, nothing has changed.
  void Reallocate(size_t oldCapacity, size_t newCapacity) {
    if (newCapacity <= N) {
      if (IsInline()) return;
      T* block = m_data;
      memcpy(m_within, block, N);
      m_data = Inline();
      Free(block);
      return;
    }
    T* block;
    if (IsInline()) {
      block = static_cast<T*>(MallocOrThrow(newCapacity));
      memcpy(static_cast<void*>(block), m_within, N);
      oldCapacity = N;
    } else {
      block = static_cast<T*>(ReallocOrThrow(m_data, newCapacity));
    }
    if (ZeroFilled && newCapacity > oldCapacity)
      memset(reinterpret_cast<char*>(block) + oldCapacity, 0, newCapacity - oldCapacity);
    m_data = block;
    memcpy(m_within, &newCapacity, sizeof newCapacity);
  }

  // Back to the bytes within the object; keeps the first N.
  void Compact() { Reallocate(GetCapacity(), N); }

  // Like Reserve, and everything behind the first `size` bytes is 0.
  void SetSize(size_t size, bool exact = false) {
    static_assert(ZeroFilled);
    Reserve(size, exact);
    memset(m_data + size, 0, GetCapacity() - size);
  }
  // Like Compact, and all bytes are 0.
  void Clear() { SetSize(0, true); }

private:
  T* Inline() { return reinterpret_cast<T*>(m_within); }
  bool IsInline() const { return reinterpret_cast<const unsigned char*>(m_data) == m_within; }

  void CopyFrom(const CInlineArray& other) {
    size_t current = GetCapacity(), size = other.GetCapacity(), capacity = GetCapacityFor(size);
    if (capacity != current) Reallocate(current, capacity);
    memcpy(static_cast<void*>(m_data), other.m_data, size);
    if (ZeroFilled && capacity > size) memset(reinterpret_cast<char*>(m_data) + size, 0, capacity - size);
  }

  alignas(std::max(alignof(T), alignof(size_t))) unsigned char m_within[InlineBytes];
  T* m_data;
};

}  // namespace BSE
