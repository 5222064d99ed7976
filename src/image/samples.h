// Rows of samples of 1 to 16 bits, packed from the highest bit on, and how large an image of them may be.
#pragma once

#include <cstddef>
#include <cstdint>

namespace PDF {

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

// One byte for each sample: stretched to 0..255 from fewer bits, cut to the highest 8 from more.
void SamplesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes);

// Drops the opacity that follows the 8-bit colours of each pixel, after laying them on white. Works in place too.
void LayOnWhite(const unsigned char* row, size_t pixels, int colors, unsigned char* target);

// The most that a compression can make of one byte.
enum EExpansion { NoExpansion = 1, RunExpansion = 128, DictionaryExpansion = 4096, AnyExpansion = 65536 };

// Whether `dataSize` bytes of a file (-1 unknown) can hold an image of that many: a small file must not claim a huge one.
bool CanHoldImage(int64_t dataSize, int64_t expansion, int64_t imageSize);

}  // namespace PDF
