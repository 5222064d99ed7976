// All glyphs are looked at in one pass that stores no points.
#include "font/truetype/glyph_check.h"

#include <algorithm>
#include <array>

#include "bse/system/trace.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

using BSE::GetUInt16;

constexpr uint32_t StubSize = 16;       // of the one empty glyph in a font without any outline
// A mark that SortPlaces replaces by the real length. It must differ from zero, because places of
// length zero are passed over there.
constexpr uint32_t Backwards = 0xFFFF;  // length of a glyph that ends before it begins
// Short entries hold half an offset in 16 bits: 0x1FFFE is stored as 0xFFFF, while 0x20000 would
// need 0x10000, which no longer fits.
constexpr uint32_t ShortOffsetLimit = 0x20000;
constexpr int MaxCoordinate = 32000;
constexpr int MaxComponentDepth = 64;
constexpr int MaxParts = 4096;  // glyphs that a composite loads, all levels together
// Each part may run a million instructions, and each of these may move all points.
constexpr int MostHintedPoints = 2000, PointsForPart = 10;
// The font's own programs run as long, and may move all twilight points or skip whole programs with each instruction.
constexpr uint32_t MostTwilightPoints = 5000, MostProgramBytes = 100'000;

// Bytes of a component's record.
int GetComponentSize(int flags) {
  const int transform = flags & CGlyf::HasScale      ? 2
                        : flags & CGlyf::HasXYScale  ? 4
                        : flags & CGlyf::HasTwoByTwo ? 8
                                                     : 0;
  return 4 + (flags & CGlyf::ArgsAreWords ? 4 : 2) + transform;
}

// Bytes of a point's coordinates, by its flags.
constexpr auto PointSizes = [] {
  const auto getSize = [](bool isShort, bool isSame) { return isShort ? 1 : isSame ? 0 : 2; };
  std::array<uint8_t, 256> sizes{};
  for (int flag = 0; flag < 256; ++flag)
    sizes[flag] =
        getSize(flag & CGlyf::XShort, flag & CGlyf::XSame) + getSize(flag & CGlyf::YShort, flag & CGlyf::YSame);
  return sizes;
}();

// What the check wants to know of a glyph.
struct SGlyphInfo {
  bool sound = false;
  uint32_t size = 0;  // bytes that its data really take, or that were read of them
  int contours = 0;   // -1 for composites
  int points = 0;
  int instructionLength = 0;
  bool hasBadComponent = false;  // one that refers to no glyph
  int16_t box[4] = {};
};

// Walks over one glyph to find how many bytes it takes. The limit is the end of glyf and not the
// length from loca, so that a glyph that loca cuts short can still be measured. Has must be asked
// before bytes are read, as Get16 and the steps of m_next check nothing.
class CGlyphReader {
public:
  CGlyphReader(const CGlyf& glyf, uint32_t offset)
      : m_begin(glyf.GetData() + offset), m_next(m_begin), m_end(glyf.GetData() + glyf.GetLength()) {}

  SGlyphInfo Read(int glyphCount) {
    SGlyphInfo info;
    if (!Has(CGlyf::HeaderSize)) return info;
    info.contours = int16_t(Get16());
    for (int16_t& side : info.box) side = int16_t(Get16());
    if (info.contours < -1)
      Reject("Invalid numberOfContours.");
    else
      info.sound = info.contours < 0 ? ReadComponents(info, glyphCount) : !info.contours || ReadSimple(info);
    info.size = uint32_t(m_next - m_begin);
    return info;
  }

private:
  bool Has(int64_t count) const { return count <= m_end - m_next; }
  int Get16() {
    m_next += 2;
    return GetUInt16(m_next - 2);
  }

  // A length that runs past the table counts as zero and does not fail the glyph: reading goes on
  // right behind the length field.
  bool SkipInstructions(SGlyphInfo& info) {
    if (!Has(2)) return false;
    if (const int length = Get16(); Has(length))
      info.instructionLength = length;
    else
      BSE::Trace("I", "TTF", "Instruction length exceeds table length.");
    m_next += info.instructionLength;
    return true;
  }

  bool ReadComponents(SGlyphInfo& info, int glyphCount) {
    int all = 0;
    // Starting with MoreComponents set makes the loop read the first record. Each round moves on
    // by at least 6 bytes or fails, so a list without an end stops at the end of the table.
    for (int number = 0, flags = CGlyf::MoreComponents; flags & CGlyf::MoreComponents; ++number) {
      if (!Has(2) || !Has(GetComponentSize(flags = GetUInt16(m_next)))) return false;
      all |= flags;
      if (const int glyph = GetUInt16(m_next + 2); glyph >= glyphCount && !info.hasBadComponent) {
        BSE::Trace("D", "TTF", "Invalid component %d: glyphIndex %d out of range.", number, glyph);
        info.hasBadComponent = true;
      }
      m_next += GetComponentSize(flags);
    }
    return !(all & CGlyf::HasInstructions) || SkipInstructions(info);
  }

