// Check and repair of TrueType fonts. Embedded ones are often inconsistent or lack tables: what a renderer needs is
// made consistent here.
#include <algorithm>
#include <tuple>

#include "bse/big_endian.h"
#include "bse/system/trace.h"
#include "font/truetype/glyph_check.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

constexpr uint16_t InvalidFormat = 0xFFFF, LastFormat = 14;

// Has the writer make a table from its fields.
void Rebuild(CTTF& font, uint32_t tag, CTable& table) {
  table.MarkChanged();
  font.SetTable(tag, &table);
  font.repaired = true;
}

// A wrong magic number alone does no harm, but it may tell that all fields are out of place.
bool CheckHead(const CHead& head) {
  if (head.GetLength() < CHead::Size) return Reject("head table missing.");
  if (head.magicNumber == CHead::MagicNumber) return true;
  Reject("head magicNumber wrong.");
  return head.version >> 16 == 1;
}

// The tables that only describe what loca and glyf hold can be made again.
void SupplyHeaders(CTTF& font) {
  if (font.hhea.GetLength() < Chhea::Size) {
    Reject("hhea table missing.");
    font.hhea.ascender = font.head.yMax;
    font.hhea.descender = font.head.yMin;
    font.hhea.numberOfHMetrics = 0;
    Rebuild(font, Tag("hhea"), font.hhea);
  }
  if (font.maxp.GetLength() < Cmaxp::MinSize) {
    Reject("maxp table missing.");
    const uint32_t entries = font.loca.GetLength() / (font.head.indexToLocFormat ? 4 : 2);
    font.maxp.numGlyphs = uint16_t(std::clamp<uint32_t>(entries, 1, UINT16_MAX) - 1);
    Rebuild(font, Tag("maxp"), font.maxp);
    font.hmtx.Parse(&font);
  }
}

// Metrics that say less than they should are rebuilt from what was read of them.
template <class Metrics>
void CheckMetricLength(CTTF& font, Metrics& table, uint32_t count, const char* message) {
  const uint32_t expected = 2 * (count + font.maxp.numGlyphs);
  if (table.GetLength() < expected) {
    BSE::Trace("I", "TTF", "%s", message);
    table.MarkChanged();
    font.repaired = true;
  } else {
    table.SetLength(expected);
  }
}

// Glyphs whose metrics are lost get the side bearing that leaves them where they are drawn. PDF fonts have their own
// widths.
void SupplyHorizontalMetrics(CTTF& font) {
  constexpr uint32_t LeftOffset = 2;  // of xMin in a glyph
  const uint32_t count = font.maxp.numGlyphs,
                 kept = std::min<uint32_t>(font.hmtx.GetLength() / 4, font.hhea.numberOfHMetrics);
  font.hmtx.SetCount(count);
  for (uint32_t glyph = kept; glyph < count; ++glyph) {
    const uint64_t left = uint64_t(font.loca.GetOffset(glyph, font.head.indexToLocFormat)) + LeftOffset;
    const bool hasBox = left + 2 <= font.glyf.GetLength();
    font.hmtx.metrics[glyph] = {uint16_t(font.head.unitsPerEm / 2),
                                int16_t(hasBox ? BSE::GetUInt16(font.glyf.GetData() + left) : 0)};
  }
  font.hhea.numberOfHMetrics = uint16_t(count);
  font.hhea.MarkChanged();
  Rebuild(font, Tag("hmtx"), font.hmtx);
}

void CheckHorizontalMetrics(CTTF& font) {
  Chhea& hhea = font.hhea;
  if (hhea.numberOfHMetrics > font.maxp.numGlyphs) {
    hhea.numberOfHMetrics = font.maxp.numGlyphs;
    hhea.MarkChanged();
    font.repaired = true;
  }
  if (!hhea.numberOfHMetrics || font.hmtx.GetLength() < 4u * hhea.numberOfHMetrics) {
    Reject("hmtx table missing.");
    return SupplyHorizontalMetrics(font);
  }
  CheckMetricLength(font, font.hmtx, hhea.numberOfHMetrics, "hmtx table too short.");
}

