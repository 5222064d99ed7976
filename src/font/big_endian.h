// Numbers as font files store them: the most significant byte first. The caller has made sure that the bytes are there.
#pragma once

#include <cstdint>

namespace FONT {

inline uint16_t GetUInt16(const unsigned char* p) { return uint16_t(p[0] << 8 | p[1]); }
inline uint32_t GetUInt32(const unsigned char* p) { return uint32_t(GetUInt16(p)) << 16 | GetUInt16(p + 2); }

// Writes the lowest `size` bytes of a value and returns the position behind them.
inline unsigned char* PutNumber(unsigned char* p, uint64_t value, int size) {
  while (size--) *p++ = static_cast<unsigned char>(value >> (8 * size));
  return p;
}

}  // namespace FONT
