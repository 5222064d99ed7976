#include "render/raster/span_generator.h"

#include <algorithm>
#include <cstring>

#include "render/raster/color_transform.h"
#include "render/raster/surface.h"

namespace REN {

CSolidColorSpanGenerator::CSolidColorSpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace,
                                                   const DOC::CColor& color)
    : m_transform(target.GetColorTransformCache()->GetTransform(colorSpace, target.GetColorSpace())),
      m_components(target.GetComponentCount()) {
  SetColor(color);
}

void CSolidColorSpanGenerator::SetColor(const DOC::CColor& color) {
  unsigned char pixel[32] = {};
  m_transform->ConvertColor(color, pixel);
  m_block = SSolidBlock(pixel, m_components);
}

bool CSolidColorSpanGenerator::Generate(int, int, int, SPixels& pixels) {
  pixels = {m_block.bytes, nullptr, nullptr, true};
  return true;
}

bool CMaskedColorSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  SPixels mask;
  if (!m_mask->Generate(x, y, length, mask) || !m_color->Generate(x, y, length, pixels)) return false;
  if (!mask.alpha) return true;
  const unsigned char* shape = pixels.shape ? pixels.shape : pixels.alpha;
  if (shape) {
    MultiplyRows(m_shape, shape, mask.alpha, length);
    pixels.shape = m_shape;
  }
  if (pixels.alpha) {
    MultiplyRows(m_alpha, pixels.alpha, mask.alpha, length);
    pixels.alpha = m_alpha;
  } else {
    pixels.alpha = mask.alpha;
  }
  return true;
}

CGlyphSpanGenerator::CGlyphSpanGenerator(ISurface* bitmap, int x, int y) : m_bitmap(bitmap), m_x(x), m_y(y) {}
CGlyphSpanGenerator::~CGlyphSpanGenerator() = default;

bool CGlyphSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  if (y < m_y || y - m_y >= m_bitmap->GetHeight()) return false;
  int from = std::max(x, m_x), to = std::min(x + length, m_x + m_bitmap->GetWidth());
  if (from >= to) return false;
  memset(m_alpha, 0, length);
  memcpy(m_alpha + (from - x), m_bitmap->GetRow(y - m_y) + (from - m_x), to - from);
  pixels = {nullptr, m_alpha, nullptr, false};
  return true;
}

}  // namespace REN
