#include "render/page/grid_fit.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>
#include <vector>

#include "render/path/path_intersector.h"
#include "render/path/vertex_source.h"

namespace PDF {

namespace {

constexpr int MostPolygonVertices = 19;
constexpr double PolygonGrowth = 0.125;  // pixels
constexpr double ShortestRule = 12;      // in its widths: longer than the rows of a code

double Round(double value) { return std::floor(value + 0.5); }

// Equal lines get equally many pixels.
double RoundWidth(double width) { return std::max(Round(width), 1.0); }

// The first and the last border of the pixels of which more than a quarter is covered.
double FitLow(double low) { return std::floor(low + 0.25); }
double FitHigh(double high) { return std::floor(high + 0.75); }

// Fits the range from low to high along one axis.
void FitRange(double& low, double& high, EGridFit fit) {
  if (fit == EGridFit::Outward) {
    constexpr double Noise = 1e-6;
    low = std::floor(low + Noise);
    high = std::max(std::ceil(high - Noise), low + 1);
  } else if (fit == EGridFit::EqualSize) {
    const double size = high - low;
    low = Round(low);
    high = low + RoundWidth(size);
  } else {
    low = FitLow(low);
    high = std::max(FitHigh(high), low + 1);
  }
}

// Fits what may be the width of a rule. Rules stand alone and become equally wide, rather a pixel more than less, so
// that they still meet. Between bars of a code the spaces count as much, and strips that lie side by side leave no gap:
// both borders are rounded, unless that loses thin ones.
void FitWidth(double& low, double& high, bool isRule) {
  constexpr double WidestThin = 1.5, LeastPart = 0.25, Noise = 1e-3;
  const double size = high - low;
  if (size >= REN::WidestRule) return FitRange(low, high, EGridFit::Covered);
  high = Round(high + Noise);
  if (size < WidestThin) {
    const double pixels = std::max(std::ceil(size - Noise), 1.0);
    high = std::max(high, FitLow(low) + pixels);
    low = high - pixels;
  } else {
    low = isRule ? high - std::ceil(size - LeastPart - Noise) : Round(low + Noise);
  }
}

// Whether an upright bar stands beside another one.
bool IsBeside(const BSE::CRect& bar, const BSE::CRect& other) {
  constexpr double WidestSpace = 6, WidestBar = 8;  // in widths of the bar
  const double width = bar.GetWidth(), space = std::max(other.x1 - bar.x2, bar.x1 - other.x2);
  const double common = std::min(bar.y2, other.y2) - std::max(bar.y1, other.y1);
  const double leastCommon = space < 0.5 ? width : bar.GetHeight() / 2;  // the bars of a chart touch, and differ
  return other.GetWidth() < WidestBar * width && space > -width / 2 && space < WidestSpace * width &&
         common > leastCommon;
}

BSE::CRect Transpose(const BSE::CRect& rect) { return BSE::CRect(rect.y1, rect.x1, rect.y2, rect.x2); }

// Fits one border of a frame, which need not have one on every side.
void FitSide(double& low, double& high, bool isFar, double length) {
  if (low < high)
    FitWidth(low, high, length > ShortestRule * (high - low));
  else
    low = high = isFar ? FitHigh(high) : FitLow(low);
}

// Each border becomes as wide as it would alone. False for other paths, and where no hole would be left.
bool FitFrame(REN::CPathStream& path, bool evenOdd) {
  BSE::CRect outer, hole;
  if (!REN::IsFrame(path, evenOdd, outer, hole)) return false;
  const auto isThin = [](double width) { return width > 0 && width < REN::WidestRule; };
  if (!isThin(hole.x1 - outer.x1) && !isThin(hole.y1 - outer.y1) && !isThin(outer.x2 - hole.x2) &&
      !isThin(outer.y2 - hole.y2))
    return false;
  const double width = outer.GetWidth(), height = outer.GetHeight();
  FitSide(outer.x1, hole.x1, false, height);
  FitSide(outer.y1, hole.y1, false, width);
  FitSide(hole.x2, outer.x2, true, height);
  FitSide(hole.y2, outer.y2, true, width);
  if (hole.x1 >= hole.x2 || hole.y1 >= hole.y2) return false;
  path.Clear();
  path.AddRect(outer);
  path.MoveTo(hole.x1, hole.y1);
  path.LineTo(hole.x1, hole.y2);
  path.LineTo(hole.x2, hole.y2);
  path.LineTo(hole.x2, hole.y1);
  path.ClosePath();
  return true;
}

bool IsSmallPolygon(const BSE::CPath& path) {
  return path.GetVertexCount() <= MostPolygonVertices &&
         std::ranges::all_of(path.GetVertices(),
                             [](const BSE::CVertex& vertex) { return REN::IsMove(vertex) || REN::IsLine(vertex); });
}

// The pixels that can be painted along one axis.
struct SVisible {
  double first, end;
};

// The first pixel of a line. One that lies partly within the visible pixels doesn't leave them.
double FitLine(double low, double width, const SVisible& visible) {
  constexpr double LeastPart = 0.2;
  const double first = Round(low + 1e-6);  // also for a line measured from its other side
  if (low + width < visible.first + LeastPart || low > visible.end - LeastPart) return first;
  return std::min(std::max(first, visible.first + 1 - RoundWidth(width)), visible.end - 1);
}

// Moves the borders of an outline that runs level and upright. A border is the near or the far one of its line, as the
// line lies to the right of its way around (to the left, when it is mirrored). False for other outlines.
class CStrokeFitter {
public:
  explicit CStrokeFitter(const SStrokeFit& fit)
      : m_upright{fit.uprightWidth, fit.levelWidth, {fit.visible.x1, fit.visible.x2}, fit.isMirrored},
        m_level{fit.levelWidth, fit.uprightWidth, {fit.visible.y1, fit.visible.y2}, !fit.isMirrored},
        m_isDashed(fit.isDashed) {}

