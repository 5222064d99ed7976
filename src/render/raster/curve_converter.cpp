/*
 * Hands moves and lines through as they come, and replaces each curve by the ends of its lines,
 * which wait in a queue and are returned one per call before the source is read again.
 */
#include "render/raster/curve_converter.h"

#include "render/raster/curve.h"

namespace REN {

CCurveConverter::CCurveConverter(IVertexSource* source, double tolerance)
    : m_source(source), m_tolerance(tolerance > 0 && std::isfinite(tolerance) ? tolerance : 0.1) {}

void CCurveConverter::Rewind() {
  m_previous = {};
  m_points.clear();
  m_next = 0;
  if (m_source) m_source->Rewind();
}

bool CCurveConverter::GetVertex(SVertex& vertex) {
  if (m_next < m_points.size()) {
    vertex = m_previous = m_points[m_next++];
    return true;
  }
  if (!m_source || !m_source->GetVertex(vertex)) return false;
  int degree = vertex.command & 0x7F;
  if (degree < SVertex::Quadratic || degree > SVertex::Cubic) {
    m_previous = vertex;
    return true;
  }
  // A curve starts at the vertex returned last, so m_previous must follow every vertex handed out.
  SVertex points[4] = {m_previous, vertex, vertex, vertex};
  for (int i = 2; i <= degree; ++i)
    if (!m_source->GetVertex(points[i])) return false;  // a curve cut short is none
  Flatten(points, degree);
  vertex = m_previous = m_points[m_next++];
  return true;
}

void CCurveConverter::Flatten(const SVertex* points, int degree) {
  double x[4], y[4];
  for (int i = 0; i <= degree; ++i) x[i] = points[i].x, y[i] = points[i].y;
  m_points.clear();
  m_next = 0;
  FlattenCurve(x, y, degree, m_tolerance, [this](double px, double py) {
    m_points.push_back({px, py, SVertex::Line});
  });
  // FlattenCurve gives at least the end point, so back() exists. The closing flag moves from the
  // curve's last control point to its last line.
  m_points.back().command |= points[degree].command & SVertex::Closes;
}

}  // namespace REN
