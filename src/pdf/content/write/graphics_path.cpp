/*
 * Stores a path as a flat list of points, each with a byte for its kind and flags, and replays it
 * into any sink with path calls. Arcs are turned into curves as they are added, while rectangles
 * stay recognisable by a flag. A close is no point of its own but a flag on the last point of its
 * subpath, and Replay holds it back by one step so that the caller can decide how the final one is
 * written.
 */
#include "pdf/content/write/graphics_path.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

namespace PDF {

namespace {

// Serves as a distance when arcs are joined and as slack when their pieces are counted.
constexpr double NegligibleDistance = 1e-6;

// Writes each segment in its full form and leaves the generator's own idea of the path alone.
struct SPlainPathWriter {
  CContentGenerator& generator;

  void MoveTo(double x, double y) { generator.WriteOperator({x, y}, "m"); }
  void LineTo(double x, double y) { generator.WriteOperator({x, y}, "l"); }
  void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
    generator.WriteOperator({x1, y1, x2, y2, x3, y3}, "c");
  }
  void Rectangle(double x, double y, double width, double height) {
    generator.WriteOperator({x, y, width, height}, "re");
  }
  void ClosePath() { generator.WriteLine("h"); }
};

struct SEllipse {
  BSE::CPoint center;
  double rx, ry;

  // The parameter of the point that is seen from the centre at an angle.
  double GetParameter(double angle) const {
    // With radii 2 and 1, the point seen at 45 degrees has the parameter atan2(2, 1), about 63.4
    // degrees, which gives (0.894, 0.894). A zero radius would divide by zero, so the angle stands
    // in.
    return rx == 0 || ry == 0 ? angle : std::atan2(std::sin(angle) / ry, std::cos(angle) / rx);
  }
  // The point of a parameter, moved along its tangent.
  BSE::CPoint GetPoint(double t, double along = 0) const {
    return {center.x + rx * (std::cos(t) - along * std::sin(t)), center.y + ry * (std::sin(t) + along * std::cos(t))};
  }
};

}  // namespace

void CPath::Reserve(int count) {
  if (count <= 0) {
    Clear();
    return m_points.shrink_to_fit();
  }
  const size_t n = count;
  // Rounds up to limit reallocation: 10 gives 32, 100 gives 128, and 5000 gives 8192, the next
  // multiple of 4096 above it.
  m_points.reserve(n < 32 ? 32 : n < 2048 ? std::bit_ceil(std::max<size_t>(n, 64)) : (n + 4096) / 4096 * 4096);
}

void CPath::Clear() {
  m_points.clear();
  m_isClosedAtEnd = false;
}

void CPath::Add(double x, double y, unsigned char type) {
  m_points.push_back({x, y, type});
  m_isClosedAtEnd = false;
}

// After Rectangle(0, 0, 10, 5), a LineTo first adds a move to (0, 0). The search masks the flags
// off, so a rectangle's first corner counts as a move.
void CPath::ReopenSubpath() {
  if (!EndsClosed()) return;
  const auto start =
      std::find_if(m_points.rbegin(), m_points.rend(), [](const SPoint& p) { return (p.type & KindMask) == Move; });
  if (start != m_points.rend()) MoveTo(start->x, start->y);
}

void CPath::LineTo(double x, double y) {
  ReopenSubpath();
  Add(x, y, Line);
}

void CPath::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  // A curve can't begin a path, so on an empty one its first control point also becomes the start.
  IsEmpty() ? MoveTo(x1, y1) : ReopenSubpath();
  Add(x1, y1, Curve);
  Add(x2, y2, Curve);
  Add(x3, y3, Curve);
}

void CPath::ClosePath() {
  if (!IsEmpty()) m_points.back().type |= Closes;
}

void CPath::AddCorners(double x1, double y1, double x2, double y2) {
  Add(x1, y1, OfRectangle | Move);
  Add(x2, y1, OfRectangle | Line);
  Add(x2, y2, OfRectangle | Line);
  Add(x1, y2, OfRectangle | Line | Closes);
}

// A slice starts at the centre with a line to the arc. Otherwise the arc moves to its start if no
// subpath is open, or adds a line there unless the last point already lies on it.
void CPath::JoinArc(bool pie, const BSE::CPoint& center, const BSE::CPoint& start) {
  if (pie) MoveTo(center.x, center.y);
  if (IsEmpty() || EndsClosed()) return MoveTo(start.x, start.y);
  const SPoint& last = m_points.back();
  if (pie || std::max(std::fabs(last.x - start.x), std::fabs(last.y - start.y)) > NegligibleDistance)
    LineTo(start.x, start.y);
}

