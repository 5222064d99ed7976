/*
 * Packs gray into fewer bits, and maps RGB to a palette while passing the errors on to pixels not
 * yet mapped.
 */
#include "render/output/dithering.h"

#include <algorithm>

#include "image/samples/error_diffusion.h"
#include "render/output/quantizer.h"
#include "render/raster/pixel.h"

namespace PDF {

using REN::Byte;

void PackGray(const Byte* gray, int width, int bits, Byte* packed) {
  const unsigned highest = (1 << bits) - 1;
  // Eight pixels fill `bits` bytes.
  for (int x = 0; x < width; x += 8) {
    const int count = std::min(width - x, 8);
    uint64_t eight = 0;
    // Missing pixels enter as zeros, keeping the real ones at the top. Eleven pixels of 3 bits
    // give 3 bytes, then 2 for the last 9 bits.
    for (int i = 0; i < 8; ++i) eight = eight << bits | (i < count ? REN::Multiply(gray[x + i], highest) : 0);
    for (int i = 0; i * 8 < count * bits; ++i) *packed++ = static_cast<Byte>(eight >> 8 * (bits - 1 - i));
  }
}

void DiffuseToPalette(Byte* rgb, Byte* below, int width, CHeckbert& palette, Byte* indexes) {
  for (int x = 0; x < width; ++x, rgb += 3, below += 3) {
    indexes[x] = static_cast<Byte>(palette.GetIndex(rgb[0], rgb[1], rgb[2]));
    const Byte* entry = palette.GetPalette() + 3 * indexes[x];
    // Each component spreads its own error; the step of 3 reaches the same component of the
    // neighbours.
    for (int c = 0; c < 3; ++c)
      if (const int error = rgb[c] - entry[c]) Diffusion::SpreadFloydSteinberg({error, x == 0}, rgb + c, below + c, 3);
  }
}

}  // namespace PDF
