// What passes between the rasterizer, the colour generators and the surfaces: runs of pixels in one row.
//
// Inner loops work in blocks of 16 pixels: behind the end of every buffer named here at least 64 bytes must be
// readable.
#pragma once

namespace REN {

// Pixels [x, x + length) that a path covers: all alike (mask null) or one byte for each pixel. 255 is full coverage.
struct SSpan {
  int x = 0;
  int length = 0;
  unsigned coverage = 255;
  const unsigned char* mask = nullptr;
};

// The paint for a span, without the span's coverage. Colours have the components of the surface that is painted.
struct SPixels {
  const unsigned char* colors = nullptr;  // length * components bytes; `solid`: 16 equal pixels for any length
  const unsigned char* alpha = nullptr;   // one byte for each pixel, null when all are opaque
  const unsigned char* shape = nullptr;   // the same without opacity, null when equal to alpha
  bool solid = false;
};

}  // namespace REN
