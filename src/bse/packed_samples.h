// Single samples in rows of 1 to 16 bits for each, packed from the highest bit on.
#pragma once

#include <cstddef>

namespace BSE {

// The value of `count` bits, at most 16, from the row's bit number `first` on.
inline unsigned GetBits(const unsigned char* row, size_t first, int count) {
  const size_t end = first + count;
  unsigned value = 0;
  for (size_t byte = first / 8; byte * 8 < end; ++byte) value = value << 8 | row[byte];
  return value >> (-end & 7) & ((1u << count) - 1);
}

// The bits must be 0 before, and the value must fit.
inline void PutBits(unsigned char* row, size_t first, int count, unsigned value) {
  const size_t end = first + count;
  value <<= -end & 7;
  for (size_t byte = (end - 1) / 8; value != 0; --byte, value >>= 8) row[byte] |= static_cast<unsigned char>(value);
}

inline unsigned GetSample(const unsigned char* row, size_t index, int bits) {
  return bits == 8 ? row[index] : GetBits(row, index * bits, bits);
}

inline void PutSample(unsigned char* row, size_t index, int bits, unsigned value) {
  PutBits(row, index * bits, bits, value);
}

}  // namespace BSE
