#include "render/path/curve_converter.h"

#include <utility>

namespace REN {
namespace {

// Whether the line from an end of a curve lies more than 45 degrees off the way in which the curve sets out from there:
// towards the nearer control point, or the further one where that is the end itself.
bool Strays(const BSE::CPoint& end, const BSE::CPoint& to, const BSE::CPoint& nearer, const BSE::CPoint& further) {
  const BSE::CPoint& aim = nearer.x != end.x || nearer.y != end.y ? nearer : further;
  const BSE::CPoint line{to.x - end.x, to.y - end.y}, way{aim.x - end.x, aim.y - end.y};
  return line.x * way.x + line.y * way.y < std::fabs(line.x * way.y - line.y * way.x);
}

}  // namespace

CCurveConverter::CCurveConverter(IVertexSource* source, double tolerance)
    : m_source(source), m_tolerance(tolerance > 0 && std::isfinite(tolerance) ? tolerance : Flatness) {}

void CCurveConverter::Rewind() {
  m_current = {};
  m_isAtBend = false;
  m_step = m_curve.GetStepCount();
  if (m_source) m_source->Rewind();
}

bool CCurveConverter::GetVertex(SVertex& vertex) {
  if (m_step == m_curve.GetStepCount()) {
    if (!m_source || !m_source->GetVertex(vertex)) return false;
    if (!IsCurvePoint(vertex)) {
      m_current = {vertex.x, vertex.y};
      if (std::exchange(m_isAtBend, false) && IsLine(vertex)) vertex.command |= BeginsAtBend;
      return true;
    }
    if (!BeginCurve(vertex)) return false;
  }
  m_current = m_curve.GetPoint(++m_step);
  vertex = {m_current.x, m_current.y, SVertex::Line};
  const bool isLast = m_step == m_curve.GetStepCount();
  if (std::exchange(m_isAtBend, !isLast || m_endStrays)) vertex.command |= BeginsAtBend;
  if (m_curveCloses && isLast) vertex.command |= SVertex::Closes;
  return true;
}

// False for a curve that is cut short.
bool CCurveConverter::BeginCurve(const SVertex& first) {
  const int degree = GetCommand(first);
  BSE::CPoint points[4] = {m_current, {first.x, first.y}};
  SVertex vertex;
  for (int i = 2; i <= degree; ++i) {
    if (!m_source->GetVertex(vertex)) return false;
    points[i] = {vertex.x, vertex.y};
  }
  m_curve = CFlatCurve(points, degree, m_tolerance);
  m_curveCloses = ClosesSubpath(vertex);
  m_isAtBend |= Strays(points[0], m_curve.GetPoint(1), points[1], points[2]);
  m_endStrays =
      Strays(points[degree], m_curve.GetPoint(m_curve.GetStepCount() - 1), points[degree - 1], points[degree - 2]);
  m_step = 0;
  return true;
}

}  // namespace REN