void CheckVerticalMetrics(CTTF& font) {
  Cvhea& vhea = font.vhea;
  if (!vhea.GetLength()) return;
  if (vhea.numOfLongVerMetrics > font.maxp.numGlyphs) {
    vhea.numOfLongVerMetrics = font.maxp.numGlyphs;
    vhea.MarkChanged();
  }
  if (vhea.GetLength() < Chhea::Size || font.vmtx.GetLength() < 4u * vhea.numOfLongVerMetrics) {
    Reject("vmtx table missing.");
    vhea.Clear();
    vhea.numOfLongVerMetrics = 0;
    font.vmtx.Clear();
    font.vmtx.metrics.clear();
    font.repaired = true;
    for (uint32_t tag : {Tag("vhea"), Tag("vmtx"), Tag("VORG"), Tag("vrt2")}) font.RemoveTable(tag);
    return;
  }
  CheckMetricLength(font, font.vmtx, vhea.numOfLongVerMetrics, "vmtx table too short.");
}

bool IsDamaged(const CCMapSubTable& map, bool isOnly) {
  if (map.format == 4 && map.segments.empty()) {
    BSE::Trace("I", "TTF", "empty format 4 cmap.");
    return true;
  }
  auto isBackwards = [](const CCMapSubTable::SSegment& segment) { return segment.startCode > segment.endCode; };
  if (map.format == 4 && std::any_of(map.segments.begin(), map.segments.end() - 1, isBackwards)) {
    BSE::Trace("I", "TTF", "invalid startCount and endCount in format 4 cmap.");
    if (!isOnly) return true;  // else its other segments are all that leads to the glyphs
  }
  if (map.format > LastFormat) {
    BSE::Trace("I", "TTF", "invalid cmap format %d.", map.format);
    return true;
  }
  return false;
}

void CheckCharacterMaps(CTTF& font) {
  auto& maps = font.cmap.subTables;
  if (maps.empty()) return;
  auto getOrder = [](const CCMapSubTable& map) {
    return std::tuple(map.format == InvalidFormat, map.platformID, map.encodingID, map.language);
  };
  bool anyKnown = false, disorder = false;
  for (size_t i = 0; i < maps.size(); ++i) {
    CCMapSubTable& map = maps[i];
    if (IsDamaged(map, maps.size() == 1)) {
      map.format = InvalidFormat;
      disorder = true;
    }
    if (map.platformID != UnicodePlatform && map.platformID != Windows && !map.Is(Macintosh, MacintoshRoman))
      BSE::Trace("I", "TTF", "Unknown cmap platform %d / encoding %d.", map.platformID, map.encodingID);
    else if (map.HasCommonFormat())
      anyKnown = true;
    else if (map.format != InvalidFormat)
      BSE::Trace("I", "TTF", "Unimplemented cmap format %d", map.format);
    if (i && std::tuple(map.platformID, map.encodingID, map.language) <
                 std::tuple(maps[i - 1].platformID, maps[i - 1].encodingID, maps[i - 1].language))
      disorder = true;
  }
  if (!anyKnown) BSE::Trace("I", "TTF", "cmap doesn't contain a known format.");
  if (!disorder) return;
  BSE::Trace("D", "TTF", "cmap records not sorted.");
  std::ranges::stable_sort(maps, {}, getOrder);
  std::erase_if(maps, [](const CCMapSubTable& map) { return map.format == InvalidFormat; });
  font.cmap.MarkChanged();
  font.repaired = true;
}

}  // namespace

bool CTTF::Check(bool checkGlyphs) {
  if (!CheckHead(head)) return false;
  if (sfntVersion == OpenTypeVersion) repaired = true;  // with TrueType outlines
  SupplyHeaders(*this);
  CheckHorizontalMetrics(*this);
  CheckVerticalMetrics(*this);
  CheckCharacterMaps(*this);
  if (OS_2.GetLength() && OS_2.GetLength() < COS_2::MinSize) {
    BSE::Trace("I", "TTF", "Invalid OS/2 table.");
    OS_2.MarkChanged();
    repaired = true;
  }
  if (post.GetLength() && post.GetLength() < CPost::HeaderSize) {
    BSE::Trace("I", "TTF", "Invalid post table.");
    post.MarkChanged();
    repaired = true;
  }
  return CheckGlyphLayout(*this, checkGlyphs);
}

}  // namespace TTF
