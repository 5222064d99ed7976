#include "render/path/subpath_converter.h"

#include <cmath>

namespace REN {

CSubpathConverter::CSubpathConverter(IVertexSource* source) : m_source(source) {
  m_corners.reserve(UsualCorners);
  m_output.reserve(UsualVertices);
}

void CSubpathConverter::Rewind() {
  if (m_source) m_source->Rewind();
  m_hasAhead = false;
  m_output.clear();
  m_next = 0;
}

bool CSubpathConverter::GetVertex(SVertex& vertex) {
  while (m_next == m_output.size()) {
    m_output.clear();
    m_next = 0;
    if (ContinueSubpath()) continue;
    if (!ReadSubpath()) return false;
    ConvertSubpath();
  }
  vertex = m_output[m_next++];
  return true;
}

// False when the path has ended.
bool CSubpathConverter::ReadSubpath() {
  m_corners.clear();
  m_closed = false;
  if (m_hasAhead) AddCorner({m_ahead.x, m_ahead.y});
  m_hasAhead = false;
  constexpr size_t VerticesForCorner = 8;  // the memory of a corner and of what is made of it
  bool hasLine = false;
  for (SVertex vertex;
       m_source && MayPileUp(m_corners.size() * VerticesForCorner, VerticesForCorner) && m_source->GetVertex(vertex);) {
    if (IsCurvePoint(vertex) || !IsFinite(vertex)) continue;
    if (IsMove(vertex) && hasLine) {
      m_ahead = vertex;
      m_hasAhead = true;
      return true;
    }
    if (IsMove(vertex)) m_corners.clear();
    hasLine |= IsLine(vertex);
    if ((vertex.command & BeginsAtBend) && !m_corners.empty()) m_corners.back().isBend = true;
    AddCorner({vertex.x, vertex.y});
    if (ClosesSubpath(vertex)) {
      Close();
      return true;
    }
  }
  return hasLine;
}

// Points that repeat the one before are dropped, and so are those too far away to measure.
void CSubpathConverter::AddCorner(const BSE::CPoint& point) {
  if (!m_corners.empty()) {
    SCorner& last = m_corners.back();
    const double dx = point.x - last.point.x, dy = point.y - last.point.y, length = std::sqrt(dx * dx + dy * dy);
    if (!(length > NoLength) || !std::isfinite(length)) return;
    last.direction = {dx / length, dy / length};
    last.length = length;
  }
  m_corners.push_back({point, {1, 0}, 0});
}

// The last segment ends at the first corner.
void CSubpathConverter::Close() {
  AddCorner(BSE::CPoint(m_corners.front().point));
  m_closed = m_corners.size() > 2;
  if (m_closed) m_corners.pop_back();
}

}  // namespace REN
