// The appearances of a page's annotations.
#include <algorithm>
#include <vector>

#include "bse/work_limit.h"
#include "interactive/annotations/markup_annotation.h"
#include "pdf/content/read/color_checker.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/object/values.h"
#include "render/page/params.h"
#include "render/page/popup_notes.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr int AnnotationWork = 5000;

void PaintAppearance(CImageRenderer& renderer, const CAnnotation& annotation, const CObjectPtr& appearance,
                     const CPage& page) {
  CStreamPtr content = appearance->OnGetDecodedStream();
  if (!content) return;
  BSE::CMatrix form, placement;
  BSE::CRect drawn;
  CAnnotation::GetAppearancePlacement(form, placement, drawn, appearance, annotation.GetRect(), page.GetTurn(),
                                      annotation.GetFlags());
  renderer.SaveGraphicsState();
  renderer.ConcatMatrix(placement);
  renderer.ConcatMatrix(form);
  // The clip is set after both matrices because BBox is given in the form's own coordinates.
  renderer.ClipToRect(GetRect(appearance["BBox"]));
  const CResources pageResources(page.GetResources());
  // With an empty clip the content need not be run, but the state is still reset below.
  if (!renderer.IsClipEmpty()) renderer.Interpret(content, CResources::OfForm(appearance, pageResources));
  renderer.ResetState(1);
}

}  // namespace

// Walks the page's annotations in order and hands those in view to show, until show returns false
// or the work allowance is spent. Painting and the colour check share it, so both choose
// annotations by the same rules. Open popups are collected for the caller instead of being shown.
std::vector<const CPopupAnnotation*> CImageRendererDocument::ShowAnnotations(const CPage& page,
                                                                             const BSE::CRect& visible,
                                                                             const FShowAnnotation& show) {
  const bool forPrinting = m_params.m_options2 & VORLUX_OPTION_PRINT;
  const bool showsPopups = m_params.m_options2 & VORLUX_OPTION_OPEN_NOTES;
  const bool needsAppearances = m_document->GetCatalog()["AcroForm"]["NeedAppearances"]->GetBooleanValue();
  std::vector<const CPopupAnnotation*> openPopups;
  const int count = page.GetAnnotationCount();
  for (int i = 0; i < count && BSE::CWorkLimit::Spend(AnnotationWork); ++i) {
    CAnnotation* annotation = page.GetAnnotation(i);
    // With the option off the pointer is null, and a popup goes through the same tests as other
    // annotations.
    if (auto* popup = showsPopups ? dynamic_cast<CPopupAnnotation*>(annotation) : nullptr) {
      if (popup->IsOpen()) openPopups.push_back(popup);
      continue;
    }
    if (!annotation->IsVisible(forPrinting)) continue;
    // A function rather than a value, because the rectangle may differ between its two uses.
    const auto isSeen = [&] { return !annotation->GetDrawRect().Intersect(visible).IsEmpty(); };
    const bool isWidget = annotation->IsWidget();
    // Widgets out of view are dropped before the work of getting an appearance.
    if (isWidget && !isSeen()) continue;
    const bool isOutdated = needsAppearances && isWidget && annotation->IsTextOrChoiceField();
    const CObjectPtr appearance = annotation->GetAppearanceToPaint(isOutdated);
    // Other annotations may have had their rectangle mended when the appearance was generated.
    if (isSeen() && !show(*annotation, appearance)) break;
  }
  return openPopups;
}

void CImageRendererDocument::PaintAnnotations(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup) {
  BSE::CRect visible = setup.target;
  // The subtraction is made in 64 bits, so that an extreme rotation cannot overflow.
  page.TransformRect(setup.target, visible, true, &setup.box,
                     BSE::NormalizeDegrees(int64_t(setup.rotation) - page.GetRotate()));
  if (setup.isSliced && page.GetAnnotationCount() > 0) renderer.SetCompositingMode(CImageRenderer::WithAlpha);
  // Returns true even if nothing was drawn, so that one annotation without content does not end
  // the walk.
  const auto paint = [&](const CAnnotation& annotation, const CObjectPtr& appearance) {
    PaintAppearance(renderer, annotation, appearance, page);
    return true;
  };
  const std::vector<const CPopupAnnotation*> openPopups = ShowAnnotations(page, visible, paint);
  CPopupNotePainter notes(renderer, BSE::NormalizeDegrees(setup.rotation - page.GetTurn()));
  // Notes come after the appearances and so lie on top of them. A note that gets no work allowance
  // is left out.
  for (const CPopupAnnotation* popup : openPopups)
    if (BSE::CWorkLimit::Spend(AnnotationWork)) notes.Paint(*popup);
}

// Makes the same walk without painting and stops at the first coloured appearance.
bool CImageRendererDocument::HaveAnnotationsColor(const CPage& page) {
  if (m_params.m_options2 & VORLUX_OPTION_NO_ANNOTATIONS) return false;
  const CResources pageResources(page.GetResources());
  bool hasColor = false;
  const auto look = [&](const CAnnotation&, const CObjectPtr& appearance) {
    const CStreamPtr content = appearance->OnGetDecodedStream();
    // No content means no colour, so the search goes on.
    if (!content) return true;
    CColorChecker checker(m_document, content, GetRect(appearance["BBox"]), 0);
    hasColor = checker.FindsColor(CResources::OfForm(appearance, pageResources), false);
    return !hasColor;
  };
  const std::vector<const CPopupAnnotation*> openPopups = ShowAnnotations(page, GetPageBox(page), look);
  // The popup list is cut short when a coloured appearance stopped the walk, but then hasColor is
  // true and the list is not looked at.
  return hasColor || std::ranges::any_of(openPopups, CPopupNotePainter::HasColor);
}

}  // namespace PDF
