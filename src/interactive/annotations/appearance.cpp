// Which form shows an annotation, and where on the page it goes.
#include "interactive/annotations/annotation.h"
#include "pdf/document/semantic_page.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// Turns the content back within its own box.
void CounterRotate(BSE::CMatrix& matrix, int rotation, double width, double height) {
  switch (rotation) {
    case 0:
      matrix = {};
      break;
    case 90:
      matrix = {0, 1, -1, 0, height, 0};
      break;
    case 180:
      matrix = {-1, 0, 0, -1, width, height};
      break;
    case 270:
      matrix = {0, -1, 1, 0, 0, width};
      break;
  }
}

}  // namespace

CObjectPtr CAnnotation::GetAppearance(EAppearance kind, const char* state) const {
  constexpr const char* Keys[] = {"N", "R", "D"};
  CObjectPtr appearance = m_object["AP"][Keys[kind]];
  if (!appearance->IsStream()) appearance = state ? appearance[state] : nullptr;
  return appearance->IsStream() && appearance["BBox"]->IsArray() ? appearance : nullptr;
}

BSE::CRect CAnnotation::GetDrawRect(const BSE::CRect& rect, int rotation, int flags) {
  const double w = rect.GetWidth(), h = rect.GetHeight();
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

void CAnnotation::GetAppearancePlacement(BSE::CMatrix& form, BSE::CMatrix& placement, BSE::CRect& drawn,
                                         const CObjectPtr& stream, const BSE::CRect& rect, int rotation, int flags) {
  rotation = BSE::NormalizeDegrees(rotation);
  if (flags & NoRotate) CounterRotate(form, rotation, rect.GetWidth(), rect.GetHeight());
  form.Append(GetMatrix(stream["Matrix"]));
  drawn = GetDrawRect(rect, rotation, flags);

  CObjectPtr bbox = stream["BBox"];
  BSE::CRect box = bbox->IsArray() ? PDF::GetRect(bbox) : BSE::CRect(0, 0, drawn.GetWidth(), drawn.GetHeight());
  form.TransformRect(box);
  const double sx = box.GetWidth() ? drawn.GetWidth() / box.GetWidth() : 0;
  const double sy = box.GetHeight() ? drawn.GetHeight() / box.GetHeight() : 0;
  placement = {sx, 0, 0, sy, drawn.x1 - box.x1 * sx, drawn.y1 - box.y1 * sy};
}

void CAnnotation::GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind,
                                         const char* state, BSE::CRect& drawn) const {
  const int rotation = m_pPage ? m_pPage->GetRotate() : 0;
  GetAppearancePlacement(form, placement, drawn, GetAppearance(kind, state), GetRect(), rotation, GetFlags());
}

}  // namespace PDF
