// TrueType and OpenType programs as font files that fit the PDF fonts that use them.
#include "font/encoding/encoding.h"
#include "font/encoding/glyph_list.h"
#include "font/export/character_maps.h"
#include "font/export/file_kinds.h"
#include "font/pdf/font.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_opentype.h"

namespace PDF {

namespace {

// Windows cuts off what reaches beyond these.
void FitHeightsToBox(TTF::CTTF& tables) {
  // All three pairs of heights are made to agree with the box. The Windows descent counts
  // downwards, so its sign is turned: a yMin of -210 gives a descender of -210 and a usWinDescent
  // of 210.
  tables.hhea.ascender = tables.OS_2.sTypoAscender = tables.head.yMax;
  tables.hhea.descender = tables.OS_2.sTypoDescender = tables.head.yMin;
  tables.OS_2.usWinAscent = TTF::RoundToAdvance(tables.head.yMax);
  tables.OS_2.usWinDescent = TTF::RoundToAdvance(-tables.head.yMin);
  tables.hhea.MarkChanged();
  tables.Refresh(tables.OS_2);
}

bool SetMapOfNames(TTF::CTTF& tables, const char* const* names, const std::vector<uint16_t>& glyphs) {
  std::vector<uint32_t> unicodes(CFontProgram::SimpleCodeCount);
  std::transform(names, names + unicodes.size(), unicodes.begin(), GetGlyphNameUnicode);
  CRangeArray ranges = PairUp(unicodes, glyphs);
  // Names that lead to no pair at all are no failure; the font then stays without a map.
  return ranges.IsEmpty() || SetWindowsMap(tables, ranges);
}

}  // namespace

// Composite fonts lose their maps, as their codes don't go through them. A symbolic font gives up
// a Windows Unicode map for one of its raw codes, and other simple fonts get a map from their
// glyph names if they have none. Maps outside these cases stay.
bool CFontProgramTrueType::AdaptToFont(TTF::CTTF& tables, const CFont& font) {
  const char* const* names = font.GetEncoding() ? font.GetEncoding()->GetGlyphNames() : nullptr;
  if (font.IsComposite()) {
    if (!tables.cmap.subTables.empty()) tables.SetCharacterMaps({});
  } else if (font.IsSymbolic()) {
    if (const TTF::CCMapSubTable* map = FindCMapSubtable(false); map && map->Is(TTF::Windows, TTF::WindowsUnicode))
      SetSymbolMap(tables, GetCodeToGlyphMap(SimpleCodeCount, true, nullptr));
  } else if (names && tables.cmap.subTables.empty()) {
    if (!SetMapOfNames(tables, names, GetCodeToGlyphMap(SimpleCodeCount, false, names))) return false;
  }
  FitHeightsToBox(tables);
  return true;
}

// The work is done on a copy: the program may still be shown or embedded, and needs its glyph names for that.
bool CFontProgramTrueType::Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable,
                                  bool byUnicode) {
  TTF::CTTF copy;
  if (!copy.Read(GetRenderingData(), nullptr, false)) return false;
  bool symbolic = font ? font->IsSymbolic() : GetFlags() & FontFlag::Symbolic;
  // Characters are assigned anew here instead of adapting the maps the file has, so AdaptToFont
  // and its change of heights are passed over.
  if (font && installable && byUnicode) {
    CRangeArray ranges = PairUp(AssignUnicodes(*font), font->GetGlyphsOfCodes());
    // Has to be asked before the next step, which may drop ranges.
    symbolic = IsSymbolRangeList(ranges);
    if (!SetMapOfCharacters(copy, ranges, *this)) return false;
  } else if (font && installable && !AdaptToFont(copy, *font)) {
    return false;
  }
  return copy.PrepareForEmbedding(font && font->IsComposite(), symbolic) && copy.Write(stream);
}

// The order of the tests decides. Programs with CFF outlines leave early for formats made from the
// outlines alone; all others, and complete OpenType fonts to be installed, reach the last line and
// keep their tables.
bool CFontProgramOpenType::Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable,
                                  bool byUnicode) {
  if (HasCFF() && AsksFor(fileName, ".cff")) return m_cff.Write(stream);
  if (HasCFF() && AsksFor(fileName, ".ttf")) return ExportAsTrueType(*this, stream, font, byUnicode);
  if (HasCFF() && (!installable || AsksFor(fileName, ".pfb")))
    return m_cff.Export(stream, font, fileName, installable, byUnicode);
  // Embedded fonts often lack the tables that a system would need.
  if (HasCFF() && (!m_tables.GetGlyphCount() || !m_tables.GetTables().head.unitsPerEm))
    return m_cff.Export(stream, font, ".otf", true, byUnicode);
  // The outlines are stored first, as the export below works on the tables.
  return StoreOutlines() && m_tables.Export(stream, font, fileName, installable, byUnicode);
}

}  // namespace PDF
