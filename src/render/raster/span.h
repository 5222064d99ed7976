// What passes between the rasterizer, the colour generators and the surfaces: runs of pixels in one row.
//
// Every buffer named here is followed by RowPadding bytes that may be read.
#pragma once

#include <algorithm>

#include "render/raster/pixel.h"

namespace REN {

// Pixels [x, x + length) that a path covers: all alike (mask null) or one byte for each pixel. 255 is full coverage.
struct SSpan {
  // At most `count` of its pixels, from the one at `offset` on.
  SSpan GetPart(int offset, int count) const {
    return {x + offset, std::min(count, length - offset), coverage, mask ? mask + offset : nullptr};
  }

  int x = 0;
  int length = 0;
  unsigned coverage = 255;  // counts only without a mask
  const Byte* mask = nullptr;
};

// The paint for a span, without the span's coverage. Colours have the components of the surface that is painted.
struct SPixels {
  // The pixels from the one at `offset` on.
  SPixels Skip(int offset, int components) const {
    return {solid ? colors : colors + offset * components, alpha ? alpha + offset : nullptr,
            shape ? shape + offset : nullptr, solid};
  }

  const Byte* colors = nullptr;  // length * components bytes; `solid`: one block of equal pixels for any length
  const Byte* alpha = nullptr;   // one byte for each pixel, null when all are opaque
  const Byte* shape = nullptr;   // the same without opacity, null when equal to alpha
  bool solid = false;
};

}  // namespace REN
