/*
 * Turns the codes of a PDF font into the one character map of an exported font. Codes first get
 * characters, these are then paired with the glyphs of the same codes, and the pairs become a
 * Windows subtable. A font without such pairs can have its first 256 codes mapped as symbols
 * instead.
 */
#include "font/export/character_maps.h"

#include "font/cmap/cmap_encoding.h"
#include "font/encoding/unicode.h"
#include "font/pdf/font.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_truetype.h"

namespace PDF {

std::vector<uint32_t> AssignUnicodes(CFont& font) {
  std::vector<uint32_t> unicodes(font.GetCodeCount());
  if (font.IsComposite())
    CFontProgramTrueType::AssignCIDFontUnicodes(dynamic_cast<const CCMapEncoding*>(font.GetEncoding()), font, unicodes);
  else
    CFontProgramTrueType::AssignSimpleFontUnicodes(font.GetEncoding(), font, unicodes);
  return unicodes;
}

CRangeArray PairUp(std::span<const uint32_t> unicodes, std::span<const uint16_t> glyphs) {
  CRangeArray ranges;
  // Glyph 0, character 0 and characters from 0xFFFF up are left out too, so the casts to 16 bits
  // lose nothing.
  for (size_t code = 0; code < std::min(unicodes.size(), glyphs.size()); ++code)
    if (glyphs[code] && glyphs[code] != NoGlyph && unicodes[code] && unicodes[code] < UINT16_MAX)
      ranges.AddRange(uint16_t(unicodes[code]), uint16_t(unicodes[code]), glyphs[code]);
  return ranges;
}

bool SetMapOfCharacters(TTF::CTTF& tables, CRangeArray& ranges, CFontProgram& program) {
  // The ranges stay as they are unless this first try fails, so callers judge them before the
  // call.
  if (SetWindowsMap(tables, ranges)) return true;
  CRangeArray drawn;
  for (const SCodeRange& range : ranges)
    for (uint32_t character = range.first; character <= range.last; ++character)
      if (const uint16_t glyph = range.GetValue(character); program.HasGlyphOutline(glyph))
        drawn.AddRange(uint16_t(character), uint16_t(character), glyph);
  ranges = std::move(drawn);
  return SetWindowsMap(tables, ranges);
}

void SetSymbolMap(TTF::CTTF& tables, std::vector<uint16_t> glyphs) {
  glyphs.resize(CFontProgram::SimpleCodeCount);
  // Codes behind the end of the list got glyph 0 from the resize; numbers beyond the font's glyphs
  // join them here.
  std::ranges::replace_if(
      glyphs, [&](uint16_t glyph) { return glyph >= tables.maxp.numGlyphs; }, uint16_t(0));
  tables.SetCharacterMaps({TTF::CCMapSubTable::MakeWindows(TTF::WindowsSymbol, Unicode::SymbolArea, glyphs)});
}

}  // namespace PDF
