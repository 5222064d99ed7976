// Check and repair of TrueType fonts.
//
// Embedded fonts are often inconsistent. What a renderer needs is made consistent here; glyphs that lie in disorder are
// laid out anew, so that each one is a block of its own. All glyphs are looked at in one pass that stores no points.
#include <algorithm>
#include <climits>
#include <cstring>
#include <numeric>
#include <tuple>

#include "bse/trace.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

constexpr uint32_t HeadSize = 54, HheaSize = 36, MaxpSize = 6;
constexpr uint16_t InvalidFormat = 0xFFFF;
constexpr uint32_t Backwards = 0xFFFF;  // length of a glyph that ends before it begins
constexpr int MaxCoordinate = 32000;
constexpr int MaxComponentDepth = 64;
constexpr uint32_t ShortOffsetLimit = 0x20000;

bool Reject(const char* message) {
  BSE::Trace("E", "TTF", "%s", message);
  return false;
}

void Add(int& sum, int value) {
  if (__builtin_add_overflow(sum, value, &sum)) sum = INT_MAX;
}

// Raises a limit of maxp to what a glyph needs.
void Raise(CTTF& font, uint16_t& limit, int value, const char* message) {
  if (value <= limit) return;
  BSE::Trace("I", "TTF", "%s", message);
  limit = uint16_t(std::min(value, 0xFFFF));
  font.maxp.MarkChanged();
  font.repaired = true;
}

// What the check wants to know of a glyph.
struct CGlyphInfo {
  bool sound = false;
  uint32_t size = 0;  // bytes that its data really take
  int contours = 0;   // -1 for composites
  int points = 0;
  int instructionLength = 0;
  int badComponent = -1;  // first one that refers to no glyph
  int16_t box[4] = {};
};

class CGlyphReader {
public:
  CGlyphReader(const CGlyf& glyf, uint32_t offset)
      : m_begin(glyf.GetData() + offset), m_next(m_begin), m_end(glyf.GetData() + glyf.GetLength()) {}

  CGlyphInfo Read(int glyphCount) {
    CGlyphInfo info;
    if (m_end - m_next < 10) return info;
    info.contours = int16_t(Get16());
    for (int16_t& side : info.box) side = int16_t(Get16());
    if (info.contours < -1) {
      BSE::Trace("E", "TTF", "Invalid numberOfContours.");
      return info;
    }
    info.sound = info.contours < 0 ? ReadComponents(info, glyphCount) : !info.contours || ReadSimple(info);
    info.sound &= !m_beyond;
    info.size = uint32_t(m_next - m_begin);
    return info;
  }

private:
  int Get8() {
    if (m_next < m_end) return *m_next++;
    m_beyond = true;
    return 0;
  }
  int Get16() {
    const int high = Get8();
    return high << 8 | Get8();
  }
  void Skip(int64_t count) {
    if (count > m_end - m_next)
      m_beyond = true;
    else
      m_next += count;
  }

  void SkipInstructions(CGlyphInfo& info) {
    const int length = Get16();
    if (length > m_end - m_next) {
      BSE::Trace("I", "TTF", "Instruction length exceeds table length.");
      return;
    }
    info.instructionLength = length;
    m_next += length;
  }

  bool ReadComponents(CGlyphInfo& info, int glyphCount) {
    int all = 0, flags;
    int number = 0;
    do {
      flags = Get16();
      all |= flags;
      const int glyph = Get16();
      if (glyph >= glyphCount && info.badComponent < 0) {
        BSE::Trace("D", "TTF", "Invalid component %d: glyphIndex %d out of range.", number, glyph);
        info.badComponent = number;
      }
      Skip((flags & CGlyf::ArgsAreWords ? 4 : 2) + (flags & CGlyf::HasScale      ? 2
                                                    : flags & CGlyf::HasXYScale  ? 4
                                                    : flags & CGlyf::HasTwoByTwo ? 8
                                                                                 : 0));
      ++number;
    } while (flags & CGlyf::MoreComponents && !m_beyond);
    if (all & CGlyf::HasInstructions) SkipInstructions(info);
    return true;
  }

