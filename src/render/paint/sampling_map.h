// Where a device pixel lies in a raster that is painted: an image, or the cell of a tiling pattern.
#pragma once

#include "bse/geometry.h"

namespace REN {

class ISurface;

// The matrix takes a device pixel's corner (x, y) to the position of its centre in the raster.
class CSpanInterpolator {
public:
  // For an image that fills the unit square under `image`.
  CSpanInterpolator(const ISurface& source, const BSE::CTransformMatrix& image);
  // For a raster drawn under `source` (some space to its pixels) and seen under `device` (the same space to the
  // device).
  CSpanInterpolator(const BSE::CTransformMatrix& source, const BSE::CTransformMatrix& device);

  const BSE::CTransformMatrix& GetMatrix() const { return m_matrix; }

private:
  BSE::CTransformMatrix m_matrix;
};

// From the pixels of the device to those of a cell that repeats.
struct SPatternMap {
  // `pattern` takes pattern space to pixels of the cell's raster, `device` takes it to the device.
  SPatternMap(const BSE::CTransformMatrix& pattern, const BSE::CTransformMatrix& device, const BSE::CRect& cell,
              double xStep, double yStep);

  BSE::CTransformMatrix toCell;    // device pixels to pattern space, seen from the cell's corner
  BSE::CTransformMatrix toPixels;  // from there to the raster
  double xStep, yStep;             // 0: no repetition along that axis
  double width, height;            // of the cell
};

}  // namespace REN
