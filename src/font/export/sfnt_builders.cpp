// TrueType and OpenType fonts built from programs with PostScript outlines.
#include <ctime>
#include <numeric>

#include "bse/system/trace.h"
#include "font/cff/cff.h"
#include "font/cff/data.h"
#include "font/encoding/encoding.h"
#include "font/export/character_maps.h"
#include "font/export/cubic_to_quadratic.h"
#include "font/export/file_kinds.h"
#include "font/export/outline_walk.h"
#include "font/pdf/font.h"
#include "font/program/cmap_ranges.h"

namespace PDF {

namespace {

using TTF::RoundToUnits;

// Widths of PDF fonts count in thousandths of the em, whatever units the font file has.
constexpr int UsualEm = 1000;

// Fills in what doesn't depend on the outlines. The glyph count gives the metrics their room, so
// this comes before SetAdvances and the building of glyphs.
void BeginFont(TTF::CTTF& font, int unitsPerEm, int glyphCount) {
  constexpr uint32_t One = 0x00010000;
  constexpr uint64_t SecondsFrom1904To1970 = 2082844800;
  constexpr uint16_t OriginsAtZero = 0x0003;
  // The sum is made in 64 bits, as the tables count from 1904 and hold the time in two halves, the
  // upper one first.
  const uint64_t now = SecondsFrom1904To1970 + time(nullptr);
  TTF::CHead& head = font.head;
  head.version = head.fontRevision = One;
  head.magicNumber = TTF::CHead::MagicNumber;
  head.flags = OriginsAtZero;
  head.unitsPerEm = uint16_t(unitsPerEm);
  head.created[0] = head.modified[0] = uint32_t(now >> 32);
  head.created[1] = head.modified[1] = uint32_t(now);
  head.lowestRecPPEM = 9;
  head.fontDirectionHint = 2;
  font.hhea.lineGap = int16_t(unitsPerEm / 10);
  font.hhea.caretSlopeRise = font.hhea.numberOfHMetrics = 1;
  font.SetTable(TTF::Tag("head"), &font.head);
  font.SetTable(TTF::Tag("hhea"), &font.hhea);
  font.SetTable(TTF::Tag("maxp"), &font.maxp);
  font.SetTable(TTF::Tag("hmtx"), &font.hmtx);
  font.SetGlyphCount(glyphCount);
}

// A width of 500 in a font of 2048 units becomes 500 * 2048 / 1000 = 1024. Glyphs without a width
// keep the metric they have. No box is given here, since the outlines may not be known yet.
void SetAdvances(TTF::CTTF& font, const std::vector<double>& widths, double unitsPerEm) {
  for (size_t glyph = 0; glyph < std::min(widths.size(), font.hmtx.metrics.size()); ++glyph) {
    TTF::SMetric& metric = font.hmtx.metrics[glyph];
    metric.advance = TTF::RoundToAdvance(widths[glyph] * unitsPerEm / UsualEm);
    font.hhea.Include(metric, std::nullopt);
  }
}

// Empty for a font whose codes are to be taken as they are.
std::vector<uint32_t> GetCharactersOfCodes(CFont& font, bool byUnicode) {
  const IToUnicode* source = font.GetEncoding();
  // The encoding is preferred where it knows characters, unless the caller wants them from the PDF
  // font's own table for text.
  if (byUnicode || !source || !source->HasUnicode()) source = font.GetToUnicode();
  // A simple symbolic font has codes that are no characters, so it gets none, except when
  // characters are asked for and the source really has them.
  if (!source || (!font.IsComposite() && font.IsSymbolic() && !(byUnicode && source->HasUnicode()))) return {};
  // Here two codes with different glyphs must not share a character, or one of the glyphs couldn't
  // be reached. The plain table below makes no such promise.
  if (byUnicode) return AssignUnicodes(font);
  std::vector<uint32_t> unicodes(font.GetCodeCount());
  source->GetUnicodeTable(unicodes.data(), int(unicodes.size()));
  return unicodes;
}

// Without a PDF font each glyph is its own code, with the character that the program tells.
bool FinishFont(TTF::CTTF& target, CFontProgram& program, CFont* font, bool byUnicode) {
  // Starts with glyph n at code n, so the program's own characters, which are listed by glyph, fit
  // the same pairing as a PDF font's codes.
  std::vector<uint16_t> glyphs(program.GetGlyphCount());
  std::iota(glyphs.begin(), glyphs.end(), uint16_t(0));
  std::vector<uint32_t> unicodes(program.GetUnicodes().begin(), program.GetUnicodes().end());
  if (font) {
    glyphs = font->GetGlyphsOfCodes();
    // PairUp leaves out NoGlyph, so codes that point beyond the program's glyphs get no entry in
    // the map.
    std::ranges::replace_if(
        glyphs, [&](uint16_t glyph) { return glyph >= program.GetGlyphCount(); }, NoGlyph);
    unicodes = GetCharactersOfCodes(*font, byUnicode);
  }
  CRangeArray ranges = PairUp(unicodes, glyphs);
  // Judged before SetMapOfCharacters, which may thin the ranges out.
  const bool symbolic = IsSymbolRangeList(ranges);
  // Nothing could be paired, so the codes themselves become the map, in the symbol area.
  if (ranges.IsEmpty())
    SetSymbolMap(target, std::move(glyphs));
  else if (!SetMapOfCharacters(target, ranges, program))
    return false;
  const BSE::WChar* name = program.GetFontName();
  // A missing name and an empty one are treated alike.
  target.SetNames(name && *name ? name : u"Unknown");
  return target.PrepareForEmbedding(font && font->IsComposite(), symbolic);
}

// Flags of 0 tell nothing of serifs, so the class is left alone then, as is one that has been set
// before. Both tables are refreshed because their fields changed.
void SetLooks(TTF::CTTF& font, uint32_t flags) {
  constexpr int16_t SerifClass = 0x0105, SansSerifClass = 0x0805;
  if (flags && !font.OS_2.sFamilyClass) font.OS_2.sFamilyClass = flags & FontFlag::Serif ? SerifClass : SansSerifClass;
  font.post.isFixedPitch = (flags & FontFlag::FixedPitch) != 0;
  font.Refresh(font.OS_2);
  font.Refresh(font.post);
}

// Collects contours as the fields of a simple glyph, turned round: TrueType has the ink on its right.
class CContourPen {
public:
  explicit CContourPen(TTF::CGlyf& glyph) : m_glyph(glyph) {}

