// Decimal and hexadecimal digits and the letters of ASCII, whatever the locale.
#pragma once

#include <span>
#include <string>

namespace BSE {

inline constexpr char HexDigits[] = "0123456789ABCDEF";
inline constexpr char SmallHexDigits[] = "0123456789abcdef";

// These take any number, also the -1 that stands for the end of some data.
constexpr bool IsDigit(int c) { return c >= '0' && c <= '9'; }
constexpr bool IsLetter(int c) { return (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z'); }
constexpr bool IsLetterOrDigit(int c) { return IsLetter(c) || IsDigit(c); }

// The value of a hexadecimal digit; -1 for anything else.
constexpr int GetHexDigit(int c) {
  if (IsDigit(c)) return c - '0';
  const int small = c | ('a' - 'A');
  return small >= 'a' && small <= 'f' ? small - 'a' + 10 : -1;
}

// Two digits for each byte.
inline std::string ToHex(std::span<const unsigned char> bytes, const char* digits = HexDigits) {
  std::string text;
  for (unsigned char byte : bytes) text.append({digits[byte >> 4], digits[byte & 15]});
  return text;
}

}  // namespace BSE