  bool ReadSimple(CGlyphInfo& info) {
    int last = 0;
    for (int i = 0; i < info.contours; ++i) {
      const int end = Get16();
      if (end < last) return Reject("Invalid end points.");
      last = end;
    }
    SkipInstructions(info);
    info.points = last + 1;
    // Each flag tells how many bytes the coordinates of its point take.
    int64_t size = 0;
    for (int left = info.points; left > 0 && !m_beyond;) {
      const int flag = Get8();
      const int run = 1 + (flag & 0x08 ? Get8() : 0);
      if (run > left) return Reject("Invalid repeat count");
      left -= run;
      size += run * ((flag & 0x02 ? 1 : flag & 0x10 ? 0 : 2) + (flag & 0x04 ? 1 : flag & 0x20 ? 0 : 2));
    }
    Skip(size);
    return true;
  }

  const unsigned char* m_begin;
  const unsigned char* m_next;
  const unsigned char* m_end;
  bool m_beyond = false;
};

}  // namespace

class CGlyphCheck {
public:
  explicit CGlyphCheck(CTTF& font) : m_font(font) {}

  bool Check(bool checkGlyphs) {
    if (!ReadOffsets()) return false;
    if (checkGlyphs && !(CheckGlyphs() && CheckComposites())) return false;
    if (checkGlyphs) CheckBox();
    if (!m_allGood) Recover();
    return true;
  }

private:
  struct CPlace {
    uint32_t offset, length;
  };
  enum { Unmeasured = -1, Measuring = -2 };  // instead of the number of points of a composite

  bool ReadOffsets();
  void SortPlaces();
  bool CheckGlyphs();
  void CheckGlyph(int glyph);
  void ReplaceByFirst(int glyph);
  bool CheckComposites();
  struct CTotals {
    int components = 0, contours = 0, points = 0, depth = 0;
  };
  bool Measure(int glyph, int depth, CTotals& totals);
  void CheckBox();
  void Recover();

  CTTF& m_font;
  std::vector<CPlace> m_places;
  std::vector<int> m_points, m_contours, m_composites;
  int m_box[4] = {};
  bool m_allGood = true;
  bool m_anyFailed = false, m_anySimple = false;
};

bool CGlyphCheck::ReadOffsets() {
  CHead& head = m_font.head;
  const CTTF_loca& loca = m_font.loca;
  const CGlyf& glyf = m_font.glyf;
  if (head.indexToLocFormat < 0 || head.indexToLocFormat > 1) {
    BSE::Trace("E", "TTF", "Invalid loca table format %d.", head.indexToLocFormat);
    head.indexToLocFormat = 1;
    head.MarkChanged();
    m_font.repaired = true;
  }
  const bool isLong = head.indexToLocFormat;
  const uint32_t entryCount = loca.GetLength() / (isLong ? 4 : 2);
  uint16_t& glyphCount = m_font.maxp.numGlyphs;
  if (entryCount < glyphCount + 1u) {
    BSE::Trace("E", "TTF", "loca table too small.");
    // The last offset begins a glyph too; its end is then that of the table.
    glyphCount = uint16_t(entryCount);
    m_font.maxp.MarkChanged();
    m_font.repaired = true;
    m_allGood = false;
    if (entryCount < 2) return false;
    m_font.hmtx.SetCount(glyphCount);
    if (m_font.hhea.numberOfHMetrics > glyphCount) m_font.hhea.numberOfHMetrics = glyphCount;
    m_font.hhea.MarkChanged();
    m_font.hmtx.MarkChanged();
  }

  const uint32_t size = glyf.GetLength();
  m_places.resize(glyphCount);
  bool ascending = true;
  uint32_t offset = loca.GetOffset(0, isLong);
  for (uint32_t i = 0; i < glyphCount; ++i) {
    const uint32_t next = i + 1 < entryCount ? loca.GetOffset(i + 1, isLong) : std::max(size, offset);
    CPlace& place = m_places[i];
    if (offset > size) {
      BSE::Trace("E", "TTF", "loca entry points outside glyph range.");
      place = {size, 0};
      m_allGood = false;
    } else if (next < offset) {
      place = {offset, Backwards};
      ascending = m_allGood = false;
    } else if (next > offset) {
      const unsigned char* p = glyf.GetData() + offset;
      const bool isEmpty = size - offset >= 2 && !p[0] && !p[1];
      const bool isStub = !i && !offset && next == 16 && size == 16;  // of a font without any outline
      if (isEmpty && !isStub) {
        BSE::Trace("D", "TTF", "Zero contour glyph.");
        m_allGood = false;
      }
      place = {offset, isEmpty && !isStub ? 0 : std::min(next, size) - offset};
      if (next > size) m_allGood = false;
    } else {
      place = {offset, 0};
    }
    offset = next;
  }
  if (!ascending) SortPlaces();
  return true;
}

