// Single samples in rows of 1, 2, 4, 8 or 16 bits (or any other depth up to 16), packed from the highest bit on.
#pragma once

#include <cstddef>

namespace PDF {

inline unsigned GetSample(const unsigned char* row, size_t index, int bits) {
  if (bits == 8) return row[index];
  const size_t first = index * bits, end = first + bits;
  unsigned value = 0;
  for (size_t byte = first / 8; byte * 8 < end; ++byte) value = value << 8 | row[byte];
  return value >> (-end & 7) & ((1u << bits) - 1);
}

// The sample's bits in the row must be 0 before, and the value must fit.
inline void PutSample(unsigned char* row, size_t index, int bits, unsigned value) {
  const size_t end = (index + 1) * bits;
  value <<= -end & 7;
  for (size_t byte = (end - 1) / 8; value != 0; --byte, value >>= 8) row[byte] |= static_cast<unsigned char>(value);
}

}  // namespace PDF
