/*
 * Spreads packed samples to one byte each and limits the size of images. SamplesToBytes and
 * IndexesToBytes share UnpackTo and differ in what a sample with all bits set becomes. Widths of
 * 1, 2 and 4 bits never straddle a byte and go through UnpackBytes; others are fetched one by one.
 */
#include "image/samples/samples.h"

#include <algorithm>

#include "bse/limits.h"

namespace PDF {

namespace {

template <int Bits>
void UnpackBytes(const unsigned char* __restrict row, size_t count, unsigned factor, unsigned char* __restrict bytes) {
  constexpr size_t InByte = 8 / Bits;
  const auto unpack = [&](size_t samples) {
    for (size_t i = 0; i < samples; ++i) *bytes++ = (*row >> (8 - Bits * (i + 1)) & ((1 << Bits) - 1)) * factor;
  };
  for (; count >= InByte; count -= InByte, ++row) unpack(InByte);
  // Without samples left, this does not touch `row`, which may be at the end.
  unpack(count);
}

// `highest` is what a sample of fewer than 8 bits becomes when all of them are set.
void UnpackTo(unsigned highest, const unsigned char* row, size_t count, int bits, unsigned char* bytes) {
  const unsigned ones = (1u << bits) - 1;
  if (bits == 1) return UnpackBytes<1>(row, count, highest / ones, bytes);
  // 255 / 3 is whole, so a factor will do: 2 becomes 2 * 85 = 170.
  if (bits == 2) return UnpackBytes<2>(row, count, highest / ones, bytes);
  if (bits == 4) return UnpackBytes<4>(row, count, highest / ones, bytes);
  // For 3 bits 255 / 7 is not whole, hence the multiplication first: 3 becomes 765 / 7 = 109.
  for (size_t i = 0; i < count; ++i)
    bytes[i] = bits < 8 ? GetSample(row, i, bits) * highest / ones : GetBits(row, i * bits, 8);
}

}  // namespace

void SamplesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes) {
  UnpackTo(UINT8_MAX, row, count, bits, bytes);
}

void IndexesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes) {
  UnpackTo((1u << bits) - 1, row, count, bits, bytes);
}

void LayOnWhite(const unsigned char* row, size_t pixels, int colors, unsigned char* target) {
  for (; pixels > 0; --pixels, row += colors + 1) {
    const unsigned alpha = row[colors];
    // Alpha 51 turns 100 into (5100 + 52020) / 255 = 224.
    for (int c = 0; c < colors; ++c) *target++ = (row[c] * alpha + (255 - alpha) * 255) / 255;
  }
}

bool CanHoldImage(int64_t dataSize, int64_t expansion, int64_t imageSize) {
  constexpr int64_t Harmless = int64_t(64) << 20;
  constexpr int64_t MostOfUnknownData = int64_t(4) << 30;
  // A product that overflows sets no limit.
  const int64_t most =
      dataSize < 0 ? MostOfUnknownData : BSE::CheckedMultiply({dataSize, expansion}).value_or(INT64_MAX);
  return imageSize <= std::max(Harmless, most);
}

}  // namespace PDF
