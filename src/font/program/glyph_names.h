// From the glyph names of an encoding to the glyphs of a font program.
//
// `glyphNames` has a name or null for each glyph, `codeNames` for each code of one byte. `glyphs` is the table from
// codes to glyphs; only its entries that are still NoGlyph are filled.
#pragma once

#include <cstdint>
#include <span>

namespace PDF {

// Gives the codes that are named ".notdef" glyph 0.
void MapNotDef(const char* const* codeNames, std::span<uint16_t> glyphs);
// Gives each other code the first glyph of its name.
void FindGlyphsByName(std::span<const char* const> glyphNames, const char* const* codeNames,
                      std::span<uint16_t> glyphs);
// Gives each code the first glyph whose name stands for the same character as its own.
void FindGlyphsByCharacter(std::span<const char* const> glyphNames, const char* const* codeNames,
                           std::span<uint16_t> glyphs);

}  // namespace PDF
