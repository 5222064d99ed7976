#include "render/raster/stroke_converter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace REN {
namespace {

constexpr double kNothing = 1e-15;
constexpr double kTolerance = 0.1;  // pixels

}  // namespace

CStrokeConverter::CStrokeConverter(IVertexSource* source, double pixelSize)
    : m_source(source), m_pixelSize(pixelSize > 0 && std::isfinite(pixelSize) ? pixelSize : 1) {
  SetLineWidth(1);
}

void CStrokeConverter::SetLineWidth(double width) {
  m_half = std::max(std::isfinite(width) ? std::fabs(width) : 0, m_pixelSize / 4) / 2;
  double cosine = 1 - std::min(kTolerance * m_pixelSize / m_half, 1.0);
  m_arcStep = std::clamp(2 * std::acos(cosine), std::numbers::pi / 500, std::numbers::pi / 4);
}

void CStrokeConverter::SetMiterLimit(double limit) { m_miterLimit = std::fabs(limit); }

void CStrokeConverter::Rewind() {
  if (m_source) m_source->Rewind();
  m_hasAhead = false;
  m_output.clear();
  m_next = m_polygon = 0;
}

bool CStrokeConverter::GetVertex(SVertex& vertex) {
  while (m_next >= m_output.size()) {
    m_output.clear();
    m_next = m_polygon = 0;
    if (!ReadSubpath()) return false;
    Outline();
  }
  vertex = m_output[m_next++];
  return true;
}

// False when the path has ended.
bool CStrokeConverter::ReadSubpath() {
  m_corners.clear();
  m_closed = false;
  auto add = [this](const SVertex& vertex) {
    if (!std::isfinite(vertex.x) || !std::isfinite(vertex.y)) return;
    SPoint point{vertex.x, vertex.y};
    if (!m_corners.empty()) {
      SCorner& last = m_corners.back();
      double dx = point.x - last.point.x, dy = point.y - last.point.y, length = std::sqrt(dx * dx + dy * dy);
      if (!(length > kNothing) || !std::isfinite(length)) return;
      last.direction = {dx / length, dy / length};
      last.length = length;
    }
    m_corners.push_back({point, {1, 0}, 0});
  };
  if (m_hasAhead) add(m_ahead);
  m_hasAhead = false;
  SVertex vertex;
  while (m_source && m_source->GetVertex(vertex)) {
    int command = vertex.command & 0x7F;
    if (command > SVertex::Line) continue;
    if (command == SVertex::Move && !m_corners.empty()) {
      m_ahead = vertex;
      m_hasAhead = true;
      return true;
    }
    add(vertex);
    if (!(vertex.command & SVertex::Closes) || m_corners.empty()) continue;
    SVertex start{m_corners[0].point.x, m_corners[0].point.y, SVertex::Line};
    size_t count = m_corners.size();
    if (count > 1) add(start);
    // The last segment ends at the first point: its corner is the first one.
    if (m_corners.size() > count ||
        (count > 1 && m_corners.back().point.x == start.x && m_corners.back().point.y == start.y))
      m_corners.pop_back();
    m_closed = m_corners.size() > 2;
    if (!m_closed && m_corners.size() == 2 && count > 2) m_corners.back().direction = m_corners.front().direction;
    return true;
  }
  return !m_corners.empty();
}

void CStrokeConverter::Add(double x, double y) {
  m_output.push_back({x, y, m_output.size() == m_polygon ? SVertex::Move : SVertex::Line});
}

void CStrokeConverter::ClosePolygon() {
  if (m_output.size() > m_polygon) m_output.back().command |= SVertex::Closes;
  m_polygon = m_output.size();
}

void CStrokeConverter::Outline() {
  size_t n = m_corners.size();
  if (n == 1) {  // a point: caps alone can make it visible
    if (m_cap == 0) return;
    AddCap(m_corners[0].point, {1, 0});
    AddCap(m_corners[0].point, {-1, 0});
    return ClosePolygon();
  }
  // The way back visits the points in reverse, each with the direction of the segment before it turned round.
  m_return.clear();
  for (size_t i = n; i-- > 0;) {
    const SCorner& before = m_corners[i ? i - 1 : n - 1];
    m_return.push_back({m_corners[i].point, {-before.direction.x, -before.direction.y}, before.length});
  }
  if (m_closed) {
    for (size_t i = 0; i < n; ++i) AddJoin(m_corners[i ? i - 1 : n - 1], m_corners[i], false);
    ClosePolygon();
    for (size_t i = 0; i < n; ++i) AddJoin(m_return[i ? i - 1 : n - 1], m_return[i], true);
    return ClosePolygon();
  }
  AddCap(m_corners[0].point, m_corners[0].direction);
  for (size_t i = 1; i + 1 < n; ++i) AddJoin(m_corners[i - 1], m_corners[i], false);
  AddCap(m_return[0].point, m_return[0].direction);
  for (size_t i = 1; i + 1 < n; ++i) AddJoin(m_return[i - 1], m_return[i], true);
  ClosePolygon();
}

