// Reads images, with their masks, into rasters of 8-bit samples that are no larger than they are seen.
#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <tuple>

#include "bse/containers/recent_cache.h"
#include "bse/error.h"
#include "bse/geometry.h"
#include "bse/object.h"
#include "pdf/color/default_color_spaces.h"
#include "render/image/row_reducer.h"
#include "render/raster/surface.h"

namespace PDF {

class CImage;

// An image as it is painted.
struct SDecodedImage {
  BSE::CObjectPtr<REN::CSurface> colors;  // null for stencils
  BSE::CObjectPtr<REN::CSurface> mask;    // how much of each pixel is painted; null: all
  bool hasAlphaChannel = false;           // the mask came with the colours, and is shown like them
  bool interpolatesMask = false;          // of a mask image
  bool overridesSoftMask =
      false;  // it has a mask image or colour key, which takes the place of the one in the graphics state
  std::shared_ptr<const BSE::IError> damage;  // null: none; reported anew for each page that shows the image
};

// How many pixels of an image are of use, and where it lies in them.
struct SImageLimits {
  int width, height;
  int64_t pixels;
  SOverhang across = {}, down = {};
  auto operator<=>(const SImageLimits&) const = default;
};

// Letterheads and backgrounds stand on page after page. The key begins with the number of the image.
using CImageCache = CRecentCache<std::tuple<int, SImageLimits, CDefaultColorSpaces>, SDecodedImage>;

// For an image or a stencil, from the cache when it is there. Neither raster is set when there is nothing to
// paint. Of an image that is too large for the cache only the rows that reach into `visible`, a part of the unit
// square, are read.
SDecodedImage DecodeImage(REN::CColorTransformCache& transforms, CImageCache& cache, CImage& image,
                          const CDefaultColorSpaces& defaults, SImageLimits limits, const BSE::CRect& visible);

}  // namespace PDF
