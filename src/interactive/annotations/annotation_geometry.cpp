// Where an annotation lies, and where on the page its appearance goes.
#include <algorithm>

#include "bse/scoped_value.h"
#include "bse/system/trace.h"
#include "interactive/annotations/annotation.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_geometry.h"
#include "pdf/object/values.h"

namespace PDF {

// The rectangle is kept normalized, since the geometry below takes x1, y1 as the lower left corner
// and derives scales from its width and height.
void CAnnotation::SetRect(const BSE::CRect& rect) {
  if (rect == m_rect) return;
  m_rect = rect;
  m_rect.Normalize();
  MarkModified();
}

bool CAnnotation::Resize(const BSE::CRect& rect) {
  SetRect(rect);
  return true;
}

// A skew is refused before anything changes. A rotation is only traced, and the transformed
// rectangle still goes to Resize, which subclasses can use to move their own coordinates along.
bool CAnnotation::Transform(const BSE::CMatrix& matrix) {
  constexpr char Component[] = "PDF annotation";
  if (matrix.IsIdentity()) return true;
  double rotation, xAngle, yAngle;
  matrix.Decompose(rotation, xAngle, yAngle);
  if (!IsNegligible(xAngle) || !IsNegligible(yAngle)) {
    BSE::Trace("E", Component, "Skewing annotations is not implemented.");
    return false;
  }
  if (!IsNegligible(matrix.GetRotation())) BSE::Trace("E", Component, "Rotating annotations is not implemented.");
  BSE::CRect rect = m_rect;
  matrix.TransformRect(rect);
  // Holds for the Resize call below, so that the transformation does not set a new date.
  const BSE::CScopedValue keepsDate(m_datesAutomatically, false);
  return Resize(rect);
}

// Scales the size by how much the box around the reference grows when the second matrix follows
// the first. If a reference of 100 by 50 is turned by 90 degrees, its box becomes 50 by 100, and
// an m_rect of 120 by 60 becomes 60 by 120. It sets m_rect directly, without marking a change.
void CAnnotation::RescaleAboutCentre(const BSE::CRect& reference, const BSE::CMatrix& first,
                                     const BSE::CMatrix& second) {
  BSE::CQuadrilateral corners(reference, first);
  const BSE::CRect before = corners.GetBox();
  // Its width and height are divisors below.
  if (before.IsEmpty()) return;
  corners.Transform(second);
  m_rect = WithSize(m_rect, m_rect.GetWidth() * corners.GetBox().GetWidth() / before.GetWidth(),
                    m_rect.GetHeight() * corners.GetBox().GetHeight() / before.GetHeight());
}

// Must run before m_rect takes the new value, as m_rect is what the coordinates are mapped from.
// They alternate between x and y. With x1 10 and width 100 mapped to x1 20 and width 200, an x of
// 60 becomes 20 + 50 * 200 / 100 = 120.
bool CAnnotation::MapToRect(std::span<double> coordinates, const BSE::CRect& rect) const {
  if (IsNegligible(rect.GetWidth()) || IsNegligible(rect.GetHeight())) return false;
  // A flat rectangle gives no scale, so the coordinates stay as they are, yet the caller may go
  // on. A flat target above is a failure instead.
  if (IsNegligible(m_rect.GetWidth()) || IsNegligible(m_rect.GetHeight())) return true;
  for (size_t i = 0; i < coordinates.size(); ++i) {
    double& value = coordinates[i];
    value = i % 2 ? rect.y1 + (value - m_rect.y1) * rect.GetHeight() / m_rect.GetHeight()
                  : rect.x1 + (value - m_rect.x1) * rect.GetWidth() / m_rect.GetWidth();
  }
  return true;
}

void CAnnotation::FitRect(std::span<const double> coordinates, double margin) {
  m_rect = GetBoxAround(coordinates, margin);
}

// Some writers get the rectangle wrong, which no viewer minds as long as there is no appearance to be placed in it.
void CAnnotation::MendRect() {
  if (m_object["AP"]) return;
  constexpr double SmallestShare = 0.1;
  // Empty rectangles count as 0 before the sides are multiplied, because two negative sides would
  // give a positive area.
  const auto getArea = [](const BSE::CRect& rect) { return rect.IsEmpty() ? 0 : rect.GetWidth() * rect.GetHeight(); };
  const BSE::CRect marked = GetMarkedArea();
  // For a marked area of 100 by 20 the limit is 200: an overlap of 150 replaces the rectangle, one
  // of 200 keeps it. Without a marked area both sides are 0 and nothing changes.
  if (getArea(marked.Intersect(m_rect)) < SmallestShare * getArea(marked)) m_rect = marked;
}

// Quadrilaterals.

std::vector<double> CAnnotation::GetQuadPoints() const { return Entry::ReadNumbers(GetEntry("QuadPoints")); }
void CAnnotation::SetQuadPoints(std::span<const double> values) { Change("QuadPoints", MakeRealArray(values)); }

// The corners go in as upper left, upper right, lower left, lower right, so a rectangle 0 0 10 5
// adds 0 5 10 5 0 0 10 0. A default rectangle adds no numbers.
void CAnnotation::AddQuad(const BSE::CRect& r) {
  const CObjectPtr values = GetArrayToChange("QuadPoints");
  if (r != BSE::CRect())
    for (double value : {r.x1, r.y2, r.x2, r.y2, r.x1, r.y1, r.x2, r.y1}) values->Add(MakeReal(value));
  MarkModified();
}

void CAnnotation::SetQuadRect(const BSE::CRect& rect) {
  SetQuadPoints({});
  AddQuad(rect);
}

// Placing the appearance.

BSE::CRect CAnnotation::GetDrawRect(const BSE::CRect& rect, int rotation, int flags) {
  const double w = rect.GetWidth(), h = rect.GetHeight();
  // With NoRotate the upper left corner stays in place and the rectangle turns about it. For 10 10
  // 30 20 on a page turned by 90 degrees, the result is 10 20 20 40.
  if (!(flags & NoRotate)) return rect;
  switch (BSE::NormalizeDegrees(rotation)) {
    case 90:
      return BSE::CRect(rect.x1, rect.y2, rect.x1 + h, rect.y2 + w);
    case 180:
      return BSE::CRect(rect.x1 - w, rect.y2, rect.x1, rect.y2 + h);
    case 270:
      return BSE::CRect(rect.x1 - h, rect.y2 - w, rect.x1, rect.y2);
    default:
      return rect;
  }
}

// The turn comes before the stream's own matrix. Without a turn, form keeps what the caller put in
// and the matrix is appended to that, so the caller has to start with a suitable one.
void CAnnotation::GetAppearanceMatrix(BSE::CMatrix& form, const CObjectPtr& stream, const BSE::CRect& rect,
                                      int rotation, int flags) {
  rotation = BSE::NormalizeDegrees(rotation);
  if (flags & NoRotate && rotation % 90 == 0) form = TurnLeft(rotation, rect.GetWidth(), rect.GetHeight());
  form.Append(GetMatrix(stream["Matrix"]));
}

void CAnnotation::GetAppearancePlacement(BSE::CMatrix& form, BSE::CMatrix& placement, BSE::CRect& drawn,
                                         const CObjectPtr& stream, const BSE::CRect& rect, int rotation, int flags) {
  GetAppearanceMatrix(form, stream, rect, rotation, flags);
  drawn = GetDrawRect(rect, rotation, flags);

  const CObjectPtr bbox = stream["BBox"];
  // Without a BBox the box is as large as the target, so that the scale is 1 unless the form
  // matrix changes it.
  BSE::CRect box = bbox->IsArray() ? PDF::GetRect(bbox) : BSE::CRect(0, 0, drawn.GetWidth(), drawn.GetHeight());
  form.TransformRect(box);
  // A box without width or height gets the scale 0 in that direction, which avoids a division by
  // zero.
  const double sx = box.GetWidth() ? drawn.GetWidth() / box.GetWidth() : 0;
  const double sy = box.GetHeight() ? drawn.GetHeight() / box.GetHeight() : 0;
  // Moves the scaled box onto the corner of the target. A box from x 5 to 55 drawn from 100 to 200
  // has the scale 2 and the offset 100 - 5 * 2 = 90, so 5 lands on 100 and 55 on 200.
  placement = {sx, 0, 0, sy, drawn.x1 - box.x1 * sx, drawn.y1 - box.y1 * sy};
}

void CAnnotation::GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind,
                                         const char* state, BSE::CRect& drawn) const {
  GetAppearancePlacement(form, placement, drawn, GetAppearance(kind, state), m_rect, GetPageRotation(), m_flags);
}

}  // namespace PDF
