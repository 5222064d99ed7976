// The appearances of a page's annotations.
#include "bse/geometry.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/object/values.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

enum EFlags { kInvisible = 1, kHidden = 2, kPrint = 4, kNoRotate = 0x10, kNoView = 0x20, kToggleNoView = 0x100 };

bool IsVisible(int64_t flags, bool forPrinting) {
  if (flags & kHidden) return false;
  if (forPrinting) return flags & kPrint;
  return !(flags & kNoView) || (flags & kToggleNoView);
}

// The normal appearance for the annotation's state.
CObjectPtr GetAppearance(const CObjectPtr& annotation) {
  CObjectPtr appearance = annotation["AP"]["N"];
  if (appearance->IsStream()) return appearance;
  const char* state = annotation["AS"]->GetName();
  return state ? appearance[state] : CObjectPtr();
}

// Brings the appearance's box onto the annotation's rectangle.
BSE::CMatrix GetPlacement(const CObjectPtr& annotation, const CObjectPtr& appearance) {
  const BSE::CRect rect = GetRect(annotation["Rect"]);
  BSE::CMatrix matrix = GetMatrix(appearance["Matrix"]);
  BSE::CRect box = GetRect(appearance["BBox"]);
  matrix.TransformRect(box);
  const double sx = box.GetWidth() > 0 ? rect.GetWidth() / box.GetWidth() : 0, sy = box.GetHeight() > 0 ? rect.GetHeight() / box.GetHeight() : 0;
  return matrix.Append(BSE::CMatrix(sx, 0, 0, sy, rect.x1 - box.x1 * sx, rect.y1 - box.y1 * sy));
}

}  // namespace

void CImageRendererDocument::PaintAnnotations(CImageRenderer& renderer, const CPage& page, const SPageSetup&) {
  const bool forPrinting = m_params.m_options2 & CImageRendererParams::ePrintVisibility;
  CObjectPtr annotations = page["Annots"];
  for (int i = 0; i < annotations->GetSize(); ++i) {
    CObjectPtr annotation = annotations[i];
    if (!annotation->IsDictionary() || EqualsName(annotation["Subtype"], "Popup")) continue;
    if (!IsVisible(annotation["F"]->GetIntegerValue(), forPrinting)) continue;
    if (CObjectPtr layer = annotation["OC"]; layer && !m_document->IsContentVisible(layer)) continue;
    CObjectPtr appearance = GetAppearance(annotation);
    CStreamPtr content = appearance->OnGetDecodedStream();
    if (!content) continue;
    renderer.SaveGraphicsState();
    renderer.ConcatMatrix(GetPlacement(annotation, appearance));
    renderer.ClipToRect(GetRect(appearance["BBox"]));
    if (!renderer.IsClipEmpty()) renderer.Interpret(content, appearance["Resources"]);
    renderer.ResetState(1);
  }
}

}  // namespace PDF
