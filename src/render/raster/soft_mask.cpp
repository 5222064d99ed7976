/*
 * Draw rasterizes a path once and keeps the generator's alpha for the part of the bounding box
 * that lies on the surface. Apply then multiplies rows of weights by those bytes, and by the
 * outside value elsewhere. Both rely on m_area to tell which pixels m_values covers.
 */
#include "render/raster/soft_mask.h"

#include <algorithm>
#include <cstring>

#include "bse/memory.h"
#include "bse/work_limit.h"
#include "render/path/vertex_source.h"
#include "render/raster/rasterizer.h"
#include "render/raster/span_generator.h"

namespace REN {

void CSoftMask::Draw(IVertexSource& path, bool evenOdd, ISpanGenerator& generator) {
  CPathStream recording(path);
  BSE::CRect box;
  recording.GetBoundingBox(box, nullptr);
  const BSE::CIntRect area = BSE::CIntRect::Around(box).Intersect({0, 0, m_width, m_height});
  // Emptied first and set again only once the buffer is filled, so an early return or a throw
  // leaves a uniform mask and Apply reads no values.
  m_area = {};
  if (area.IsEmpty()) return;
  const size_t size = size_t(area.GetWidth()) * area.GetHeight();
  BSE::CWorkLimit::Spend(size);
  m_values = m_memory.Allocate(size, CPixelMemory::EContents::Anything);
  if (!m_values) BSE::ThrowOutOfMemory();
  memset(m_values, m_outside, size);
  m_area = area;

  CRasterizer rasterizer;
  rasterizer.SetSize(area.x2, area.y2);
  rasterizer.SetEvenOdd(evenOdd);
  rasterizer.AddPath(recording);
  rasterizer.Sweep([&](int y, const SSpan& span) {
    // SetSize received only the upper ends of the area, so rows before y1 are dropped here, and
    // columns before x1 by the loop's start.
    if (y < area.y1) return;
    const int end = span.x + span.length;
    for (int x = std::max(span.x, area.x1); x < end; x += ISpanGenerator::MaxLength) {
      const int length = std::min(ISpanGenerator::MaxLength, end - x);
      SPixels pixels;
      if (generator.Generate(x, y, length, pixels) && pixels.alpha) memcpy(GetValues(x, y), pixels.alpha, length);
    }
  });
}

REN_VECTORIZED void CSoftMask::Apply(int x, int y, int length, Byte* __restrict weights) const {
  const bool meetsRow = y >= m_area.y1 && y < m_area.y2;
  // For an area of columns 10 to 20, x = 5 and length 10 give first 5 and last 10. A missed row
  // gives 0 and 0, so the second loop covers everything.
  const int first = meetsRow ? std::clamp(m_area.x1 - x, 0, length) : 0;
  const int last = meetsRow ? std::clamp(m_area.x2 - x, 0, length) : 0;
  const Byte outside = m_outside;
  for (int i = 0; i < first; ++i) weights[i] = Multiply(weights[i], outside);
  for (int i = last; i < length; ++i) weights[i] = Multiply(weights[i], outside);
  if (first == last) return;
  const Byte* values = GetValues(x + first, y);
  for (int i = first; i < last; ++i) weights[i] = Multiply(weights[i], values[i - first]);
}

}  // namespace REN
