// Rows of pixels through a table with an entry for each byte.
#pragma once

#include <cstring>

namespace PDF {

template <int Size>
void LookUp(const unsigned char* table, const unsigned char* source, unsigned char* target, int count) {
  for (int i = 0; i < count; ++i) std::memcpy(target + Size * i, table + Size * source[i], Size);
}

// Entries of `size` bytes, 256 of them.
inline void LookUp(const unsigned char* table, int size, const unsigned char* source, unsigned char* target,
                   int count) {
  switch (size) {
    case 1:
      return LookUp<1>(table, source, target, count);
    case 3:
      return LookUp<3>(table, source, target, count);
    case 4:
      return LookUp<4>(table, source, target, count);
    default:
      for (int i = 0; i < count; ++i) std::memcpy(target + size_t(size) * i, table + size * source[i], size);
  }
}

}  // namespace PDF
