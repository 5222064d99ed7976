// The characters and areas of Unicode that fonts treat in a special way.
#pragma once

#include <cstdint>

namespace PDF::Unicode {

inline constexpr uint16_t NoBreakSpace = 0xA0, SoftHyphen = 0xAD, Bullet = 0x2022;

// The private area follows the surrogates, so the two together are what stands for no character of its own.
inline constexpr uint16_t FirstSurrogate = 0xD800, FirstPrivate = 0xE000, LastPrivate = 0xF8FF;
inline constexpr int PrivateCount = LastPrivate - FirstPrivate + 1;
// Where symbolic fonts have their codes of one byte.
inline constexpr uint16_t SymbolArea = 0xF000;

constexpr bool IsSymbol(uint32_t character) { return character >> 8 == SymbolArea >> 8; }
constexpr bool IsSurrogate(uint32_t character) { return character >= FirstSurrogate && character < FirstPrivate; }
constexpr bool IsPrivate(uint32_t character) { return character >= FirstPrivate && character <= LastPrivate; }
// A private character that only repeats the code that it was made up for.
constexpr bool IsPlaceholder(uint32_t code, uint16_t character) {
  return character == uint16_t(SymbolArea + code) || character == uint16_t(FirstPrivate + code);
}

// Neither a control, nor half a pair, nor something that only the maker of a font knows.
constexpr bool IsPublicCharacter(uint32_t character) {
  return character >= ' ' && (character < FirstSurrogate || character > LastPrivate);
}

}  // namespace PDF::Unicode