// With offsets in disorder a glyph reaches up to whichever begins next.
void CGlyphCheck::SortPlaces() {
  BSE::Trace("E", "TTF", "loca table not in ascending order.");
  std::vector<uint32_t> offsets;
  offsets.reserve(m_places.size());
  for (const CPlace& place : m_places) offsets.push_back(place.offset);
  std::ranges::sort(offsets);
  const uint32_t size = m_font.glyf.GetLength();
  for (CPlace& place : m_places) {
    if (!place.length) continue;
    const auto next = std::ranges::upper_bound(offsets, place.offset);
    place.length = (next == offsets.end() ? size : std::min(*next, size)) - place.offset;
  }
}

void CGlyphCheck::ReplaceByFirst(int glyph) {
  m_places[glyph] = m_places[0];
  m_font.loca.glyphLengths[glyph] = m_font.loca.glyphLengths[0];
  m_allGood = false;
}

bool CGlyphCheck::CheckGlyphs() {
  const int count = int(m_places.size());
  m_points.assign(count, 0);
  m_contours.assign(count, 0);
  m_font.loca.glyphLengths.assign(count, 0);
  for (int glyph = 0; glyph < count; ++glyph)
    if (m_places[glyph].length) CheckGlyph(glyph);
  return !m_anyFailed || m_anySimple;
}

void CGlyphCheck::CheckGlyph(int glyph) {
  CPlace& place = m_places[glyph];
  const CGlyphInfo info = CGlyphReader(m_font.glyf, place.offset).Read(int(m_places.size()));
  if (!info.sound) {
    BSE::Trace("E", "TTF", "Unable to load glyph %d.", glyph);
    m_anyFailed = true;
    m_allGood = false;
    if (glyph && info.contours != -1)
      ReplaceByFirst(glyph);
    else
      place.length = 0;
    return;
  }
  m_font.loca.glyphLengths[glyph] = info.size;
  const bool fits = info.size <= place.length;
  if (!fits) {
    BSE::Trace("D", "TTF", "Glyph larger than indicated by loca table.");
    place.length = info.size;
    m_allGood = false;
  }
  Cmaxp& maxp = m_font.maxp;
  if (info.contours >= 0) {
    Raise(m_font, maxp.maxPoints, info.points, "Number of points > maxPoints.");
    Raise(m_font, maxp.maxContours, info.contours, "numberOfContours > maxContours.");
    m_points[glyph] = info.points;
    m_contours[glyph] = info.contours;
    if (glyph && fits) m_anySimple = true;
  } else if (info.badComponent >= 0) {
    ReplaceByFirst(glyph);
    return;
  } else {
    m_points[glyph] = Unmeasured;
    m_composites.push_back(glyph);
  }
  Raise(m_font, maxp.maxSizeOfInstructions, info.instructionLength, "Instruction length > maxSizeOfInstructions.");
  for (int i : {0, 1}) m_box[i] = std::min<int>(m_box[i], info.box[i]);
  for (int i : {2, 3}) m_box[i] = std::max<int>(m_box[i], info.box[i]);
}

