// A path that is built to be written into content: of lines, curves, rectangles that stay "re", ellipses and arcs.
#pragma once

#include <vector>

#include "pdf/content/write/graphics_resources.h"

namespace PDF {

// How far the control points of a quarter circle lie from its ends, in radii.
inline constexpr double CircleControlDistance = 0.5522847498307936;

// Gives a move and four curves, counter-clockwise, to anything that takes a path.
template <class Sink>
void TraceCircle(Sink& sink, double x, double y, double r) {
  const double k = CircleControlDistance * r;
  sink.MoveTo(x + r, y);
  sink.CurveTo(x + r, y + k, x + k, y + r, x, y + r);
  sink.CurveTo(x - k, y + r, x - r, y + k, x - r, y);
  sink.CurveTo(x - r, y - k, x - k, y - r, x, y - r);
  sink.CurveTo(x + k, y - r, x + r, y - k, x + r, y);
}

// Draws the ellipse within a box into the sink, from the middle of its side at x1.
template <class Sink>
void TraceEllipse(Sink& sink, double x1, double y1, double x2, double y2) {
  const double x = (x1 + x2) / 2, y = (y1 + y2) / 2;
  const double kx = CircleControlDistance * (x2 - x1) / 2, ky = CircleControlDistance * (y2 - y1) / 2;
  sink.MoveTo(x1, y);
  sink.CurveTo(x1, y - ky, x - kx, y1, x, y1);
  sink.CurveTo(x + kx, y1, x2, y - ky, x2, y);
  sink.CurveTo(x2, y + ky, x + kx, y2, x, y2);
  sink.CurveTo(x - kx, y2, x1, y + ky, x1, y);
}

class CPath : public CGraphicsResource {
public:
  enum EFillRule { NonZero, EvenOdd };

  explicit CPath(int capacity = 0) { Reserve(capacity); }
  // Room for at least that many points; 0 or less empties the path and frees its memory.
  void Reserve(int count);
  int GetCapacity() const { return static_cast<int>(m_points.capacity()); }
  int GetCount() const { return static_cast<int>(m_points.size()); }  // of points
  bool IsEmpty() const { return m_points.empty(); }
  void Clear();  // keeps the memory

  // After a close, lines and curves start where the closed subpath did.
  void MoveTo(double x, double y) { Add(x, y, Move); }
  void LineTo(double x, double y);
  void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
  void ClosePath();
  void Rectangle(double x, double y, double width, double height) { AddCorners(x, y, x + width, y + height); }
  void Rectangle(const BSE::CRect& rect) { AddCorners(rect.x1, rect.y1, rect.x2, rect.y2); }
  // A circle and an ellipse. Their subpaths are not closed. An ellipse is given by the box around it.
  void Circle(double x, double y, double radius) { TraceCircle(*this, x, y, radius); }
  void Ellipse(double x, double y, double width, double height) { TraceEllipse(*this, x, y, x + width, y + height); }
  // A part of such an ellipse between two angles (radians), joined to an open subpath; or a closed slice of pie.
  void Arc(bool pie, double x, double y, double width, double height, double start, double end);

  int GetFillRule() const { return m_fillRule; }
  void SetFillRule(int rule) { m_fillRule = rule; }
  // Widens the box (all 0: none yet) by all points, mapped through the matrix, and half a line's width around them.
  void GetBBox(BSE::CRect& box, const BSE::CMatrix& matrix, double halfLineWidth) const;
  bool operator==(const CPath& other) const;

  // Replays the path through the generator's path operations.
  virtual void Emit(CContentGenerator& generator) const;
  void Write(CGraphicsOutput& output) override { Write(output, false); }
  // With `foldClose` a close at the very end is left to the painting operator: IsClosedAtEnd tells of it.
  void Write(CGraphicsOutput& output, bool foldClose);
  bool IsClosedAtEnd() const { return m_isClosedAtEnd; }

private:
  enum EPointType : unsigned char { Move, Line, Curve, KindMask = 0x3F, OfRectangle = 0x40, Closes = 0x80 };
  struct SPoint {
    double x, y;
    unsigned char type;
    bool operator==(const SPoint&) const = default;
  };

  void Add(double x, double y, unsigned char type);
  void AddCorners(double x1, double y1, double x2, double y2);
  bool EndsClosed() const { return !m_points.empty() && m_points.back().type & Closes; }
  void ReopenSubpath();
  void JoinArc(bool pie, const BSE::CPoint& center, const BSE::CPoint& start);
  bool IsRectangleAt(size_t index) const;
  // Gives the sink all segments; answers whether the path ends with a close, which is the caller's to write.
  template <class Sink>
  bool Replay(Sink& sink) const;

  std::vector<SPoint> m_points;
  int m_fillRule = NonZero;
  bool m_isClosedAtEnd = false;
};

}  // namespace PDF
