// The appearances of a page's annotations.
#include <vector>

#include "bse/work_limit.h"
#include "interactive/annotations/markup_annotation.h"
#include "interactive/annotations/widget_annotation.h"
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

// The form that shows the annotation, made when the file has none. Texts and choices that the file says are out of date
// are made anew.
CObjectPtr GetAppearance(CAnnotation& annotation, bool needsAppearances) {
  const char* state = annotation.GetAppearanceState();
  CObjectPtr appearance = annotation.GetAppearance(CAnnotation::Normal, state);
  bool isOutdated = !appearance;
  if (appearance && needsAppearances) {
    const auto* widget = dynamic_cast<const CWidgetAnnotation*>(&annotation);
    isOutdated = widget && widget->IsTextOrChoiceField();
  }
  if (isOutdated && annotation.GenerateAppearance(CAnnotation::Normal, state)) {
    appearance = annotation.GetAppearance(CAnnotation::Normal, state);
  }
  return appearance;
}

void PaintAppearance(CImageRenderer& renderer, const CAnnotation& annotation, const CObjectPtr& appearance,
                     const CPage& page) {
  CStreamPtr content = appearance->OnGetDecodedStream();
  if (!content) return;
  BSE::CMatrix form, placement;
  BSE::CRect drawn;
  annotation.GetAppearanceTransform(form, placement, CAnnotation::Normal, annotation.GetAppearanceState(), drawn);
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
  const bool forPrinting = m_params.m_options2 & CImageRendererParams::ePrintVisibility;
  const bool showsPopups = m_params.m_options2 & CImageRendererParams::eOpenPopups;
  const bool needsAppearances = m_document->GetCatalog()["AcroForm"]["NeedAppearances"]->GetBooleanValue();
  const int turned = BSE::NormalizeDegrees(int64_t(setup.rotation) - page.GetRotate());
  BSE::CRect visible = setup.target;
  page.TransformRect(setup.target, visible, true, &setup.box, turned);

  std::vector<CPopupAnnotation*> openPopups;
  const int count = page.GetAnnotationCount();
  for (int i = 0; i < count && BSE::CWorkLimit::Spend(AnnotationWork); ++i) {
    CAnnotation* annotation = page.GetAnnotation(i);
    if (auto* popup = showsPopups ? dynamic_cast<CPopupAnnotation*>(annotation) : nullptr) {
      if (popup->IsOpen()) openPopups.push_back(popup);
      continue;
    }
    if (!annotation->IsVisible(forPrinting)) continue;
    if (annotation->GetRect().Intersect(visible).IsEmpty()) continue;
    PaintAppearance(renderer, *annotation, GetAppearance(*annotation, needsAppearances), page);
  }
  CPopupNotePainter notes(renderer, turned);
  for (const CPopupAnnotation* popup : openPopups) notes.Paint(*popup);
}

}  // namespace PDF