  bool ReadSimple(SGlyphInfo& info) {
    if (!Has(2 * info.contours)) return false;
    int last = 0;
    for (int i = 0; i < info.contours; ++i) {
      const int end = Get16();
      // End points may repeat but not fall: 3, 3, 7 make 8 points, while 3, 2 is refused.
      if (end < last) return Reject("Invalid end points.");
      last = end;
    }
    info.points = last + 1;
    return SkipInstructions(info) && SkipPoints(info.points);
  }

  // The flags of all points come before the coordinates, so the coordinate bytes are summed up
  // while the flags are read and then skipped at once. A repeat byte of 4 gives a run of 5 points;
  // with 3 points left that makes -2, and the glyph is refused.
  bool SkipPoints(int left) {
    int size = 0;
    while (left > 0) {
      if (!Has(1)) return false;
      const int flag = *m_next++;
      if (flag & CGlyf::Repeat && !Has(1)) return false;
      const int run = flag & CGlyf::Repeat ? 1 + *m_next++ : 1;
      left -= run;
      size += run * PointSizes[flag];
    }
    if (left < 0) return Reject("Invalid repeat count");
    if (!Has(size)) return false;
    m_next += size;
    return true;
  }

  const unsigned char* m_begin;
  const unsigned char* m_next;
  const unsigned char* m_end;
};

// Settles the number of glyphs, then their places, then their contents, and at last the new
// layout. The vectors are indexed by glyph, except m_composites, which lists glyph numbers. Places
// refer to the old glyf table until Recover copies from it.
class CGlyphCheck {
public:
  explicit CGlyphCheck(CTTF& font) : m_font(font) {}

  // The order matters. CheckOffsetCount may lower the number of glyphs by which ReadOffsets sizes
  // its lists, composites can be added up only after CheckGlyphs has seen their components, and
  // Recover comes last because it writes what the other steps left in m_places.
  bool Check(bool checkGlyphs) {
    if (!CheckOffsetCount()) return false;
    ReadOffsets();
    if (checkGlyphs) {
      if (!CheckGlyphs()) return false;
      CheckComposites();
      FindHugeGlyphs();
      CheckBox();
    }
    if (!m_allGood) Recover();
    return true;
  }

private:
  struct SPlace {
    uint32_t offset, length;
  };
  // Of a glyph with everything that it is made of.
  struct STotals {
    // Known is also the state of empty and dropped glyphs, with totals of zero. Measuring marks
    // the composites that GetCompositeStats is inside of, so meeting one again means that it
    // contains itself.
    enum EState : uint8_t { Known, Unmeasured, Measuring };
    uint16_t points = 0, contours = 0, parts = 0;
    uint8_t depth = 0;
    EState state = Known;
  };

  // Offsets may make all glyphs share the same data. Beyond this much, read or copied, they are left empty.
  uint64_t GetSizeLimit() const {
    return std::min<uint64_t>(4 * uint64_t(m_font.glyf.GetLength()) + (1 << 20), INT32_MAX);
  }

  bool CheckOffsetCount();
  void ReadOffsets();
  void SortPlaces();
  bool CheckGlyphs();
  void CheckGlyph(int glyph);
  void Raise(uint16_t& limit, int value, const char* message);
  void Drop(int glyph);
  void ReplaceByFirst(int glyph);
  void CheckComposites();
  bool GetCompositeStats(int glyph, int depth);
  void FindHugeGlyphs();
  void CheckBox();
  void Recover();

  CTTF& m_font;
  std::vector<SPlace> m_places;
  std::vector<STotals> m_totals;
  std::vector<int> m_composites;
  uint64_t m_bytesRead = 0;
  int m_box[4] = {};
  // Once false, glyf and loca are laid out anew. Changes to maxp and head alone leave it true.
  bool m_allGood = true;
  bool m_anyFailed = false, m_anySimple = false;
};

