// Reads the fields and the coded bits of a segment.
#pragma once

#include <bit>
#include <span>

#include "bse/filters/bit_reader.h"
#include "bse/filters/jbig2/bitmap.h"
#include "bse/filters/jbig2/failure.h"

namespace JBIG2 {

// Bits of a field, counted from the lowest.
inline constexpr unsigned GetBits(uint32_t field, int first, int count = 1) {
  return field >> first & ((1u << count) - 1);
}

// How many bits it takes to tell so many things apart.
inline constexpr int GetCodeLength(uint64_t count) { return count > 1 ? std::bit_width(count - 1) : 0; }

class CSegmentReader : public BSE::CBitReader {
public:
  explicit CSegmentReader(std::span<const uint8_t> data) : CBitReader(data.data(), data.size()) {}

  // Up to 32 bits; fails at the end of the data.
  uint32_t Take(int count) {
    if (!Has(count)) Fail(CutOff);
    return Read(count);
  }

  // The place of an adaptive pixel.
  SOffset TakeOffset() {
    const auto x = static_cast<int8_t>(Take(8));
    return {x, static_cast<int8_t>(Take(8))};
  }

  // Everything from the next whole byte on. It stays to be read.
  std::span<const uint8_t> GetRest() const { return {m_next - HeldBytes(), m_end}; }

  // So many bytes from the next whole one on; fails when there are fewer.
  std::span<const uint8_t> TakeBytes(int64_t count) {
    const std::span<const uint8_t> rest = GetRest();
    if (static_cast<uint64_t>(count) > rest.size()) Fail(CutOff);
    m_next = rest.data() + count;
    m_bits = 0;
    m_count = 0;
    return rest.first(static_cast<size_t>(count));
  }
};

}  // namespace JBIG2
