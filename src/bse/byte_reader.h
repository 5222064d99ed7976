// Reads fields from bytes that came out of a file. It never passes their end: what is not there is left out of the
// result, and HasOverrun tells that it was asked for.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

namespace BSE {

class CByteReader {
public:
  using CBytes = std::span<const uint8_t>;

  // From an offset outside the bytes nothing can be read.
  explicit CByteReader(CBytes bytes, int64_t offset = 0)
      : m_rest(bytes.subspan(std::min<uint64_t>(offset, bytes.size()))) {}

  CBytes GetRest() const { return m_rest; }
  size_t GetLeft() const { return m_rest.size(); }
  bool HasOverrun() const { return m_hasOverrun; }

  CBytes TakeBytes(uint64_t count) {
    m_hasOverrun |= count > m_rest.size();
    const CBytes taken = m_rest.first(std::min<uint64_t>(count, m_rest.size()));
    m_rest = m_rest.subspan(taken.size());
    return taken;
  }

  // A number of up to eight bytes, the high one first.
  uint64_t Take(int size) {
    uint64_t value = 0;
    for (uint8_t byte : TakeBytes(size)) value = value << 8 | byte;
    return value;
  }
  unsigned Take8() { return static_cast<unsigned>(Take(1)); }
  unsigned Take16() { return static_cast<unsigned>(Take(2)); }
  uint32_t Take32() { return static_cast<uint32_t>(Take(4)); }

private:
  CBytes m_rest;
  bool m_hasOverrun = false;
};

}  // namespace BSE
