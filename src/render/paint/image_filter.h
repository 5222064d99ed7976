// Reads a raster at positions that need not be those of its pixels: the nearest pixel, a bilinear mix of four for
// enlarging, or a weighted window for reducing.
#pragma once

#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "render/raster/surface.h"

namespace REN {

// Mode flags of image generators.
enum EImageMode : unsigned {
  ImageInterpolate = 1,  // enlarge with the bilinear filter
  ImageReduce = 2,       // a reduction filter may be used
  ImageReady = 4,        // QueryFlag answers true
  ImageNoClamp = 8,      // without a filter, positions outside the raster are transparent; else its edge repeats
  ImageBox = 16          // box filter in place of the Gaussian one
};

// The colours of a surface, or its alpha. The surface must have pixels, outlive the plane and stay as it is.
struct SPlane {
  SPlane(const ISurface& surface, bool isAlpha);

  std::vector<const Byte*> rows;  // the last one twice, so that each has one above it
  int width, height;
  int pixelSize;  // 1, 3 or 4 bytes
};

class CImageFilter {
public:
  enum class EKind { Nearest, Bilinear, Window };

  // Positions count pixels of the raster in 1/256 and never lie outside it. Only bilinear ones have a fraction.
  static constexpr int FractionBits = 8;

  // Chooses the filter by the scale of the map from device pixels to those of the raster, and by the EImageMode flags.
  CImageFilter(const ISurface& source, const BSE::CTransformMatrix& map, unsigned mode);

  EKind GetKind() const { return m_kind; }

  // Positions for coordinates of any size along an axis of `size` pixels.
  void Locate(const double* coordinates, int count, int size, int32_t* positions) const;

  // Pixels that lie in one row, and pixels anywhere. Both may write a few bytes beyond the end.
  void SampleRow(const SPlane& plane, const int32_t* columns, int32_t row, int count, Byte* result);
  void SamplePoints(const SPlane& plane, const int32_t* columns, const int32_t* rows, int count, Byte* result) const;

private:
  // The weights of a window along one axis.
  struct SKernel {
    static constexpr int LargestRadius = 7;

    SKernel() = default;
    SKernel(double scale, bool isBox);

    int radius = 0;
    int weights[2 * LargestRadius + 1] = {};
    int sum = 0;
  };

  const Byte* MixRows(const SPlane& plane, const int32_t* columns, int32_t row, int count);
  void SampleWindow(const SPlane& plane, int column, int row, Byte* result) const;

  EKind m_kind = EKind::Nearest;
  SKernel m_horizontal, m_vertical;
  std::vector<Byte> m_line;  // between two rows of the raster
};

}  // namespace REN
