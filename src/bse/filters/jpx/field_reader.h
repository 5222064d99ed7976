// Reads the numbers in boxes and marker segments, which have their high byte first.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>

namespace JPX {

using CBytes = std::span<const uint8_t>;

class CFieldReader {
public:
  explicit CFieldReader(CBytes bytes) : m_rest(bytes) {}

  CBytes GetRest() const { return m_rest; }
  size_t GetLeft() const { return m_rest.size(); }

  // Fewer at the end.
  CBytes TakeBytes(uint64_t count) {
    const CBytes taken = m_rest.first(std::min<uint64_t>(count, m_rest.size()));
    m_rest = m_rest.subspan(taken.size());
    return taken;
  }

  // A number of up to eight bytes, or of those that are left.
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
};

// The precision of samples or of a palette's values.
struct SDepth {
  static SDepth FromByte(unsigned byte) { return {static_cast<int>(byte & 0x7F) + 1, byte >= 0x80}; }
  uint8_t ToByte() const { return static_cast<uint8_t>((bits - 1) | (isSigned ? 0x80 : 0)); }
  bool operator==(const SDepth&) const = default;

  int bits = 8;
  bool isSigned = false;
};

}  // namespace JPX
