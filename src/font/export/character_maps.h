// The character map that an exported font gets for the PDF font that uses it.
#pragma once

#include <span>
#include <vector>

#include "font/cmap/range_array.h"

namespace TTF {
class CTTF;
}

namespace PDF {

class CFont;
class CFontProgram;

// A character for each code of the font, no two of them alike unless their glyphs are. See AssignSimpleFontUnicodes.
std::vector<uint32_t> AssignUnicodes(CFont& font);
// Ranges from the characters of codes to their glyphs, as far as they have both.
CRangeArray PairUp(std::span<const uint32_t> unicodes, std::span<const uint16_t> glyphs);
// Makes the pairs the only subtable. Where they are too many for it, the glyphs that draw nothing go without. False
// when even the others are.
bool SetMapOfCharacters(TTF::CTTF& tables, CRangeArray& ranges, CFontProgram& program);
// Makes the first 256 codes, in the private area, the only subtable.
void SetSymbolMap(TTF::CTTF& tables, std::vector<uint16_t> glyphs);

}  // namespace PDF
