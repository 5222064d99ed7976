// Paints rasters: decoded images and masks, and the cells of tiling patterns.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "render/raster/span_generator.h"
#include "render/raster/surface.h"

namespace REN {

// Where a device pixel lies in a source raster: M maps the pixel's corner (x, y) to the source position of its centre.
class CSpanInterpolator {
public:
  // For an image that fills the unit square under `image`.
  CSpanInterpolator(const ISurface& source, const BSE::CTransformMatrix& image);
  // For a raster drawn under `source` (a common space to its pixels) and seen under `device` (the same space to the device).
  CSpanInterpolator(const BSE::CTransformMatrix& source, const BSE::CTransformMatrix& device);

  const BSE::CTransformMatrix& GetMatrix() const { return m_matrix; }
  bool IsRectilinear() const;
  void GetScale(double& x, double& y) const;  // source pixels for each device pixel

private:
  BSE::CTransformMatrix m_matrix;
};

// The same for a cell that repeats: device to pattern space, and pattern space (from the cell's corner) to cell pixels.
struct SPatternMap {
  // `pattern`: pattern space to cell pixels; `device`: pattern space to the device.
  SPatternMap(const BSE::CTransformMatrix& pattern, const BSE::CTransformMatrix& device, const BSE::CRect& cell, double xStep,
              double yStep);

  BSE::CTransformMatrix toCell;
  BSE::CTransformMatrix toPixels;
  double xStep, yStep;
  double width, height;
};

// Mode flags of image generators.
enum EImageMode : unsigned {
  ImageInterpolate = 1,   // enlarge with the bilinear filter
  ImageReduce = 2,        // a reduction filter may be used
  ImageReady = 4,         // QueryFlag answers true
  ImageNoClamp = 8,       // positions outside the raster are transparent, else its edge repeats
  ImageBox = 16           // box filter in place of the Gaussian one
};

}  // namespace REN
