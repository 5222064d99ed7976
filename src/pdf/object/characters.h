// What single bytes mean in the syntax of PDF.
#pragma once

#include <array>

#include "bse/text/digits.h"

namespace PDF {

enum : unsigned char { CharSpace, CharDelimiter, CharRegular };

inline constexpr auto CharClass = [] {
  std::array<unsigned char, 256> classes;
  classes.fill(CharRegular);
  for (char c : {'\0', '\t', '\n', '\f', '\r', ' '}) classes[c] = CharSpace;
  for (char c : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'}) classes[c] = CharDelimiter;
  return classes;
}();

// These take -1, the end of the data, too.
using BSE::IsDigit;
constexpr bool IsWhiteSpace(int c) { return c >= 0 && CharClass[c] == CharSpace; }
constexpr bool IsRegular(int c) { return c >= 0 && CharClass[c] == CharRegular; }
constexpr bool IsLineEnd(int c) { return c == '\r' || c == '\n'; }

}  // namespace PDF
