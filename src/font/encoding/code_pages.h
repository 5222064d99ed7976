// The Windows code pages: which of them have a character, and the glyphs of those with codes of one byte.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

namespace PDF {

// Not a code page of Windows: 24 squares, triangles, circles, suits and arrows at the codes from 0x20 on.
inline constexpr int ShapesCodePage = -1;
inline constexpr int ShapesCodePageBit = 24;

// The code pages that have any of the characters, as the bits of ulCodePageRange1 in the OS/2 table of fonts. Bits 22
// and 23 stand for Symbol and ZapfDingbats, bit 24 for the shapes.
uint32_t GetCodePageBits(uint16_t first, uint16_t last);
inline uint32_t GetCodePageBits(uint16_t character) { return GetCodePageBits(character, character); }

// A name of the glyph list for each code, the empty one for none. Only for 874, 1250, 1251, 1253 to 1257 and the
// shapes.
std::optional<std::array<const char*, 256>> GetCodePageGlyphNames(int codePage);

}  // namespace PDF
