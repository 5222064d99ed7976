// Form XObjects: drawn in place, or as transparency groups on a raster of their own.
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/object/values.h"
#include "render/page/params.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

// Within a group its own compositing does not apply a second time.
PDFDOC::CGraphicsState GetStateForGroup(const PDFDOC::CGraphicsState& state) {
  PDFDOC::CGraphicsState inner = state;
  inner.SetBlendMode(PDFDOC::kNormal);
  inner.SetFillAlpha(1);
  inner.SetStrokeAlpha(1);
  inner.SetSoftMask(nullptr);
  inner.SetAlphaIsShape(false);
  return inner;
}

CObjectPtr GetFormResources(const CObjectPtr& form, const CResources& resources) {
  CObjectPtr own = form["Resources"];
  return own ? own : resources.GetObject();
}

}  // namespace

bool CImageRenderer::IsHiddenStamp(const CObjectPtr& form) const {
  return m_document.GetParams().m_hideStamps && form->GetMark() == CImageRendererDocument::kStampMark;
}

void CImageRenderer::PaintForm(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state) {
  if (IsHiddenStamp(form)) return;
  CStreamPtr content = form->OnGetDecodedStream();
  if (!content) return;

  const size_t level = m_saved.size();
  const int refused = m_refusedSaves;
  const SState outer = m_state;
  const BSE::CMatrix matrix = GetMatrix(form["Matrix"]);
  SaveGraphicsState();
  // A pattern that was chosen outside lies in the space outside.
  if (state.GetFill().pattern) m_fill.Update(*this, *m_patterns, state.GetFill());
  if (state.GetStroke().pattern) m_stroke.Update(*this, *m_patterns, state.GetStroke());
  ConcatMatrix(matrix);
  ClipToRect(GetRect(form["BBox"]));
  if (!m_state.clip->IsEmpty()) {
    const CObjectPtr names = GetFormResources(form, resources);
    if (EqualsName(form["Group"]["S"], "Transparency")) {
      const PDFDOC::CGraphicsState inner = GetStateForGroup(state);
      Interpret(content, names, &inner, true, matrix);
    } else {
      Interpret(content, names, &state, true, matrix);
    }
  }
  // Content that ended early may have left states open.
  m_saved.resize(level);
  m_refusedSaves = refused;
  m_state = outer;
}

void CImageRenderer::PaintTransparencyGroup(CResources& resources, const CObjectPtr& form,
                                            const PDFDOC::CGraphicsState& state, bool,
                                            const PDFDOC::CRenderingParameters& rendering, double alpha) {
  const CObjectPtr group = form["Group"];
  const bool isIsolated = group["I"]->GetBooleanValue(), isKnockout = group["K"]->GetBooleanValue();
  const bool isPlain = rendering.blendMode == PDFDOC::kNormal && alpha == 1 && !rendering.softMask;
  if (isPlain && !isIsolated && isKnockout == GetRaster()->GetKind().knockout) return PaintForm(resources, form, state);
  if (IsHiddenStamp(form)) return;
  CStreamPtr content = form->OnGetDecodedStream();
  if (!content) return;

  // Only what can be seen of the group is drawn, in whole pixels.
  const BSE::CMatrix own = GetMatrix(form["Matrix"]);
  BSE::CMatrix matrix = m_state.matrix;
  matrix.Concat(own);
  const BSE::CRect box = GetRect(form["BBox"]);
  BSE::CRect device = box;
  matrix.TransformRect(device);
  const BSE::CIntRect pixels = BSE::CIntRect::Around(device.Intersect(m_state.clip->GetBox()));
  if (pixels.IsEmpty()) return;

  STarget target;
  target.colorSpace = m_colorSpace;
  if (CObjectPtr space = isIsolated ? group["CS"] : CObjectPtr()) {
    CColorSpace* chosen = CColorSpace::Create(m_document.GetDocument(), space);
    if (chosen && REN::GetSurfaceComponents(chosen) > 0) target.colorSpace = chosen;
  }
  target.area = BSE::CRect(pixels.x1, pixels.y1, pixels.x2, pixels.y2);
  target.kind.knockout = isKnockout;
  if (!isIsolated) {
    target.kind.hasBackdrop = true;
    target.backdrop = GetRaster();
    target.backdropX = pixels.x1;
    target.backdropY = pixels.y1;
  }
  BSE::CObjectPtr<CImageRenderer> painter = Create(m_document, target);
  if (!painter) return;

  painter->SaveGraphicsState();
  painter->ConcatMatrix(matrix);
  painter->ClipToRect(box);
  const PDFDOC::CGraphicsState inner = GetStateForGroup(state);
  painter->Interpret(content, GetFormResources(form, resources), &inner);
  painter->ResetState(0);
  if (!isIsolated) painter->GetRaster()->RemoveBackdrop();

  SetCompositing(resources, rendering, alpha);
  m_surface->FillRect(target.area, m_surface->GetFactory().CreateXObject(painter->GetRaster(), pixels.x1, pixels.y1));
}

}  // namespace PDF