  // The corners are those of one polygon.
  bool Fit(std::span<BSE::CVertex> corners) const {
    std::vector<BSE::CPoint> fitted;
    for (size_t i = 0; i < corners.size(); ++i) {
      const BSE::CVertex &before = corners[(i + corners.size() - 1) % corners.size()], &corner = corners[i];
      const BSE::CVertex& after = corners[(i + 1) % corners.size()];
      const bool comesUpright = IsSame(before.x, corner.x), goesUpright = IsSame(corner.x, after.x);
      if ((!comesUpright && !IsSame(before.y, corner.y)) || (!goesUpright && !IsSame(corner.y, after.y))) return false;
      BSE::CPoint& point = fitted.emplace_back(Round(corner.x), Round(corner.y));
      const BSE::CPoint in{corner.x - before.x, corner.y - before.y}, out{after.x - corner.x, after.y - corner.y};
      if (comesUpright || goesUpright) point.x = FitBorder(corner.x, comesUpright ? in.y : out.y, m_upright);
      if (!comesUpright || !goesUpright) point.y = FitBorder(corner.y, comesUpright ? out.x : in.x, m_level);
    }
    const bool isRow = IsRowOfCode(corners);
    for (size_t i = 0; i < corners.size(); ++i) {
      corners[i].x = isRow ? Round(corners[i].x + Noise) : fitted[i].x;
      corners[i].y = isRow ? Round(corners[i].y + Noise) : fitted[i].y;
    }
    return true;
  }

private:
  struct SLines {
    double width, otherWidth;  // of these lines, and of those that run across
    SVisible visible;
    bool isFarWhenRising;
  };

  static constexpr double Noise = 1e-6;

  static bool IsSame(double a, double b) { return std::fabs(a - b) < Noise; }

  // Codes may be drawn as short single lines, each some modules long. Their rows must leave no gap.
  bool IsRowOfCode(std::span<const BSE::CVertex> corners) const {
    if (m_isDashed || corners.size() < 4 || corners.size() > 5) return false;
    constexpr double Thinnest = 3, Shortest = 0.9, Longest = 8;  // in pixels, and in widths
    const auto isRow = [](double width, double length, double lineWidth) {
      return std::fabs(width - lineWidth) < 1e-3 && width >= Thinnest && width < REN::WidestRule &&
             length > Shortest * width && length < Longest * width &&
             std::fabs(length / width - Round(length / width)) < 0.05;
    };
    const double x = std::fabs(corners[2].x - corners[0].x), y = std::fabs(corners[2].y - corners[0].y);
    return isRow(x, y, m_upright.width) || isRow(y, x, m_level.width);
  }

  // `way` is how far the border runs; one that is only as long as a line is wide is the end of such a line.
  static double FitBorder(double place, double way, const SLines& lines) {
    const bool isFar = (way > 0) == lines.isFarWhenRising;
    if (std::fabs(std::fabs(way) - lines.otherWidth) < 1e-3) return isFar ? FitHigh(place) : FitLow(place);
    return isFar ? FitLine(place - lines.width, lines.width, lines.visible) + RoundWidth(lines.width)
                 : FitLine(place, lines.width, lines.visible);
  }

