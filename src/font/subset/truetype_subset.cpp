// Cutting down TrueType programs, copying their glyphs, and their fingerprints.
#include <optional>
#include <utility>

#include "bse/limits.h"
#include "font/encoding/glyph_list.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_truetype.h"
#include "font/subset/fingerprint.h"

namespace PDF {

namespace {

using CMaps = std::vector<TTF::CCMapSubTable>;

// Subtables that can't be rebuilt go. One for all of Unicode stays, cut to the basic plane, where it is the only way.
CMaps GetEditableMaps(const TTF::CTTF& font) {
  const auto isForText = [](const TTF::CCMapSubTable& map) {
    return map.HasCommonFormat() &&
           (map.platformID == TTF::UnicodePlatform || map.Is(TTF::Windows, TTF::WindowsUnicode));
  };
  const bool hasTextMap = std::ranges::any_of(font.cmap.subTables, isForText);
  CMaps maps;
  for (const TTF::CCMapSubTable& map : font.cmap.subTables) {
    // A format 12 subtable goes when a simpler one for text exists, since that can be rebuilt.
    if (!map.CanLookUp() || (map.format == 12 && hasTextMap)) continue;
    maps.push_back(map);
    // Rebuilding leaves only codes of the basic plane, so the label must no longer promise all of
    // Unicode.
    if (map.format == 12)
      maps.back().encodingID = map.platformID == TTF::Windows ? TTF::WindowsUnicode : TTF::UnicodeBasicPlane;
  }
  return maps;
}

// The subtables with the new number of each glyph, 0 for one that goes. Nothing when one would be too large.
std::optional<CMaps> RenumberMaps(const TTF::CTTF& font, const std::vector<uint16_t>& numbers) {
  CMaps maps = GetEditableMaps(font);
  for (TTF::CCMapSubTable& map : maps) {
    CRangeArray ranges;
    map.ForEachCode([&](uint16_t code, uint16_t glyph) {
      // A number of 0 means that the glyph goes, so its codes are left out instead of leading to
      // the missing glyph.
      if (glyph < numbers.size() && numbers[glyph]) ranges.AddRange(code, code, numbers[glyph]);
    });
    if (!RebuildSubtable(ranges, map)) return std::nullopt;
  }
  return maps;
}

// A font that had no subtables is left without a new table.
void ReplaceMaps(TTF::CTTF& font, CMaps maps) {
  if (!font.cmap.subTables.empty()) font.SetCharacterMaps(std::move(maps));
}

// Moves the kept items forward in place. Items beyond the end of `kept` go too.
template <class T>
void KeepFlagged(std::vector<T>& items, const std::vector<uint8_t>& kept) {
  size_t count = 0;
  for (size_t i = 0; i < std::min(items.size(), kept.size()); ++i)
    if (kept[i]) items[count++] = items[i];
  items.resize(count);
}

// The table is a header that ends with a count, and pairs of glyph and height.
void RenumberVerticalOrigins(TTF::CTable& table, const std::vector<uint16_t>& numbers) {
  constexpr size_t CountOffset = 6, HeaderSize = 8, RecordSize = 4;
  const FONT::CBytes old = table.GetBytes();
  if (old.size() < HeaderSize) return;
  std::vector<unsigned char> bytes(old.begin(), old.begin() + HeaderSize);
  // The count in the table may promise more records than there are bytes, so the smaller of the
  // two ends the loop.
  const size_t end = std::min(old.size(), HeaderSize + RecordSize * BSE::GetUInt16(&old[CountOffset]));
  for (size_t at = HeaderSize; at + RecordSize <= end; at += RecordSize) {
    const uint16_t glyph = BSE::GetUInt16(&old[at]);
    // Glyph 0 keeps the number 0, which for any other glyph means that it was removed, so it has
    // to be told apart.
    if (glyph >= numbers.size() || (glyph && !numbers[glyph])) continue;
    BSE::AppendNumber(bytes, numbers[glyph], 2);
    BSE::AppendNumber(bytes, BSE::GetUInt16(&old[at + 2]), 2);
  }
  BSE::PutNumber(&bytes[CountOffset], (bytes.size() - HeaderSize) / RecordSize, 2);
  table.Refer(FONT::CFontData::Copy(bytes));
}

// The code under which a subtable is to have a copied glyph.
std::optional<uint32_t> GetCodeOfCopy(const TTF::CCMapSubTable& map, const CRangeArray& ranges, int code,
                                      uint16_t character) {
  const bool isSymbolic = map.GetCodes() == TTF::CCMapSubTable::ECodes::Symbol;
  // With a known character the map itself tells its code, which in a Macintosh map may differ from
  // the Unicode value.
  if (character && !isSymbolic) return map.FindCode(character);
  if (map.format == 0 && code > UINT8_MAX) return std::nullopt;
  if (ranges.IsEmpty() || code > UINT8_MAX) return code;
  // Symbolic maps often lie in a page of the private area. With codes from 0xF020 to 0xF07E the
  // last page is 0xF000, and code 0x5A becomes 0xF05A. Other maps are shifted only if all their
  // codes share one page.
  const int firstPage = ranges[0].first & 0xFF00, lastPage = ranges.end()[-1].first & 0xFF00;
  return isSymbolic || firstPage == lastPage ? lastPage + code : code;
}

// Composites are followed as long as `steps` last: they may form a ring, or share their parts over and over.
void AddGlyph(CFingerprint& print, TTF::CTTF& font, int glyph, bool withMetrics, int depth, int& steps) {
  const FONT::CBytes data = font.GetGlyph(glyph);
  const int contours = TTF::GetContourCount(data);
  print.Add(int16_t(contours));
  if (contours > 0) print.AddBytes<uint32_t>(TTF::TrimGlyph(data));
  if (contours < 0 && depth < BSE::MaxNesting && --steps > 0) {
    const TTF::SComposite composite = font.GetComposite(glyph);
    print.Add(uint32_t(composite.components.size()));
    for (const TTF::CGlyf::SComponent& part : composite.components) {
      for (int16_t value : {part.a, part.b, part.c, part.d, part.dx, part.dy}) print.Add(value);
      // The number of the part itself isn't added, because it can differ between subsets of one
      // font. A part that refers to its own glyph is only noted, not followed.
      print.Add<uint8_t>(part.glyphIndex == glyph);
      if (part.glyphIndex != glyph && --steps > 0)
        AddGlyph(print, font, part.glyphIndex, part.flags & TTF::CGlyf::UseMyMetrics, depth + 1, steps);
    }
  }
  if (!withMetrics) return;
  print.Add(font.GetMetric(glyph).advance);
  print.Add(font.GetMetric(glyph).sideBearing);
}

}  // namespace

// Works through a list of glyphs whose parts are still to be looked at. A glyph is marked at the
// moment it is listed, so it enters only once and a ring comes to an end. If 4 is made of 1 and 2,
// marking 4 adds both.
void CFontProgramTrueType::MarkParts(std::vector<uint8_t>& usage) {
  std::vector<int> pending;
  for (size_t glyph = 0; glyph < usage.size(); ++glyph)
    if (usage[glyph]) pending.push_back(int(glyph));
  while (!pending.empty()) {
    const FONT::CBytes data = m_font.GetGlyph(pending.back());
    pending.pop_back();
    for (size_t place : TTF::FindComponents(data))
      if (const uint16_t part = BSE::GetUInt16(&data[place]); part < usage.size() && !std::exchange(usage[part], 1))
        pending.push_back(part);
  }
}

// Kept TrueType glyphs keep their numbers, so composites needn't be rewritten: unused ones become
// empty, and those at the end are cut off. Fonts with CFF outlines are renumbered instead.
bool CFontProgramTrueType::Subset(uint32_t uses) {
  if (!HasGlyphUsage()) return false;
  std::vector<uint8_t> needed = GetNeededGlyphs();
  if (m_font.IsOpenTypeCFF()) return SubsetRenumbered(needed);
  while (!needed.empty() && !needed.back()) needed.pop_back();
  // Usage 1,1,1,0,1 gives the numbers 0,1,2,0,4: glyph 3 stays as an empty entry and loses its
  // codes.
  std::vector<uint16_t> numbers(needed.size());
  std::vector<FONT::CBytes> glyphs(needed.size());
  for (uint16_t glyph = 0; glyph < needed.size(); ++glyph) {
    if (!needed[glyph]) continue;
    numbers[glyph] = glyph;
    glyphs[glyph] = m_font.GetGlyph(glyph);
  }
  // Comes before any table is touched, so that a map that can't be rebuilt leaves the font as it
  // was.
  std::optional<CMaps> maps = RenumberMaps(m_font, numbers);
  if (!maps) return false;

  TTF::CTTF& font = EditTables();
  font.SetGlyphs(glyphs);
  font.post.KeepGlyphNames(needed);
  font.SetGlyphCount(int(needed.size()));
  ReplaceMaps(font, std::move(*maps));
  // The list is moved away here, so everything that reads it has to come before.
  m_usage = std::move(needed);
  OnGlyphsChanged();
  return true;
}

bool CFontProgramTrueType::SubsetRenumbered(const std::vector<uint8_t>& kept) {
  std::vector<uint16_t> numbers;
  uint16_t count = 0;
  // Kept glyphs close up: 1,0,1 gives the numbers 0,0,1 and a count of 2.
  for (uint8_t isKept : kept) numbers.push_back(isKept ? count++ : 0);
  std::optional<CMaps> maps = RenumberMaps(m_font, numbers);
  if (!maps) return false;

  TTF::CTTF& font = EditTables();
  // Metrics, names and vertical origins are all found by glyph number, so each has to close up in
  // the same way as the glyphs.
  KeepFlagged(font.hmtx.metrics, kept);
  KeepFlagged(font.vmtx.metrics, kept);
  font.post.KeepGlyphNames(kept);
  KeepFlagged(font.post.glyphNameIndex, kept);
  // Version 1 implies the standard Macintosh order of glyphs, which no longer holds after
  // renumbering. Version 3 states that there are no names.
  if (font.post.version == TTF::CPost::Version1) font.post.version = TTF::CPost::Version3;
  if (TTF::CTable* origins = font.FindTable(TTF::Tag("VORG"))) RenumberVerticalOrigins(*origins, numbers);
  font.SetGlyphCount(count);
  ReplaceMaps(font, std::move(*maps));
  // All remaining glyphs are used, and the list must have the new length. A program without usage
  // stays without.
  if (HasGlyphUsage()) m_usage.assign(count, 1);
  OnGlyphsChanged();
  return true;
}

// Returns the number of the copy, which is the old glyph count. As glyph 0 exists by then, 0 is
// free to mean failure, and in that case nothing has been changed.
int CFontProgramTrueType::DuplicateGlyph(int glyph, int code, const char* name) {
  const int count = GetGlyphCount();
  if (glyph < 0 || glyph >= count || code <= 0 || code > UINT16_MAX || size_t(count) >= MaxGlyphCount) return 0;
  CMaps maps = GetEditableMaps(m_font);
  for (TTF::CCMapSubTable& map : maps) {
    CRangeArray ranges;
    ReadRanges(ranges, map);
    // A map that has no code for the copy is still rebuilt, just without it.
    if (const std::optional<uint32_t> target = GetCodeOfCopy(map, ranges, code, GetGlyphNameUnicode(name)))
      SetCodeRange(ranges, uint16_t(*target), uint16_t(*target), uint16_t(count), true);
    if (!RebuildSubtable(ranges, map)) return 0;
  }

  TTF::CTTF& font = EditTables();
  if (!font.IsOpenTypeCFF()) {
    std::vector<FONT::CBytes> glyphs;
    // Goes one past the old count, and that last entry is the copy.
    for (int i = 0; i <= count; ++i) glyphs.push_back(font.GetGlyph(i < count ? i : glyph));
    font.SetGlyphs(glyphs);
  }
  font.SetGlyphCount(count + 1);
  for (std::vector<TTF::SMetric>* metrics : {&font.hmtx.metrics, &font.vmtx.metrics})
    if (metrics->size() > size_t(count)) metrics->back() = (*metrics)[glyph];
  ReplaceMaps(font, std::move(maps));
  OnGlyphsChanged();
  return count;
}

// Covers tables and subtable kinds that must also agree in a merge, so that fonts which differ in
// them can be told apart without comparing them in pairs. Glyph counts and map contents stay out,
// as they differ between subsets of one font.
void CFontProgramTrueType::AddFingerprint(CFingerprint& print) {
  for (const TTF::CTable* table : {&m_font.fpgm, &m_font.prep, &m_font.cvt})
    print.AddBytes<uint32_t>(table->GetBytes());
  print.Add<uint8_t>(m_font.loca.GetLength() != 0);
  print.Add<uint8_t>(m_font.glyf.GetLength() != 0);
  print.Add(uint16_t(m_font.cmap.subTables.size()));
  for (const TTF::CCMapSubTable& map : m_font.cmap.subTables)
    for (uint16_t field : {map.platformID, map.encodingID, map.format}) print.Add(field);
}

void CFontProgramTrueType::AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) {
  // One budget for the whole glyph: with parts shared at each level, a limit on the depth alone
  // would still allow an exponential number of visits.
  int steps = 1024;
  AddGlyph(print, m_font, glyph, withMetrics, 0, steps);
}

}  // namespace PDF
