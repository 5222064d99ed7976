#include "image/samples/samples.h"

#include <algorithm>

#include "bse/limits.h"

namespace PDF {

void SamplesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes) {
  const unsigned highest = (1u << bits) - 1;
  for (size_t i = 0; i < count; ++i)
    bytes[i] = bits < 8 ? GetSample(row, i, bits) * 255 / highest : GetBits(row, i * bits, 8);
}

void LayOnWhite(const unsigned char* row, size_t pixels, int colors, unsigned char* target) {
  for (; pixels > 0; --pixels, row += colors + 1) {
    const unsigned alpha = row[colors];
    for (int c = 0; c < colors; ++c) *target++ = (row[c] * alpha + (255 - alpha) * 255) / 255;
  }
}

bool CanHoldImage(int64_t dataSize, int64_t expansion, int64_t imageSize) {
  constexpr int64_t Harmless = int64_t(64) << 20;
  constexpr int64_t MostOfUnknownData = int64_t(4) << 30;
  const int64_t most =
      dataSize < 0 ? MostOfUnknownData : BSE::CheckedMultiply({dataSize, expansion}).value_or(INT64_MAX);
  return imageSize <= std::max(Harmless, most);
}

}  // namespace PDF
