// Rasters of 8-bit samples.
//
// Colours, alpha and shape lie in planes of their own: the colours of a row are plain samples (R G B R G B ...)
// whatever else the surface holds, so rows are copied, converted and written as they are, and a surface without alpha
// has no plane for it. Row y is the device row y, which runs up the page.
#pragma once

#include <cstddef>
#include <cstdint>

#include "bse/object.h"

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
  size_t GetStride() const { return m_stride; }                     // bytes from one row of colours to the next
  DOC::IColorSpace* GetColorSpace() const { return m_colorSpace; }  // null for masks
  CColorTransformCache* GetColorTransformCache() const { return m_cache; }

  // False when the surface has no pixels: one side is 0, or there was no memory.
  bool HasPixels() const { return m_data != nullptr; }

  // The colours of row y, width * components bytes. On transparent surfaces four components are stored as 255 minus the
  // ink, so 255 is white in every colour space; images hold the ink itself (IsAdditive tells).
  const unsigned char* GetRow(int y) const { return m_painted && !m_painted[y] ? m_blankRow : m_data + y * m_stride; }
  bool IsAdditive() const { return m_additive; }

  // Alpha of row y, width bytes; null when every pixel is opaque. The shape is the coverage without the opacity.
  const unsigned char* GetAlphaRow(int y) const {
    return !m_alpha ? nullptr : m_painted[y] ? m_alpha + y * size_t(m_width) : m_blankAlpha;
  }
  const unsigned char* GetShapeRow(int y) const {
    return !m_shape ? nullptr : m_painted[y] ? m_shape + y * size_t(m_width) : m_blankShape;
  }

protected:
  ISurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components);
  ~ISurface() override;
  ISurface(const ISurface&) = delete;
  ISurface& operator=(const ISurface&) = delete;

  int m_width = 0;
  int m_height = 0;
  int m_components = 0;
  size_t m_stride = 0;
  bool m_additive = false;
  BSE::CObjectPtr<DOC::IColorSpace> m_colorSpace;
  CColorTransformCache* m_cache;

  // Memory comes zeroed from the system and is touched only where something is painted.
  unsigned char* m_data = nullptr;
  unsigned char* m_alpha = nullptr;
  unsigned char* m_shape = nullptr;

  // For surfaces that are painted on: one byte for each row, 0 while it still shows the blank row. Null for images.
  unsigned char* m_painted = nullptr;
  unsigned char* m_blankRow = nullptr;
  unsigned char* m_blankAlpha = nullptr;
  unsigned char* m_blankShape = nullptr;
};

// A raster filled by whoever makes it: a decoded image, a mask, a glyph. Zero at first.
class CSurface : public ISurface {
public:
  // Without `components` the colour space tells their number. The colour space is kept alive, the cache is not. Check
  // HasPixels.
  CSurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components = 0);

  unsigned char* GetRow(int y) { return m_data + y * m_stride; }
  using ISurface::GetRow;

  // Bytes that the surface holds, for caches that count them.
  size_t GetByteCount() const { return m_stride * m_height; }
};

// Number of colour components (1, 3 or 4) of a page or group in this colour space; 0 for spaces that cannot be painted
// in.
int GetSurfaceComponents(const DOC::IColorSpace* colorSpace);

}  // namespace REN