  // Replaces the contour before, which DrawPath has closed by then. The first point is always on
  // the curve, and ClosePath relies on that.
  void MoveTo(const BSE::CPoint& point) { m_contour = {{point, true}}; }
  void LineTo(const BSE::CPoint& point) { m_contour.push_back({point, true}); }
  void CurveTo(const BSE::CPoint& first, const BSE::CPoint& second, const BSE::CPoint& end) {
    // The curve starts at the last point kept, which is still exact: rounding waits until the
    // contour is closed, so errors don't add up from curve to curve. The limit stops a contour
    // that is too long from growing further through curves.
    if (m_contour.size() <= UINT16_MAX)
      ConvertCubicToQuadratic({m_contour.back().point, first, second, end}, m_contour);
  }
  // Rounding can make neighbours equal, and these become one point, on the curve if either was.
  // With points at 10.2 and 9.9 on one height, just one at 10 remains.
  void ClosePath() {
    std::vector<SQuadraticPoint> points;
    for (auto [exact, isOnCurve] : m_contour) {
      const BSE::CPoint point(RoundToUnits(exact.x), RoundToUnits(exact.y));
      if (points.empty() || points.back().point != point)
        points.push_back({point, isOnCurve});
      else
        points.back().isOnCurve |= isOnCurve;
    }
    // TrueType closes contours by itself, so a last point that repeats the first is dropped. The
    // first is on the curve, so no flag is lost.
    if (points.size() > 1 && points.back().point == points.front().point) points.pop_back();
    // A single point encloses nothing. Once a glyph has more than 65535 points it gets no more,
    // and Count refuses it.
    if (points.size() < 2 || m_glyph.x.size() > UINT16_MAX) return;
    // Going backwards through the points turns the contour round.
    for (auto p = points.rbegin(); p != points.rend(); ++p) {
      m_glyph.x.push_back(int16_t(p->point.x));
      m_glyph.y.push_back(int16_t(p->point.y));
      m_glyph.flags.push_back(p->isOnCurve ? TTF::CGlyf::OnCurve : 0);
    }
    // Holds the index of the last point, not a count: contours of 4 and 3 points end at 3 and 6.
    m_glyph.endPtsOfContours.push_back(uint16_t(m_glyph.x.size() - 1));
  }

private:
  TTF::CGlyf& m_glyph;
  std::vector<SQuadraticPoint> m_contour;
};

// Makes a glyph record for each outline of the program, and on the way gathers the limits, metrics
// and common box for the font's tables. The advances must be in the font before, since Store
// compares them with the boxes.
class CGlyphBuilder {
public:
  CGlyphBuilder(CFontProgram& program, TTF::CTTF& font)
      : m_program(program), m_font(font), m_glyphs(program.GetGlyphCount()) {}

