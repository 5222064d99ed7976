// Outlines from the glyph data of a TrueType program.
#include <algorithm>
#include <cmath>
#include <set>
#include <utility>

#include "bse/system/trace.h"
#include "font/program/font_program_truetype.h"
#include "font/program/outline.h"

namespace PDF {

namespace {

using TTF::CGlyf;

// Calls visit(first, last) for the points of each contour.
void ForEachContour(const CGlyf& glyph, auto&& visit) {
  // Relies on endPtsOfContours rising: each contour starts right after the end of the one before.
  // End points 3 and 7 give the ranges 0 to 3 and 4 to 7.
  int first = 0;
  for (int last : glyph.endPtsOfContours) {
    visit(first, last);
    first = last + 1;
  }
}

// Between two control points in a row lies a point of the curve, in whole font units like all others.
void AddContour(CFontProgram::CPath& path, const CGlyf& glyph, int first, int last) {
  auto isOnCurve = [&](int i) { return glyph.flags[i] & CGlyf::OnCurve; };
  auto add = [&](int i, uint8_t kind) { path.AddPoint(glyph.x[i], glyph.y[i], kind); };
  auto addMiddle = [&](int i, int j, uint8_t kind) {
    // The coordinates are summed as int, so two int16_t values can't overflow, and the division
    // drops the fraction: 3 and 6 give 4.
    path.AddPoint((glyph.x[i] + glyph.x[j]) / 2, (glyph.y[i] + glyph.y[j]) / 2, kind);
  };
  // Finishes the curve whose control point has just been added. Its end is the next point if that
  // lies on the curve, or else the middle between the two controls. The quadratic is complete only
  // then, so the conversion to a cubic comes last.
  auto endCurve = [&](int control, int next) {
    if (isOnCurve(next))
      add(next, CFontProgram::CPath::Quadratic);
    else
      addMiddle(control, next, CFontProgram::CPath::Quadratic);
    path.QuadraticToCubic();
  };

  // The start must lie on the curve. If neither the first nor the last point does, it is the
  // middle between them, which is also where the curve of the last control point ends.
  if (isOnCurve(first) || isOnCurve(last))
    add(isOnCurve(first) ? first : last, CFontProgram::CPath::Move);
  else
    addMiddle(last, first, CFontProgram::CPath::Move);
  // A point on the curve after a control point is skipped here, as endCurve has added it already.
  // With the points off, on, on the path moves to point 2, curves by way of 0 to 1 and draws a
  // line back to 2.
  for (int i = first; i <= last; ++i) {
    if (!isOnCurve(i)) {
      add(i, CFontProgram::CPath::Quadratic);
      endCurve(i, i < last ? i + 1 : first);
    } else if (i > first && isOnCurve(i - 1)) {
      add(i, CFontProgram::CPath::Line);
    }
  }
  path.ClosePath();
}

std::unique_ptr<CFontProgram::COutline> CreatePath(const CGlyf& glyph) {
  auto path = std::make_unique<CFontProgram::CPath>();
  ForEachContour(glyph, [&](int first, int last) {
    // Contours of fewer than three points enclose nothing and are left out, so the path may come
    // back without any points.
    if (last - first >= 2) AddContour(*path, glyph, first, last);
  });
  return path;
}

// By how much a component's transform stretches its offset along one axis.
double GetOffsetScale(double along, double across, double other) {
  constexpr double Tolerance = 33.0 / 65536;
  // For a turn by 45 degrees, where all the values are about 0.707, the result is 1.414; for a
  // plain scale by 0.5 it is 0.5.
  return std::max(std::abs(along), std::abs(across)) *
         (std::abs(std::abs(along) - std::abs(other)) < Tolerance ? 2 : 1);
}

std::unique_ptr<CFontProgram::COutline> CreateCompound(const CGlyf& glyph) {
  constexpr double One = CGlyf::One;
  auto compound = std::make_unique<CFontProgram::CCompound>();
  for (const CGlyf::SComponent& part : glyph.components) {
    const double a = part.a / One, b = part.b / One, c = part.c / One, d = part.d / One;
    double x = 0, y = 0;
    if (part.flags & CGlyf::ArgsAreXYValues) {
      x = part.dx * GetOffsetScale(a, b, c);
      y = part.dy * GetOffsetScale(d, c, b);
    }
    compound->components.push_back({part.glyphIndex, {a, b, c, d, x, y}});
  }
  return compound;
}

}  // namespace

// Decodes into m_font.glyf, which all callers share, so the result lasts only until the next call.
// False for a number out of range, a glyph without data, data that can't be parsed and a glyph
// without contours.
bool CFontProgramTrueType::ParseGlyph(int glyph) {
  if (glyph < 0 || glyph >= GetGlyphCount()) return false;
  const bool longOffsets = m_font.head.indexToLocFormat;
  CGlyf& glyf = m_font.glyf;
  glyf.position = m_font.loca.GetOffset(glyph, longOffsets);
  return glyf.position < m_font.loca.GetOffset(glyph + 1, longOffsets) && glyf.Parse(&m_font) && glyf.numberOfContours;
}

bool CFontProgramTrueType::IsGlyphDamaged(int glyph) {
  // A negative number becomes a huge size_t and is treated like one beyond the list.
  const std::vector<bool>& areLost = m_font.loca.areLost;
  return size_t(glyph) < areLost.size() ? areLost[glyph] : m_font.isCutOff;
}

bool CFontProgramTrueType::IsSafeToHint(int glyph) const {
  const std::vector<bool>& areHuge = m_font.loca.areHuge;
  return size_t(glyph) >= areHuge.size() || !areHuge[glyph];
}

// A simple glyph draws if some contour has a point apart from its first one. A composite counts as
// drawing without a look at its components.
bool CFontProgramTrueType::HasGlyphOutline(int glyph) {
  if (!ParseGlyph(glyph)) return false;
  const CGlyf& glyf = m_font.glyf;
  bool draws = glyf.IsComposite();
  ForEachContour(glyf, [&](int first, int last) {
    for (int i = first + 1; i <= last; ++i) draws |= glyf.x[i] != glyf.x[first] || glyf.y[i] != glyf.y[first];
  });
  return draws;
}

std::unique_ptr<CFontProgram::COutline> CFontProgramTrueType::CreateOutline(int glyph, bool withStems) {
  if (!ParseGlyph(glyph)) return nullptr;
  const CGlyf& glyf = m_font.glyf;
  std::unique_ptr<COutline> outline = glyf.IsComposite() ? CreateCompound(glyf) : CreatePath(glyf);
  // Despite its name, width receives the side bearing less xMin: 50 and 20 give 30.
  if (const auto& metrics = m_font.hmtx.metrics; size_t(glyph) < metrics.size())
    outline->width = metrics[glyph].sideBearing - glyf.xMin;
  // This comes last because IsNestedTooDeeply parses other glyphs into the same m_font.glyf that
  // glyf refers to.
  if (glyf.IsComposite() && BSE::CTracer::IsEnabled() && IsNestedTooDeeply(glyph))
    BSE::Trace("E", FontProgramTrace, "TTF: Recursion depth > maxComponentDepth");
  return outline;
}

// Deeper than the font says. That is a finding and no more: many fonts understate it.
bool CFontProgramTrueType::IsNestedTooDeeply(int glyph) {
  // Bounds the search, which would otherwise go on for as long as a damaged font says, for
  // instance when a glyph contains itself.
  constexpr int MostLevels = 16;
  std::set<int> level = {glyph};
  // Each round replaces the glyphs of a level by their components. With a maxComponentDepth of 1
  // there are two rounds, so something is left only if a component of the glyph is itself a
  // composite with components.
  for (int depth = std::min<int>(m_font.maxp.maxComponentDepth, MostLevels); depth >= 0; --depth) {
    for (int member : std::exchange(level, {})) {
      if (!ParseGlyph(member) || !m_font.glyf.IsComposite()) continue;
      for (const CGlyf::SComponent& part : m_font.glyf.components) level.insert(part.glyphIndex);
    }
  }
  return !level.empty();
}

}  // namespace PDF
