/*
 * Converts between character map subtables and lists of code ranges. Reading appends one code at a
 * time; the builders need the list sorted first and then merged, because the later steps walk it
 * once in ascending order. Each builder fills a separate subtable and moves it over the caller's
 * only when the codes fit. The caller's list is edited in place, and stays so even when building
 * fails.
 */
#include "font/program/cmap_ranges.h"

#include "bse/system/trace.h"
#include "font/encoding/unicode.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

using TTF::CCMapSubTable;

// Up to this many codes take less room as glyphs in the array than as a segment of their own.
constexpr int ShortRange = 4, ShortGap = 3;

// Computed as int, so 0 to 0xFFFF gives 65536 instead of wrapping to 0.
int CountCodes(const SCodeRange& range) { return range.last - range.first + 1; }

// How many of the merged ranges make the next segment: one, or several whose glyphs go into the array. `gap` codes
// without a glyph may lie between them.
size_t CountSegmentRanges(CCodeRanges ranges, int gap) {
  if (CountCodes(ranges[0]) > ShortRange) return 1;
  size_t count = 1;
  // With a gap of 3, a range ending at 11 is joined by one that starts at 15 but not at 16. The
  // second range may have any length; from the third on only short ones join.
  while (count < ranges.size() && ranges[count].first <= ranges[count - 1].last + 1 + gap &&
         (count == 1 || CountCodes(ranges[count]) <= ShortRange))
    ++count;
  return count;
}

// The glyphs of the codes from `first` to the end of the list, 0 in its gaps.
void AppendGlyphs(std::vector<uint16_t>& glyphs, CCodeRanges ranges, uint32_t first) {
  // Wider than a code, as the loop has to step past 0xFFFF to end.
  uint32_t code = first;
  for (const SCodeRange& range : ranges)
    for (; code <= range.last; ++code) glyphs.push_back(code < range.first ? 0 : range.GetValue(code));
}

CCMapSubTable MakeFormat4(CCodeRanges ranges, const CCMapSubTable& place, int gap) {
  CCMapSubTable built = place.MakeEmpty(4);
  while (!ranges.empty()) {
    const CCodeRanges part = ranges.first(CountSegmentRanges(ranges, gap));
    ranges = ranges.subspan(part.size());
    if (part.size() == 1) {
      built.AddSegment(part[0].first, part[0].last, part[0].value);
    } else {
      std::vector<uint16_t> glyphs;
      AppendGlyphs(glyphs, part, part[0].first);
      built.AddSegment(part[0].first, glyphs);
    }
  }
  built.EndSegments();
  return built;
}

// The glyph array has no bound but the size of the whole.
bool BuildFormat6(CRangeArray& ranges, CCMapSubTable& map) {
  // Unlike the other builders this one expects a sorted and merged list. Codes 65-90 and 97-122
  // give first code 65 and 58 entries, six of them 0.
  CCMapSubTable built = map.MakeEmpty(6);
  built.firstCode = ranges.IsEmpty() ? 0 : ranges[0].first;
  AppendGlyphs(built.glyphs, {ranges.begin(), ranges.end()}, built.firstCode);
  if (!built.Fits()) return false;
  map = std::move(built);
  return true;
}

}  // namespace

bool ReadRanges(CRangeArray& ranges, const CCMapSubTable& map) {
  if (!map.CanLookUp() || (map.format == 2 && map.glyphs.empty())) return false;
  map.ForEachCode([&](uint16_t code, uint16_t glyph) { ranges.AddRange(code, code, glyph); });
  return true;
}

// Stability matters: merging favours the earlier range, so an unstable sort would leave the glyph
// of a code listed twice to chance.
void SortRanges(CRangeArray& ranges) { std::ranges::stable_sort(ranges.Edit(), {}, &SCodeRange::first); }

void MergeRanges(CRangeArray& ranges) {
  CRangeArray kept;
  for (const SCodeRange& range : ranges) {
    if (kept.IsEmpty() || range.first > kept.end()[-1].last) {
      kept.AddRange(range.first, range.last, range.value);
      continue;
    }
    const SCodeRange before = kept.end()[-1];
    if (const uint16_t glyph = before.GetValue(range.first); glyph != range.value)
      BSE::Trace("D", FontProgramTrace, "Conflicting mapping 0x%04X: 0x%04X vs 0x%04X", range.first, range.value,
                 glyph);
    // Only the part beyond the kept range is new: after 10-20, a range 15-30 adds 21-30, starting
    // with the glyph it gives 21.
    if (range.last > before.last) kept.AddRange(before.last + 1, range.last, range.GetValue(before.last + 1));
  }
  ranges = std::move(kept);
}

bool IsSymbolRangeList(const CRangeArray& ranges) {
  // An empty list counts as symbolic.
  return std::ranges::all_of(ranges, [](auto& r) { return Unicode::IsSymbol(r.first) && Unicode::IsSymbol(r.last); });
}

bool BuildSubtable(CRangeArray& ranges, CCMapSubTable& map, int format) {
  return format == 0 ? BuildFormat0(ranges, map) : format == 4 && BuildFormat4(ranges, map);
}

bool BuildFormat0(CRangeArray& ranges, CCMapSubTable& map) {
  SortRanges(ranges);
  MergeRanges(ranges);
  CCMapSubTable built = map.MakeEmpty(0);
  AppendGlyphs(built.glyphs, {ranges.begin(), ranges.end()}, 0);
  const auto isTooLarge = [](uint16_t glyph) { return glyph > UINT8_MAX; };
  if (built.glyphs.size() > CFontProgram::SimpleCodeCount || std::ranges::any_of(built.glyphs, isTooLarge))
    return false;
  // The array ends at the last code so far; 65-90 alone fills 91 entries, and the other 165 become
  // 0.
  built.glyphs.resize(CFontProgram::SimpleCodeCount);
  map = std::move(built);
  return true;
}

bool BuildFormat4(CRangeArray& ranges, CCMapSubTable& map) {
  constexpr uint16_t LastCode = 0xFFFE;  // the one behind it ends every subtable
  // Must come before the cut below, which would turn a range of 0xFFFF alone into one that ends
  // before it starts.
  std::erase_if(ranges.Edit(), [](const SCodeRange& range) { return range.first > LastCode; });
  for (SCodeRange& range : ranges.Edit()) range.last = std::min(range.last, LastCode);
  SortRanges(ranges);
  MergeRanges(ranges);

  const CCodeRanges all(ranges.begin(), ranges.end());
  CCMapSubTable built = MakeFormat4(all, map, 0);
  // Filling small gaps with glyph 0 saves segments: three entries take six bytes, a segment takes
  // eight.
  if (!built.Fits()) built = MakeFormat4(all, map, ShortGap);
  if (!built.Fits()) return false;
  map = std::move(built);
  return true;
}

bool RebuildSubtable(CRangeArray& ranges, CCMapSubTable& map) {
  if (map.format == 0 && BuildFormat0(ranges, map)) return true;
  // Needed for BuildFormat6, which does not sort by itself.
  SortRanges(ranges);
  MergeRanges(ranges);
  return ((map.format == 0 || map.format == 6) && BuildFormat6(ranges, map)) || BuildFormat4(ranges, map);
}

bool SetWindowsMap(TTF::CTTF& font, CRangeArray& ranges) {
  CCMapSubTable map = CCMapSubTable::MakeWindows(IsSymbolRangeList(ranges) ? TTF::WindowsSymbol : TTF::WindowsUnicode);
  if (!BuildFormat4(ranges, map)) return false;
  font.SetCharacterMaps({std::move(map)});
  return true;
}

}  // namespace PDF