bool CGlyphCheck::CheckComposites() {
  Cmaxp& maxp = m_font.maxp;
  for (int glyph : m_composites) {
    CTotals totals;
    if (!Measure(glyph, 0, totals)) {
      BSE::Trace("E", "TTF", "Invalid composite glyph %d", glyph);
      m_places[glyph].length = 0;
      m_font.loca.glyphLengths[glyph] = 0;
      m_points[glyph] = m_contours[glyph] = 0;
      m_allGood = false;
      continue;
    }
    if (totals.contours > maxp.maxCompositeContours)
      BSE::Trace("E", "TTF", "Invalid composite glyph %d: Number of componentContours > maxComponentContours.", glyph);
    Raise(m_font, maxp.maxCompositeContours, totals.contours, "Number of componentContours > maxComponentContours.");
    Raise(m_font, maxp.maxComponentElements, totals.components, "Number of components > maxComponentElements.");
    Raise(m_font, maxp.maxCompositePoints, totals.points, "Number of componentPoints > maxComponentPoints.");
    Raise(m_font, maxp.maxComponentDepth, totals.depth, "Component depth > maxComponentDepth.");
  }
  return true;
}

bool CGlyphCheck::Measure(int glyph, int depth, CTotals& totals) {
  if (m_points[glyph] == Measuring) return Reject("Infinite recursion of composite glyphs.");
  if (depth > MaxComponentDepth) return Reject("Composite glyphs nested too deeply.");
  if (m_points[glyph] == Unmeasured) {
    m_points[glyph] = Measuring;
    CTotals own;
    const unsigned char* p = m_font.glyf.GetData() + m_places[glyph].offset + 10;  // behind the header
    for (int flags = CGlyf::MoreComponents; flags & CGlyf::MoreComponents; ++own.components) {
      flags = p[0] << 8 | p[1];
      const int component = p[2] << 8 | p[3];
      p += 4 + (flags & CGlyf::ArgsAreWords ? 4 : 2) +
           (flags & CGlyf::HasScale      ? 2
            : flags & CGlyf::HasXYScale  ? 4
            : flags & CGlyf::HasTwoByTwo ? 8
                                         : 0);
      if (!Measure(component, depth + 1, own)) {
        m_points[glyph] = Unmeasured;
        return false;
      }
    }
    m_points[glyph] = own.points;
    m_contours[glyph] = own.contours;
    totals.components = own.components;
    totals.depth = std::max(totals.depth, own.depth);
  }
  Add(totals.points, m_points[glyph]);
  Add(totals.contours, m_contours[glyph]);
  totals.depth = std::max(totals.depth, depth);
  return true;
}

void CGlyphCheck::CheckBox() {
  CHead& head = m_font.head;
  bool changed = false;
  auto widen = [&](int16_t& side, int value, bool isWrong) {
    if (!isWrong || side == value) return;
    side = int16_t(value);
    changed = true;
  };
  widen(head.xMax, m_box[2], head.xMax < m_box[2] || head.xMax > MaxCoordinate);
  widen(head.yMax, m_box[3], head.yMax < m_box[3] || head.yMax > MaxCoordinate);
  widen(head.xMin, m_box[0], head.xMin > m_box[0] || head.xMin < -MaxCoordinate);
  widen(head.yMin, m_box[1], head.yMin > m_box[1] || head.yMin < -MaxCoordinate);
  if (changed) head.MarkChanged();
}

