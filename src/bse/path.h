// A path in memory: vertices with one command each, as PDF builds them.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/geometry.h"

namespace BSE {

struct CVertex {
  enum ECommand : uint8_t {
    Move = 0,
    Line = 1,
    Quadratic = 2,  // two of them make a segment: control point, end
    Cubic = 3,      // three: two control points, end
    End = 4,        // what readers of vertices answer after the last one; never stored
    Closes = 0x80   // added to the last vertex of a closed subpath
  };

  double x = 0, y = 0;
  uint8_t command = Move;
  friend bool operator==(const CVertex&, const CVertex&) = default;
};

class CPath {
public:
  // Consecutive moves collapse into the last one.
  void MoveTo(double x, double y);
  // Without a current point a segment starts at its first point; after a close it starts where the closed subpath did.
  void LineTo(double x, double y);
  void Bezier2To(double cx, double cy, double x, double y);
  void Bezier3To(double c1x, double c1y, double c2x, double c2y, double x, double y);
  void ClosePath();
  void AddRect(double x, double y, double width, double height);
  void AddRect(const CRect& rect);
  // Appends a vertex as it is.
  void AddPoint(CVertex vertex) { AppendPointRecord() = vertex; }
  CVertex& AppendPointRecord() { return m_vertices.emplace_back(); }  // to be filled in before the path grows again
  // Appends all of another path, mapped through a matrix when there is one.
  void AddPath(const CPath& path, const CTransformMatrix* matrix = nullptr);

  int GetVertexCount() const { return int(m_vertices.size()); }
  bool IsEmpty() const { return m_vertices.empty(); }
  // Copies vertex i and returns its command; (0, 0, Move) outside the path.
  int GetVertex(int index, CVertex& vertex) const;
  const std::vector<CVertex>& GetVertices() const { return m_vertices; }
  std::vector<CVertex>& GetVertices() { return m_vertices; }
  void RemoveVertex(int index);
  void ClearVertices() { m_vertices.clear(); }  // keeps the memory for the next path
  void Transform(const CTransformMatrix& matrix);

  // The box around all points of a range, control points included; all 0 for an empty one. `to` -1 is the last vertex.
  void GetBoundingBox(CRect& box, int from, int to) const;
  void GetBoundingBox(CRect& box, const CTransformMatrix* matrix) const;

  friend bool operator==(const CPath&, const CPath&) = default;

private:
  void Begin(const char* operation, double x, double y);
  void AddCorners(double x1, double y1, double x2, double y2);

  std::vector<CVertex> m_vertices;
};

}  // namespace BSE