  // Paths first: accented characters take their boxes from them.
  bool Build() {
    // Least values have to start high to be lowered by the glyphs that follow.
    m_font.hhea.minLeftSideBearing = m_font.hhea.minRightSideBearing = UsualEm;
    m_font.maxp.maxZones = 1;
    // Each pass builds the outlines of its own kind and skips the other. A glyph without an
    // outline stays empty, but a damaged one ends the whole build.
    for (auto kind : {CFontProgram::COutline::Path, CFontProgram::COutline::Compound})
      for (int glyph = 0; glyph < int(m_glyphs.size()); ++glyph)
        if (const auto* outline = m_program.GetOutline(glyph, false);
            outline ? outline->kind == kind && !Build(glyph, *outline) : m_program.IsGlyphDamaged(glyph))
          return false;
    std::vector<FONT::CBytes> data;
    // Glyphs that were never stored give empty data and still take their place, so the indices
    // stay those of the program.
    for (const SGlyph& glyph : m_glyphs) data.push_back(glyph.data.GetBytes());
    // Asks for offsets of 32 bits; the short form would end at 128 KB of glyphs.
    m_font.head.indexToLocFormat = 1;
    m_font.SetGlyphs(data);
    // A font in which nothing is drawn gets a square of one em as its box.
    m_font.head.SetBox(m_box.value_or(TTF::SBox{0, 0, UsualEm, UsualEm}));
    return true;
  }

private:
  struct SGlyph {
    FONT::CFontData data;
    // Both stay 0 for accented characters and empty glyphs, and Compose leaves out parts without
    // points.
    size_t pointCount = 0, contourCount = 0;  // of a simple one
  };

  bool Build(int glyph, const CFontProgram::COutline& outline) {
    double fontMatrix[6] = {0.001, 0, 0, 0.001, 0, 0};
    m_program.GetGlyphMatrix(glyph, fontMatrix);
    // Takes glyph space to thousandths of the em. The usual matrix of 0.001 leaves points as they
    // are, while one of 0.0005 brings x = 2000 to 1000.
    const BSE::CMatrix matrix = ToMatrix(fontMatrix).Append({UsualEm, 0, 0, UsualEm, 0, 0});
    TTF::CGlyf built;
    std::optional<TTF::SBox> box;
    if (outline.kind == CFontProgram::COutline::Compound) {
      box = Compose(built, static_cast<const CFontProgram::CCompound&>(outline), matrix);
    } else {
      CContourPen pen(built);
      DrawPath(static_cast<const CFontProgram::CPath&>(outline), matrix, pen);
      if (!Count(built, m_glyphs[glyph])) return false;
      // A glyph such as the space has no points and so no box. It isn't stored and keeps the
      // advance from the widths.
      if (!built.x.empty())
        box = {std::ranges::min(built.x), std::ranges::min(built.y), std::ranges::max(built.x),
               std::ranges::max(built.y)};
    }
    if (box) Store(glyph, built, *box);
    return true;
  }

  // The counts are checked before they are narrowed: the file has 16 bits for points and a signed
  // number for contours, whose negative values mark composite glyphs.
  bool Count(TTF::CGlyf& built, SGlyph& glyph) {
    glyph.pointCount = built.x.size();
    glyph.contourCount = built.endPtsOfContours.size();
    if (glyph.pointCount > UINT16_MAX || glyph.contourCount > INT16_MAX) {
      BSE::Trace("E", FontProgramTrace, glyph.pointCount > UINT16_MAX ? "Too many points" : "Too many contours.");
      return false;
    }
    built.numberOfContours = int16_t(glyph.contourCount);
    Raise(m_font.maxp.maxPoints, glyph.pointCount);
    Raise(m_font.maxp.maxContours, glyph.contourCount);
    return true;
  }

