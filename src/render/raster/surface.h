// Rasters of 8-bit samples.
//
// A row begins with its colours as plain samples (R G B R G B ...), so rows are copied, converted and written as they
// are; alpha and shape, where a surface has them, follow as runs of their own. Row y is the device row y, which runs up
// the page.
#pragma once

#include <cassert>
#include <cstddef>
#include <vector>

#include "bse/object.h"
#include "render/raster/pixel_memory.h"

namespace DOC {
class IColorSpace;
}

namespace REN {

class CColorTransformCache;

class ISurface : public BSE::CObject {
public:
  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }
  int GetComponentCount() const { return m_components; }
  size_t GetStride() const { return m_stride; }                     // bytes that one row takes
  DOC::IColorSpace* GetColorSpace() const { return m_colorSpace; }  // null for masks
  CColorTransformCache* GetColorTransformCache() const { return m_cache; }

  // Bytes that the surface holds at most, for caches that count them.
  size_t GetByteCount() const { return m_stride * m_height; }

  // False when the surface has no pixels: one side is 0, or there was no memory.
  bool HasPixels() const { return m_data != nullptr; }

  // The colours of row y, width * components bytes. On transparent surfaces four components are stored as 255 minus the
  // ink, so 255 is white in every colour space; images hold the ink itself (IsAdditive tells).
  const Byte* GetRow(int y) const {
    assert(y >= 0 && y < m_height);
    return m_rows.empty() ? m_data + y * m_stride : m_rows[y];
  }
  bool IsAdditive() const { return !m_rows.empty(); }

  // Alpha of row y, width bytes; null when every pixel is opaque. The shape is the coverage without the opacity.
  const Byte* GetAlphaRow(int y) const { return HasAlpha() ? GetRow(y) + m_alphaOffset : nullptr; }
  const Byte* GetShapeRow(int y) const { return m_shapeOffset ? GetRow(y) + m_shapeOffset : nullptr; }
  bool HasAlpha() const { return m_alphaOffset != 0; }

  // Nothing was painted in this row. All such rows are the same, and so are all their pixels.
  bool IsBlankRow(int y) const { return !m_rows.empty() && m_rows[y] == m_data; }

protected:
  ISurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace);
  ~ISurface() override;
  ISurface(const ISurface&) = delete;
  ISurface& operator=(const ISurface&) = delete;

  // Takes memory for `rows` rows; when that fails the surface stays without pixels.
  bool Allocate(int64_t stride, int64_t rows, CPixelMemory::EContents contents);

  int m_width = 0;
  int m_height = 0;
  int m_components = 0;
  size_t m_stride = 0;
  Byte* m_data = nullptr;

  // Only surfaces that are painted on have these. Their memory begins with the blank row, and the others follow in the
  // order in which they are first painted.
  std::vector<Byte*> m_rows;
  size_t m_alphaOffset = 0;  // within a row; 0 for none
  size_t m_shapeOffset = 0;

private:
  CPixelMemory m_memory;
  BSE::CObjectPtr<DOC::IColorSpace> m_colorSpace;
  CColorTransformCache* m_cache;
};

// A raster filled by whoever makes it: a decoded image, a mask, a glyph. Zero at first.
class CSurface : public ISurface {
public:
  // Without `components` the colour space tells their number. The colour space is kept alive, the cache is not. Check
  // HasPixels.
  CSurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components = 0);

  Byte* GetRow(int y) { return m_data + y * m_stride; }
  using ISurface::GetRow;
};

// Number of colour components (1, 3 or 4) of a page or group in this colour space; 0 for spaces that cannot be painted
// in.
int GetSurfaceComponents(const DOC::IColorSpace* colorSpace);

}  // namespace REN
