/*
 * Decodes tables of fixed layout and the glyph metrics into fields, and builds the bytes again
 * from those fields. A layout is stated once as a field list that CReader or CWriter visits, so
 * both directions keep the same order, and the C++ type of a field sets its width in the file.
 * Metrics depend on counts in other tables: maxp and hhea or vhea have to be parsed before hmtx or
 * vmtx. Serialising metrics may lower the count in their header, which is refreshed afterwards.
 */
#include "font/truetype/tables.h"

#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "font/truetype/cmap.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

// Fields in the order of the table, read or written by one list.
class CReader {
public:
  // Starts at the first byte, so a table read in several parts needs one reader for all of them; a
  // second one would begin again.
  explicit CReader(CTable& table) : m_table(table) { table.position = 0; }
  void operator()(auto&... fields) { (Read(fields), ...); }

private:
  void Read(uint8_t& field) { field = m_table.GetByte(); }
  void Read(char& field) { field = char(m_table.GetByte()); }
  void Read(uint16_t& field) { field = m_table.ReadUInt16(); }
  void Read(int16_t& field) { field = m_table.ReadInt16(); }
  void Read(uint32_t& field) { field = m_table.ReadUInt32(); }
  void Read(int32_t& field) { field = int32_t(m_table.ReadUInt32()); }
  template <class T, size_t N>
  void Read(T (&fields)[N]) {
    for (T& field : fields) Read(field);
  }

  CTable& m_table;
};

class CWriter {
public:
  // Sets the length before writing, because PutByte drops what lies past it. A field list longer
  // than the given length loses its last fields with no more than a trace.
  CWriter(CTable& table, uint32_t length) : m_table(table) {
    table.SetLength(length);
    table.position = 0;
  }
  void operator()(const auto&... fields) { (Write(fields), ...); }

private:
  void Write(uint8_t field) { m_table.PutByte(field); }
  void Write(char field) { m_table.PutByte(uint8_t(field)); }
  void Write(uint16_t field) { m_table.WriteUInt16(field); }
  void Write(int16_t field) { m_table.WriteUInt16(uint16_t(field)); }
  void Write(uint32_t field) { m_table.WriteUInt32(field); }
  void Write(int32_t field) { m_table.WriteUInt32(uint32_t(field)); }
  template <class T, size_t N>
  void Write(const T (&fields)[N]) {
    for (const T& field : fields) Write(field);
  }

  CTable& m_table;
};

void Fields(CHead& t, auto&& visit) {
  visit(t.version, t.fontRevision, t.checkSumAdjustment, t.magicNumber, t.flags, t.unitsPerEm, t.created, t.modified,
        t.xMin, t.yMin, t.xMax, t.yMax, t.macStyle, t.lowestRecPPEM, t.fontDirectionHint, t.indexToLocFormat,
        t.glyphDataFormat);
}

void Fields(Chhea& t, auto&& visit) {
  visit(t.version, t.ascender, t.descender, t.lineGap, t.advanceWidthMax, t.minLeftSideBearing, t.minRightSideBearing,
        t.xMaxExtent, t.caretSlopeRise, t.caretSlopeRun, t.caretOffset, t.reserved, t.metricDataFormat,
        t.numberOfHMetrics);
}

void Fields(Cvhea& t, auto&& visit) {
  visit(t.version, t.ascender, t.descender, t.lineGap, t.advanceHeightMax, t.minTopSideBearing, t.minBottomSideBearing,
        t.yMaxExtent, t.caretSlopeRise, t.caretSlopeRun, t.caretOffset, t.reserved, t.metricDataFormat,
        t.numOfLongVerMetrics);
}

void Limits(Cmaxp& t, auto&& visit) {
  visit(t.maxPoints, t.maxContours, t.maxCompositePoints, t.maxCompositeContours, t.maxZones, t.maxTwilightPoints,
        t.maxStorage, t.maxFunctionDefs, t.maxInstructionDefs, t.maxStackElements, t.maxSizeOfInstructions,
        t.maxComponentElements, t.maxComponentDepth);
}