void CPath::Arc(bool pie, double x, double y, double width, double height, double start, double end) {
  if (std::max(std::fabs(width), std::fabs(height)) < NegligibleDistance || !std::isfinite(end - start)) return;
  const SEllipse ellipse{{x + width / 2, y + height / 2}, width / 2, height / 2};
  // One curve per 45 degrees: a half turn gives 4. The slack keeps a rounding error from making
  // that 5.
  const double eighths = std::ceil(std::fabs(end - start) * 4 / std::numbers::pi - NegligibleDistance);
  // Clamped before the cast, which is undefined for a value beyond int; equal angles still give
  // one curve.
  const int count = static_cast<int>(std::clamp<double>(eighths, 1, INT32_MAX));
  double from = ellipse.GetParameter(start);
  JoinArc(pie, ellipse.center, ellipse.GetPoint(from));
  for (int i = 0; i < count; ++i) {
    const double to = ellipse.GetParameter(start + (end - start) * (i + 1.0) / count);
    // Parameters from atan2 can jump by a full turn between two pieces. The tangent of half the
    // difference and the sine of the whole don't change by that, so the step stays right.
    const double half = std::tan((to - from) / 2);
    // The length of the control arms in radii, about 0.265 for 45 degrees on a circle. It turns
    // negative for a backward sweep, which points the arms the right way.
    const double reach = std::sin(to - from) * (std::sqrt(4 + 3 * half * half) - 1) / 3;
    const BSE::CPoint p1 = ellipse.GetPoint(from, reach), p2 = ellipse.GetPoint(to, -reach), p3 = ellipse.GetPoint(to);
    CurveTo(p1.x, p1.y, p2.x, p2.y, p3.x, p3.y);
    from = to;
  }
  if (pie) ClosePath();
}

void CPath::GetBBox(BSE::CRect& box, const BSE::CMatrix& m, double halfLineWidth) const {
  if (IsEmpty()) return;
  // A box of zeros is started inside out, so that the first point sets all four sides.
  if (box == BSE::CRect()) {
    box.x1 = box.y1 = 1e15;
    box.x2 = box.y2 = -1e15;
  }
  // The sum of the amounts: under a rotation the two parts would else cancel each other.
  const double dx = (std::fabs(m.a) + std::fabs(m.c)) * std::fabs(halfLineWidth);
  const double dy = (std::fabs(m.b) + std::fabs(m.d)) * std::fabs(halfLineWidth);
  // Control points count too; a curve lies within their hull, so the box may be larger than the
  // curve but not smaller.
  for (const SPoint& point : m_points) {
    const BSE::CPoint p = m.Transform(point.x, point.y);
    box.x1 = std::min(box.x1, p.x - dx);
    box.y1 = std::min(box.y1, p.y - dy);
    box.x2 = std::max(box.x2, p.x + dx);
    box.y2 = std::max(box.y2, p.y + dy);
  }
}

bool CPath::operator==(const CPath& other) const {
  // The mark of a folded close counts, so equal points compare unequal if just one path was
  // written that way.
  return m_points == other.m_points && m_fillRule == other.m_fillRule && m_isClosedAtEnd == other.m_isClosedAtEnd;
}

bool CPath::IsRectangleAt(size_t index) const {
  const SPoint* p = &m_points[index];
  // AddCorners alone gives this type and adds all four points at once, so p[3] exists.
  return p->type == (OfRectangle | Move) && p[0].x == p[3].x && p[0].y == p[1].y && p[2].x == p[1].x &&
         p[2].y == p[3].y;
}

template <class Sink>
bool CPath::Replay(Sink& sink) const {
  bool closes = false;
  for (size_t i = 0; i < m_points.size(); ++i) {
    // The close of the previous segment is written now that another one follows.
    if (std::exchange(closes, false)) sink.ClosePath();
    const SPoint* p = &m_points[i];
    if (IsRectangleAt(i)) {
      sink.Rectangle(p->x, p->y, p[2].x - p->x, p[2].y - p->y);
      // "re" closes itself, so the flag on the fourth corner is passed over and a final rectangle
      // reports no close.
      i += 3;
      continue;
    }
    switch (p->type & KindMask) {
      case Move:
        sink.MoveTo(p->x, p->y);
        break;
      case Line:
        sink.LineTo(p->x, p->y);
        break;
      default:
        sink.CurveTo(p[0].x, p[0].y, p[1].x, p[1].y, p[2].x, p[2].y);
        i += 2;
    }
    // For a curve, i now stands at its third point, the one that ClosePath marks.
    closes = m_points[i].type & Closes;
  }
  return closes;
}

void CPath::Emit(CContentGenerator& generator) const {
  if (Replay(generator)) generator.ClosePath();
}

void CPath::Write(CGraphicsOutput& output, bool foldClose) {
  SPlainPathWriter writer{output.GetGenerator()};
  if (!Replay(writer)) return;
  if (foldClose)
    m_isClosedAtEnd = true;
  else
    writer.ClosePath();
}

}  // namespace PDF