  // The parts of an accented character are paths, and are only moved.
  std::optional<TTF::SBox> Compose(TTF::CGlyf& built, const CFontProgram::CCompound& compound,
                                   const BSE::CMatrix& matrix) {
    std::optional<TTF::SBox> whole;
    size_t pointCount = 0, contourCount = 0;
    for (const auto& [glyph, placing] : compound.components) {
      if (glyph >= m_glyphs.size() || !m_glyphs[glyph].pointCount) continue;
      // The part's points already contain the shift of the matrix, so it is taken off again and
      // just the placing remains. With the usual matrix a placing of (120, 200) gives dx = 120 and
      // dy = 200.
      const BSE::CPoint offset = matrix.Transform(placing[4], placing[5]);
      const int16_t dx = RoundToUnits(offset.x - matrix.e), dy = RoundToUnits(offset.y - matrix.f);
      built.components.push_back(
          {.flags = TTF::CGlyf::ArgsAreXYValues, .glyphIndex = uint16_t(glyph), .dx = dx, .dy = dy});
      // A part with points has been stored in the first pass, so its data has a box to read.
      // Moving that box by the rounded offset gives what the part covers in the whole.
      const TTF::SBox own = *TTF::GetGlyphBox(m_glyphs[glyph].data.GetBytes());
      const TTF::SBox box = {RoundToUnits(own.xMin + dx), RoundToUnits(own.yMin + dy), RoundToUnits(own.xMax + dx),
                             RoundToUnits(own.yMax + dy)};
      // The first part is joined with itself, so no empty box at the origin gets in.
      whole = box.Union(whole.value_or(box));
      pointCount += m_glyphs[glyph].pointCount;
      contourCount += m_glyphs[glyph].contourCount;
    }
    // A negative count is how the format tells a composite glyph from a simple one.
    built.numberOfContours = -1;
    Raise(m_font.maxp.maxCompositePoints, pointCount);
    Raise(m_font.maxp.maxCompositeContours, contourCount);
    Raise(m_font.maxp.maxComponentElements, built.components.size());
    // Parts are simple glyphs, so the nesting never goes deeper than one level.
    m_font.maxp.maxComponentDepth = 1;
    // Without a usable part this is empty, and the glyph is then left without data.
    return whole;
  }

  void Store(int glyph, TTF::CGlyf& built, const TTF::SBox& box) {
    // Has to come before Serialize, as the box is part of the glyph's record.
    std::tie(built.xMin, built.yMin, built.xMax, built.yMax) = std::tie(box.xMin, box.yMin, box.xMax, box.yMax);
    built.Serialize(&m_font);
    m_glyphs[glyph].data = built.Share();
    TTF::SMetric& metric = m_font.hmtx.metrics[glyph];
    // The advance reaches at least to the right edge of the glyph: with a width of 500 and an xMax
    // of 620 it becomes 620. The left side bearing is the box's left edge.
    metric = {std::max(metric.advance, TTF::RoundToAdvance(box.xMax)), box.xMin};
    m_font.hhea.Include(metric, box);
    m_box = box.Union(m_box.value_or(box));
  }

  // The old limit is the lower bound of the clamp, so it can only grow: 7 leaves a limit of 10
  // alone, and 70000 gives 65535.
  static void Raise(uint16_t& limit, size_t count) { limit = uint16_t(std::clamp<size_t>(count, limit, UINT16_MAX)); }