bool CGlyphCheck::CheckOffsetCount() {
  CHead& head = m_font.head;
  uint16_t& glyphCount = m_font.maxp.numGlyphs;
  if (head.indexToLocFormat < 0 || head.indexToLocFormat > 1) {
    BSE::Trace("E", "TTF", "Invalid loca table format %d.", head.indexToLocFormat);
    // The length of the table tells the format: with 100 glyphs, 202 bytes mean short entries, and
    // other lengths are taken as long.
    head.indexToLocFormat = m_font.loca.GetLength() != 2 * (glyphCount + 1u);
    head.MarkChanged();
    m_font.repaired = true;
  }
  const uint32_t entryCount = m_font.loca.GetLength() / (head.indexToLocFormat ? 4 : 2);
  if (entryCount > glyphCount) return glyphCount > 0;
  BSE::Trace("E", "TTF", "loca table too small.");
  // The last offset begins a glyph too; its end is then that of the table.
  glyphCount = uint16_t(entryCount);
  m_font.hmtx.SetCount(glyphCount);
  m_font.hhea.numberOfHMetrics = std::min(m_font.hhea.numberOfHMetrics, glyphCount);
  for (CTable* table : std::initializer_list<CTable*>{&m_font.maxp, &m_font.hhea, &m_font.hmtx}) table->MarkChanged();
  m_allGood = false;
  return entryCount >= 2;
}

void CGlyphCheck::ReadOffsets() {
  const bool isLong = m_font.head.indexToLocFormat;
  const uint32_t size = m_font.glyf.GetLength(), entryCount = m_font.loca.GetLength() / (isLong ? 4 : 2);
  m_places.resize(m_font.maxp.numGlyphs);
  m_font.loca.areLost.assign(m_places.size(), false);
  bool ascending = true;
  for (uint32_t i = 0, offset = m_font.loca.GetOffset(0, isLong), next; i < m_places.size(); ++i, offset = next) {
    // If the table lacks the closing entry, the last glyph reaches to the end of glyf. Taking the
    // larger value keeps an offset beyond that end from looking like one that runs backwards.
    next = i + 1 < entryCount ? m_font.loca.GetOffset(i + 1, isLong) : std::max(size, offset);
    SPlace& place = m_places[i] = {std::min(offset, size), 0};
    m_font.loca.areLost[i] = next > offset && offset >= size;
    if (offset > size) {
      BSE::Trace("E", "TTF", "loca entry points outside glyph range.");
      m_allGood = false;
    } else if (next < offset) {
      place.length = Backwards;
      ascending = m_allGood = false;
    } else if (next > offset) {
      // This is what Recover leaves for a font without outlines. Taking it for an empty glyph
      // would have the tables laid out again on the next check.
      const bool isStub = !i && !offset && next == StubSize && size == StubSize;
      const bool isEmpty = !isStub && size - offset >= 2 && !GetUInt16(m_font.glyf.GetData() + offset);
      if (isEmpty)
        BSE::Trace("D", "TTF", "Zero contour glyph.");
      else
        place.length = std::min(next, size) - offset;
      if (isEmpty || next > size) m_allGood = false;
    }
  }
  if (!ascending) SortPlaces();
}

// With offsets in disorder a glyph reaches up to whichever begins next.
void CGlyphCheck::SortPlaces() {
  BSE::Trace("E", "TTF", "loca table not in ascending order.");
  std::vector<uint32_t> offsets(m_places.size());
  std::ranges::transform(m_places, offsets.begin(), &SPlace::offset);
  std::ranges::sort(offsets);
  for (SPlace& place : m_places) {
    if (!place.length) continue;
    // Glyphs with the same offset get the same length. In a table of 400 bytes the offsets 0, 300,
    // 100 give the lengths 100, 100, 200.
    const auto next = std::ranges::upper_bound(offsets, place.offset);
    place.length = (next == offsets.end() ? m_font.glyf.GetLength() : *next) - place.offset;
  }
}

bool CGlyphCheck::CheckGlyphs() {
  m_totals.resize(m_places.size());
  m_font.loca.glyphLengths.assign(m_places.size(), 0);
  for (int glyph = 0; glyph < int(m_places.size()); ++glyph) {
    if (!m_places[glyph].length) continue;
    if (m_bytesRead <= GetSizeLimit())
      CheckGlyph(glyph);
    else
      Drop(glyph);
  }
  // The font is given up when a glyph failed and no simple glyph besides the first was found that
  // fits its place.
  return !m_anyFailed || m_anySimple;
}