// Lays out all glyphs anew, one after the other.
void CGlyphCheck::Recover() {
  BSE::Trace("D", "TTF", "Recover loca / glyf table.");
  const CGlyf& old = m_font.glyf;
  const uint64_t limit = std::min<uint64_t>(4 * uint64_t(old.GetLength()) + (1 << 20), UINT32_MAX - 3);
  uint64_t total = 0;
  for (CPlace& place : m_places) {
    place.length = std::min(place.length, old.GetLength() - place.offset);
    const uint64_t length = (uint64_t(place.length) + 3) & ~uint64_t(3);
    if (total + length > limit)
      place.length = 0;  // many glyphs share the same data
    else
      total += length;
  }
  CHead& head = m_font.head;
  if (total >= ShortOffsetLimit && !head.indexToLocFormat) {
    head.indexToLocFormat = 1;
    head.MarkChanged();
  }
  const size_t size = std::max<uint64_t>(total, 16), entrySize = head.indexToLocFormat ? 4 : 2;
  std::shared_ptr<unsigned char[]> glyphs(new unsigned char[size]());
  std::shared_ptr<unsigned char[]> offsets(new unsigned char[entrySize * (m_places.size() + 1)]);
  unsigned char* entry = offsets.get();
  uint32_t position = 0;
  auto putOffset = [&] {
    const uint32_t value = entrySize == 4 ? position : position / 2;
    for (int shift = int(entrySize) * 8 - 8; shift >= 0; shift -= 8) *entry++ = uint8_t(value >> shift);
  };
  for (size_t i = 0; i < m_places.size(); ++i) {
    putOffset();
    const CPlace& place = m_places[i];
    if (place.length) memcpy(glyphs.get() + position, old.GetData() + place.offset, place.length);
    position += (place.length + 3) & ~3u;
    if (!i && !total) position = 16;  // the first glyph then is an empty one
  }
  putOffset();
  const unsigned char* glyphData = glyphs.get();
  const unsigned char* offsetData = offsets.get();
  m_font.glyf.Refer({std::move(glyphs), {glyphData, position}});
  m_font.loca.Refer({std::move(offsets), {offsetData, entrySize * (m_places.size() + 1)}});
  m_font.repaired = true;
}

namespace {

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

bool CheckHorizontalMetrics(CTTF& font) {
  Chhea& hhea = font.hhea;
  if (hhea.numberOfHMetrics > font.maxp.numGlyphs) {
    hhea.numberOfHMetrics = font.maxp.numGlyphs;
    hhea.MarkChanged();
    font.repaired = true;
  }
  if (font.hmtx.GetLength() < 4u * hhea.numberOfHMetrics || !font.hmtx.GetLength())
    return Reject("hmtx table missing.");
  CheckMetricLength(font, font.hmtx, hhea.numberOfHMetrics, "hmtx table too short.");
  return true;
}

void CheckVerticalMetrics(CTTF& font) {
  Cvhea& vhea = font.vhea;
  if (!vhea.GetLength()) return;
  if (vhea.numOfLongVerMetrics > font.maxp.numGlyphs) {
    vhea.numOfLongVerMetrics = font.maxp.numGlyphs;
    vhea.MarkChanged();
  }
  if (font.vmtx.GetLength() < 4u * vhea.numOfLongVerMetrics) {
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

bool IsDamaged(const CCMapSubTable& map) {
  if (map.format == 4 && map.segments.empty()) {
    BSE::Trace("I", "TTF", "empty format 4 cmap.");
    return true;
  }
  if (map.format == 4)
    for (size_t i = 0; i + 1 < map.segments.size(); ++i)
      if (map.segments[i].startCode > map.segments[i].endCode) {
        BSE::Trace("I", "TTF", "invalid startCount and endCount in format 4 cmap.");
        return true;
      }
  if (map.format > 14) {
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
    if (IsDamaged(map)) {
      map.format = InvalidFormat;
      disorder = true;
    }
    if (map.platformID != 0 && map.platformID != 3 && !(map.platformID == 1 && map.encodingID == 0))
      BSE::Trace("I", "TTF", "Unknown cmap platform %d / encoding %d.", map.platformID, map.encodingID);
    else if (map.format == 0 || map.format == 4 || map.format == 6)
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
  if (head.GetLength() < HeadSize) return Reject("head table missing.");
  if (hhea.GetLength() < HheaSize) return Reject("hhea table missing.");
  if (maxp.GetLength() < MaxpSize) return Reject("maxp table missing.");
  if (head.magicNumber != 0x5F0F3CF5) return Reject("head magicNumber wrong.");
  if (!CheckHorizontalMetrics(*this)) return false;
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
  return CGlyphCheck(*this).Check(checkGlyphs);
}

}  // namespace TTF
