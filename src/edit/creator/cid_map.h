// What each CID of a new composite font stands for: a glyph of its program, and a character.
#pragma once

#include <optional>
#include <vector>

#include "bse/text/cstring.h"
#include "font/cmap/range_array.h"

namespace PDF {

class CFontProgram;
struct SPredefinedCMap;

struct SCIDMap {
  // CIDs are those of the program itself. `characters` are ranges from Unicode to glyphs.
  static SCIDMap OfProgram(CFontProgram& program, const CRangeArray& characters);
  // CIDs are those that a predefined CMap has codes for. Nothing, after a trace, when the two can't be related.
  static std::optional<SCIDMap> OfCMap(const SPredefinedCMap& cmap, const CRangeArray& characters,
                                       const BSE::WChar* fontName);

  std::vector<uint16_t> glyphs;      // by CID; NoGlyph for none
  std::vector<BSE::WChar> unicodes;  // by CID; 0 for none
  CRangeArray cids;                  // by Unicode: several characters may have the same
};

// Ranges from Unicode to glyphs: by the program's character map, else by the names of its glyphs.
CRangeArray GetCharactersOfProgram(CFontProgram& program);
// The glyph of each CID of an embedded program, NoGlyph for none. Only CFF programs tell CIDs from glyph numbers.
std::vector<uint16_t> GetGlyphsByCID(CFontProgram& program);

}  // namespace PDF
