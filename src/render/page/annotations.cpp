// The appearances of a page's annotations.
#include <vector>

#include "bse/work_limit.h"
#include "interactive/annotations/markup_annotation.h"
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
  renderer.ClipToRect(GetRect(appearance["BBox"]));
  const CResources pageResources(page.GetResources());
  if (!renderer.IsClipEmpty()) renderer.Interpret(content, CResources::OfForm(appearance, pageResources));
  renderer.ResetState(1);
}

}  // namespace

void CImageRendererDocument::PaintAnnotations(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup) {
  const bool forPrinting = m_params.m_options2 & VORLUX_OPTION_PRINT;
  const bool showsPopups = m_params.m_options2 & VORLUX_OPTION_OPEN_NOTES;
  const bool needsAppearances = m_document->GetCatalog()["AcroForm"]["NeedAppearances"]->GetBooleanValue();
  BSE::CRect visible = setup.target;
  page.TransformRect(setup.target, visible, true, &setup.box,
                     BSE::NormalizeDegrees(int64_t(setup.rotation) - page.GetRotate()));

  std::vector<CPopupAnnotation*> openPopups;
  const int count = page.GetAnnotationCount();
  if (setup.isSliced && count > 0) renderer.SetCompositingMode(CImageRenderer::WithAlpha);
  for (int i = 0; i < count && BSE::CWorkLimit::Spend(AnnotationWork); ++i) {
    CAnnotation* annotation = page.GetAnnotation(i);
    if (auto* popup = showsPopups ? dynamic_cast<CPopupAnnotation*>(annotation) : nullptr) {
      if (popup->IsOpen()) openPopups.push_back(popup);
      continue;
    }
    if (!annotation->IsVisible(forPrinting)) continue;
    const auto isSeen = [&] { return !annotation->GetDrawRect().Intersect(visible).IsEmpty(); };
    const bool isWidget = annotation->IsWidget();
    if (isWidget && !isSeen()) continue;
    const bool isOutdated = needsAppearances && isWidget && annotation->IsTextOrChoiceField();
    const CObjectPtr appearance = annotation->GetAppearanceToPaint(isOutdated);
    // Other annotations may have had their rectangle mended when the appearance was generated.
    if (isSeen()) PaintAppearance(renderer, *annotation, appearance, page);
  }
  CPopupNotePainter notes(renderer, BSE::NormalizeDegrees(setup.rotation - page.GetTurn()));
  for (const CPopupAnnotation* popup : openPopups)
    if (BSE::CWorkLimit::Spend(AnnotationWork)) notes.Paint(*popup);
}

}  // namespace PDF
