#include "render/paint/sampling_map.h"

#include <cmath>

#include "render/raster/surface.h"

namespace REN {
namespace {

// From the centre of a device pixel back to the common space, and on to the source. A device matrix without inverse
// shows the first pixel everywhere.
BSE::CTransformMatrix FromDevice(const BSE::CTransformMatrix& source, BSE::CTransformMatrix device) {
  if (!device.Invert()) return {0, 0, 0, 0, 0, 0};
  BSE::CTransformMatrix matrix(1, 0, 0, 1, 0.5, 0.5);
  return matrix.Append(device).Append(source);
}

}  // namespace

CSpanInterpolator::CSpanInterpolator(const ISurface& source, const BSE::CTransformMatrix& image)
    : m_matrix(FromDevice({double(source.GetWidth()), 0, 0, double(source.GetHeight()), 0, 0}, image)) {}

CSpanInterpolator::CSpanInterpolator(const BSE::CTransformMatrix& source, const BSE::CTransformMatrix& device)
    : m_matrix(FromDevice(source, device)) {}

SPatternMap::SPatternMap(const BSE::CTransformMatrix& pattern, const BSE::CTransformMatrix& device,
                         const BSE::CRect& cell, double xStep, double yStep)
    : toCell(FromDevice({1, 0, 0, 1, -cell.x1, -cell.y1}, device)),
      toPixels(pattern),
      xStep(std::fabs(xStep)),
      yStep(std::fabs(yStep)),
      width(cell.GetWidth()),
      height(cell.GetHeight()) {
  toPixels.Concat({1, 0, 0, 1, cell.x1, cell.y1});
}

}  // namespace REN
