#include "render/path/stroke_converter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>

#include "render/path/curve.h"

namespace REN {
namespace {

using std::numbers::pi;

BSE::CPoint operator*(const BSE::CPoint& p, double factor) { return {p.x * factor, p.y * factor}; }
BSE::CPoint operator+(const BSE::CPoint& p, const BSE::CPoint& q) { return {p.x + q.x, p.y + q.y}; }
BSE::CPoint operator-(const BSE::CPoint& p) { return {-p.x, -p.y}; }
BSE::CPoint LeftOf(const BSE::CPoint& direction) { return {-direction.y, direction.x}; }

bool IsSame(const SVertex& a, const SVertex& b) {
  return std::fabs(a.x - b.x) < NoLength && std::fabs(a.y - b.y) < NoLength;
}

// A figure without area.
struct SThinShape {
  BSE::CPoint from, to;
  bool hasTwoSides;  // a rectangle of no width, drawn there and back: it had an edge on each side, so one is widened
};

std::optional<SThinShape> FindThinShape(const std::vector<SVertex>& v) {
  if (v.size() < 2 || v.size() > 5 || !std::all_of(v.begin() + 1, v.end(), IsLine)) return std::nullopt;
  const size_t corners = v.size() - (v.size() % 2 && IsSame(v.back(), v.front()));  // the start counts once
  auto upTo = [&](const SVertex& end) { return SThinShape{{v[0].x, v[0].y}, {end.x, end.y}, corners == 4}; };
  if (corners == 2) return upTo(v[1]);
  if (corners == 4 && IsSame(v[0], v[1]) && IsSame(v[2], v[3])) return upTo(v[2]);
  if (corners == 4 && IsSame(v[1], v[2]) && IsSame(v[3], v[0])) return upTo(v[1]);
  return std::nullopt;
}

}  // namespace

CStrokeConverter::CStrokeConverter(IVertexSource* source, double pixelSize)
    : CSubpathConverter(source), m_pixelSize(pixelSize > 0 && std::isfinite(pixelSize) ? pixelSize : 1) {
  SetLineWidth(1);
}

void CStrokeConverter::SetLineWidth(double width) {
  m_half = std::max(std::isfinite(width) ? std::fabs(width) : 0, m_pixelSize / 4) / 2;
  m_arcStep = 0;
}

inline void CStrokeConverter::Add(const BSE::CPoint& point, const BSE::CPoint& offset) {
  m_output.push_back({point.x + offset.x, point.y + offset.y, m_isInPolygon ? SVertex::Line : SVertex::Move});
  m_isInPolygon = true;
}

void CStrokeConverter::ClosePolygon() {
  m_output.back().command |= SVertex::Closes;
  m_isInPolygon = false;
}

void CStrokeConverter::Rewind() {
  CSubpathConverter::Rewind();
  m_stop = m_stops;
  m_isInPolygon = false;
}

void CStrokeConverter::ConvertSubpath() {
  const size_t n = m_corners.size();
  m_stop = 0;
  if (n == 1)
    m_stops = m_cap == RoundCap ? 2 : 0;  // a point has no direction, which only a round cap can do without
  else
    m_stops = m_closed && n > 2 ? 2 * n : 2 * n - 2;  // two corners, there and back, make both sides at once
  ContinueSubpath();
}

bool CStrokeConverter::ContinueSubpath() {
  constexpr size_t StopsInPiece = 256;
  if (m_stop == m_stops) return false;
  for (const size_t end = std::min(m_stops, m_stop + StopsInPiece); m_stop < end; ++m_stop)
    m_closed ? AddStopOfClosed(m_stop) : AddStopOfOpen(m_stop);
  if (m_stop == m_stops) ClosePolygon();
  return true;
}

// Each side is a polygon of its own.
inline void CStrokeConverter::AddStopOfClosed(size_t stop) {
  const size_t n = m_corners.size();
  if (stop >= n) return AddJoin(m_stops - 1 - stop, true);
  AddJoin(stop, false);
  if (stop + 1 == n) ClosePolygon();
}

inline void CStrokeConverter::AddStopOfOpen(size_t stop) {
  const size_t turn = m_stops / 2;
  if (stop == 0) return AddCap(m_corners[0].point, m_corners[0].direction);
  if (stop == turn) return AddCap(m_corners.back().point, -m_corners[turn - 1].direction);
  AddJoin(stop < turn ? stop : m_stops - stop, stop > turn);
}

// From the right of the line's end, seen inwards, to its left.
void CStrokeConverter::AddCap(const BSE::CPoint& end, const BSE::CPoint& inwards) {
  const BSE::CPoint left = LeftOf(inwards) * m_half, out = inwards * (m_cap == SquareCap ? -m_half : 0);
  if (m_cap == RoundCap)
    AddArc(end, -left, -pi);
  else
    Add(end, -left + out);
  Add(end, left + out);
}

// Points from center + from on, turning by `sweep`, without the last one.
void CStrokeConverter::AddArc(const BSE::CPoint& center, BSE::CPoint from, double sweep) {
  if (m_arcStep == 0) {
    // Chords all lie inside, and small dots would be seen to shrink under the usual flatness.
    const double sag = Flatness / 4 * m_pixelSize;
    m_arcStep = std::clamp(std::sqrt(8 * sag / m_half), pi / 500, pi / 4);
  }
  // A few bytes can ask for a huge pen and any number of dashes: beyond a million points, arcs become coarse.
  constexpr int MostArcPoints = 1'000'000;
  const int steps = static_cast<int>(std::fabs(sweep) / (m_arcPoints < MostArcPoints ? m_arcStep : pi / 3)) + 1;
  m_arcPoints += steps;
  const double cosine = std::cos(sweep / steps), sine = std::sin(sweep / steps);
  for (int i = 0; i < steps; ++i) {
    Add(center, from);
    from = from * cosine + LeftOf(from) * sine;
  }
}

// The left side of a corner, seen in the direction of travel.
void CStrokeConverter::AddJoin(size_t corner, bool backwards) {
  const SCorner& before = m_corners[corner > 0 ? corner - 1 : m_corners.size() - 1];
  const SCorner& after = m_corners[corner];
  const BSE::CPoint in = backwards ? -after.direction : before.direction;
  const BSE::CPoint out = backwards ? -before.direction : after.direction;
  const BSE::CPoint &point = after.point, first = LeftOf(in) * m_half, second = LeftOf(out) * m_half;
  const double sine = in.x * out.y - in.y * out.x, cosine = in.x * out.x + in.y * out.y;
  auto addMeeting = [&] { Add(point, (first + second) * (1 / (1 + cosine))); };  // where the two sides meet

  const bool turnsBack = cosine < 0 && std::fabs(sine) < 1e-9;
  if (turnsBack ? backwards : sine > 0) {
    // The inner side. Cutting it short is right while the overlap takes no more than half of either segment.
    if (!turnsBack && 2 * m_half * sine <= std::min(before.length, after.length) * std::min(1 + cosine, 1.0))
      return addMeeting();
    Add(point, first);
    Add(point, {});
    return Add(point, second);
  }
  const bool looksStraight = cosine > 0 && m_half * (1 - cosine) < Flatness * m_pixelSize / 2;
  const bool hasNoTip = turnsBack || (after.isBend && cosine < 0);  // a tight curve has no corner to make a spike of
  const bool isMitered = m_join == MiterJoin && !hasNoTip && 2 <= m_miterLimit * m_miterLimit * (1 + cosine);
  if (looksStraight || isMitered) return addMeeting();
  if (m_join == RoundJoin)
    AddArc(point, first, -std::acos(std::clamp(cosine, -1.0, 1.0)));
  else
    Add(point, first);
  Add(point, second);
}

CInflatePath::CInflatePath(IVertexSource& source, double distance, bool evenOdd) : CPathStream(source) {
  if (GetVertexCount() == 1) Clear();
  const std::optional<SThinShape> shape = FindThinShape(GetVertices());
  if (!shape) {
    WidenRules(distance, evenOdd);
    return;
  }

  BSE::CPoint from = shape->from, to = shape->to, way{to.x - from.x, to.y - from.y};
  const double right = shape->hasTwoSides ? 0 : distance, length = std::hypot(way.x, way.y);
  if (length < NoLength) {
    way = {1, 0};
    from.x -= right;
    to.x += distance;
  } else {
    way = {way.x / length, way.y / length};
  }
  const BSE::CPoint toRight = -LeftOf(way) * right, toLeft = LeftOf(way) * distance, start = from + toRight;
  Clear();
  MoveTo(start.x, start.y);
  for (const BSE::CPoint& corner : {to + toRight, to + toLeft, from + toLeft}) LineTo(corner.x, corner.y);
  ClosePath();
}

void CInflatePath::WidenRules(double least, bool evenOdd) {
  std::vector<BSE::CRect> rules = FindRules(*this);
  const auto isTooThin = [=](const BSE::CRect& rule) { return std::min(rule.GetWidth(), rule.GetHeight()) < least; };
  if ((evenOdd && rules.size() > 1) || std::ranges::none_of(rules, isTooThin)) return;
  Clear();
  for (const BSE::CRect& rule : rules)
    AddRect(rule.x1, rule.y1, std::max(rule.GetWidth(), least), std::max(rule.GetHeight(), least));
}

}  // namespace REN
