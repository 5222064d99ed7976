/*
 * Does the arithmetic of rectangles, affine matrices and quadrilaterals. A matrix takes (x, y) to
 * (a x + c y + e, b x + d y + f), and its composing methods change it in place and return it for
 * chaining. A quadrilateral holds four corners in order around the figure together with their
 * bounding box, which Update must refresh whenever the corners move. Mapping a rectangle goes
 * through such a quadrilateral, and the containment and intersection tests walk its edges.
 */
#include "bse/geometry.h"

#include <algorithm>
#include <utility>

#include "bse/system/trace.h"

namespace BSE {

namespace {

constexpr double Pi = 3.141592653589793;
constexpr double Singular = 1e-15;
constexpr double LeastTolerance = 1e-5;  // of the tests of quadrilaterals

}  // namespace

void CRect::Normalize() {
  if (x1 > x2) std::swap(x1, x2);
  if (y1 > y2) std::swap(y1, y2);
}

// Rectangles that merely touch give one of zero width or height; only those apart give the default
// rectangle.
CRect CRect::Intersect(const CRect& other) const {
  CRect r;
  r.x1 = std::max(x1, other.x1);
  r.y1 = std::max(y1, other.y1);
  r.x2 = std::min(x2, other.x2);
  r.y2 = std::min(y2, other.y2);
  return r.x1 <= r.x2 && r.y1 <= r.y2 ? r : CRect();
}

// No operand is treated as empty: one without any area still stretches the result to its position.
CRect CRect::Union(const CRect& other) const {
  return CRect(std::min(x1, other.x1), std::min(y1, other.y1), std::max(x2, other.x2), std::max(y2, other.y2));
}

CIntRect CIntRect::Intersect(const CIntRect& other) const {
  CIntRect r{std::max(x1, other.x1), std::max(y1, other.y1), std::min(x2, other.x2), std::min(y2, other.y2)};
  return r.IsEmpty() ? CIntRect() : r;
}

// Rounds outward, so 0.2 to 3.1 becomes 0 to 4. NaN becomes 0, since converting it to an integer
// is undefined.
CIntRect CIntRect::Around(const CRect& rect) {
  auto whole = [](double value) {
    constexpr double Limit = (1 << 30) - 1;  // so that widths fit as well
    return std::isnan(value) ? 0 : int32_t(std::clamp(value, -Limit, Limit));
  };
  return {whole(std::floor(rect.x1)), whole(std::floor(rect.y1)), whole(std::ceil(rect.x2)), whole(std::ceil(rect.y2))};
}

// Accepts pure scaling or a quarter turn with scaling. The remaining pair must not be zero, so a
// matrix that flattens everything fails.
bool CTransformMatrix::IsAxisAligned() const {
  auto zero = [](double value) { return std::fabs(value) < Singular; };
  return zero(b) && zero(c) ? !zero(a) && !zero(d) : zero(a) && zero(d) && !zero(b) && !zero(c);
}

// The result applies this matrix first and then o. All six values are computed before the
// assignment, as they depend on the old ones.
CTransformMatrix& CTransformMatrix::Append(const CTransformMatrix& o) {
  return *this = {a * o.a + b * o.c, a * o.b + b * o.d,       c * o.a + d * o.c,
                  c * o.b + d * o.d, e * o.a + f * o.c + o.e, e * o.b + f * o.d + o.f};
}

// The reverse order: other acts first, then this matrix. The copy is needed because Append
// overwrites the matrix it is called on.
CTransformMatrix& CTransformMatrix::Concat(const CTransformMatrix& other) {
  CTransformMatrix product = other;
  return *this = product.Append(*this);
}

// The shift happens before the matrix acts, so it is scaled and turned too: with a = 2 and b = 0,
// a tx of 3 adds 6 to e.
CTransformMatrix& CTransformMatrix::Translate(double tx, double ty) {
  e += a * tx + c * ty;
  f += b * tx + d * ty;
  return *this;
}

CTransformMatrix& CTransformMatrix::Scale(double sx, double sy) {
  a *= sx;
  b *= sx;
  c *= sy;
  d *= sy;
  return *this;
}

CTransformMatrix& CTransformMatrix::Rotate(double radians) {
  double s = std::sin(radians), k = std::cos(radians);
  return Concat({k, s, -s, k, 0, 0});
}

// Quarter turns only swap and negate entries, which keeps them exact; the sine and cosine of a
// rounded Pi would leave tiny remainders where zeros belong.
CTransformMatrix& CTransformMatrix::RotateDegrees(int degrees) {
  degrees = NormalizeDegrees(degrees);
  switch (degrees) {
    case 0:
      return *this;
    case 90:
      return *this = {c, d, -a, -b, e, f};
    case 180:
      return *this = {-a, -b, -c, -d, e, f};
    case 270:
      return *this = {-c, -d, a, b, e, f};
    default:
      return Rotate(degrees * Pi / 180);
  }
}

CTransformMatrix& CTransformMatrix::Skew(double alpha, double beta) {
  return Concat({1, std::tan(alpha), std::tan(beta), 1, 0, 0});
}

bool CTransformMatrix::Invert() {
  double det = GetDeterminant();
  // Written as a negation so that a NaN determinant fails as well. The matrix is unchanged on
  // failure.
  if (!(std::fabs(det) > Singular)) {
    Trace("D", "CTransformMatrix::Invert", "Determinant to small");
    return false;
  }
  *this = {d / det, -b / det, -c / det, a / det, (c * f - d * e) / det, (b * e - a * f) / det};
  return true;
}

void CTransformMatrix::TransformPoints(CPoint* points, int count) const {
  for (CPoint* p = points; p != points + count; ++p) *p = Transform(*p);
}

// The result is the box around the mapped corners, so it can grow: a unit square turned by 45
// degrees gets sides of about 1.41.
void CTransformMatrix::TransformRect(CRect& rect) const {
  if (!IsIdentity()) rect = CQuadrilateral(rect, *this).GetBox();
}

// For 90 degrees (x, y) goes to (y, x2 - x): with x2 = 600 the corner (600, 0) lands on the
// origin. Angles that are not quarter turns leave the matrix as it was.
void CTransformMatrix::SetPageRotation(int degrees, const CRect& rect) {
  switch (NormalizeDegrees(degrees)) {
    case 0:
      *this = {};
      break;
    case 90:
      *this = {0, -1, 1, 0, 0, rect.x2};
      break;
    case 180:
      *this = {-1, 0, 0, -1, rect.x2, rect.y2};
      break;
    case 270:
      *this = {0, 1, -1, 0, rect.y2, 0};
      break;
  }
}

// The larger of b and d tells whether the axes are swapped (5 to 8) or not (1 to 4); the signs
// then pick the flip. It gives back what SetOrientation was given for 1 to 8.
int CTransformMatrix::GetOrientation() const {
  if (std::fabs(b) <= std::fabs(d)) return d >= 0 ? (a >= 0 ? 1 : 2) : (a < 0 ? 3 : 4);
  return b < 0 ? (c < 0 ? 5 : 6) : (c >= 0 ? 7 : 8);
}

void CTransformMatrix::SetOrientation(int orientation) {
  *this = {};
  if (orientation < 2 || orientation > 8) return;
  // Bit n is set if orientation n flips that axis. The offset of 1 beside each flip moves the unit
  // square back onto itself.
  constexpr unsigned FlipX = 1 << 2 | 1 << 3 | 1 << 5 | 1 << 6, FlipY = 1 << 3 | 1 << 4 | 1 << 5 | 1 << 8;
  if (FlipX >> orientation & 1) a = -1, e = 1;
  if (FlipY >> orientation & 1) d = -1, f = 1;
  // Swaps the outputs of the flips, offsets included: orientation 6 becomes {0, -1, 1, 0, 0, 1},
  // taking (x, y) to (y, 1 - x).
  if (orientation >= 5) *this = {0, a, d, 0, f, e};
}

bool CTransformMatrix::GetPixelSize(const CRect& rect, int& width, int& height) const {
  // The offset makes the truncation round down for coordinates above -32768 too: -0.5 and 1.5 fall
  // into pixels 32767 and 32769, an extent of 3. The clamp keeps differences within an int.
  auto pixel = [](double value) { return int64_t(std::clamp(value + 32768.0, -1e9, 1e9)); };
  auto extent = [&](const CPoint& p, const CPoint& q) {
    return int(std::max(std::abs(pixel(p.x) - pixel(q.x)), std::abs(pixel(p.y) - pixel(q.y)))) + 1;
  };
  const CPoint corner = Transform(rect.x1, rect.y1), right = Transform(rect.x2, rect.y1),
               top = Transform(rect.x1, rect.y2);
  // One sum tests several coordinates, since NaN spreads through it. The sizes are set to 1 even
  // on failure.
  if (!std::isfinite(corner.x + corner.y) || std::isnan(right.x + right.y + top.x + top.y)) {
    width = height = 1;
    return false;
  }
  width = extent(corner, right);
  height = extent(corner, top);
  return true;
}

namespace {

// The angle of the direction (along, across), measured from the positive first axis.
double AxisAngle(double along, double across) {
  // A direction this close to the second axis counts as a right angle, which also avoids dividing
  // by zero.
  double angle = std::fabs(along) <= 1e-6 ? Pi / 2 : std::atan(std::fabs(across) / std::fabs(along));
  if (across < 0) angle = -angle;
  // Results run from -Pi/2 to 3 Pi/2, unlike those of atan2: (-1, -1) gives 5 Pi/4.
  return along < 0 ? Pi - angle : angle;
}

}  // namespace

double CTransformMatrix::GetXAxisAngle() const { return AxisAngle(a, b); }
double CTransformMatrix::GetYAxisAngle() const { return AxisAngle(d, c); }

// A pure rotation has c = -b, so negating c makes both axes give the same angle; otherwise this is
// their mean.
double CTransformMatrix::GetRotation() const { return (GetXAxisAngle() + AxisAngle(d, -c)) / 2; }

bool CTransformMatrix::Decompose(double& rotation, double& xAngle, double& yAngle) const {
  double x = GetXAxisAngle(), y = GetYAxisAngle();
  // A rotation turns the two axis angles by opposite amounts, but a half turn gives Pi for both
  // and needs its own test. Anything else is reported as two axis angles with no rotation.
  bool turned = x == -y || (std::fabs(x) == Pi && std::fabs(y) == Pi);
  rotation = turned ? x : 0;
  xAngle = turned ? 0 : x;
  yAngle = turned ? 0 : y;
  return true;
}

void CQuadrilateral::SetRect(const CRect& rect) {
  m_points[0] = {rect.x1, rect.y1};
  m_points[1] = {rect.x2, rect.y1};
  m_points[2] = {rect.x2, rect.y2};
  m_points[3] = {rect.x1, rect.y2};
  m_box = rect;
}

void CQuadrilateral::Transform(const CTransformMatrix& matrix) {
  matrix.TransformPoints(m_points, 4);
  Update();
}

void CQuadrilateral::Update() {
  m_box.x1 = m_box.x2 = m_points[0].x;
  m_box.y1 = m_box.y2 = m_points[0].y;
  for (const CPoint& p : m_points) {
    m_box.x1 = std::min(m_box.x1, p.x);
    m_box.x2 = std::max(m_box.x2, p.x);
    m_box.y1 = std::min(m_box.y1, p.y);
    m_box.y2 = std::max(m_box.y2, p.y);
  }
}

// Opposite sides must match exactly, then two adjacent sides must follow the axes. Either side may
// be the horizontal one, so a rectangle after a quarter turn passes too.
bool CQuadrilateral::IsAxisAlignedRect() const {
  const CPoint* p = m_points;
  bool parallelogram = p[1].x - p[0].x == p[2].x - p[3].x && p[1].y - p[0].y == p[2].y - p[3].y &&
                       p[3].x - p[0].x == p[2].x - p[1].x && p[3].y - p[0].y == p[2].y - p[1].y;
  return parallelogram && ((p[0].x == p[1].x && p[1].y == p[2].y) || (p[0].y == p[1].y && p[1].x == p[2].x));
}

void CQuadrilateral::SnapOutward() {
  // Corners on the box move outward and those between go to the nearest integer: with x from 0.4
  // to 5.2, these become 0 and 6, and 2.6 becomes 3. The box must stay unchanged until all corners
  // are done.
  auto snap = [](double value, double low, double high) {
    return value == low ? std::floor(value) : value == high ? std::ceil(value) : std::round(value);
  };
  if (IsAxisAlignedRect())
    SetRect(CRect(std::floor(m_box.x1), std::floor(m_box.y1), std::ceil(m_box.x2), std::ceil(m_box.y2)));
  else
    for (CPoint& p : m_points) p = {snap(p.x, m_box.x1, m_box.x2), snap(p.y, m_box.y1, m_box.y2)};
  Update();
}

// Expects a convex figure whose inside lies above edges going right and below those going left.
// Edges nearly parallel to an axis are skipped, so the box has to be tested as well, as
// ContainsQuadrilateral does.
bool CQuadrilateral::ContainsPoint(const CPoint& point, double tolerance) const {
  const double t = std::max(tolerance, LeastTolerance);
  for (int i = 0; i < 4; ++i) {
    const CPoint &from = m_points[i], &to = m_points[(i + 1) % 4];
    double dx = to.x - from.x, dy = to.y - from.y;
    if (std::fabs(dx) <= t || std::fabs(dy) <= t) continue;
    double slope = dy / dx;
    bool rightwards = dx > 0;
    // Moves the point sideways in the direction that favours it, so the tolerance applies in both
    // x and y.
    double x = point.x + ((slope > 0) == rightwards ? -t : t);
    double height = from.y + slope * (x - from.x);
    if (rightwards ? height - t > point.y : point.y >= height + t) return false;
  }
  return true;
}

bool CQuadrilateral::ContainsQuadrilateral(const CPoint points[4], double tolerance) const {
  const double t = std::max(tolerance, LeastTolerance);
  return std::all_of(points, points + 4, [&](const CPoint& p) {
    return p.x >= m_box.x1 - t && p.x <= m_box.x2 + t && p.y >= m_box.y1 - t && p.y <= m_box.y2 + t &&
           ContainsPoint(p, t);
  });
}

// Whether all of the other figure lies beyond one edge of this one.
bool CQuadrilateral::HasSeparatingEdge(const CQuadrilateral& other) const {
  // Twice the signed area. Its sign gives the direction in which the corners run, and so which
  // side of an edge is outside.
  double area = 0;
  for (int i = 0; i < 4; ++i) {
    const CPoint &p = m_points[i], &q = m_points[(i + 1) % 4];
    area += p.x * q.y - q.x * p.y;
  }
  for (int i = 0; i < 4; ++i) {
    const CPoint &p = m_points[i], &q = m_points[(i + 1) % 4];
    double dx = q.x - p.x, dy = q.y - p.y, length = std::hypot(dx, dy);
    if (length == 0) continue;
    auto outside = [&](const CPoint& r) {
      // Dividing by the length makes this a distance, comparable with the tolerance whatever the
      // size of the edge.
      double side = (dx * (r.y - p.y) - dy * (r.x - p.x)) / length;
      return (area < 0 ? side : -side) > LeastTolerance;
    };
    if (std::all_of(other.m_points, other.m_points + 4, outside)) return true;
  }
  return false;
}

// Two convex figures are apart exactly if an edge of one of them separates them, so both sets of
// edges must be tried. Figures that just touch count as intersecting.
bool CQuadrilateral::Intersects(const CQuadrilateral& other) const {
  return !HasSeparatingEdge(other) && !other.HasSeparatingEdge(*this);
}

}  // namespace BSE
