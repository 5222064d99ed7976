/*
 * Sets up a raster with its drawing surface and keeps the graphics state that painting on it goes
 * by: matrix, clip and size of a pixel. Content is run through a parser that calls back into the
 * renderer, where saves and restores work on a stack and a scope object puts the state back at the
 * end. Before a shape is filled, the paint is prepared and the surface is told clip, opacity,
 * blend mode and soft mask.
 */
#include "render/page/renderer.h"

#include <algorithm>
#include <cmath>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/color/color_space.h"
#include "pdf/document/resources.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "render/page/params.h"
#include "render/page/patterns.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr size_t StateLevels = 99;
constexpr int RasterWork = 2000;  // and one for each pixel
constexpr int EdgeWork = 20;      // for each pixel along its sides; rows count when they are painted
constexpr unsigned TooManySaves = 0x10;

// The length of a device pixel in the space that the matrix maps to the device.
double GetPixelSize(const BSE::CMatrix& m) {
  // With scales of 2 and 4 the determinant is 8 and the smaller of the two maxima is 2, so the
  // result is 2 / 8 = 0.25, a pixel along the finer axis. A matrix that flattens everything has
  // determinant 0 and must not be divided by.
  const double scale = std::fabs(m.GetDeterminant());
  const double size = std::min(std::max(std::fabs(m.d), std::fabs(m.c)), std::max(std::fabs(m.b), std::fabs(m.a)));
  return scale > 0 ? size / scale : size;
}

}  // namespace

BSE::CObjectPtr<CImageRenderer> CImageRenderer::Create(CImageRendererDocument& document, const STarget& target) {
  if (target.pixels.IsEmpty()) return nullptr;
  // Charged before the memory is taken: 1000 by 500 pixels cost 2000 + 20 * 1500 = 32000.
  BSE::CWorkLimit::Spend(RasterWork + EdgeWork * (int64_t(target.pixels.GetWidth()) + target.pixels.GetHeight()));
  auto raster =
      BSE::MakeObject<REN::CTransparentSurface>(&document.GetColorTransforms(), target.kind, target.colorSpace,
                                                target.pixels.GetWidth(), target.pixels.GetHeight());
  if (!raster->HasPixels()) {
    BSE::ReportError(document.GetErrorContext(), new BSE::CError(BSE::Code::OutOfMemory));
    return nullptr;
  }
  if (target.backdrop) raster->SetBackdrop(target.backdrop, target.pixels.x1, target.pixels.y1);
  return BSE::CObjectPtr<CImageRenderer>(new CImageRenderer(document, target, raster));
}

CImageRenderer::CImageRenderer(CImageRendererDocument& document, const STarget& target,
                               REN::CTransparentSurface* raster)
    : m_document(document), m_surface(new EREI::CTransparentSurface(raster)), m_colorSpace(target.colorSpace) {
  m_surface->SetAntiAliasing(!HasOption(VORLUX_OPTION_NO_ANTI_ALIASING));
  m_wholeArea = ToRect(GetBounds());
  m_state.clip = REN::CClipPath::Create(m_wholeArea);
  // Moves the target's corner to the raster's: with pixels that begin at (100, 50), the point
  // (100, 50) lands on (0, 0).
  m_state.matrix = BSE::CMatrix(1, 0, 0, 1, -target.pixels.x1, -target.pixels.y1);
  m_patterns = new CImageRendererResources(m_state.matrix);
}

CImageRenderer::~CImageRenderer() = default;

bool CImageRenderer::HasOption(unsigned options) const { return m_document.GetParams().m_options2 & options; }

void CImageRenderer::Interpret(BSE::IStream* content, CResources resources, const PDFDOC::CGraphicsState* initial,
                               bool colored, const BSE::CMatrix& matrix) {
  if (!BSE::IsValidStream(content)) return;
  // Declared before the parser, so it ends after it and undoes BeginContent too.
  const CStateScope scope(*this);
  BeginContent(resources);
  PDFDOC::CContentStreamParser parser(m_document.GetDocument(), content, resources, initial, colored, matrix);
  parser.ParseContent(*this, 0);
}

