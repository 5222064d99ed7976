// Numbers with the most significant byte first, as fonts, images and profiles store them. The caller has made sure that
// the bytes are there.
#pragma once

#include <cstdint>
#include <span>

namespace BSE {

inline uint16_t GetUInt16(const unsigned char* p) { return uint16_t(p[0] << 8 | p[1]); }
inline uint32_t GetUInt32(const unsigned char* p) { return uint32_t(GetUInt16(p)) << 16 | GetUInt16(p + 2); }

// Of more than four bytes the last four count.
inline uint32_t GetNumber(std::span<const unsigned char> bytes) {
  uint32_t value = 0;
  for (unsigned char byte : bytes) value = value << 8 | byte;
  return value;
}

// Writes the lowest `size` bytes of a value and returns the position behind them.
inline unsigned char* PutNumber(unsigned char* p, uint64_t value, int size) {
  while (size--) *p++ = static_cast<unsigned char>(value >> (8 * size));
  return p;
}

// Appends the lowest `size` bytes of a value to a string or vector of bytes.
template <class Bytes>
void AppendNumber(Bytes& bytes, uint64_t value, int size) {
  while (size--) bytes.push_back(static_cast<typename Bytes::value_type>(value >> (8 * size)));
}

}  // namespace BSE