// Comes to 68 bytes: 16 two-byte fields, panose with 10, ulUnicodeRange with 16, achVendID with 4
// and three more two-byte fields. The groups below follow at bytes 68, 78 and 86.
void FirstFields(COS_2& t, auto&& visit) {
  visit(t.version, t.xAvgCharWidth, t.usWeightClass, t.usWidthClass, t.fsType, t.ySubscriptXSize, t.ySubscriptYSize,
        t.ySubscriptXOffset, t.ySubscriptYOffset, t.ySuperscriptXSize, t.ySuperscriptYSize, t.ySuperscriptXOffset,
        t.ySuperscriptYOffset, t.yStrikeoutSize, t.yStrikeoutPosition, t.sFamilyClass, t.panose, t.ulUnicodeRange,
        t.achVendID, t.fsSelection, t.usFirstCharIndex, t.usLastCharIndex);
}
void TypoFields(COS_2& t, auto&& visit) {
  visit(t.sTypoAscender, t.sTypoDescender, t.sTypoLineGap, t.usWinAscent, t.usWinDescent);
}
void CodePages(COS_2& t, auto&& visit) { visit(t.ulCodePageRange1, t.ulCodePageRange2); }
void LastFields(COS_2& t, auto&& visit) {
  visit(t.sxHeight, t.sCapHeight, t.usDefaultChar, t.usBreakChar, t.usMaxContext);
}

// Metrics of all glyphs: the first ones with an advance each, the others with their side bearing only.
bool ParseMetrics(CTable& table, std::vector<SMetric>& metrics, int count, int glyphCount) {
  // count must not exceed glyphCount, since the first loop indexes metrics by it; both callers
  // clamp it. An empty table leaves no metrics at all.
  metrics.clear();
  if (!table.GetLength()) return false;
  metrics.resize(glyphCount);
  table.position = 0;
  const uint32_t length = table.GetLength();
  int i = 0;
  for (; i < count && table.position < length; ++i) {
    metrics[i].advance = table.ReadUInt16();
    metrics[i].sideBearing = table.ReadInt16();
  }
  if (!i) return true;
  for (; i < glyphCount; ++i) {
    // Copies the last advance onward; a bearing missing at the table's end repeats too. With count
    // 2 and 5 glyphs, a whole table has 2 * 4 + 3 * 2 = 14 bytes.
    metrics[i] = metrics[i - 1];
    if (table.position < length) metrics[i].sideBearing = table.ReadInt16();
  }
  return true;
}

// Fonts may claim more advances than they have glyphs.
void SerializeMetrics(CTable& table, const std::vector<SMetric>& metrics, uint16_t& count) {
  // Written through the reference into the header, so that it matches the advances written. Count
  // 7 with 5 metrics becomes 5, and the table takes 2 * (5 + 5) = 20 bytes.
  count = uint16_t(std::min<size_t>(count, metrics.size()));
  CWriter write(table, uint32_t(2 * (count + metrics.size())));
  for (int i = 0; i < int(metrics.size()); ++i) {
    if (i < count) write(metrics[i].advance);
    write(metrics[i].sideBearing);
  }
}

}  // namespace

int16_t RoundToUnits(double value) {
  // Halves go up: 2.5 gives 3 and -2.5 gives -2. The range is symmetric, so -32768 never results,
  // and NaN, which clamp would let through, gives 0.
  return std::isnan(value) ? 0 : int16_t(std::clamp<double>(std::floor(value + 0.5), -INT16_MAX, INT16_MAX));
}

uint16_t RoundToAdvance(double value) { return value > 0 ? uint16_t(std::min<double>(value + 0.5, UINT16_MAX)) : 0; }

SBox SBox::Union(const SBox& other) const {
  return {std::min(xMin, other.xMin), std::min(yMin, other.yMin), std::max(xMax, other.xMax),
          std::max(yMax, other.yMax)};
}

void CHead::SetBox(const SBox& box) {
  xMin = box.xMin;
  yMin = box.yMin;
  xMax = box.xMax;
  yMax = box.yMax;
}

void Chhea::Include(const SMetric& metric, const std::optional<SBox>& box) {
  advanceWidthMax = std::max(advanceWidthMax, metric.advance);
  if (!box) return;
  // Reckoned as int, as the sum may leave the range of int16_t. Advance 600, bearing 50 and a box
  // from 50 to 550 give extent 550 and right bearing 50.
  const int extent = metric.sideBearing + box->xMax - box->xMin;
  minLeftSideBearing = std::min(minLeftSideBearing, metric.sideBearing);
  minRightSideBearing = std::min(minRightSideBearing, RoundToUnits(metric.advance - extent));
  xMaxExtent = std::max(xMaxExtent, RoundToUnits(extent));
}

bool CHead::Parse(CTTF*) {
  if (!GetLength()) {
    unitsPerEm = 0;
    return false;
  }
  Fields(*this, CReader(*this));
  return true;
}

bool CHead::Serialize(CTTF*) {
  Fields(*this, CWriter(*this, Size));
  return true;
}

bool Chhea::Parse(CTTF*) {
  // Reset first, so that a font without this table does not keep the count of one read earlier.
  numberOfHMetrics = 0;
  if (!GetLength()) return false;
  Fields(*this, CReader(*this));
  return true;
}