void CImageRenderer::BeginContent(const CResources& resources) {
  SaveGraphicsState();
  m_patterns = new CImageRendererResources(m_state.matrix, m_patterns);
  if (!m_shapeOnly) m_defaultSpaces = CDefaultColorSpaces(m_document.GetDocument(), resources);
}

// Graphics state.

CImageRenderer::CStateScope::CStateScope(CImageRenderer& renderer)
    : m_renderer(renderer),
      m_state(renderer.m_state),
      m_level(renderer.m_saved.size()),
      m_patterns(renderer.m_patterns),
      m_defaultSpaces(renderer.m_defaultSpaces) {}

CImageRenderer::CStateScope::~CStateScope() {
  m_renderer.m_state = m_state;
  // Only ever shortens the stack: resizing upwards would add states without a clip.
  if (m_renderer.m_saved.size() > m_level) m_renderer.m_saved.resize(m_level);
  m_renderer.m_patterns = m_patterns;
  m_renderer.m_defaultSpaces = m_defaultSpaces;
}

void CImageRenderer::ConcatMatrix(const BSE::CMatrix& matrix) {
  m_state.pixelSize = GetPixelSize(m_state.matrix.Concat(matrix));
}

// More levels than documents may have are a finding, but are kept: trees drawn by TeX need them. The interpreter
// bounds their number.
void CImageRenderer::SaveGraphicsState() {
  m_saved.push_back(m_state);
  // The renderer's own saves count too: on a page, PlacePage and BeginContent take two levels, so
  // the content's 98th open save is the first to be flagged.
  if (m_saved.size() <= StateLevels) return;
  m_unsupportedFeatures |= TooManySaves;
  BSE::Trace("E", "PDF Renderer", "Renderer GS Stack overflow.");
}

void CImageRenderer::RestoreGraphicsState() {
  // The bottom entry stays, so surplus restores in the content can't take away the state that
  // ResetState(0) goes back to.
  if (m_saved.size() > 1) {
    m_state = std::move(m_saved.back());
    m_saved.pop_back();
  } else {
    BSE::Trace("E", "PDF Renderer", "Renderer GS Stack underflow.");
  }
}

void CImageRenderer::ResetState(int level) {
  if (static_cast<int>(m_saved.size()) <= level) return;
  // An entry holds the state at the moment it was pushed, so level 1 exists only once something
  // was saved on top of the placed page.
  m_state = m_saved[level];
  m_saved.resize(level);
}

// What all kinds of painting share.

BSE::CIntRect CImageRenderer::GetVisiblePixels(BSE::CRect box, const BSE::CMatrix& toDevice) const {
  toDevice.TransformRect(box);
  return BSE::CIntRect::Around(box).Intersect(GetClipPixels());
}

bool CImageRenderer::Prepare(CPaintCache& cache, const PDFDOC::CPaintParameters& paint) {
  return paint.colorSpace && paint.alpha != 0 && cache.Update(*this, *m_patterns, paint);
}

void CImageRenderer::SetCompositing(CResources& resources, const PDFDOC::CRenderingParameters& rendering, double alpha,
                                    const BSE::CIntRect& area) {
  m_surface->SetClip(m_state.clip);
  m_surface->SetAlpha(m_ignoresAlpha ? 1 : alpha);
  m_surface->SetAlphaIsShape(rendering.alphaIsShape);
  m_surface->SetBlendMode(m_ignoresAlpha ? REN::SCompositing().blendMode : rendering.blendMode);
  m_surface->SetTransferTable(m_transfer.Get(rendering.transferFunctions));
  // Without alpha the mask isn't even built; the transfer functions and the shape flag still
  // apply.
  const bool isMasked = rendering.softMask && !m_ignoresAlpha;
  m_surface->SetSoftMask(isMasked ? m_softMasks.Get(*this, rendering, resources.GetObject(), area) : nullptr);
}

EREI::CColGenPtr CImageRenderer::CreateMidGray() const {
  return GetFactory().CreateSolid(DOC::CColor{128 / 255.0}, m_document.GetDeviceColorSpace(1));
}

}  // namespace PDF
