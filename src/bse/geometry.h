// Points, rectangles and affine matrices in the PDF convention: a point maps as x' = a x + c y + e, y' = b x + d y + f.
#pragma once

#include <cmath>
#include <cstdint>

namespace BSE {

struct CPoint {
  double x = 0, y = 0;
  friend bool operator==(const CPoint&, const CPoint&) = default;
};

// x1 <= x2 and y1 <= y2 unless a field was set by hand; all 0 is the empty rectangle.
struct CRect {
  CRect() = default;
  CRect(double ax, double ay, double bx, double by) : x1(ax), y1(ay), x2(bx), y2(by) { Normalize(); }

  void Normalize();
  double GetWidth() const { return x2 - x1; }
  double GetHeight() const { return y2 - y1; }
  bool IsEmpty() const { return !(x1 < x2 && y1 < y2); }
  bool Contains(const CPoint& p) const { return p.x >= x1 && p.x <= x2 && p.y >= y1 && p.y <= y2; }
  // The common part; empty (all 0) when there is none.
  CRect Intersect(const CRect& other) const;
  CRect Union(const CRect& other) const;
  friend bool operator==(const CRect&, const CRect&) = default;

  double x1 = 0, y1 = 0, x2 = 0, y2 = 0;
};

// Whole pixels: x2 and y2 lie outside.
struct CIntRect {
  int32_t x1 = 0, y1 = 0, x2 = 0, y2 = 0;

  int32_t GetWidth() const { return x2 - x1; }
  int32_t GetHeight() const { return y2 - y1; }
  bool IsEmpty() const { return x1 >= x2 || y1 >= y2; }
  bool Contains(const CIntRect& r) const { return r.x1 >= x1 && r.y1 >= y1 && r.x2 <= x2 && r.y2 <= y2; }
  CIntRect Intersect(const CIntRect& other) const;
  // The pixels that a rectangle touches; coordinates of any size, what is not a number counts as 0.
  static CIntRect Around(const CRect& rect);
  friend bool operator==(const CIntRect&, const CIntRect&) = default;
};

class CTransformMatrix {
public:
  constexpr CTransformMatrix() = default;
  constexpr CTransformMatrix(double a, double b, double c, double d, double e, double f)
      : a(a), b(b), c(c), d(d), e(e), f(f) {}

  bool IsIdentity() const { return *this == CTransformMatrix(); }
  // Can be inverted and has no coefficient that is not a number.
  bool IsValid() const { return std::fabs(GetDeterminant()) > 1e-15 && std::isfinite(e + f); }
  bool IsInvertible() const { return IsValid(); }
  // Maps upright rectangles to upright ones.
  bool IsAxisAligned() const;
  double GetDeterminant() const { return a * d - b * c; }

  // The other transformation is applied first, then this one (the rule of "cm").
  CTransformMatrix& Concat(const CTransformMatrix& other);
  CTransformMatrix& Multiply(const CTransformMatrix& other) { return Concat(other); }
  // This one first, then the other.
  CTransformMatrix& Append(const CTransformMatrix& other);
  // Each of these acts before what the matrix does already.
  CTransformMatrix& Translate(double tx, double ty);
  CTransformMatrix& Scale(double sx, double sy);
  CTransformMatrix& Rotate(double radians);
  CTransformMatrix& RotateDegrees(int degrees);  // quarter turns are exact
  CTransformMatrix& Skew(double alpha, double beta);
  // False, and no change, for a matrix that cannot be inverted.
  bool Invert();

  CPoint Transform(double x, double y) const { return {a * x + c * y + e, b * x + d * y + f}; }
  CPoint Transform(const CPoint& p) const { return Transform(p.x, p.y); }
  void TransformPoints(CPoint* points, int count) const;
  // Replaces the rectangle by the box around its image.
  void TransformRect(CRect& rect) const;

  // Turns a page of this rectangle clockwise by a multiple of 90 degrees so that its corner comes back to the origin's
  // side; other angles change nothing.
  void SetPageRotation(int degrees, const CRect& rect);
  // The eight TIFF orientations of the unit square, 1 to 8.
  int GetOrientation() const;
  void SetOrientation(int orientation);
  // Pixels that the rectangle covers along its own axes, at least 1 each; false when one had to be raised.
  bool GetPixelSize(const CRect& rect, int& width, int& height) const;

  // Angles in radians. Decompose tells a pure rotation from a skewed one.
  double GetXAxisAngle() const;
  double GetYAxisAngle() const;
  double GetRotation() const;
  bool Decompose(double& rotation, double& xAngle, double& yAngle) const;

  friend bool operator==(const CTransformMatrix&, const CTransformMatrix&) = default;

  double a = 1, b = 0, c = 0, d = 1, e = 0, f = 0;
};

using CMatrix = CTransformMatrix;

// `degrees` brought into 0 to 359.
inline int NormalizeDegrees(int64_t degrees) { return int((degrees % 360 + 360) % 360); }

// Four corners in order around a figure, and the box around them.
class CQuadrilateral {
public:
  CQuadrilateral() = default;
  explicit CQuadrilateral(const CRect& rect) { SetRect(rect); }
  CQuadrilateral(const CRect& rect, const CTransformMatrix& matrix) {
    SetRect(rect);
    Transform(matrix);
  }
  CQuadrilateral(const CPoint& p0, const CPoint& p1, const CPoint& p2, const CPoint& p3) : m_points{p0, p1, p2, p3} {
    Update();
  }

  void SetRect(const CRect& rect);
  void Transform(const CTransformMatrix& matrix);
  bool IsAxisAlignedRect() const;
  // Moves the corners outwards to whole coordinates.
  void SnapOutward();
  // Tests against the slanted edges only, with a tolerance; upright edges are the business of the box.
  bool ContainsPoint(const CPoint& point, double tolerance) const;
  bool ContainsQuadrilateral(const CPoint points[4], double tolerance) const;
  bool Intersects(const CQuadrilateral& other) const;

  const CPoint& GetPoint(int index) const { return m_points[index]; }
  const CRect& GetBox() const { return m_box; }

private:
  void Update();
  bool HasSeparatingEdge(const CQuadrilateral& other) const;

  CPoint m_points[4];
  CRect m_box;
};

}  // namespace BSE
