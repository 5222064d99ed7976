/*
 * Each generator answers a request for a run of pixels with pointers to colours, alpha and shape.
 * Wrappers ask their inner generators first, then write changed alpha and shape to their own
 * buffers and redirect the pointers. Raster generators clip the run with FindOverlap and let
 * Extend put zeros around the overlap. Results can point into member buffers or straight into a
 * bitmap row, so they must be used before the next call, and a run must not exceed MaxLength.
 */
#include "render/raster/span_generator.h"

#include <algorithm>
#include <cstring>

#include "render/raster/color_transform.h"
#include "render/raster/surface.h"

namespace REN {

CSolidColorSpanGenerator::CSolidColorSpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace,
                                                   const DOC::CColor& color) {
  Byte pixel[MostComponents] = {};
  GetTransformTo(target, colorSpace).ConvertColorComponents(color, pixel);
  m_block = SSolidBlock(pixel, target.GetComponentCount());
}

bool CSolidColorSpanGenerator::Generate(int, int, int, SPixels& pixels) {
  // One block serves a run of any length, so position and length are ignored. Alpha stays null,
  // which means opaque.
  pixels = {.colors = m_block.bytes, .solid = true};
  return true;
}

bool CMaskedColorSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  SPixels mask;
  // The mask is asked first, so no colours are made where it has nothing to paint.
  if (!m_mask->Generate(x, y, length, mask) || !m_color->Generate(x, y, length, pixels)) return false;
  if (!mask.alpha) return true;
  // A null shape can stay null: it means equal to alpha, and alpha takes the same factor below.
  if (pixels.shape) {
    MultiplyRows(m_shape, pixels.shape, mask.alpha, length);
    pixels.shape = m_shape;
  }
  if (pixels.alpha) MultiplyRows(m_alpha, pixels.alpha, mask.alpha, length);
  // Without alpha the colour is opaque, so the product is the mask itself and needs no copy.
  pixels.alpha = pixels.alpha ? m_alpha : mask.alpha;
  return true;
}

CColorKeySpanGenerator::CColorKeySpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace,
                                               ISpanGenerator* color, const Byte* least, const Byte* highest)
    : m_color(color), m_components(target.GetComponentCount()) {
  CColorTransform& transform = GetTransformTo(target, colorSpace);
  // Ink stored as 255 minus its amount reverses the order: bounds 0 and 10 become 255 and 245, so
  // they change places to keep m_lower the smaller.
  if (m_components == 4) std::swap(least, highest);  // the surface holds light, not ink
  transform.Convert(least, m_lower, 1);
  transform.Convert(highest, m_upper, 1);
}

bool CColorKeySpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  if (!m_color->Generate(x, y, length, pixels)) return false;
  for (int i = 0; i < length; ++i) {
    const Byte* color = pixels.Skip(i, m_components).colors;
    bool isKeyed = true;
    for (int c = 0; c < m_components && color; ++c)
      isKeyed = isKeyed && color[c] >= m_lower[c] && color[c] <= m_upper[c];
    // Both bounds are inclusive, and one component out of range is enough to keep the pixel.
    m_alpha[i] = isKeyed ? 0 : pixels.alpha ? pixels.alpha[i] : 255;
    if (pixels.shape) m_shape[i] = isKeyed ? 0 : pixels.shape[i];
  }
  // Redirected only after the loop, which still reads the inner generator's alpha.
  pixels.alpha = m_alpha;
  if (pixels.shape) pixels.shape = m_shape;
  return true;
}

CBitmapSpanGenerator::CBitmapSpanGenerator(const ISurface* bitmap, int x, int y)
    : m_bitmap(const_cast<ISurface*>(bitmap)), m_x(x), m_y(y) {}

CBitmapSpanGenerator::~CBitmapSpanGenerator() = default;

bool CBitmapSpanGenerator::FindOverlap(int x, int y, int length, SOverlap& overlap) const {
  // 64 bits keep the difference of two distant coordinates from overflowing.
  const int64_t row = int64_t(y) - m_y, column = int64_t(x) - m_x;
  if (row < 0 || row >= m_bitmap->GetHeight() || column <= -length || column >= m_bitmap->GetWidth()) return false;
  overlap.column = static_cast<int>(column);
  overlap.row = static_cast<int>(row);
  // A bitmap 10 wide at m_x = 5, asked for 8 pixels from x = 2, gives column -3, first 3 and last
  // 8.
  overlap.first = std::max(-overlap.column, 0);
  overlap.last = std::min(m_bitmap->GetWidth() - overlap.column, length);
  return true;
}

const Byte* CBitmapSpanGenerator::Extend(const Byte* row, const SOverlap& overlap, int length, Byte* buffer) {
  const int count = overlap.last - overlap.first;
  // A full overlap needs no copy, and only here may the result be null for opaque. A partial one
  // needs a buffer even without a row, since pixels beside the bitmap must be 0.
  if (count == length) return row ? row + overlap.column : nullptr;
  memset(buffer, 0, length);
  if (row)
    memcpy(buffer + overlap.first, row + (overlap.column + overlap.first), count);
  else
    memset(buffer + overlap.first, 255, count);
  return buffer;
}

}  // namespace REN

namespace PDF {

bool CGlyphSpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  SOverlap overlap;
  if (!FindOverlap(x, y, length, overlap)) return false;
  pixels = {.alpha = Extend(m_bitmap->GetRow(overlap.row), overlap, length, m_alpha)};
  return true;
}

CXObjectSpanGenerator::CXObjectSpanGenerator(const REN::ISurface& target, const REN::ISurface* bitmap, int x, int y)
    : CBitmapSpanGenerator(bitmap, x, y),
      m_transform(&REN::GetTransformTo(target, bitmap->GetColorSpace(), bitmap->IsAdditive())) {}

bool CXObjectSpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  SOverlap overlap;
  if (!FindOverlap(x, y, length, overlap)) return false;
  const REN::Byte* alpha = m_bitmap->GetAlphaRow(overlap.row);
  const REN::Byte* shape = m_bitmap->GetShapeRow(overlap.row);
  // The pixels of a blank row are all alike, so alpha 0 in the first one means that the whole row
  // is transparent.
  if (alpha && alpha[0] == 0 && m_bitmap->IsBlankRow(overlap.row)) return false;
  pixels = {.colors = m_colors, .alpha = Extend(alpha, overlap, length, m_alpha)};
  if (shape) pixels.shape = Extend(shape, overlap, length, m_shape);

  const REN::Byte* row = m_bitmap->GetRow(overlap.row);
  const int components = m_bitmap->GetComponentCount();
  // Pointing into the bitmap works only when it covers the whole span, because colours are read
  // from the span's first pixel on.
  if (m_transform->IsIdentity() && overlap.last - overlap.first == length) {
    pixels.colors = row + overlap.column * components;
    return true;
  }
  // Colours that cannot be seen are not converted.
  if (alpha) REN::SkipEmptyBlocks(pixels.alpha, overlap.first, overlap.last);
  // Source and destination can differ in components, so each offset uses its own count. Pixels
  // outside the overlap keep stale colours, but Extend gave them alpha 0.
  m_transform->Convert(row + (overlap.column + overlap.first) * components,
                       m_colors + overlap.first * m_transform->GetDestinationComponents(),
                       overlap.last - overlap.first);
  return true;
}

}  // namespace PDF