  const SLines m_upright, m_level;
  const bool m_isDashed;
};

}  // namespace

BSE::CRect FitRect(const BSE::CRect& rect, EGridFit fit) {
  BSE::CRect fitted = rect;
  FitRange(fitted.x1, fitted.x2, fit);
  FitRange(fitted.y1, fitted.y2, fit);
  return fitted;
}

BSE::CRect CFillFitter::FitRect(const BSE::CRect& rect, const BSE::CRect& next) {
  const BSE::CRect last = std::exchange(m_last, rect);
  const double width = rect.GetWidth(), height = rect.GetHeight();
  bool isUpright = false, isLevel = false;  // a rule
  if (m_glyph.IsEmpty()) {
    const bool standsAlone = !IsBeside(rect, last) && !IsBeside(rect, next);
    const bool liesAlone = !IsBeside(Transpose(rect), Transpose(last)) && !IsBeside(Transpose(rect), Transpose(next));
    // The borders of a table have short pieces as well, and squares where they meet.
    const bool isPiece = m_isAfterRule && standsAlone && liesAlone;
    // Nothing stands beside the first bar of a code yet either.
    constexpr double LongestBar = 100;  // in its widths
    isUpright = isPiece || (standsAlone && height > (m_isAfterRule ? ShortestRule : LongestBar) * width);
    isLevel = isPiece || (liesAlone && width > ShortestRule * height);
    m_isAfterRule = isUpright || isLevel;
  } else {
    constexpr double Margin = 3;  // the raster reaches beyond the shape
    isUpright = width > m_glyph.GetWidth() - Margin;
    isLevel = height > m_glyph.GetHeight() - Margin;
  }
  BSE::CRect fitted = rect;
  FitWidth(fitted.x1, fitted.x2, isUpright);
  FitWidth(fitted.y1, fitted.y2, isLevel);
  // The first of several strips counted as a rule. Those that follow to the left or above still meet it.
  constexpr double Noise = 1e-3;
  if (std::fabs(rect.x2 - last.x1) < Noise) fitted.x2 = std::max(fitted.x2, m_lastFitted.x1);
  if (std::fabs(rect.y2 - last.y1) < Noise) fitted.y2 = std::max(fitted.y2, m_lastFitted.y1);
  return m_lastFitted = fitted;
}

void CFillFitter::Fit(REN::CPathStream& path, bool polygons, bool evenOdd) {
  if (BSE::CRect rect; REN::IsUprightRect(path, rect)) {
    path.Clear();
    path.AddRect(FitRect(rect, BSE::CRect()));
    return;
  }
  if (FitFrame(path, evenOdd)) return;
  const std::vector<BSE::CRect> rules = evenOdd ? std::vector<BSE::CRect>() : REN::FindRules(path);
  if (rules.empty()) return FitPath(path, EGridFit::Covered, polygons, evenOdd);
  path.Clear();
  for (size_t i = 0; i < rules.size(); ++i)
    path.AddRect(FitRect(rules[i], i + 1 < rules.size() ? rules[i + 1] : BSE::CRect()));
}

void FitPath(REN::CPathStream& path, EGridFit fit, bool polygons, bool evenOdd) {
  if (BSE::CRect rect; REN::IsUprightRect(path, rect)) {
    path.Clear();
    path.AddRect(FitRect(rect, fit));
    return;
  }
  REN::CPathStream grown;
  if (!polygons || !IsSmallPolygon(path) || !REN::CPathIntersector::Inflate(path, evenOdd, grown, PolygonGrowth))
    return;
  for (BSE::CVertex& vertex : grown.GetVertices()) {
    vertex.x = Round(vertex.x);
    vertex.y = Round(vertex.y);
  }
  path.Assign(grown);
}

void FitStroke(REN::CPathStream& outline, const SStrokeFit& fit, bool polygons) {
  if (BSE::CRect line; fit.keepsLength && REN::IsUprightRect(outline, line)) {
    const double x = FitLine(line.x1, line.GetWidth(), {fit.visible.x1, fit.visible.x2});
    const double y = FitLine(line.y1, line.GetHeight(), {fit.visible.y1, fit.visible.y2});
    outline.Clear();
    outline.AddRect(BSE::CRect(x, y, x + RoundWidth(line.GetWidth()), y + RoundWidth(line.GetHeight())));
    return;
  }
  const CStrokeFitter fitter(fit);
  std::vector<BSE::CVertex>& vertices = outline.GetVertices();
  bool isFitted = true;
  for (auto begin = vertices.begin(); begin != vertices.end();) {
    const auto end = std::find_if(begin + 1, vertices.end(), REN::IsMove);
    isFitted &= fitter.Fit({begin, end});
    begin = end;
  }
  if (!isFitted && polygons) FitPath(outline, EGridFit::EqualSize, true, false);
}

}  // namespace PDF