bool Chhea::Serialize(CTTF*) {
  Fields(*this, CWriter(*this, Chhea::Size));
  return true;
}

bool Cvhea::Parse(CTTF*) {
  numOfLongVerMetrics = 0;
  if (!GetLength()) return false;
  Fields(*this, CReader(*this));
  return true;
}

bool Cvhea::Serialize(CTTF*) {
  if (!numOfLongVerMetrics) {
    SetLength(0);
    return false;
  }
  Fields(*this, CWriter(*this, Chhea::Size));
  return true;
}

bool Cmaxp::Parse(CTTF* font) {
  numGlyphs = 0;
  if (!GetLength()) return false;
  CReader read(*this);
  read(version, numGlyphs);
  if (version != FullVersion && version != ShortVersion) {
    BSE::Trace("E", "TTF", "Invalid maxp version 0x%08X.", version);
    // Goes by the length, then by the number: version 0 with 32 bytes counts as full, with 6 bytes
    // as short. Numbers above FullVersion count as full even in a short table, whose missing
    // limits read as zeros.
    version = GetLength() >= FullSize || version > FullVersion ? FullVersion : ShortVersion;
    font->repaired = true;
  }
  if (version == FullVersion) Limits(*this, read);
  return true;
}

bool Cmaxp::Serialize(CTTF*) {
  const bool full = version == FullVersion;
  CWriter write(*this, full ? FullSize : MinSize);
  write(version, numGlyphs);
  if (full) Limits(*this, write);
  return true;
}

bool COS_2::Parse(CTTF*) {
  if (!GetLength()) return false;
  CReader read(*this);
  FirstFields(*this, read);
  // The length, not the version, decides which groups are read. Clearing them first keeps values
  // of an earlier font out of groups that this table lacks: 80 bytes give the typographic fields,
  // while code pages and the last fields stay 0.
  auto clear = [](auto&... fields) { ((fields = 0), ...); };
  TypoFields(*this, clear);
  CodePages(*this, clear);
  LastFields(*this, clear);
  if (GetLength() >= Sizes[0]) TypoFields(*this, read);
  if (GetLength() >= Sizes[1]) CodePages(*this, read);
  if (GetLength() >= Sizes[2]) LastFields(*this, read);
  return true;
}

bool COS_2::Serialize(CTTF*) {
  version = std::min<uint16_t>(version, 4);  // later ones have more fields
  // Version 0 takes 78 bytes, 1 takes 86, and 2 to 4 share the 96 of the last entry.
  CWriter write(*this, Sizes[std::min<int>(version, 2)]);
  FirstFields(*this, write);
  TypoFields(*this, write);
  if (version > 0) CodePages(*this, write);
  if (version > 1) LastFields(*this, write);
  return true;
}

void COS_2::SetCharIndexRange(const CCMapSubTable& map) {
  if (map.format == 0 || map.format == 6) {
    usFirstCharIndex = map.firstCode;
    usLastCharIndex = uint16_t(map.firstCode + map.glyphs.size() - 1);
    return;
  }
  // Format 4 closes with a segment for 0xFFFF, so the last one is passed over. If nothing precedes
  // it, both ends become 0xFFFF.
  const auto& segments = map.segments;
  usFirstCharIndex = segments.size() < 2 ? 0xFFFF : segments.front().startCode;
  usLastCharIndex = segments.size() < 2 ? 0xFFFF : segments[segments.size() - 2].endCode;
}

bool Chmtx::Parse(CTTF* font) {
  const int glyphCount = font->maxp.numGlyphs;
  return ParseMetrics(*this, metrics, std::min<int>(font->hhea.numberOfHMetrics, glyphCount), glyphCount);
}

bool Chmtx::Serialize(CTTF* font) {
  SerializeMetrics(*this, metrics, font->hhea.numberOfHMetrics);
  font->Refresh(font->hhea);
  return true;
}

bool Cvmtx::Parse(CTTF* font) {
  const int glyphCount = font->maxp.numGlyphs;
  // A reference, so the clamp lowers the header's own count, where hmtx clamps only a copy.
  uint16_t& count = font->vhea.numOfLongVerMetrics;
  if (GetLength()) count = std::min(count, uint16_t(glyphCount));
  return ParseMetrics(*this, metrics, count, glyphCount);
}

bool Cvmtx::Serialize(CTTF* font) {
  SerializeMetrics(*this, metrics, font->vhea.numOfLongVerMetrics);
  font->Refresh(font->vhea);
  return true;
}

}  // namespace TTF