  CFontProgram& m_program;
  TTF::CTTF& m_font;
  std::vector<SGlyph> m_glyphs;
  std::optional<TTF::SBox> m_box;  // of all glyphs
};

// The units of the glyphs' own space, which readers take the tables to have too.
int GetUnitsPerEm(double scale) {
  constexpr int Least = 16, Most = 16384;
  // A scale of 0.001 gives 1000 units. A scale of 0.1 gives 10, which is below the least, and 0
  // gives infinity; both end at the usual em.
  const double units = std::round(1 / std::abs(scale));
  return units >= Least && units <= Most ? int(units) : UsualEm;
}

}  // namespace

// Outlines are converted to thousandths of the em, whatever the program's matrix. The order
// matters: the advances precede the glyphs that may widen them, and the heights below need the box
// that the glyphs leave in the head.
bool CFontProgram::CreateTrueType(TTF::CTTF& target, CFont* font, bool byUnicode) {
  BeginFont(target, UsualEm, GetGlyphCount());
  SetAdvances(target, GetWidths(), UsualEm);
  if (!CGlyphBuilder(*this, target).Build()) return false;
  // The ascender never falls below the baseline and the descender never rises above it, even if
  // all glyphs lie on one side.
  target.hhea.ascender = std::max<int16_t>(target.head.yMax, 0);
  target.hhea.descender = std::min<int16_t>(target.head.yMin, 0);
  // The descriptor of the PDF font goes before the program's own flags.
  const uint32_t flags = font ? font->GetDescriptorFlags() : GetFlags();
  if (flags & FontFlag::Italic) target.head.macStyle |= TTF::ItalicStyle;
  if (!FinishFont(target, *this, font, byUnicode)) return false;
  SetLooks(target, flags);
  return true;
}

// Keeps the outlines as they are and puts the CFF data into a table, so here the other tables
// follow the units of the program, unlike in CreateTrueType.
bool CFontProgram::CreateOpenType(CFF::CCFF& outlines, OTF::COTF& target, CFont* font, bool byUnicode) {
  constexpr uint16_t Converted = 0x1000;
  CFF::CData table;
  if (!outlines.GetFont(0) || !outlines.Write(table)) return false;
  // The data is copied because `table` ends with this method, while the target is written later.
  target.cff.Refer(FONT::CFontData::Copy(table.GetBytes()));
  target.SetTable(TTF::Tag("CFF "), &target.cff);
  double matrix[6] = {};
  GetGlyphMatrix(0, matrix);
  // The em goes by the vertical scale of glyph 0 and the advances by the horizontal one, which
  // differ in fonts that are narrowed by their matrix.
  BeginFont(target, GetUnitsPerEm(matrix[3]), GetGlyphCount());
  SetAdvances(target, GetWidths(), GetUnitsPerEm(matrix[0]));
  // The short version has just the glyph count; the other limits are for TrueType outlines.
  target.maxp.version = TTF::Cmaxp::ShortVersion;

  TTF::CHead& head = target.head;
  TTF::Chhea& hhea = target.hhea;
  double box[4] = {};
  GetFontBBox(box);
  head.flags |= Converted;
  // Uses the greatest advance, so it depends on SetAdvances. The box reaches at least that far to
  // the right.
  head.SetBox({RoundToUnits(box[0]), RoundToUnits(box[1]), RoundToUnits(std::max<double>(box[2], hhea.advanceWidthMax)),
               RoundToUnits(box[3])});
  // The greater of the box and the stated height counts, and likewise downwards.
  hhea.ascender = std::max(head.yMax, RoundToUnits(GetAscent()));
  hhea.descender = std::min(head.yMin, RoundToUnits(GetDescent()));
  hhea.xMaxExtent = RoundToUnits(std::max<double>(box[2] - box[0], hhea.advanceWidthMax));
  if (!FinishFont(target, *this, font, byUnicode)) return false;

  const CFF::CDictionary& values = *outlines.GetFont(0);
  // The angle is fixed-point with 16 bits of fraction, of which none are used: -12.5 is cut to -12
  // and stored as -12 * 65536 = -786432.
  target.post.italicAngle = RoundToUnits(std::trunc(values.ItalicAngle)) * 0x10000;
  target.post.underlinePosition = RoundToUnits(std::trunc(values.UnderlinePosition));
  target.post.underlineThickness = RoundToUnits(std::trunc(values.UnderlineThickness));
  target.post.isFixedPitch = values.isFixedPitch;
  // FinishFont has prepared the tables by now, so the changed one has to be refreshed.
  target.Refresh(target.post);
  return true;
}

// Nothing goes to the stream unless the whole font could be built.
bool ExportAsTrueType(CFontProgram& program, BSE::IStream* stream, CFont* font, bool byUnicode) {
  TTF::CTTF built;
  return program.CreateTrueType(built, font, byUnicode) && built.Write(stream);
}

bool ExportAsOpenType(CFontProgram& program, CFF::CCFF& outlines, BSE::IStream* stream, CFont* font, bool byUnicode) {
  OTF::COTF built;
  return program.CreateOpenType(outlines, built, font, byUnicode) && built.Write(stream);
}

}  // namespace PDF
