/*
 * Builds a list of vertices from drawing operators, and maps and measures it. Lines and curves
 * call Begin before they append, so that a start point precedes them; AddPath copies vertices
 * without that step. ClosePath only marks the last vertex, and the next segment reacts to the mark
 * by repeating the start of the closed subpath.
 */
#include "bse/path.h"

#include <algorithm>

#include "bse/system/trace.h"

namespace BSE {

void CPath::MoveTo(double x, double y) {
  if (!m_vertices.empty() && m_vertices.back().command == CVertex::Move)
    m_vertices.back() = {x, y, CVertex::Move};
  else
    m_vertices.push_back({x, y, CVertex::Move});
}

// Makes sure that a segment has a point to start from.
void CPath::Begin(const char* operation, double x, double y) {
  if (m_vertices.empty()) {
    Trace("D", operation, "First operator must be 'm'");
    // LineTo(5, 5) on an empty path thus stores a move to (5, 5) and a line of no length.
    m_vertices.push_back({x, y, CVertex::Move});
  } else if (m_vertices.back().command & CVertex::Closes) {
    // Searching from the back finds the start of the subpath just closed, not that of an earlier
    // one. Without any move nothing is added.
    auto start = std::find_if(m_vertices.rbegin(), m_vertices.rend(),
                              [](const CVertex& v) { return v.command == CVertex::Move; });
    if (start != m_vertices.rend()) m_vertices.push_back(CVertex(*start));
  }
}

void CPath::LineTo(double x, double y) {
  Begin("CPath::LineTo", x, y);
  m_vertices.push_back({x, y, CVertex::Line});
}

void CPath::Bezier2To(double cx, double cy, double x, double y) {
  Begin("CPath::Bezier2To", cx, cy);
  m_vertices.push_back({cx, cy, CVertex::Quadratic});
  m_vertices.push_back({x, y, CVertex::Quadratic});
}

void CPath::Bezier3To(double c1x, double c1y, double c2x, double c2y, double x, double y) {
  Begin("CPath::Bezier3To", c1x, c1y);
  m_vertices.push_back({c1x, c1y, CVertex::Cubic});
  m_vertices.push_back({c2x, c2y, CVertex::Cubic});
  m_vertices.push_back({x, y, CVertex::Cubic});
}

void CPath::ClosePath() {
  if (m_vertices.empty()) return;
  CVertex& last = m_vertices.back();
  // A move must stay a plain Move for the searches above, so a lone one gets a line of no length
  // to carry the flag. Closing twice changes nothing.
  if (last.command != CVertex::Move)
    last.command |= CVertex::Closes;
  else
    m_vertices.push_back({last.x, last.y, CVertex::Line | CVertex::Closes});
}

void CPath::AddRect(double x, double y, double width, double height) { AddCorners(x, y, x + width, y + height); }

// Passes the corners on instead of a width, since x1 + (x2 - x1) need not give x2 again in
// floating point.
void CPath::AddRect(const CRect& rect) { AddCorners(rect.x1, rect.y1, rect.x2, rect.y2); }

void CPath::AddCorners(double x1, double y1, double x2, double y2) {
  MoveTo(x1, y1);
  LineTo(x2, y1);
  LineTo(x2, y2);
  LineTo(x1, y2);
  ClosePath();
}

void CPath::AddPath(const CPath& path, const CTransformMatrix* matrix) {
  // The count is taken before the list grows, and vertices are read by index, so a path can be
  // appended to itself.
  size_t first = m_vertices.size(), count = path.m_vertices.size();
  m_vertices.resize(first + count);
  for (size_t i = 0; i < count; ++i) {
    CVertex vertex = path.m_vertices[i];
    if (matrix) {
      CPoint p = matrix->Transform(vertex.x, vertex.y);
      vertex.x = p.x;
      vertex.y = p.y;
    }
    m_vertices[first + i] = vertex;
  }
}

int CPath::GetVertex(int index, CVertex& vertex) const {
  // The cast turns a negative index into a huge one, so one comparison checks both ends.
  vertex = size_t(index) < m_vertices.size() ? m_vertices[index] : CVertex();
  return vertex.command;
}

void CPath::RemoveVertex(int index) {
  if (size_t(index) < m_vertices.size()) m_vertices.erase(m_vertices.begin() + index);
}

void CPath::Transform(const CTransformMatrix& matrix) {
  for (CVertex& vertex : m_vertices) {
    CPoint p = matrix.Transform(vertex.x, vertex.y);
    vertex.x = p.x;
    vertex.y = p.y;
  }
}

namespace {

class CBox {
public:
  void Add(const CPoint& p) {
    m_rect.x1 = std::min(m_rect.x1, p.x);
    m_rect.y1 = std::min(m_rect.y1, p.y);
    m_rect.x2 = std::max(m_rect.x2, p.x);
    m_rect.y2 = std::max(m_rect.y2, p.y);
  }
  CRect m_rect;

  // Starts inside out, so that the origin does not slip into the box of a path that lies
  // elsewhere.
  CBox() { m_rect.x1 = m_rect.y1 = 1e15, m_rect.x2 = m_rect.y2 = -1e15; }
};

}  // namespace

void CPath::GetBoundingBox(CRect& box, int from, int to) const {
  if (to == -1 || to >= GetVertexCount()) to = GetVertexCount() - 1;
  from = std::max(from, 0);
  CBox result;
  for (int i = from; i <= to; ++i) result.Add({m_vertices[i].x, m_vertices[i].y});
  // An empty path ends up here with `to` -1 and `from` 0.
  box = to < from ? CRect() : result.m_rect;
}

// Maps each point before measuring, which gives a rotated path a tighter box than mapping the
// finished box would.
void CPath::GetBoundingBox(CRect& box, const CTransformMatrix* matrix) const {
  CBox result;
  for (const CVertex& vertex : m_vertices)
    result.Add(matrix ? matrix->Transform(vertex.x, vertex.y) : CPoint{vertex.x, vertex.y});
  box = m_vertices.empty() ? CRect() : result.m_rect;
}

}  // namespace BSE
