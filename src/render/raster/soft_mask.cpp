#include "render/raster/soft_mask.h"

#include <algorithm>
#include <cstring>

#include "render/raster/composite.h"
#include "render/raster/rasterizer.h"
#include "render/raster/span_generator.h"
#include "render/raster/vertex_source.h"

namespace REN {

void CSoftMask::Draw(IVertexSource& path, bool evenOdd, ISpanGenerator& generator) {
  CPathStream recording(path);
  BSE::CRect box;
  recording.GetBoundingBox(box, nullptr);
  m_area = BSE::CIntRect::Around(box).Intersect({0, 0, m_width, m_height});
  m_values.clear();
  if (m_area.IsEmpty()) return;
  int width = m_area.GetWidth();
  m_values.assign(size_t(width) * m_area.GetHeight() + kRowPadding, m_outside);

  CRasterizer rasterizer;
  rasterizer.SetSize(m_width, m_height);
  rasterizer.SetEvenOdd(evenOdd);
  rasterizer.AddPath(recording);
  rasterizer.Sweep([&](int y, const SSpan& span) {
    if (y < m_area.y1 || y >= m_area.y2) return;
    unsigned char* row = m_values.data() + size_t(y - m_area.y1) * width - m_area.x1;
    int end = std::min(span.x + span.length, m_area.x2);
    for (int x = std::max(span.x, m_area.x1); x < end; x += ISpanGenerator::MaxLength) {
      int length = std::min(ISpanGenerator::MaxLength, end - x);
      SPixels pixels;
      if (generator.Generate(x, y, length, pixels) && pixels.alpha) memcpy(row + x, pixels.alpha, length);
    }
  });
}

const unsigned char* CSoftMask::GetValues(int x, int y, int& length, unsigned char& constant) const {
  constant = m_outside;
  if (m_values.empty() || y < m_area.y1 || y >= m_area.y2 || x >= m_area.x2) return nullptr;
  if (x < m_area.x1) {
    length = std::min(length, m_area.x1 - x);
    return nullptr;
  }
  length = std::min(length, m_area.x2 - x);
  return m_values.data() + size_t(y - m_area.y1) * m_area.GetWidth() + (x - m_area.x1);
}

}  // namespace REN