void CGlyphCheck::CheckGlyph(int glyph) {
  SPlace& place = m_places[glyph];
  const SGlyphInfo info = CGlyphReader(m_font.glyf, place.offset).Read(int(m_places.size()));
  m_bytesRead += info.size;
  m_font.loca.areLost[glyph] = !info.sound || info.hasBadComponent;
  if (!info.sound) {
    BSE::Trace("E", "TTF", "Unable to load glyph %d.", glyph);
    m_anyFailed = true;
    // A damaged composite becomes empty, while other damaged glyphs take the look of glyph 0.
    // Glyph 0 itself ends up empty.
    return info.contours == -1 ? Drop(glyph) : ReplaceByFirst(glyph);
  }
  if (info.hasBadComponent) return ReplaceByFirst(glyph);
  m_font.loca.glyphLengths[glyph] = info.size;
  const bool fits = info.size <= place.length;
  // If loca allows 40 bytes and the glyph takes 52, the place grows to 52, so that Recover copies
  // the whole glyph even where it overlaps the next.
  if (!fits) {
    BSE::Trace("D", "TTF", "Glyph larger than indicated by loca table.");
    place.length = info.size;
    m_allGood = false;
  }
  Cmaxp& maxp = m_font.maxp;
  if (info.contours >= 0) {
    Raise(maxp.maxPoints, info.points, "Number of points > maxPoints.");
    Raise(maxp.maxContours, info.contours, "numberOfContours > maxContours.");
    m_totals[glyph] = {uint16_t(std::min(info.points, UINT16_MAX)), uint16_t(info.contours)};
    if (glyph && fits) m_anySimple = true;
  } else {
    m_totals[glyph].state = STotals::Unmeasured;
    m_composites.push_back(glyph);
  }
  Raise(maxp.maxSizeOfInstructions, info.instructionLength, "Instruction length > maxSizeOfInstructions.");
  for (int i : {0, 1}) m_box[i] = std::min<int>(m_box[i], info.box[i]);
  for (int i : {2, 3}) m_box[i] = std::max<int>(m_box[i], info.box[i]);
}

// Raises a limit of maxp to what a glyph needs.
void CGlyphCheck::Raise(uint16_t& limit, int value, const char* message) {
  if (value <= limit) return;
  BSE::Trace("I", "TTF", "%s", message);
  limit = uint16_t(std::min(value, UINT16_MAX));
  m_font.maxp.MarkChanged();
  m_font.repaired = true;
}

void CGlyphCheck::Drop(int glyph) {
  m_places[glyph].length = m_font.loca.glyphLengths[glyph] = 0;
  m_totals[glyph] = {};
  m_allGood = false;
}

// A first glyph that is a composite could be made of this very one.
void CGlyphCheck::ReplaceByFirst(int glyph) {
  Drop(glyph);
  // Glyph 0 was looked at before the others, so its state is already set here. If it is a
  // composite, the damaged glyph stays empty.
  if (m_totals[0].state != STotals::Known) return;
  m_places[glyph] = m_places[0];
  m_totals[glyph] = m_totals[0];
  m_font.loca.glyphLengths[glyph] = m_font.loca.glyphLengths[0];
}

void CGlyphCheck::CheckComposites() {
  Cmaxp& maxp = m_font.maxp;
  for (int glyph : m_composites) {
    if (!GetCompositeStats(glyph, 0)) continue;
    const STotals& totals = m_totals[glyph];
    if (totals.contours > maxp.maxCompositeContours)
      BSE::Trace("E", "TTF", "Invalid composite glyph %d: Number of componentContours > maxComponentContours.", glyph);
    Raise(maxp.maxCompositeContours, totals.contours, "Number of componentContours > maxComponentContours.");
    Raise(maxp.maxCompositePoints, totals.points, "Number of componentPoints > maxComponentPoints.");
    Raise(maxp.maxComponentDepth, totals.depth, "Component depth > maxComponentDepth.");
  }
}

