/*
 * Reads the widths, vertical metrics and glyph numbers of a CIDFont from its dictionary. The
 * defaults are taken at construction; W and W2 become sorted ranges when first needed, and added
 * ranges are laid over these without touching the dictionary. Lookups search the ranges and fall
 * back to the defaults. The glyph table combines CIDToGIDMap with the order of glyphs in a CFF
 * program.
 */
#include <algorithm>

#include "bse/big_endian.h"
#include "bse/work_limit.h"
#include "font/cmap/range_array.h"
#include "font/encoding/encoding.h"
#include "font/pdf/composite_font.h"
#include "font/program/font_program.h"

namespace PDF {

namespace {

double GetNumber(const CObjectPtr& object, double standard) {
  return object->IsNumber() ? object->GetRealValue() : standard;
}

double ReadWidth(const CObject& array, int index) { return array[index]->GetRealValue(); }

// The order in W2 is the vertical advance, then x and y of the position vector.
CVerticalMetrics ReadVerticalMetrics(const CObject& array, int index) {
  return {ReadWidth(array, index), ReadWidth(array, index + 1), ReadWidth(array, index + 2)};
}

// Reads /W or /W2: "first [value value ...]" and "first last value", where a value takes `size` numbers. Later entries
// replace earlier ones.
template <class T>
std::vector<CCIDFont::SRange<T>> ReadRanges(const CObject& array, int size, T (*readValue)(const CObject&, int)) {
  // For W, "1 [500 600] 10 20 700" gives CID 1 the width 500, CID 2 600, and CIDs 10 to 20 700.
  std::vector<CCIDFont::SRange<T>> ranges;
  const auto add = [&](int64_t first, int64_t last, const T& value) {
    // Clamping comes before the casts to 16 bits, which would wrap: -5 to 3 becomes 0 to 3.
    // Reversed ranges add nothing.
    first = std::max<int64_t>(first, 0);
    last = std::min<int64_t>(last, MaxCID);
    if (first <= last) OverlayRange(ranges, {uint16_t(first), uint16_t(last), value});
  };
  // Shared by all lists of the array, one for each value group; ranges do not use it up.
  int64_t budget = 4 * MaxCID;  // one list may be referred to any number of times
  // When the work limit refuses, reading stops and the ranges read so far are kept.
  const auto hasRoom = [] { return BSE::CWorkLimit::TakeRoom(sizeof(CCIDFont::SRange<T>)); };
  for (int i = 0, count = array.IsArray() ? array.GetSize() : 0; i + 1 < count && hasRoom();) {
    // The cap keeps ++cid from overflowing, and MaxCID + 1 is still dropped by `add`. A list that
    // starts at -2 loses two values and gives its third to CID 0.
    int64_t cid = std::min<int64_t>(array[i]->GetIntegerValue(), MaxCID + 1);
    const CObjectPtr second = array[i + 1];
    if (second->IsArray()) {
      // An incomplete group at the end is ignored: 7 numbers in a W2 list serve two CIDs.
      for (int at = 0, end = second->GetSize(); at + size <= end && budget > 0 && hasRoom();
           at += size, ++cid, --budget)
        add(cid, cid, readValue(*second, at));
      i += 2;
    } else {
      add(cid, second->GetIntegerValue(), readValue(array, i + 2));
      // Steps over first, last and the value: 3 entries in W, 5 in W2.
      i += 2 + size;
    }
  }
  return ranges;
}

// The glyph of each CID of a CFF program; empty for other programs, whose glyph numbers stand for CIDs.
std::vector<uint16_t> GetGlyphsOfCIDs(CFontProgram* program, bool symbolic) {
  if (!program || program->GetProgramType() != CFontProgram::CFFProgram) return {};
  return program->GetCodeToGlyphMap(program->GetCodeCount(false), symbolic, nullptr);
}

}  // namespace

// DW2 holds the y of the position vector first and the advance second.
CCIDFont::CCIDFont(CDocument* document, const PDF::CObjectPtr& dictionary)
    : CFont(document, dictionary),
      m_defaultWidth(GetNumber(dictionary["DW"], 1000)),
      m_defaultVy(GetNumber(dictionary["DW2"][0], 880)),
      m_defaultW1y(GetNumber(dictionary["DW2"][1], -1000)) {}

// The optional tells "not read yet" from "read and empty", so an absent W is not read again.
std::vector<CCIDFont::SRange<double>>& CCIDFont::GetWidthRanges() const {
  if (!m_widthRanges) m_widthRanges = ReadRanges(*Get("W"), 1, ReadWidth);
  return *m_widthRanges;
}

std::vector<CCIDFont::SRange<CVerticalMetrics>>& CCIDFont::GetVerticalRanges() const {
  if (!m_verticalRanges) m_verticalRanges = ReadRanges(*Get("W2"), 3, ReadVerticalMetrics);
  return *m_verticalRanges;
}

void CCIDFont::AddWidthRange(uint16_t first, uint16_t last, double width) {
  if (first <= last) OverlayRange(GetWidthRanges(), {first, last, width});
  // The cached widths may contain replaced values; GetWidths fills them anew.
  m_widths.clear();
}

// No cache to clear here, as vertical metrics are looked up each time.
void CCIDFont::AddVerticalRange(uint16_t first, uint16_t last, const CVerticalMetrics& metrics) {
  if (first <= last) OverlayRange(GetVerticalRanges(), {first, last, metrics});
}

double CCIDFont::GetWidth(uint32_t cid) const {
  const auto* range = FindRange(GetWidthRanges(), cid);
  return range ? range->value : m_defaultWidth;
}

const double* CCIDFont::GetWidths(uint32_t count) const {
  while (m_widths.size() < count) m_widths.push_back(GetWidth(m_widths.size()));
  // The vector only grows here, and growing may move it, so earlier pointers can become invalid.
  return count ? m_widths.data() : nullptr;
}

// Weighted by the CIDs in each range: 10 at 500 and 30 at 1000 give 35000 / 40 = 875. CIDs without
// a range do not count.
double CCIDFont::GetAverageWidth() const {
  double sum = 0, count = 0;
  for (const SRange<double>& range : GetWidthRanges()) {
    sum += range.value * (range.last - range.first + 1);
    count += range.last - range.first + 1;
  }
  // The check also avoids 0 / 0 when there are no ranges.
  return sum != 0 ? sum / count : m_defaultWidth;
}

CVerticalMetrics CCIDFont::GetVerticalMetrics(uint32_t cid) const {
  const auto* range = FindRange(GetVerticalRanges(), cid);
  // By default the origin is centred over the glyph: a width of 600 gives x = 300.
  return range ? range->value : CVerticalMetrics{m_defaultW1y, GetWidth(cid) / 2, m_defaultVy};
}

std::vector<uint16_t> CCIDFont::ReadGlyphTable() const {
  CFontProgram* program = GetFontProgram();
  std::vector<uint16_t> ownGlyphs = GetGlyphsOfCIDs(program, IsSymbolic());
  const FONT::CFontData map = FONT::CFontData::Read(Get("CIDToGIDMap")->OnGetDecodedStream(), 2 * (MaxCID + 1));
  // Without a usable stream, as with the name Identity, the program's own order applies.
  if (map.GetSize() < 2 || !BSE::CWorkLimit::TakeRoom(map.GetSize())) return ownGlyphs;
  // Without a program, any number below NoGlyph is kept.
  const int glyphCount = program ? program->GetGlyphCount() : NoGlyph;
  std::vector<uint16_t> table(map.GetSize() / 2);
  for (size_t cid = 0; cid < table.size(); ++cid) {
    uint16_t glyph = BSE::GetUInt16(map.GetData() + 2 * cid);
    // For a CFF program the mapped number is itself looked up as a CID; glyphs the program lacks
    // then become 0.
    if (glyph < ownGlyphs.size()) glyph = ownGlyphs[glyph];
    table[cid] = glyph < glyphCount ? glyph : 0;
  }
  return table;
}

// A result of 0 makes GetWidths return null.
uint32_t CCIDFont::CountCodes() const {
  if (const size_t count = GetGlyphTable().size()) return count;
  const CFontProgram* program = GetFontProgram();
  return program ? program->GetCodeCount(false) : 0;
}

}  // namespace PDF
