#include "render/page/renderer.h"

#include <algorithm>
#include <cmath>

#include "bse/error_context.h"
#include "bse/limits.h"
#include "bse/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/function/function.h"
#include "pdfdoc/content_stream_parser.h"
#include "render/page/params.h"
#include "render/page/patterns.h"
#include "render/page/renderer_document.h"
#include "render/page/soft_mask.h"
#include "render/raster/path_intersector.h"

namespace PDF {

namespace {

constexpr double kLargestRaster = 32768;
constexpr size_t kStateLevels = 99;
constexpr unsigned kTooManySaves = 0x10;
constexpr unsigned kOutOfMemory = 0x80308001;

double NearestInteger(double value) { return std::floor(value + 0.5); }

// Four or five vertices around an upright rectangle.
bool IsAxisAlignedRect(const BSE::CPath& path) {
  const auto& points = path.GetVertices();
  auto equal = [](double a, double b) { return std::fabs(a - b) < 1e-15; };
  if (points.size() != 4 && points.size() != 5) return false;
  for (size_t i = 0; i < points.size(); ++i)
    if ((points[i].command & 0x7F) != (i == 0 ? 0 : 1)) return false;
  if (points.size() == 5 && (!equal(points[4].x, points[0].x) || !equal(points[4].y, points[0].y))) return false;
  const bool horizontal = equal(points[0].y, points[1].y);
  for (int i = 0; i < 4; ++i) {
    const auto& from = points[i];
    const auto& to = points[(i + 1) % 4];
    if (horizontal == (i % 2 == 0) ? !equal(from.y, to.y) : !equal(from.x, to.x)) return false;
  }
  return true;
}

}  // namespace

BSE::CObjectPtr<CImageRenderer> CImageRenderer::Create(CImageRendererDocument& document, const STarget& target) {
  BSE::CMatrix matrix = target.matrix;
  if (target.placement == EPlacement::eUntranslated) matrix.e = matrix.f = 0;
  BSE::CRect box = target.area;
  matrix.TransformRect(box);
  const bool isFinite =
      std::isfinite(box.x1) && std::isfinite(box.y1) && std::isfinite(box.x2) && std::isfinite(box.y2);
  if (!isFinite || target.area.GetWidth() < 1e-15 || target.area.GetHeight() < 1e-15) return nullptr;

  double left, bottom, width, height;
  if (target.placement == EPlacement::eRounded) {
    left = NearestInteger(box.x1);
    bottom = NearestInteger(box.y1);
    width = std::floor(box.GetWidth() + 0.5);
    height = std::floor(box.GetHeight() + 0.5);
  } else {
    if (target.placement == EPlacement::eClamped) {
      box = BSE::CRect(std::max(box.x1, 0.0), std::max(box.y1, 0.0), std::max(box.x2, 0.0), std::max(box.y2, 0.0));
    }
    left = std::floor(box.x1);
    bottom = std::floor(box.y1);
    width = std::ceil(box.x2) - left;
    height = std::ceil(box.y2) - bottom;
  }
  matrix.e -= left;
  matrix.f -= bottom;
  if (target.width && target.height) {
    width = target.width;
    height = target.height;
  }
  width = std::max(width, 1.0);
  height = std::max(height, 1.0);
  const double scale = std::min(kLargestRaster / width, kLargestRaster / height);
  if (scale < 1) {
    matrix.Append(BSE::CMatrix(scale, 0, 0, scale, 0, 0));
    width = std::max(std::floor(width * scale), 1.0);
    height = std::max(std::floor(height * scale), 1.0);
  }

  BSE::CObjectPtr<CImageRenderer> renderer(
      new CImageRenderer(document, target, matrix, static_cast<int>(width), static_cast<int>(height)));
  if (!renderer->GetRaster()->HasPixels()) {
    BSE::ReportError(document.GetErrorContext(), new BSE::CError(kOutOfMemory));
    return nullptr;
  }
  return renderer;
}

CImageRenderer::CImageRenderer(CImageRendererDocument& document, const STarget& target, const BSE::CMatrix& matrix,
                               int width, int height)
    : m_document(document), m_colorSpace(target.colorSpace), m_deviceMatrix(matrix) {
  REN::CColorTransformCache* transforms = &document.GetColorTransforms();
  auto raster = BSE::MakeObject<REN::CTransparentSurface>(transforms, target.kind, target.colorSpace, width, height);
  if (target.kind.hasBackdrop && raster->HasPixels())
    raster->SetBackdrop(target.backdrop, target.backdropX, target.backdropY);
  m_surface = new EREI::CTransparentSurface(raster);
  m_surface->SetAntiAliasing(!(document.GetParams().m_options2 & CImageRendererParams::eNoAntiAliasing));
  m_state.clip = REN::CClipPath::Create(BSE::CRect(0, 0, width, height));
  SetTransformation(matrix);
  m_patterns = new CImageRendererResources(matrix);
}

CImageRenderer::~CImageRenderer() = default;

// Content.

bool CImageRenderer::Interpret(BSE::IStream* content, const CObjectPtr& resources,
                               const PDFDOC::CGraphicsState* initial, bool colored, const BSE::CMatrix& matrix) {
  BSE::CNesting level(m_document.GetNesting());
  if (!level || !BSE::IsValidStream(content)) return false;

  // Patterns lie in the space in which the content begins. A colour that was chosen outside keeps its pattern until the
  // content chooses another one, and has it back afterwards.
  CPaintCache fill = m_fill, stroke = m_stroke;
  BSE::CObjectPtr<CImageRendererResources> patterns = m_patterns;
  m_patterns = new CImageRendererResources(m_state.matrix);

  CResources names(resources);
  PDFDOC::CContentStreamParser parser(m_document.GetDocument(), content, names, initial, colored, matrix);
  const bool complete = parser.ParseContent(*this, 0);

  m_fill = fill;
  m_stroke = stroke;
  m_patterns = patterns;
  return complete;
}

// Graphics state.

double CImageRenderer::GetPixelSize(const BSE::CMatrix& matrix) {
  BSE::CMatrix m = matrix;
  m.Invert();
  return std::min(std::max(std::fabs(m.a), std::fabs(m.c)), std::max(std::fabs(m.b), std::fabs(m.d)));
}

void CImageRenderer::SetTransformation(const BSE::CMatrix& matrix) {
  m_state.matrix = matrix;
  m_state.pixelSize = GetPixelSize(matrix);
}

void CImageRenderer::ConcatMatrix(const BSE::CMatrix& matrix) {
  BSE::CMatrix combined = m_state.matrix;
  SetTransformation(combined.Concat(matrix));
}

void CImageRenderer::SaveGraphicsState() {
  if (m_saved.size() < kStateLevels) {
    m_saved.push_back(m_state);
    return;
  }
  // Its restore will come and must not undo another one.
  ++m_refusedSaves;
  m_unsupportedFeatures |= kTooManySaves;
  BSE::Trace("E", "PDF Renderer", "Renderer GS Stack overflow.");
}

void CImageRenderer::RestoreGraphicsState() {
  if (m_refusedSaves > 0) {
    --m_refusedSaves;
  } else if (m_saved.size() > 1) {
    m_state = m_saved.back();
    m_saved.pop_back();
  } else {
    BSE::Trace("E", "PDF Renderer", "Renderer GS Stack underflow.");
  }
}

void CImageRenderer::ResetState(int level) {
  m_refusedSaves = 0;
  if (static_cast<int>(m_saved.size()) <= level) return;
  m_state = m_saved[level];
  m_saved.resize(level);
}

void CImageRenderer::ClipToRect(const BSE::CRect& rect) {
  BSE::CPath path;
  path.AddRect(rect);
  Clip(path, false);
}

void CImageRenderer::BeginText(bool) { m_textClipPending = false; }

void CImageRenderer::EndText() {
  if (m_textClipPending) m_state.clip = m_state.clip->Intersect(m_textClip, false);
  m_textClipPending = false;
  m_textClip.Clear();
}

// Compositing.

void CImageRenderer::SetCompositing(CResources& resources, const PDFDOC::CRenderingParameters& rendering,
                                    double alpha) {
  // A soft mask is painted by a renderer of its own, so it comes first.
  const REN::CSoftMask* softMask = GetSoftMask(resources, rendering);
  m_surface->SetClip(m_state.clip);
  m_surface->SetAlpha(alpha);
  m_surface->SetAlphaIsShape(rendering.alphaIsShape);
  m_surface->SetBlendMode(rendering.blendMode);
  m_surface->SetTransferTable(GetTransferTable(rendering));
  m_surface->SetSoftMask(softMask);
}

const REN::CSoftMask* CImageRenderer::GetSoftMask(CResources& resources,
                                                  const PDFDOC::CRenderingParameters& rendering) {
  if (!rendering.softMask) return nullptr;
  if (!m_softMask) m_softMask = std::make_unique<CRendererSoftMask>();
  return m_softMask->Get(*this, rendering.softMask, rendering.softMaskMatrix, resources.GetObject());
}

// A table of 256 values for each component. All four functions must be set.
const unsigned char* CImageRenderer::GetTransferTable(const PDFDOC::CRenderingParameters& rendering) {
  const auto& functions = rendering.transferFunctions;
  if (!functions[0] || !functions[1] || !functions[2] || !functions[3]) return nullptr;
  if (!m_transferTable.empty() &&
      std::equal(functions.begin(), functions.end(), m_transferFunctions.begin(),
                 [](const CObjectPtr& a, const CObjectPtr& b) { return a.Get() == b.Get(); })) {
    return m_transferTable.data();
  }
  m_transferFunctions = functions;
  m_transferTable.resize(4 * 256);
  for (int component = 0; component < 4; ++component) {
    std::unique_ptr<CFunction> function = CFunction::Create(functions[component]);
    const bool usable = function && function->GetInputCount() == 1 && function->GetOutputCount() >= 1;
    for (int i = 0; i < 256; ++i) {
      double in = i / 255.0, out[CFunction::kMaxOutputs] = {in};
      if (usable) function->Evaluate(&in, out);
      m_transferTable[component * 256 + i] = usable ? DOC::ToByte(out[0]) : i;
    }
  }
  return m_transferTable.data();
}

// Grid fitting.

bool CImageRenderer::FitsPolygons() const {
  return m_document.GetParams().m_options2 & CImageRendererParams::eGridFittingPolygons;
}

CImageRenderer::EFit CImageRenderer::GetFit(EFit wanted) const {
  constexpr unsigned kAny = CImageRendererParams::eGridFitting | CImageRendererParams::eGridFittingPolygons;
  return m_document.GetParams().m_options2 & kAny ? wanted : EFit::eNone;
}

void CImageRenderer::Fit(REN::CPathStream& path, EFit fit, bool evenOdd) const {
  if (fit == EFit::eNone) return;
  if (IsAxisAlignedRect(path)) {
    BSE::CRect box;
    path.GetBoundingBox(box, 0, -1);
    double left, bottom, right, top;
    if (fit == EFit::eRounded) {
      // The size is rounded by itself, so that equal lines stay equal wherever they lie.
      left = NearestInteger(box.x1);
      bottom = NearestInteger(box.y1);
      right = NearestInteger(box.GetWidth() + left);
      top = NearestInteger(box.GetHeight() + bottom);
    } else if (fit == EFit::eOutward) {
      left = std::floor(box.x1);
      bottom = std::floor(box.y1);
      right = std::ceil(box.x2);
      top = std::ceil(box.y2);
    } else {
      left = std::floor(box.x1 + 0.25);
      bottom = std::floor(box.y1 + 0.25);
      right = std::floor(box.x2 + 0.75);
      top = std::floor(box.y2 + 0.75);
    }
    left = std::max(left, 0.0);
    bottom = std::max(bottom, 0.0);
    if (right == left) right = left + 1;
    if (top == bottom) top = bottom + 1;
    path.Clear();
    path.AddRect(left, bottom, right - left, top - bottom);
    return;
  }
  const auto& points = path.GetVertices();
  if (!FitsPolygons() || points.size() > 19) return;
  if (std::any_of(points.begin(), points.end(), [](const REN::SVertex& p) { return (p.command & 0x7F) > 1; })) return;
  REN::CPathStream grown;
  if (!REN::CPathIntersector::Inflate(path, evenOdd, grown, 0.125)) return;
  for (REN::SVertex& point : grown.GetVertices()) {
    point.x = NearestInteger(point.x);
    point.y = NearestInteger(point.y);
  }
  path.Assign(grown);
}

}  // namespace PDF
