// What the tokenizers of files and of content streams have in common.
#pragma once

#include <cmath>
#include <string_view>

#include "pdf/object/characters.h"

namespace PDF {

inline double TimesPowerOf10(double value, int exponent) {
  static constexpr double Powers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                      1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
  if (exponent <= 0 && exponent >= -22) return value / Powers[-exponent];
  if (exponent > 0 && exponent <= 22) return value * Powers[exponent];
  return value * std::pow(10.0, exponent);
}

// The byte that a backslash in a string and what follows it stand for; -1 for none. `peek` answers the next byte,
// `next` also takes it; both answer -1 at the end.
template <class Peek, class Next>
int ReadEscape(Peek peek, Next next) {
  constexpr std::string_view Letters = "nrtbf", Meanings = "\n\r\t\b\f";
  const auto isOctal = [](int byte) { return byte >= '0' && byte <= '7'; };
  int byte = next();
  if (byte == '\r' && peek() == '\n') next();
  if (IsLineEnd(byte)) return -1;
  if (const size_t letter = Letters.find(static_cast<char>(byte)); letter != Letters.npos) return Meanings[letter];
  if (!isOctal(byte)) return byte;
  byte -= '0';
  for (int i = 0; i < 2 && isOctal(peek()); ++i) byte = byte * 8 + (next() - '0');
  return byte;
}

}  // namespace PDF
