#include "interactive/annotations/link_annotation.h"

#include <algorithm>

#include "interactive/annotations/entries.h"
#include "interactive/appearance/polygon.h"
#include "interactive/appearance/quad.h"
#include "pdf/document/document.h"

namespace PDF {

namespace {

bool IsGoTo(const CObjectPtr& action) { return EqualsName(action["S"], "GoTo"); }

void AddFrame(CContentGeneratorEx& generator, const SQuad& quad) {
  const BSE::CPoint a = quad.bottomStart, b = quad.bottomEnd, c = quad.topEnd, d = quad.topStart;
  if ((a.x == b.x && b.y == c.y && c.x == d.x && d.y == a.y) || (a.y == b.y && b.x == c.x && c.y == d.y && d.x == a.x))
    AddRectangle(generator, {a.x, a.y, c.x, c.y});
  else
    AddPolygon(generator, {a, b, c, d});
}

}  // namespace

// The destination goes into a copy: other links may have the same action.
CObjectPtr CLinkAnnotation::GetAction() const {
  const CObjectPtr action = GetEntry("A"), destination = GetEntry("Dest");
  if (!destination) return action;
  return IsGoTo(action) ? AddEntries(AddEntriesOf(MakeDictionary(), action), {{"D", destination}}) : nullptr;
}

void CLinkAnnotation::SetAction(const CObjectPtr& action) {
  if (action || IsGoTo(GetEntry("A"))) SetEntry("Dest", nullptr);
  Change("A", action);
}

CDestination CLinkAnnotation::GetRawDestination() const {
  const CObjectPtr action = GetAction();
  return CDestination(IsGoTo(action) ? action["D"] : GetEntry("Dest"));
}

CDestination CLinkAnnotation::GetDestination(CDocument& document) const {
  return document.GetNamedDestination(GetRawDestination());
}

void CLinkAnnotation::SetDestination(const CDestination& destination) {
  if (!destination && !GetEntry("Dest")) return;
  SetEntry("A", GetAction());
  Change("Dest", destination);
}

bool CLinkAnnotation::SaveEntries() {
  WriteActionAndHighlightMode();
  if (GetEntry("A")) Write("Dest", nullptr);
  if (GetEntry("QuadPoints")->GetSize() == 0) Write("QuadPoints", nullptr);
  return true;
}

std::vector<double> CLinkAnnotation::GetQuadPoints() const {
  std::vector<double> values = CAnnotation::GetQuadPoints();
  const auto [x1, y1, x2, y2] = m_rect;
  if (values.empty() && m_rect != BSE::CRect()) values = {x1, y1, x2, y1, x2, y2, x1, y2};
  return values;
}

bool CLinkAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  if (!GetDocument()) return false;
  const CBaseAnnotBorder& border = *GetBorder();
  if (border.GetWidth() < 1 || !GetColorSpace()) return RemoveAppearance(kind, state);
  const double w = m_rect.GetWidth(), h = m_rect.GetHeight(), half = border.GetWidth() / 2;
  const CObjectPtr form = DrawForm(w, h, [&](CContentGeneratorEx& generator) {
    SetUpStroke(generator, GetColor());
    for (SQuad quad : ReadQuads(GetQuadPoints(), m_rect)) {
      for (BSE::CPoint* corner : {&quad.topStart, &quad.topEnd, &quad.bottomStart, &quad.bottomEnd})
        *corner = {std::max(half, std::min(w - half, corner->x)), std::max(half, std::min(h - half, corner->y))};
      if (border.GetStyle() == CBaseAnnotBorder::Underline)
        AddLines(generator, {quad.bottomStart, quad.bottomEnd});
      else
        AddFrame(generator, quad);
    }
    generator.Stroke();
  });
  return StoreAppearance(kind, state, form);
}

}  // namespace PDF
