#include "bse/path.h"

#include <algorithm>

#include "bse/trace.h"

namespace BSE {

void CPath::MoveTo(double x, double y) {
  if (!m_Vertices.empty() && m_Vertices.back().command == CVertex::Move)
    m_Vertices.back() = {x, y, CVertex::Move};
  else
    m_Vertices.push_back({x, y, CVertex::Move});
}

// Makes sure that a segment has a point to start from.
void CPath::Begin(const char* operation, double x, double y) {
  if (m_Vertices.empty()) {
    Trace("D", operation, "First operator must be 'm'");
    m_Vertices.push_back({x, y, CVertex::Move});
  } else if (m_Vertices.back().command & CVertex::Closes) {
    auto start = std::find_if(m_Vertices.rbegin(), m_Vertices.rend(),
                              [](const CVertex& v) { return v.command == CVertex::Move; });
    if (start != m_Vertices.rend()) m_Vertices.push_back(CVertex(*start));
  }
}

void CPath::LineTo(double x, double y) {
  Begin("CPath::LineTo", x, y);
  m_Vertices.push_back({x, y, CVertex::Line});
}

void CPath::Bezier2To(double cx, double cy, double x, double y) {
  Begin("CPath::Bezier2To", cx, cy);
  m_Vertices.push_back({cx, cy, CVertex::Quadratic});
  m_Vertices.push_back({x, y, CVertex::Quadratic});
}

void CPath::Bezier3To(double c1x, double c1y, double c2x, double c2y, double x, double y) {
  Begin("CPath::Bezier3To", c1x, c1y);
  m_Vertices.push_back({c1x, c1y, CVertex::Cubic});
  m_Vertices.push_back({c2x, c2y, CVertex::Cubic});
  m_Vertices.push_back({x, y, CVertex::Cubic});
}

void CPath::ClosePath() {
  if (m_Vertices.empty()) return;
  CVertex& last = m_Vertices.back();
  if (last.command != CVertex::Move)
    last.command |= CVertex::Closes;
  else
    m_Vertices.push_back({last.x, last.y, CVertex::Line | CVertex::Closes});
}

void CPath::AddRect(double x, double y, double width, double height) {
  MoveTo(x, y);
  LineTo(x + width, y);
  LineTo(x + width, y + height);
  LineTo(x, y + height);
  ClosePath();
}

void CPath::AddRect(const CRect& rect) { AddRect(rect.x1, rect.y1, rect.x2 - rect.x1, rect.y2 - rect.y1); }

void CPath::AddPath(const CPath& path, const CTransformMatrix* matrix) {
  size_t first = m_Vertices.size(), count = path.m_Vertices.size();
  m_Vertices.resize(first + count);
  for (size_t i = 0; i < count; ++i) {
    CVertex vertex = path.m_Vertices[i];
    if (matrix) {
      CPoint p = matrix->Transform(vertex.x, vertex.y);
      vertex.x = p.x;
      vertex.y = p.y;
    }
    m_Vertices[first + i] = vertex;
  }
}

int CPath::GetVertex(int index, CVertex& vertex) const {
  vertex = size_t(index) < m_Vertices.size() ? m_Vertices[index] : CVertex();
  return vertex.command;
}

void CPath::RemoveVertex(int index) {
  if (size_t(index) < m_Vertices.size()) m_Vertices.erase(m_Vertices.begin() + index);
}

void CPath::Transform(const CTransformMatrix& matrix) {
  for (CVertex& vertex : m_Vertices) {
    CPoint p = matrix.Transform(vertex.x, vertex.y);
    vertex.x = p.x;
    vertex.y = p.y;
  }
}

namespace {

class CBox {
public:
  void Add(const CPoint& p) {
    m_Rect.x1 = std::min(m_Rect.x1, p.x);
    m_Rect.y1 = std::min(m_Rect.y1, p.y);
    m_Rect.x2 = std::max(m_Rect.x2, p.x);
    m_Rect.y2 = std::max(m_Rect.y2, p.y);
  }
  CRect m_Rect;

  CBox() { m_Rect.x1 = m_Rect.y1 = 1e15, m_Rect.x2 = m_Rect.y2 = -1e15; }
};

}  // namespace

void CPath::GetBoundingBox(CRect& box, int from, int to) const {
  if (to == -1 || to >= GetVertexCount()) to = GetVertexCount() - 1;
  from = std::max(from, 0);
  CBox result;
  for (int i = from; i <= to; ++i) result.Add({m_Vertices[i].x, m_Vertices[i].y});
  box = to < from ? CRect() : result.m_Rect;
}

void CPath::GetBoundingBox(CRect& box, const CTransformMatrix* matrix) const {
  CBox result;
  for (const CVertex& vertex : m_Vertices)
    result.Add(matrix ? matrix->Transform(vertex.x, vertex.y) : CPoint{vertex.x, vertex.y});
  box = m_Vertices.empty() ? CRect() : result.m_Rect;
}

}  // namespace BSE
