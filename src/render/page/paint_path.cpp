// Paths: filled, stroked, and made part of the clip.
#include <algorithm>
#include <cmath>

#include "pdf/document/resources.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/stroke_reach.h"
#include "render/path/curve_converter.h"
#include "render/path/dash_converter.h"
#include "render/path/stroke_converter.h"

namespace PDF {

namespace {

// In device pixels: how much fills without area are widened, and how far widening and grid fitting can move an edge.
constexpr double Widening = 0.25;
constexpr double Play = 2;

// Whether the path can be a figure without area, or begins with a rectangle as a path of rules does.
bool MayBeThin(const BSE::CPath& path) {
  // The size test comes first, so indices 4 and 5 exist whenever they are read. A move at either
  // of them means that the first figure ended after four or five vertices, as a rectangle does.
  const std::vector<BSE::CVertex>& vertices = path.GetVertices();
  return vertices.size() <= 5 || REN::IsMove(vertices[4]) || REN::IsMove(vertices[5]);
}

// Whether one direction comes out more than twice as long as another.
bool IsStretching(const BSE::CMatrix& m) {
  // For scales s and t along the two main directions, the squares of the coefficients add up to s²
  // + t² and the determinant is s · t, so their quotient is s/t + t/s. A ratio of 2 gives 2 + 0.5.
  // Scaling by 3 and 1 gives 10 > 7.5, which counts as stretching; 2 and 1 give 5 > 5, which does
  // not. A matrix without area never counts.
  constexpr double RatioPlusInverse = 2.5;
  const double area = std::fabs(m.GetDeterminant());
  return area > 0 && m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d > RatioPlusInverse * area;
}

}  // namespace

// The fill goes first, the stroke over it, and the clip is narrowed last, so that both are painted
// under the clip that held before this path.
void CImageRenderer::PaintPath(CResources& resources, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill,
                               bool evenOddFill, const PDFDOC::CPaintParameters& stroke, double, double,
                               const PDFDOC::CLineParameters& line, bool clip, bool evenOddClip,
                               const PDFDOC::CRenderingParameters& rendering) {
  if (path.IsEmpty() || IsClipEmpty()) return;
  const bool fills = Prepare(m_fill, fill), strokes = Prepare(m_stroke, stroke);
  const double width = std::max(m_state.pixelSize, line.width);  // no line is thinner than a pixel
  // Measuring the path pays only where something is drawn just for it.
  const bool isCostly = rendering.softMask || (fills && m_fill.IsPattern()) || (strokes && m_stroke.IsPattern());
  // The path is measured along its centre line, so a stroke needs its reach added, or a pattern
  // would be missing under the outer half of the line.
  const BSE::CIntRect area =
      isCostly ? GetPathPixels(path, strokes ? GetStrokeReach(line, width) : 0) : GetClipPixels();
  if (fills && !area.IsEmpty()) {
    SetCompositing(resources, rendering, fill.alpha, area);
    // A fill that is stroked as well is not widened: the stroke, at least a pixel wide, already
    // covers its edge.
    Fill(path, evenOddFill, !strokes, m_fill.GetGenerator(*this, area));
  }
  if (strokes && !area.IsEmpty()) {
    // Set anew, because the stroke has an alpha of its own.
    SetCompositing(resources, rendering, stroke.alpha, area);
    CPathVertexSourceAdapter source(path);
    Stroke(source, line, width, m_stroke.GetGenerator(*this, area));
  }
  if (clip) Clip(path, evenOddClip);
}

// The reach is in user units and is added before the transformation, Play is in device pixels and
// is added after it. The box is then already in device space, hence the identity matrix.
BSE::CIntRect CImageRenderer::GetPathPixels(const BSE::CPath& path, double reach) const {
  BSE::CRect box;
  path.GetBoundingBox(box, nullptr);
  box = Grow(box, reach);
  m_state.matrix.TransformRect(box);
  return GetVisiblePixels(Grow(box, Play), BSE::CMatrix());
}

bool CImageRenderer::FitsPaths() const { return HasOption(VORLUX_OPTION_FIT_LINES | VORLUX_OPTION_FIT_POLYGONS); }

// Leaves the path untouched if neither of the two fitting options is on.
void CImageRenderer::Fit(REN::CPathStream& path, EGridFit fit, bool evenOdd) const {
  if (FitsPaths()) FitPath(path, fit, HasOption(VORLUX_OPTION_FIT_POLYGONS), evenOdd);
}

void CImageRenderer::Fill(const BSE::CPath& path, bool evenOdd, bool widen, EREI::CColGen* generator) {
  CPathVertexSourceAdapter source(path);
  REN::CVertexTransformer device(&source, m_state.matrix);
  // Fitting and widening both need the path as a figure that can be changed. If only fitting asks
  // for it, the widening is 0.
  if (FitsPaths() || (widen && MayBeThin(path))) {
    REN::CInflatePath area(device, widen ? Widening : 0, evenOdd);
    if (FitsPaths()) m_fillFitter.Fit(area, HasOption(VORLUX_OPTION_FIT_POLYGONS), evenOdd);
    m_surface->Fill(area, evenOdd, generator);
  } else {
    m_surface->Fill(device, evenOdd, generator);
  }
}

// The stages are chained by pointers to locals: curves are flattened, dashed, outlined and brought
// to the device, and the surface draws from the last stage. All of them must live until Fill
// returns. The outline is normally made in user space, so that the matrix distorts the line width
// as it does the path.
void CImageRenderer::Stroke(REN::IVertexSource& path, const PDFDOC::CLineParameters& line, double width,
                            EREI::CColGen* generator) {
  // Flatness is a tolerance in pixels; pixelSize turns it into user units.
  REN::CCurveConverter flat(&path, REN::Flatness * m_state.pixelSize);
  REN::CDashConverter dashes(&flat, m_state.pixelSize);
  if (!line.dash.empty()) {
    BSE::CMatrix toUser = m_state.matrix;
    // Without an inverse the visible area cannot be expressed in user space, where the dashes are
    // made, so a dashed line is then not drawn.
    if (!toUser.Invert()) return;
    BSE::CRect visible = m_state.clip->GetBox();
    toUser.TransformRect(visible);
    dashes.SetDash(line.dash.data(), static_cast<unsigned>(line.dash.size()), line.dashPhase);
    dashes.SetLineCap(line.cap);
    // A dash whose centre line runs just outside the visible area can still show by its width, so
    // the area grows by the reach of the stroke.
    dashes.SetVisibleArea(Grow(visible, GetStrokeReach(line, width)));
  }
  REN::IVertexSource* lines = line.dash.empty() ? static_cast<REN::IVertexSource*>(&flat) : &dashes;
  // A matrix that stretches one direction would squeeze a hairline to nothing in the other: it gets its width
  // afterwards.
  const bool isInPixels = width <= m_state.pixelSize && IsStretching(m_state.matrix);
  REN::CVertexTransformer deviceLines(lines, m_state.matrix);
  // For a hairline under a stretching matrix the order is reversed: the lines go to the device
  // first and are outlined there. One unit is then one pixel, so a width of 0.5 with a pixelSize
  // of 0.5 becomes 1, and the last transformer gets the identity so that the matrix is not applied
  // twice.
  REN::CStrokeConverter outline(isInPixels ? &deviceLines : lines, isInPixels ? 1 : m_state.pixelSize);
  outline.SetLineCap(line.cap);
  outline.SetLineJoin(line.join);
  outline.SetLineWidth(isInPixels ? width / m_state.pixelSize : width);
  outline.SetMiterLimit(line.miterLimit);
  REN::CVertexTransformer device(&outline, isInPixels ? BSE::CMatrix() : m_state.matrix);
  if (FitsPaths()) {
    REN::CPathStream area(device);
    FitStroke(area, line, width, isInPixels);
    // Outlines of strokes overlap themselves at joins and crossings, where the even-odd rule would
    // leave holes.
    m_surface->Fill(area, false, generator);
  } else {
    m_surface->Fill(device, false, generator);
  }
}

// On a side where the clip ends inside the raster, its edge counts; elsewhere the area runs on to
// the edge of the whole. With a raster from 0 to 100, a whole from -50 to 300 and a clip from 20
// to 100, the result is 20 to 300.
BSE::CRect CImageRenderer::GetVisibleArea() const {
  const BSE::CRect &clip = m_state.clip->GetBox(), raster = ToRect(GetBounds());
  const BSE::CRect whole = FitRect(m_wholeArea, EGridFit::Covered).Union(clip);
  return BSE::CRect(clip.x1 > raster.x1 ? clip.x1 : whole.x1, clip.y1 > raster.y1 ? clip.y1 : whole.y1,
                    clip.x2 < raster.x2 ? clip.x2 : whole.x2, clip.y2 < raster.y2 ? clip.y2 : whole.y2);
}

void CImageRenderer::FitStroke(REN::CPathStream& outline, const PDFDOC::CLineParameters& line, double width,
                               bool isInPixels) const {
  const BSE::CMatrix& m = m_state.matrix;
  if (!m.IsAxisAligned()) return Fit(outline, EGridFit::EqualSize, false);
  if (isInPixels) width /= m_state.pixelSize;
  const double upright = isInPixels ? width : width * (std::fabs(m.a) + std::fabs(m.c));
  const double level = isInPixels ? width : width * (std::fabs(m.b) + std::fabs(m.d));
  // A negative determinant reverses the direction of an outline made in user space. One made in
  // pixels never passes through the matrix.
  const bool isMirrored = !isInPixels && m.GetDeterminant() < 0;
  // The qualified name is needed: inside the class, FitStroke alone would find this member.
  PDF::FitStroke(outline, {upright, level, isMirrored, line.strokeAdjustment, !line.dash.empty(), GetVisibleArea()},
                 HasOption(VORLUX_OPTION_FIT_POLYGONS));
}

void CImageRenderer::Clip(const BSE::CPath& path, bool evenOdd) {
  REN::CPathStream area(path);
  area.Transform(m_state.matrix);
  Fit(area, EGridFit::Covered, evenOdd);
  m_state.clip = m_recentClips.Intersect(m_state.clip, std::move(area), evenOdd);
}

void CImageRenderer::ClipToRect(const BSE::CRect& rect) {
  REN::CPathStream area;
  area.AddRect(rect);
  area.Transform(m_state.matrix);
  // An empty rectangle is left as it is, so that fitting cannot give it an extent.
  if (!rect.IsEmpty()) Fit(area, EGridFit::Covered, false);
  m_state.clip = m_recentClips.Intersect(m_state.clip, std::move(area), false);
}

// Acts on rectangular clips that are not empty, and keeps the present clip object if fitting
// changes nothing.
void CImageRenderer::FitClip(EGridFit fit) {
  if (!m_state.clip->IsRectangle() || IsClipEmpty()) return;
  const BSE::CRect fitted = FitRect(m_state.clip->GetBox(), fit).Intersect(ToRect(GetBounds()));
  if (fitted != m_state.clip->GetBox()) m_state.clip = REN::CClipPath::Create(fitted);
}

void CImageRenderer::ClipToPixelsAround(const BSE::CRect& rect) {
  FitClip(EGridFit::Outward);
  // Under a rotating or skewing matrix the rectangle is no rectangle on the device and cannot be
  // fitted to pixels as one, so it becomes an ordinary clip.
  if (rect.IsEmpty() || !m_state.matrix.IsAxisAligned()) return ClipToRect(rect);
  BSE::CRect box = rect;
  m_state.matrix.TransformRect(box);
  REN::CPathStream area;
  area.AddRect(FitRect(box, EGridFit::Outward));
  m_state.clip = m_recentClips.Intersect(m_state.clip, std::move(area), false);
}

}  // namespace PDF
