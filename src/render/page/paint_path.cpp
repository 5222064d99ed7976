// Paths: filled, stroked, and made part of the clip.
#include "pdf/document/resources.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/raster/curve_converter.h"
#include "render/raster/dash_converter.h"
#include "render/raster/stroke_converter.h"

#include <algorithm>
#include <cmath>

namespace PDF {

namespace {

// How far lines may run beside a curve, and how much fills without area are widened, in device pixels.
constexpr double kFlatness = 0.1;
constexpr double kWidening = 0.25;

bool IsPresent(const PDFDOC::CPaintParameters& paint) { return paint.colorSpace && paint.alpha != 0; }

}  // namespace

void CImageRenderer::PaintPath(CResources& resources, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill,
                               bool evenOddFill, const PDFDOC::CPaintParameters& stroke, double, double,
                               const PDFDOC::CLineParameters& line, bool clip, bool evenOddClip,
                               const PDFDOC::CRenderingParameters& rendering) {
  if (!path.IsEmpty() && !m_state.clip->IsEmpty()) {
    if (IsPresent(fill) && m_fill.Update(*this, *m_patterns, fill)) {
      SetCompositing(resources, rendering, fill.alpha);
      Fill(path, evenOddFill, !IsPresent(stroke));
    }
    if (IsPresent(stroke) && m_stroke.Update(*this, *m_patterns, stroke)) {
      SetCompositing(resources, rendering, stroke.alpha);
      REN::CPathVertexSource source(path);
      // No line is thinner than a pixel.
      Stroke(source, line, std::max(m_state.pixelSize, line.width));
    }
  }
  if (clip) Clip(path, evenOddClip);
}

// Under the compositing that has been set.
void CImageRenderer::Fill(const BSE::CPath& path, bool evenOdd, bool widen) {
  REN::CPathVertexSource source(path);
  REN::CVertexTransformer device(&source, m_state.matrix);
  const EFit fit = GetFit(EFit::eUsual);
  // Only paths of a few points can lack area, and only those are copied.
  if ((widen && path.GetVertexCount() <= 5) || fit != EFit::eNone) {
    REN::CInflatePath area(device, widen ? kWidening : 0);
    Fit(area, fit, evenOdd);
    FillDevicePath(area, evenOdd, m_fill);
  } else {
    FillDevicePath(device, evenOdd, m_fill);
  }
}

void CImageRenderer::Stroke(REN::IVertexSource& path, const PDFDOC::CLineParameters& line, double width) {
  REN::CCurveConverter flat(&path, kFlatness * m_state.pixelSize);
  REN::CDashConverter dashes(&flat, m_state.pixelSize);
  if (!line.dash.empty()) {
    dashes.SetDash(line.dash.data(), static_cast<unsigned>(line.dash.size()), line.dashPhase);
    BSE::CMatrix toUser = m_state.matrix;
    if (toUser.Invert()) {
      BSE::CRect visible = m_state.clip->GetBox();
      toUser.TransformRect(visible);
      const double reach = width * std::max(1.0, line.miterLimit);
      visible = BSE::CRect(visible.x1 - reach, visible.y1 - reach, visible.x2 + reach, visible.y2 + reach);
      dashes.SetVisibleArea(visible);
    }
  }
  REN::CStrokeConverter outline(&dashes, m_state.pixelSize);
  outline.SetLineCap(line.cap);
  outline.SetLineJoin(line.join);
  outline.SetLineWidth(width);
  outline.SetMiterLimit(line.miterLimit);
  REN::CVertexTransformer device(&outline, m_state.matrix);
  const EFit fit = GetFit(line.strokeAdjustment ? EFit::eRounded : EFit::eUsual);
  if (fit == EFit::eNone) return FillDevicePath(device, false, m_stroke);
  REN::CPathStream area(device);
  Fit(area, fit, false);
  FillDevicePath(area, false, m_stroke);
}

void CImageRenderer::FillDevicePath(REN::IVertexSource& path, bool evenOdd, const CPaintCache& paint) {
  BSE::CRect area = m_state.clip->GetBox();
  if (paint.DependsOnArea()) {
    // What is painted anew for each area should get no more of it than needed.
    REN::CPathStream recorded(path);
    BSE::CRect box;
    recorded.GetBoundingBox(box, 0, -1);
    area = area.Intersect(box);
    if (area.IsEmpty()) return;
    m_surface->Fill(recorded, evenOdd, paint.GetGenerator(*this, area));
  } else {
    m_surface->Fill(path, evenOdd, paint.GetGenerator(*this, area));
  }
}

void CImageRenderer::Clip(const BSE::CPath& path, bool evenOdd) {
  if (path.IsEmpty()) return;
  REN::CPathVertexSource source(path);
  REN::CVertexTransformer device(&source, m_state.matrix);
  const EFit fit = GetFit(EFit::eUsual);
  if (fit == EFit::eNone) {
    m_state.clip = m_state.clip->Intersect(device, evenOdd);
  } else {
    REN::CPathStream area(device);
    Fit(area, fit, evenOdd);
    m_state.clip = m_state.clip->Intersect(area, evenOdd);
  }
}

}  // namespace PDF