// Makes the totals of a glyph known. Composites that contain themselves or are too large to load are dropped.
bool CGlyphCheck::GetCompositeStats(int glyph, int depth) {
  // Adds up the components by recursion and keeps the result in m_totals, so a glyph is measured
  // once however many composites use it. If A contains B and B contains A, the inner visit to A
  // fails, B is dropped, and then A.
  STotals& totals = m_totals[glyph];
  if (totals.state == STotals::Known) return true;
  if (totals.state == STotals::Measuring) return Reject("Infinite recursion of composite glyphs.");
  totals.state = STotals::Measuring;
  int components = 0, points = 0, contours = 0, parts = 0, deepest = 0;
  bool sound = depth < MaxComponentDepth;
  // No bounds are checked here: CGlyphReader went over these same records, and glyphs with a
  // component out of range were replaced and do not get this far.
  const unsigned char* p = m_font.glyf.GetData() + m_places[glyph].offset + CGlyf::HeaderSize;
  for (int flags = CGlyf::MoreComponents; sound && flags & CGlyf::MoreComponents; p += GetComponentSize(flags)) {
    flags = GetUInt16(p);
    const int component = GetUInt16(p + 2);
    sound = GetCompositeStats(component, depth + 1);
    if (m_font.loca.areLost[component]) m_font.loca.areLost[glyph] = true;
    const STotals& part = m_totals[component];
    ++components;
    points += part.points;
    contours += part.contours;
    // The component counts as well as what it loads: a composite of two simple glyphs has 2 parts,
    // and one made of that and a simple glyph has 3 + 1 = 4.
    parts += part.parts + 1;
    deepest = std::max(deepest, part.depth + 1);
    sound &= points <= UINT16_MAX && contours <= UINT16_MAX && parts <= MaxParts && deepest <= MaxComponentDepth;
  }
  if (!sound) {
    BSE::Trace("E", "TTF", "Invalid composite glyph %d", glyph);
    Drop(glyph);
    return false;
  }
  totals = {uint16_t(points), uint16_t(contours), uint16_t(parts), uint8_t(deepest)};
  Raise(m_font.maxp.maxComponentElements, components, "Number of components > maxComponentElements.");
  return true;
}

void CGlyphCheck::FindHugeGlyphs() {
  const bool areAllHuge = m_font.maxp.maxTwilightPoints > MostTwilightPoints ||
                          m_font.fpgm.GetLength() + m_font.prep.GetLength() > MostProgramBytes;
  m_font.loca.areHuge.clear();
  // With 1500 points and 50 parts the sum is 2000 and the glyph is not huge; with 51 parts it is
  // 2010 and the glyph is.
  for (const STotals& totals : m_totals)
    m_font.loca.areHuge.push_back(areAllHuge || totals.points + PointsForPart * totals.parts > MostHintedPoints);
}

void CGlyphCheck::CheckBox() {
  CHead& head = m_font.head;
  // A side is changed when it cuts glyphs off or lies beyond MaxCoordinate, so a box that is
  // merely too wide stays. If the glyphs themselves reach that far, the side may already have the
  // value, and head is not marked.
  auto correct = [&](int16_t& side, int value, bool isWrong) {
    if (!isWrong || side == value) return;
    side = int16_t(value);
    head.MarkChanged();
  };
  correct(head.xMin, m_box[0], head.xMin > m_box[0] || head.xMin < -MaxCoordinate);
  correct(head.yMin, m_box[1], head.yMin > m_box[1] || head.yMin < -MaxCoordinate);
  correct(head.xMax, m_box[2], head.xMax < m_box[2] || head.xMax > MaxCoordinate);
  correct(head.yMax, m_box[3], head.yMax < m_box[3] || head.yMax > MaxCoordinate);
}

// Lays out all glyphs anew, one after the other.
void CGlyphCheck::Recover() {
  BSE::Trace("D", "TTF", "Recover loca / glyf table.");
  // Holds the old bytes, which are read below after the table has been cleared.
  const FONT::CFontData old = m_font.glyf.Share();
  uint32_t total = 0;
  for (SPlace& place : m_places) {
    if (total + Align(place.length) > GetSizeLimit()) place.length = 0;
    total += uint32_t(Align(place.length));
  }
  CHead& head = m_font.head;
  if (total >= ShortOffsetLimit && !head.indexToLocFormat) {
    head.indexToLocFormat = 1;
    head.MarkChanged();
  }
  const int entrySize = head.indexToLocFormat ? 4 : 2;
  auto renew = [&](uint32_t tag, CTable& table, size_t length) {
    table.Clear();
    table.SetLength(uint32_t(length));
    m_font.SetTable(tag, &table);
    return table.GetWritableData();
  };
  unsigned char* glyphs = renew(Tag("glyf"), m_font.glyf, std::max(total, StubSize));
  unsigned char* entry = renew(Tag("loca"), m_font.loca, entrySize * (m_places.size() + 1)) + entrySize;
  // With nothing left to copy, the entries after the first all say 16: glyph 0 gets the stub and
  // the others are empty.
  uint32_t position = total ? 0 : StubSize;
  for (const SPlace& place : m_places) {
    std::copy_n(old.GetData() + place.offset, place.length, glyphs + position);
    position += uint32_t(Align(place.length));
    entry = BSE::PutNumber(entry, head.indexToLocFormat ? position : position / 2, entrySize);
  }
  m_font.repaired = true;
}

}  // namespace

bool CheckGlyphLayout(CTTF& font, bool checkGlyphs) { return CGlyphCheck(font).Check(checkGlyphs); }

}  // namespace TTF
