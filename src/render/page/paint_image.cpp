// Images and stencils.
#include <algorithm>
#include <climits>
#include <cmath>

#include "image/pdf/image.h"
#include "pdf/document/resources.h"
#include "render/image/image_decoder.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

BSE::CRect UnitSquare() { return BSE::CRect(0, 0, 1, 1); }

// Pixels that an image may have in memory, however small the raster that shows a part of it.
constexpr int64_t PixelsAlwaysAllowed = 1 << 26;
// The limit for shape-only painting, 4194304 pixels, where Decode leaves width and height
// unlimited.
constexpr int64_t MostGlyphPixels = 1 << 22;

// The device pixels along an edge of the unit square.
int CountPixels(double x, double y) {
  // The small allowance keeps rounding noise from adding a pixel: 200.0000001 gives 200, but
  // 200.01 gives 201. The result is at least 1, and a length that is too large or not a number
  // gives INT_MAX.
  const double length = std::ceil(std::hypot(x, y) - 1e-6);
  return length < INT_MAX ? std::max(static_cast<int>(length), 1) : INT_MAX;
}

// A box in the space of the unit square that holds the pixels.
BSE::CRect GetPartOfImage(BSE::CMatrix matrix, const BSE::CIntRect& pixels) {
  BSE::CRect part(pixels.x1, pixels.y1, pixels.x2, pixels.y2);
  // A matrix that flattens the square has no inverse, and a nearly flat one may overflow. In both
  // cases the whole image counts as needed.
  if (!matrix.Invert()) return UnitSquare();
  matrix.TransformRect(part);
  return std::isfinite(part.y1 + part.y2) ? part : UnitSquare();
}

// The image reaches from one share of the pixels to another.
SOverhang GetOverhang(double from, double to, int pixels) {
  const auto count = [pixels](double share) {
    // The share is turned into steps of a pixel and rounded. The result stays below one whole
    // pixel, and a negative share gives 0.
    const double quarters = share * pixels * SOverhang::Quarters + 0.5;
    return quarters >= 1 ? static_cast<int>(std::min(quarters, SOverhang::Quarters - 1.0)) : 0;
  };
  return {count(from), count(1 - to)};
}

}  // namespace

// Upright images are stretched to whole pixels. Neighbours then meet without a seam, and an image that was reduced to
// this size is merely copied; reducing it takes the stretch out again.
BSE::CMatrix CImageRenderer::GetImageMatrix() const {
  const BSE::CMatrix& m = m_state.matrix;
  // Shapes and slanted images keep their exact matrix.
  if (m_shapeOnly || !m.IsAxisAligned()) return m;
  BSE::CRect box = UnitSquare();
  m.TransformRect(box);
  box = FitRect(box, EGridFit::Covered);
  // In an upright matrix one of a and c vanishes, so their sum has the sign of the other. Mirrored
  // images keep their direction through a negative size that starts at the far edge: if the box
  // reaches from 20 to 30 and a is -10, the width is -10 and x is 30.
  const double width = std::copysign(box.GetWidth(), m.a + m.c), height = std::copysign(box.GetHeight(), m.b + m.d);
  const double x = width < 0 ? box.x2 : box.x1, y = height < 0 ? box.y2 : box.y1;
  // After a quarter turn the lengths stand in b and c, so the new matrix needs them there too.
  const bool isTurned = std::fabs(m.b) + std::fabs(m.c) > std::fabs(m.a) + std::fabs(m.d);
  return isTurned ? BSE::CMatrix(0, height, width, 0, x, y) : BSE::CMatrix(width, 0, 0, height, x, y);
}

SDecodedImage CImageRenderer::Decode(CImage& image, const BSE::CMatrix& matrix, const BSE::CIntRect& area) const {
  if (m_shapeOnly)
    return DecodeImage(m_document.GetColorTransforms(), m_document.GetImages(), image, m_defaultSpaces,
                       {INT_MAX, INT_MAX, MostGlyphPixels}, UnitSquare());
  // The limit grows with the raster, to twice its pixels. The product is formed in 64 bits because
  // large bounds would overflow an int.
  const int64_t pixels = std::max(PixelsAlwaysAllowed, int64_t(2) * GetBounds().GetWidth() * GetBounds().GetHeight());
  SImageLimits limits{CountPixels(matrix.a, matrix.b), CountPixels(matrix.c, matrix.d), pixels};
  // This maps the unit square through the true matrix and back through the stretched one, which
  // shows where the true image lies within the stretched one. An image from 10.25 to 19.5 that was
  // stretched to 10 to 20 takes the part from 0.025 to 0.95.
  if (BSE::CMatrix toStretched = matrix; toStretched.Invert()) {
    BSE::CRect place = UnitSquare();
    toStretched.Concat(m_state.matrix).TransformRect(place);
    limits.across = GetOverhang(place.x1, place.x2, limits.width);
    // Image rows run down while y runs up, so the upper edge comes first, as 1 - y2.
    limits.down = GetOverhang(1 - place.y2, 1 - place.y1, limits.height);
  }
  return DecodeImage(m_document.GetColorTransforms(), m_document.GetImages(), image, m_defaultSpaces, limits,
                     GetPartOfImage(matrix, area));
}

