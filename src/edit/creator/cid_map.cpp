/*
 * Relates the CIDs, glyphs and characters of a composite font to each other. OfProgram starts from
 * the characters of the program and goes through their glyphs to CIDs; OfCMap starts from the CIDs
 * of a predefined CMap and goes through their characters to glyphs. Both depend on InvertTable to
 * turn a table around.
 */
#include "edit/creator/cid_map.h"

#include <numeric>

#include "bse/system/trace.h"
#include "font/cmap/cjk_tables.h"
#include "font/encoding/encoding.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

// Characters that fonts commonly draw with the glyph of another, which is then what the glyph means.
bool IsLookAlike(BSE::WChar unicode) {
  // The value 0 counts as a control character, which lets OfProgram fill an empty place and
  // replace a look-alike by the same test.
  const bool isControl = unicode < ' ', isRadical = unicode >= 0x2E80 && unicode <= 0x2FDF;
  const bool isAnnotationMark = unicode >= 0x3190 && unicode <= 0x319F;
  const bool isHangzhouNumeral = (unicode >= 0x3021 && unicode <= 0x3029) || (unicode >= 0x3038 && unicode <= 0x303A);
  return isControl || isRadical || isAnnotationMark || isHangzhouNumeral;
}

template <class Visit>
void ForEachInRanges(const auto& ranges, Visit visit) {
  // The counter is wider than 16 bits so that a range ending at 0xFFFF comes to an end instead of
  // wrapping to 0.
  for (const SCodeRange& range : ranges)
    for (uint32_t code = range.first; code <= range.last; ++code) visit(uint16_t(code), range.GetValue(code));
}

// Ranges from the values of a table to the first place that has each; 0 is no value.
CRangeArray InvertTable(const auto& table) {
  std::vector<uint16_t> places(UINT16_MAX + 1);
  // Going backwards lets the lowest place overwrite the others: {0, 5, 7, 5} gives 5 the place 1
  // and 7 the place 2. Place 0 can't be told from none, so a value that stands there gets no
  // range.
  for (size_t place = table.size(); place-- > 0;) places[table[place]] = uint16_t(place);
  CRangeArray ranges;
  for (size_t value = 1; value < places.size(); ++value)
    if (places[value]) ranges.AddRange(value, value, places[value]);
  return ranges;
}

}  // namespace

CRangeArray GetCharactersOfProgram(CFontProgram& program) {
  CRangeArray characters, inverse;
  // The places in the table of GetUnicodes are glyph numbers, so turning it around gives
  // characters to glyphs.
  if (!program.GetUnicodeRanges(characters, inverse)) return InvertTable(program.GetUnicodes());
  characters.Normalize();
  return characters;
}

std::vector<uint16_t> GetGlyphsByCID(CFontProgram& program) {
  if (program.GetProgramType() == CFontProgram::CFFProgram)
    return program.GetCodeToGlyphMap(program.GetCodeCount(false), false, nullptr);
  std::vector<uint16_t> glyphs(program.GetGlyphCount());
  std::iota(glyphs.begin(), glyphs.end(), 0);
  return glyphs;
}

SCIDMap SCIDMap::OfProgram(CFontProgram& program, const CRangeArray& characters) {
  SCIDMap map;
  map.glyphs = GetGlyphsByCID(program);
  map.unicodes.resize(map.glyphs.size());
  // Where several CIDs have the same glyph, characters get the lowest of them.
  const CRangeArray cidsOfGlyphs = InvertTable(map.glyphs);
  ForEachInRanges(characters, [&](uint16_t unicode, uint16_t glyph) {
    const SCodeRange* range = cidsOfGlyphs.Find(glyph);
    if (!range) return;
    const uint16_t cid = range->GetValue(glyph);
    map.cids.AddRange(unicode, unicode, cid);
    // If U+2F00 and U+4E00 share a glyph, both lead to its CID in cids, but the CID means U+4E00
    // in whichever order they come. Among ordinary characters the first one met stays.
    if (IsLookAlike(map.unicodes[cid])) map.unicodes[cid] = unicode;
  });
  return map;
}

std::optional<SCIDMap> SCIDMap::OfCMap(const SPredefinedCMap& cmap, const CRangeArray& characters,
                                       const BSE::WChar* fontName) {
  if (characters.IsEmpty()) {
    BSE::Trace("E", "PDF Creator", "Unable to get unicode ranges of font %S.", fontName);
    return {};
  }
  const SCharacterCollection* collection = CCJKTables::FindCollection(cmap.ordering);
  if (!collection) {
    BSE::Trace("E", "PDF Creator", "Unable to get Ordering %s.", cmap.ordering);
    return {};
  }
  SCIDMap map{std::vector<uint16_t>(MaxCID + 1, NoGlyph), std::vector<BSE::WChar>(MaxCID + 1), {}};
  // What is stored depends on the CID alone, so it does no harm that several codes or parts of the
  // CMap lead to the same one. A CID that the collection doesn't know keeps NoGlyph and 0; one
  // whose character is not drawn, or only by glyph 0, keeps its character but no glyph.
  const auto add = [&](uint16_t, uint16_t cid) {
    const SCodeRange* known = FindRange(collection->unicodes.GetRanges(), cid);
    if (!known) return;
    const BSE::WChar unicode = map.unicodes[cid] = known->GetValue(cid);
    const SCodeRange* drawn = characters.Find(unicode);
    if (drawn && drawn->GetValue(unicode) > 0) map.glyphs[cid] = drawn->GetValue(unicode);
  };
  // A CMap lists only part of its codes itself and takes in those of its parents, so the whole
  // chain is followed.
  for (const SPredefinedCMap* part = &cmap; part; part = CCJKTables::FindCMap(part->parent))
    for (const SCJKList& list : part->cids) ForEachInRanges(list.GetRanges(), add);
  map.cids = InvertTable(map.unicodes);
  // The older CMaps have a blank of half the width in place of the ordinary one.
  constexpr BSE::WChar EnSpace = 0x2002;
  // The space then shares the CID of the en space, while unicodes still gives U+2002 for that CID.
  if (const SCodeRange* blank = map.cids.Find(EnSpace); blank && !map.cids.Find(' '))
    map.cids.AddRange(' ', ' ', blank->GetValue(EnSpace), true);
  return map;
}

}  // namespace PDF
