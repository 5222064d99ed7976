/*
 * Tells how many components a colour space is painted with, and gives rasters their memory.
 * CSurface works out the stride and Allocate takes the bytes. The dimensions are set only after
 * that succeeds, so a failed surface reports a size of 0 by 0.
 */
#include "render/raster/surface.h"

#include "bse/limits.h"
#include "doc/color_space.h"

namespace REN {

int GetSurfaceComponents(const DOC::IColorSpace* colorSpace) {
  auto* space = dynamic_cast<const DOC::CColorSpace*>(colorSpace);
  if (!space) return 0;
  switch (space->GetFamily()) {
    case DOC::DeviceGray:
    case DOC::CalGray:
      return 1;
    case DOC::DeviceRGB:
    case DOC::CalRGB:
      return 3;
    case DOC::DeviceCMYK:
      return 4;
    case DOC::ICCBased: {
      int components = space->GetNumberOfComponents();
      // A profile with another count, such as 2, yields 0 like the spaces that cannot be painted
      // in.
      return components == 1 || components == 3 || components == 4 ? components : 0;
    }
    default:
      return 0;
  }
}

ISurface::ISurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace)
    : m_colorSpace(colorSpace), m_cache(cache) {}

ISurface::~ISurface() = default;

bool ISurface::Allocate(int64_t stride, int64_t rows, CPixelMemory::EContents contents) {
  constexpr int64_t MostBytes = int64_t(1) << 40, LongestRow = 1 << 30;
  const auto size = BSE::CheckedMultiply({stride, rows}, MostBytes);
  if (!size || stride > LongestRow) return false;
  m_data = m_memory.Allocate(*size, contents);
  m_stride = m_data ? stride : 0;
  return m_data != nullptr;
}

CSurface::CSurface(CColorTransformCache* cache, DOC::IColorSpace* colorSpace, int width, int height, int components)
    : ISurface(cache, colorSpace) {
  // Masks have no colour space and get one component.
  if (components == 0) components = colorSpace ? colorSpace->GetNumberOfComponents() : 1;
  if (width <= 0 || height <= 0 || components <= 0) return;
  // Rows are rounded up to a multiple of 4 bytes: 5 pixels of 3 components need 15 and take 16.
  if (!Allocate((int64_t(width) * components + 3) / 4 * 4, height, CPixelMemory::EContents::Zeros)) return;
  m_width = width;
  m_height = height;
  m_components = components;
}

}  // namespace REN