unsigned CImageRenderer::GetImageMode(bool interpolate) const {
  unsigned mode = interpolate ? unsigned(REN::ImageInterpolate) : 0;
  if (m_shapeOnly && !HasOption(VORLUX_OPTION_NO_MASK_SMOOTHING)) mode |= REN::ImageReduce;
  if (HasOption(VORLUX_OPTION_PLAIN_AVERAGES)) mode |= REN::ImageBox;
  return mode;
}

void CImageRenderer::FillUnitSquare(const BSE::CMatrix& matrix, EREI::CColGen* generator) {
  REN::CPathStream square;
  square.AddRect(UnitSquare());
  square.Transform(matrix);
  // This is the same fit as in GetImageMatrix, so the filled outline and the stretched image cover
  // the same pixels.
  if (!m_shapeOnly) Fit(square, EGridFit::Covered, false);
  m_surface->Fill(square, false, generator);
}

void CImageRenderer::PaintImage(CResources& resources, CImage& image, bool,
                                const PDFDOC::CRenderingParameters& rendering, bool, double alpha) {
  const CStateScope scope(*this);
  if (!m_shapeOnly) FitClip(EGridFit::Covered);
  const BSE::CMatrix matrix = GetImageMatrix();
  const BSE::CIntRect area = GetVisiblePixels(UnitSquare(), matrix);
  // Tested before decoding, which is the costly step.
  if (alpha == 0 || area.IsEmpty()) return;
  const SDecodedImage decoded = Decode(image, matrix, area);
  if (!decoded.colors) return;
  const bool interpolate = image.GetInterpolate() && !HasOption(VORLUX_OPTION_NO_INTERPOLATION);
  EREI::CColGenFactory& factory = GetFactory();
  EREI::CColGenPtr paint =
      factory.CreateImage(decoded.colors, REN::CSpanInterpolator(*decoded.colors, matrix), GetImageMode(interpolate));
  if (decoded.mask) {
    // The mask may differ in size from the colours, so it gets its own mapping from the same
    // matrix.
    const REN::CSpanInterpolator map(*decoded.mask, matrix);
    // An alpha channel belongs to the colours and is interpolated like them. A separate mask
    // follows its own setting.
    const unsigned mode = GetImageMode(decoded.hasAlphaChannel ? interpolate : decoded.interpolatesMask);
    paint = factory.CreateMasked(paint, factory.CreateUncoloredImage(decoded.mask, map, mode));
  }
  PDFDOC::CRenderingParameters compositing = rendering;
  // The image's own mask then replaces the one in the graphics state. The change is made on a
  // copy, as the caller's parameters are constant.
  if (decoded.overridesSoftMask) compositing.softMask = nullptr;
  SetCompositing(resources, compositing, alpha, area);
  FillUnitSquare(matrix, paint);
}

void CImageRenderer::PaintImageMask(CResources& resources, CImage& image, const PDFDOC::CPaintParameters& paint,
                                    const PDFDOC::CRenderingParameters& rendering, bool, double) {
  const CStateScope scope(*this);
  if (!m_shapeOnly) FitClip(EGridFit::Covered);
  const BSE::CMatrix matrix = GetImageMatrix();
  const BSE::CIntRect area = GetVisiblePixels(UnitSquare(), matrix);
  // Prepare must succeed before m_fill is asked for a generator below.
  if (area.IsEmpty() || !Prepare(m_fill, paint)) return;
  const SDecodedImage decoded = Decode(image, matrix, area);
  // Without a decoded mask no generator is made, which spares drawing a pattern for nothing.
  const EREI::CColGenPtr color = decoded.mask ? m_fill.GetGenerator(*this, area) : nullptr;
  if (!color) return;
  const bool interpolate = decoded.interpolatesMask && !HasOption(VORLUX_OPTION_NO_INTERPOLATION);
  const unsigned mode = GetImageMode(interpolate) | (m_shapeOnly ? unsigned(REN::ImageNoClamp) : 0);
  const REN::CSpanInterpolator map(*decoded.mask, matrix);
  SetCompositing(resources, rendering, paint.alpha, area);
  // The stencil supplies coverage and the fill the colour, so a pattern shows through the stencil
  // just as a plain colour does.
  FillUnitSquare(matrix, GetFactory().CreateMasked(color, GetFactory().CreateUncoloredImage(decoded.mask, map, mode)));
}

}  // namespace PDF
