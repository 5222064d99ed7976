// What boxes and marker segments are both made of.
#pragma once

#include <cstdint>
#include <span>

#include "bse/byte_reader.h"

namespace JPX {

using CBytes = std::span<const uint8_t>;

// The precision of samples or of a palette's values.
struct SDepth {
  static SDepth FromByte(unsigned byte) { return {static_cast<int>(byte & 0x7F) + 1, byte >= 0x80}; }
  uint8_t ToByte() const { return static_cast<uint8_t>((bits - 1) | (isSigned ? 0x80 : 0)); }
  bool operator==(const SDepth&) const = default;

  int bits = 8;
  bool isSigned = false;
};

}  // namespace JPX
