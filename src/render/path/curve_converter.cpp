#include "render/path/curve_converter.h"

namespace REN {

CCurveConverter::CCurveConverter(IVertexSource* source, double tolerance)
    : m_source(source), m_tolerance(tolerance > 0 && std::isfinite(tolerance) ? tolerance : Flatness) {}

void CCurveConverter::Rewind() {
  m_current = {};
  m_step = m_curve.GetStepCount();
  if (m_source) m_source->Rewind();
}

bool CCurveConverter::GetVertex(SVertex& vertex) {
  if (m_step == m_curve.GetStepCount()) {
    if (!m_source || !m_source->GetVertex(vertex)) return false;
    if (!IsCurvePoint(vertex)) {
      m_current = {vertex.x, vertex.y};
      return true;
    }
    if (!BeginCurve(vertex)) return false;
  }
  m_current = m_curve.GetPoint(++m_step);
  vertex = {m_current.x, m_current.y, SVertex::Line};
  if (m_curveCloses && m_step == m_curve.GetStepCount()) vertex.command |= SVertex::Closes;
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
  m_step = 0;
  return true;
}

}  // namespace REN
