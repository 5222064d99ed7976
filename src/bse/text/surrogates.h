// The pairs of units in which UTF-16 keeps the characters from U+10000 to U+10FFFF.
#pragma once

#include <cstdint>

namespace BSE {

inline constexpr uint32_t FirstPairedCharacter = 0x10000, LastCharacter = 0x10FFFF;

constexpr bool IsHighSurrogate(uint32_t unit) { return unit >= 0xD800 && unit <= 0xDBFF; }  // the first of a pair
constexpr bool IsLowSurrogate(uint32_t unit) { return unit >= 0xDC00 && unit <= 0xDFFF; }
constexpr bool IsSurrogate(uint32_t unit) { return IsHighSurrogate(unit) || IsLowSurrogate(unit); }

constexpr uint32_t JoinSurrogates(uint32_t high, uint32_t low) {
  return FirstPairedCharacter + ((high & 0x3FF) << 10 | (low & 0x3FF));
}
constexpr char16_t GetHighSurrogate(uint32_t character) { return 0xD800 + ((character - FirstPairedCharacter) >> 10); }
constexpr char16_t GetLowSurrogate(uint32_t character) { return 0xDC00 + (character & 0x3FF); }

}  // namespace BSE
