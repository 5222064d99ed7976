// Form XObjects: drawn in place, or as transparency groups on a raster of their own.
#include "pdf/color/color_space.h"
#include "pdf/document/resources.h"
#include "pdf/object/values.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

// Within a group its own compositing does not apply a second time.
PDFDOC::CGraphicsState GetStateForGroup(const PDFDOC::CGraphicsState& state) {
  // What is not reset here, such as the colours, is inherited by the content. The caller's state
  // stays untouched.
  PDFDOC::CGraphicsState inner = state;
  inner.SetBlendMode(PDFDOC::Normal);
  inner.SetFillAlpha(1);
  inner.SetStrokeAlpha(1);
  inner.SetSoftMask(nullptr);
  inner.SetAlphaIsShape(false);
  return inner;
}

}  // namespace

void CImageRenderer::PaintForm(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state) {
  if (!m_document.IsHiddenStamp(form)) DrawForm(resources, form, state, false);
}

// An isolated group has whole pixels, as it would on a raster of its own.
void CImageRenderer::DrawForm(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state,
                              bool isIsolated) {
  const CStateScope scope(*this);
  const BSE::CMatrix matrix = GetMatrix(form["Matrix"]);
  // The BBox is given in the form's own space, so the matrix has to be in place before the clip is
  // set.
  ConcatMatrix(matrix);
  if (isIsolated)
    ClipToPixelsAround(GetRect(form["BBox"]));
  else
    ClipToRect(GetRect(form["BBox"]));
  // Nothing of the form could be seen, so its stream need not be decoded.
  if (IsClipEmpty()) return;
  const CStreamPtr content = form->OnGetDecodedStream();
  if (EqualsName(form["Group"]["S"], "Transparency")) {
    const PDFDOC::CGraphicsState inner = GetStateForGroup(state);
    Interpret(content, CResources::OfForm(form, resources), &inner, true, matrix);
  } else {
    Interpret(content, CResources::OfForm(form, resources), &state, true, matrix);
  }
}

void CImageRenderer::PaintTransparencyGroup(CResources& resources, const CObjectPtr& form,
                                            const PDFDOC::CGraphicsState& state, bool,
                                            const PDFDOC::CRenderingParameters& rendering, double alpha) {
  STarget target;
  // The group's raster covers just the visible pixels of the BBox, which goes through the form's
  // matrix first and then through the current one.
  target.pixels =
      GetVisiblePixels(GetRect(form["BBox"]), BSE::CMatrix(m_state.matrix).Concat(GetMatrix(form["Matrix"])));
  if (target.pixels.IsEmpty() || m_document.IsHiddenStamp(form)) return;
  const CObjectPtr group = form["Group"];
  const CResources names = CResources::OfForm(form, resources);
  const bool isIsolated = group["I"]->GetBooleanValue();
  // Only an isolated group may bring a colour space. Other groups, and isolated ones for which
  // none is found, are painted in the space of this renderer.
  CColorSpace* ownSpace = isIsolated ? m_document.GetGroupColorSpace(group) : nullptr;
  target.colorSpace = ownSpace ? ownSpace : m_colorSpace;
  target.kind.knockout = group["K"]->GetBooleanValue();
  // Once a raster knocks out or keeps its shape, the groups within it must keep theirs too. The
  // demand is thus handed down through any depth of nesting.
  target.kind.keepsShape = GetRaster()->GetKind().knockout || GetRaster()->GetKind().keepsShape;

  // Without blend modes the content looks the same whether it sees what lies under it or not.
  const bool blends = m_document.UsesBlendModes(names);
  // With normal blending, full alpha and no soft mask, laying down the finished group would change
  // nothing, and a raster of its own may be spared.
  const bool isPlain = rendering.blendMode == PDFDOC::Normal && alpha == 1 && !rendering.softMask;
  if (isPlain && CanPaintInPlace(target, isIsolated, blends)) return DrawForm(resources, form, state, isIsolated);
  // A backdrop is needed just where blend modes inside the group look at what lies below. An
  // isolated group must not see it.
  if (blends && !isIsolated) target.backdrop = GetRaster();

  // The group is painted before the clip is fitted and the compositing set, since those concern
  // how the finished raster is laid down and not its content.
  const BSE::CObjectPtr<CImageRenderer> painter = DrawGroup(target, form, names, state);
  if (!painter) return;
  const CStateScope scope(*this);
  FitClip(EGridFit::Outward);
  SetCompositing(resources, rendering, alpha, target.pixels);
  m_surface->SetTransferTable(nullptr);  // the content has inherited it
  m_surface->FillRect(ToRect(target.pixels),
                      GetFactory().CreateXObject(painter->GetRaster(), target.pixels.x1, target.pixels.y1));
}

// Whether a group that is simply laid on the raster looks the same without a raster of its own.
bool CImageRenderer::CanPaintInPlace(const STarget& group, bool isIsolated, bool blends) const {
  // Objects drawn in place follow the raster's own knockout rule, so the group's must be the same.
  if (group.kind.knockout != GetRaster()->GetKind().knockout) return false;
  // A group that is not isolated sees the raster below it either way. An isolated one passes only
  // if it does not knock out, has no blend modes that would react to the pixels below, and mixes
  // in the same colour space.
  return !isIsolated || (!group.kind.knockout && !blends && group.colorSpace == m_colorSpace);
}

BSE::CObjectPtr<CImageRenderer> CImageRenderer::DrawGroup(const STarget& target, const CObjectPtr& form,
                                                          const CResources& resources,
                                                          const PDFDOC::CGraphicsState& state) {
  BSE::CObjectPtr<CImageRenderer> painter = Create(m_document, target);
  if (!painter) return nullptr;
  // The fill decides if it has a pattern, otherwise the stroke.
  const PDFDOC::CPaintParameters& inherited = state.GetFill().pattern ? state.GetFill() : state.GetStroke();
  // This has to come before the matrices below are added: the pattern space is built on the
  // painter's initial matrix, joined with the space that the inherited paint has here.
  painter->m_patterns =
      new CImageRendererResources(BSE::CMatrix(painter->m_state.matrix).Concat(m_patterns->GetSpace(inherited)));
  painter->ConcatMatrix(m_state.matrix);
  painter->ConcatMatrix(GetMatrix(form["Matrix"]));
  painter->ClipToPixelsAround(GetRect(form["BBox"]));
  const PDFDOC::CGraphicsState inner = GetStateForGroup(state);
  painter->Interpret(form->OnGetDecodedStream(), resources, &inner);
  // The backdrop has served the blending inside the group. Left in, it would count twice when the
  // group is laid over the same raster.
  if (target.backdrop) painter->GetRaster()->RemoveBackdrop();
  // The painter is given up after this, so what it could not paint is noted here.
  m_unsupportedFeatures |= painter->m_unsupportedFeatures;
  return painter;
}

}  // namespace PDF
