// The containers of the older object library.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "linearizer/core/trace.h"

template <class T>
class PDArr : public std::vector<T> {
public:
  using std::vector<T>::vector;

  int64_t GetCount() const { return static_cast<int64_t>(this->size()); }
  void Append(T element) { this->push_back(std::move(element)); }

  // Zero, and a trace, outside the array. Of an element that owns an object, the object.
  auto At(int64_t index) const {
    const bool isInside = index >= 0 && index < GetCount();
    if (!isInside) PDTrace::Printf("PDArr: index out of range\n");
    if constexpr (requires(T owner) { owner.get(); })
      return isInside ? (*this)[index].get() : nullptr;
    else
      return isInside ? (*this)[index] : T{};
  }
};

inline constexpr int64_t PDHighestObjectNumber = 8'388'607;  // that a file may use

// Something for each object number, with memory only where numbers are in use. Entries never move.
template <class T>
class PDNumberTable {
public:
  // The default for a number that has no entry, whatever the number.
  const T& Get(int64_t number) const {
    static const T none{};
    const uint64_t block = static_cast<uint64_t>(number) / BlockSize;
    return block < m_blocks.size() && m_blocks[block] ? (*m_blocks[block])[number % BlockSize] : none;
  }

  // The caller has checked the number: not negative, and of the size that object numbers have.
  T& operator[](int64_t number) {
    const size_t block = number / BlockSize;
    if (block >= m_blocks.size()) m_blocks.resize(block + 1);
    if (!m_blocks[block]) m_blocks[block] = std::make_unique<std::array<T, BlockSize>>();
    return (*m_blocks[block])[number % BlockSize];
  }

  void Clear() { m_blocks.clear(); }

private:
  static constexpr int BlockSize = 64;
  std::vector<std::unique_ptr<std::array<T, BlockSize>>> m_blocks;
};
