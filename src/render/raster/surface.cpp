#include "render/raster/surface.h"

#include <cstdlib>

#include "bse/limits.h"
#include "bse/memory.h"
#include "doc/color_space.h"
#include "render/raster/composite.h"

namespace REN {

int GetSurfaceComponents(const DOC::IColorSpace* colorSpace) {
  auto* space = dynamic_cast<const DOC::CColorSpace*>(colorSpace);
  if (!space) return 0;
  switch (space->GetFamily()) {
    case DOC::kDeviceGray:
    case DOC::kCalGray:
      return 1;
    case DOC::kDeviceRGB:
    case DOC::kCalRGB:
      return 3;
    case DOC::kDeviceCMYK:
      return 4;
    case DOC::kICCBased: {
      int components = space->GetNumberOfComponents();
      return components == 1 || components == 3 || components == 4 ? components : 0;
    }
    default:
      return 0;
  }
}

ISurface::ISurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components)
    : m_colorSpace(colorSpace), m_cache(cache) {
  if (width <= 0 || height <= 0 || components <= 0) return;
  auto stride = BSE::RowBytes(width, components, 8);
  auto size = stride ? BSE::CheckedMultiply({(*stride + 3) & ~int64_t(3), height}, int64_t(1) << 40) : stride;
  if (!size) return;
  m_data = static_cast<unsigned char*>(calloc(*size + kRowPadding, 1));
  if (!m_data) return;
  m_width = width;
  m_height = height;
  m_components = components;
  m_stride = (*stride + 3) & ~int64_t(3);
}

ISurface::~ISurface() {
  for (unsigned char* buffer : {m_data, m_alpha, m_shape, m_painted, m_blankRow, m_blankAlpha, m_blankShape})
    free(buffer);
}

CSurface::CSurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components)
    : ISurface(cache, colorSpace, width, height,
               components   ? components
               : colorSpace ? colorSpace->GetNumberOfComponents()
                            : 1) {}

}  // namespace REN