// From the right of the line's end, seen inwards, to its left.
void CStrokeConverter::AddCap(const SPoint& end, const SPoint& inwards) {
  double dx = m_half * inwards.x, dy = m_half * inwards.y;
  if (m_cap == 1) {
    AddArc(end, {dy, -dx}, -std::numbers::pi);
    Add(end.x - dy, end.y + dx);
    return;
  }
  double back = m_cap == 2 ? 1 : 0;
  Add(end.x + dy - back * dx, end.y - dx - back * dy);
  Add(end.x - dy - back * dx, end.y + dx - back * dy);
}

// Points from center + from on, turning by `sweep`, without the last one.
void CStrokeConverter::AddArc(const SPoint& center, const SPoint& from, double sweep) {
  int steps = static_cast<int>(std::ceil(std::fabs(sweep) / m_arcStep));
  double angle = sweep / std::max(steps, 1), c = std::cos(angle), s = std::sin(angle);
  SPoint p = from;
  for (int i = 0; i < steps; ++i) {
    Add(center.x + p.x, center.y + p.y);
    p = {p.x * c - p.y * s, p.x * s + p.y * c};
  }
}

// The left side of the corner between two segments.
void CStrokeConverter::AddJoin(const SCorner& before, const SCorner& corner, bool backwards) {
  const SPoint& d1 = before.direction;
  const SPoint& d2 = corner.direction;
  const SPoint& p = corner.point;
  SPoint o1{-d1.y * m_half, d1.x * m_half}, o2{-d2.y * m_half, d2.x * m_half};
  double sine = d1.x * d2.y - d1.y * d2.x;  // positive: the line turns left, so this is the inner side
  double cosine = d1.x * d2.x + d1.y * d2.y;
  bool turnsBack = cosine < 0 && std::fabs(sine) < 1e-9;
  bool inner = turnsBack ? backwards : sine > 0;

  if (inner) {
    Add(p.x + o1.x, p.y + o1.y);
    // Next to straight on, the short cut lies within both segments.
    if (cosine < 0.9 || m_half * sine > std::min(before.length, corner.length)) Add(p.x, p.y);
    Add(p.x + o2.x, p.y + o2.y);
    return;
  }
  // What is missing between the two offsets is too small to be seen.
  if (cosine > 0 && m_half * (1 - cosine) < kTolerance * m_pixelSize / 2) {
    Add(p.x + o1.x, p.y + o1.y);
    if (sine != 0) Add(p.x + o2.x, p.y + o2.y);
    return;
  }
  if (m_join == 1) {
    AddArc(p, o1, -std::acos(std::clamp(cosine, -1.0, 1.0)));
  } else if (m_join == 0 && 2 <= m_miterLimit * m_miterLimit * (1 + cosine)) {
    double k = 1 / (1 + cosine);
    Add(p.x + (o1.x + o2.x) * k, p.y + (o1.y + o2.y) * k);
    return;
  } else {
    Add(p.x + o1.x, p.y + o1.y);
  }
  Add(p.x + o2.x, p.y + o2.y);
}

// Inflated fills
// ------------------------------------------------------------------------------------------------------------

namespace {

bool IsSame(const SVertex& a, const SVertex& b) {
  return std::fabs(a.x - b.x) < kNothing && std::fabs(a.y - b.y) < kNothing;
}

}  // namespace

CInflatePath::CInflatePath(IVertexSource& source, double distance) : CPathStream(source) {
  auto& v = GetVertices();
  if (v.size() == 1) v.clear();
  if (v.size() < 2 || v.size() > 5) return;
  for (size_t i = 1; i < v.size(); ++i)
    if ((v[i].command & 0x7F) != SVertex::Line) return;

  size_t corners = v.size();
  if (corners % 2 && IsSame(v.back(), v.front())) --corners;  // back at the start
  SVertex a = v[0], b = v[1];
  double before = distance, after = distance;  // how far to widen on either side
  if (corners == 4) {
    // A rectangle of no width, drawn there and back: one side is enough, it had an edge on each.
    if (IsSame(v[0], v[1]) && IsSame(v[2], v[3]))
      b = v[2];
    else if (!(IsSame(v[1], v[2]) && IsSame(v[3], v[0])))
      return;
    before = 0;
  } else if (corners != 2) {
    return;
  }
  double dx = b.x - a.x, dy = b.y - a.y, length = std::hypot(dx, dy);
  bool point = length < kNothing;
  if (point) {
    dx = 1, dy = 0;
    a.x -= before, b.x += after;
  } else {
    dx /= length, dy /= length;
  }
  v.clear();
  MoveTo(a.x + dy * before, a.y - dx * before);
  LineTo(b.x + dy * before, b.y - dx * before);
  LineTo(b.x - dy * after, b.y + dx * after);
  LineTo(a.x - dy * after, a.y + dx * after);
  ClosePath();
}

}  // namespace REN
