/*
 * Provides the painting that shapes share and draws those inscribed in the rectangle. A closed
 * shape passes a function that adds its path to DrawClosedShape, which sets the colours, calls it
 * and then paints. Open lines only take the colour set-up and paint for themselves. A shape with
 * neither outline nor interior loses its appearance instead of getting an empty one.
 */
#include "interactive/annotations/shape_annotations.h"

#include "interactive/annotations/entries.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "pdf/color/color_array.h"
#include "pdf/content/write/graphics_path.h"
#include "pdf/document/document.h"

namespace PDF {

DOC::CColor CShapeAnnotation::GetInteriorColor() const { return GetColorFromArray(GetEntry("IC")); }

void CShapeAnnotation::SetInteriorColor(const DOC::CColor& color) {
  if (color != GetInteriorColor()) Change("IC", Entry::Color(color));
}

bool CShapeAnnotation::SaveEntries() {
  WriteColorUnlessPdfA1("IC", GetInteriorColor());
  return SaveMarkup();
}

bool CShapeAnnotation::DrawClosedShape(EAppearance kind, const char* state, const FDraw& addPath) {
  return DrawAppearance(kind, state, [&](CContentGeneratorEx& generator) {
    const DOC::CColor interior = GetInteriorColor();
    // Pen and colours are set before the path begins, since PDF allows no colour operators between
    // building a path and painting it.
    const bool isStroked = HasOutline() && SetUpStroke(generator, GetColor());
    if (interior.IsSet()) SetFill(generator, GetDeviceColorSpace(GetDeviceFamily(interior)), interior);
    addPath(generator);
    generator.PaintPath(interior.IsSet(), isStroked);
  });
}

// The fill is set even when the result is false, so that endings can be filled without a stroke.
bool CShapeAnnotation::SetUpOpenLine(CContentGeneratorEx& generator) const {
  if (const DOC::CColor interior = GetInteriorColor(); interior.IsSet())
    SetFill(generator, GetDocument()->GetStandardColorSpace(GetDeviceFamily(interior)), interior);
  return SetUpStroke(generator, GetColor());
}

bool CInscribedAnnotation::Resize(const BSE::CRect& rect) {
  if (rect == m_rect) return true;
  SetRect(rect);
  return Redraw();
}

bool CInscribedAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  if (!GetDocument()) return false;
  if (IsBlank()) return RemoveAppearance(kind, state);
  const BSE::CRect whole(0, 0, m_rect.GetWidth(), m_rect.GetHeight());
  const double half = GetBorder()->GetWidth() / 2;
  // The file's margins come off first, then half the line width, because a stroke is centred on
  // its path. For a rectangle of 100 by 50 with width 4 and no margins, the box runs from (2, 2)
  // to (98, 48).
  const BSE::CRect box = Inset(Inset(whole, Entry::ReadFour(GetEntry("RD"))), half, half);
  return DrawClosedShape(kind, state, [&](CContentGeneratorEx& generator) { AddPath(generator, box); });
}

void CSquareAnnotation::AddPath(CContentGeneratorEx& generator, const BSE::CRect& box) const {
  generator.MoveTo(box.x1, box.y1);
  AddRectangle(generator, box);
}

void CCircleAnnotation::AddPath(CContentGeneratorEx& generator, const BSE::CRect& box) const {
  TraceEllipse(generator, box.x1, box.y1, box.x2, box.y2);
  generator.ClosePath();
}

}  // namespace PDF
