// Which form shows an annotation, and where on the page it goes.
#include <algorithm>

#include "interactive/annotations/annotation.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr const char* KindKeys[] = {"N", "R", "D"};

bool IsForm(const CObjectPtr& object) { return object->IsStream() && object["BBox"]->IsArray(); }

std::optional<std::string> ToState(const char* name) { return name ? std::optional<std::string>(name) : std::nullopt; }

// Turns the content back within its own box.
void CounterRotate(BSE::CMatrix& matrix, int rotation, double width, double height) {
  // At 90 a point (x, y) goes to (height - y, x): in a box of 100 by 50 the corner (100, 0) lands
  // on (50, 100), so the turned box starts at 0 0 again. An angle not listed leaves the matrix as
  // it was.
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

void CAnnotation::SetAppearanceState(const char* name) { m_state = ToState(name); }

CObjectPtr CAnnotation::GetAppearance(EAppearance kind, const char* state) const {
  // The forms in m_made go before those of the file. One made without a state answers for any
  // state, but one made for a state does not answer when none is asked for.
  for (const SMadeAppearance& made : m_made)
    if (made.kind == kind && (!made.state || made.state == ToState(state))) return made.form;
  CObjectPtr appearance = m_object["AP"][KindKeys[kind]];
  // A stream is one form for all states; anything else is looked up by the state.
  if (!appearance->IsStream()) appearance = appearance[state];
  return IsForm(appearance) ? appearance : nullptr;
}

bool CAnnotation::HasAppearanceState(const char* state) const {
  return std::ranges::any_of(KindKeys, [&](const char* key) {
    CObjectPtr states = m_object["AP"][key];
    return !states->IsStream() && IsForm(states[state]);
  });
}

void CAnnotation::SetAppearance(EAppearance kind, const char* state, const CObjectPtr& form) {
  // A form without a state displaces all made ones of its kind. One with a state also displaces
  // the form for all states, which GetAppearance could otherwise find first.
  std::erase_if(m_made, [&](const SMadeAppearance& made) {
    return made.kind == kind && (!state || !made.state || made.state == state);
  });
  m_made.push_back({kind, ToState(state), form});
}

// With NoRotate the upper left corner stays in place and the box turns about it: [100 600 200 650]
// at 90 becomes [100 650 150 750].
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
  // Without NoRotate nothing resets the matrix, so what the caller passes in form stays part of
  // the product.
  if (flags & NoRotate) CounterRotate(form, rotation, rect.GetWidth(), rect.GetHeight());
  form.Append(GetMatrix(stream["Matrix"]));
  drawn = GetDrawRect(rect, rotation, flags);

  CObjectPtr bbox = stream["BBox"];
  BSE::CRect box = bbox->IsArray() ? PDF::GetRect(bbox) : BSE::CRect(0, 0, drawn.GetWidth(), drawn.GetHeight());
  form.TransformRect(box);
  // A box without width or height gets the scale 0 instead of a division by 0. One from 10 to 60
  // drawn at 100 to 200 gets sx = 2 and the offset 100 - 10 * 2 = 80.
  const double sx = box.GetWidth() ? drawn.GetWidth() / box.GetWidth() : 0;
  const double sy = box.GetHeight() ? drawn.GetHeight() / box.GetHeight() : 0;
  placement = {sx, 0, 0, sy, drawn.x1 - box.x1 * sx, drawn.y1 - box.y1 * sy};
}

void CAnnotation::GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind,
                                         const char* state, BSE::CRect& drawn) const {
  GetAppearancePlacement(form, placement, drawn, GetAppearance(kind, state), GetRect(), GetPageRotation(), GetFlags());
}

}  // namespace PDF
