// Changes to the character map of a TrueType program, and to the tables that depend on it.
#include "bse/system/trace.h"
#include "font/encoding/unicode.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_truetype.h"

namespace PDF {

namespace {

// Only the low byte survives, so 0x41 and 0x0141 both end at SymbolArea + 0x41.
uint16_t ToSymbolArea(uint16_t code) { return Unicode::SymbolArea + (code & 0xFF); }

// A font that keeps all its codes in one page of 256 keeps them all, whichever page that is.
void MoveToSymbolArea(TTF::CCMapSubTable& map) {
  CRangeArray old, moved;
  // Returning before the encoding is changed leaves a map of format 0, or one whose ranges can't
  // be read, just as it was.
  if (map.format == 0 || !ReadRanges(old, map)) return;
  map.encodingID = TTF::WindowsSymbol;
  if (IsSymbolRangeList(old)) return;
  const int page = old[0].first >> 8;
  const bool hasOnePage =
      std::ranges::all_of(old, [&](auto& r) { return r.first >> 8 == page && r.last >> 8 == page; });
  // With codes in several pages, one such as 0x0141 is dropped, because its low byte would clash
  // with that of 0x41.
  map.ForEachCode([&](uint16_t code, uint16_t glyph) {
    if (hasOnePage || code <= UINT8_MAX || Unicode::IsSymbol(code))
      SetCodeRange(moved, ToSymbolArea(code), ToSymbolArea(code), glyph, true);
  });
  RebuildSubtable(moved, map);
}

// Keeps the names from FamilyID to PostScriptNameID, and of the Windows ones just the English.
// Without a platform, value_or compares each record's platform with itself, so no record goes for
// its platform.
void KeepNames(TTF::CName& table, std::optional<int> platform) {
  const auto isUnwanted = [&](const TTF::CName::CRecord& record) {
    return record.platformID != platform.value_or(record.platformID) || record.nameID < TTF::CName::FamilyID ||
           record.nameID > TTF::CName::PostScriptNameID || (record.platformID == TTF::Windows && !record.IsEnglish());
  };
  if (std::erase_if(table.records, isUnwanted)) table.MarkChanged();
}

}  // namespace

TTF::CCMapSubTable* CFontProgramTrueType::EditCMapSubtable(bool symbolic) {
  auto* map = const_cast<TTF::CCMapSubTable*>(FindCMapSubtable(symbolic));
  // Leaving here marks nothing as changed, so a font without a suitable map keeps its file.
  if (!map) return nullptr;
  EditTables().cmap.MarkChanged();
  DropGlyphCaches();
  CRangeArray ranges;
  if (map->format == 2 && ReadRanges(ranges, *map) &&
      BuildSubtable(ranges, *map, map->platformID == TTF::Windows ? 4 : 0))
    BSE::Trace("I", "TTF", "Converted cmap platform %d / encoding %d format %d to format %d.", map->platformID,
               map->encodingID, 2, map->format);
  return map;
}

// Relabels a format 4 map of the Unicode platform as a Windows Unicode one, but only beside a
// Macintosh Roman map and when neither Windows map is there. True also means that nothing had to
// be done.
bool CFontProgramTrueType::RepairCharMap() {
  const TTF::CCMapSubTable* unicode = FindSubtable(TTF::UnicodePlatform, TTF::UnicodeBasicPlane);
  if (!unicode || unicode->format != 4 || HasWindowsUnicodeMap() || FindSubtable(TTF::Windows, TTF::WindowsSymbol) ||
      !FindSubtable(TTF::Macintosh, TTF::MacintoshRoman))
    return true;
  // The edit is made in a copy. The pointer found above still points into the font's own list, so
  // its offset there gives the index in the copy.
  std::vector<TTF::CCMapSubTable> maps = m_font.cmap.subTables;
  TTF::CCMapSubTable& map = maps[unicode - m_font.cmap.subTables.data()];
  map.platformID = TTF::Windows;
  map.encodingID = TTF::WindowsUnicode;
  EditTables().SetCharacterMaps(std::move(maps));
  DropGlyphCaches();
  return true;
}

bool CFontProgramTrueType::Clean(uint32_t uses) {
  constexpr uint16_t InstructionsAlterWidths = 0x10;
  TTF::CTTF& font = EditTables();
  const TTF::CCMapSubTable* forText = uses & ForUnicodeFont ? EditCMapSubtable(false) : nullptr;
  TTF::CCMapSubTable* forSymbols = uses & ForSymbolicFont ? EditCMapSubtable(true) : nullptr;
  std::vector<TTF::CCMapSubTable> kept;
  if (forText) kept.push_back(*forText);
  // One subtable may serve both uses. It is then kept once and not moved, since text needs its
  // codes where they are.
  if (forSymbols && forSymbols != forText) {
    if (forSymbols->platformID == TTF::Windows) MoveToSymbolArea(*forSymbols);
    // The copies in `kept` outlive the list that SetCharacterMaps replaces, into which both
    // pointers lead.
    kept.push_back(*forSymbols);
  }
  if (uses & (ForUnicodeFont | ForSymbolicFont)) {
    // The last map kept decides the platform of the names: the symbol map when there are two.
    KeepNames(font.name, kept.empty() ? std::nullopt : std::optional<int>(kept.back().platformID));
    // A map of another kind is all that leads to the glyphs of its font.
    if (!kept.empty()) font.SetCharacterMaps(std::move(kept));
  } else {
    font.RemoveTables({TTF::Tag("name"), TTF::Tag("cmap")});
    font.cmap.subTables.clear();
    font.name.records.clear();
  }
  font.head.flags &= ~InstructionsAlterWidths;
  font.RemoveLayoutTables();
  font.RemoveTables(
      {TTF::Tag("gasp"), TTF::Tag("hdmx"), TTF::Tag("kern"), TTF::Tag("EBDT"), TTF::Tag("EBLC"), TTF::Tag("EBSC")});
  DropGlyphCaches();
  return true;
}

bool CFontProgramTrueType::SetSymbolic(bool symbolic) {
  if (!FindCMapSubtable(!symbolic)) return true;
  if (!symbolic) {
    BSE::Trace("E", "TTF FP", "Unable to convert to non-symbolic font.");
    return true;
  }
  // Not null, as the test at the top has just found a subtable with the same argument.
  TTF::CCMapSubTable& map = *EditCMapSubtable(false);
  if (!map.Is(TTF::Macintosh, TTF::MacintoshRoman) && !map.Is(TTF::Windows, TTF::WindowsUnicode)) return true;
  map.platformID = TTF::Windows;
  map.encodingID = TTF::WindowsSymbol;
  // A map of format 0 has codes of one byte and only changes its label; the others are rebuilt
  // with their codes in the symbol area.
  if (map.format == 4 || map.format == 6) {
    CRangeArray moved;
    map.ForEachCode(
        [&](uint16_t code, uint16_t glyph) { moved.Append(ToSymbolArea(code), ToSymbolArea(code), glyph); });
    BuildFormat4(moved, map);
    m_font.OS_2.usBreakChar = ToSymbolArea(' ');
  }
  // EditCMapSubtable has already gone through EditTables, so m_font can be changed directly here.
  m_font.SetCharacterMaps(m_font.cmap.subTables);
  return true;
}

}  // namespace PDF
