/*
 * Reduces rows of gray or RGB samples to a few bits or to palette indexes. The threshold screens
 * treat a row by itself. The diffusing functions write the error of a pixel into pixels still to
 * come, in the same row and below, so rows have to be handled from top to bottom and the changed
 * buffers passed on.
 */
#include "render/page/dithering.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "render/page/quantizer.h"
#include "render/raster/pixel.h"

namespace PDF {

namespace {

using REN::Byte;

constexpr int kCell = 4;
// Each rank occurs once. Gray 100 is light at ranks 0 to 5, since rank 5 needs 88 and rank 6 needs
// 104: six of sixteen places.
constexpr Byte kOrdered[kCell][kCell] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
constexpr Byte kClustered[kCell][kCell] = {{6, 7, 8, 9}, {5, 0, 1, 10}, {4, 3, 2, 11}, {15, 14, 13, 12}};

// The darkest gray that is light at a place of this rank in a screen: gray counts in sixteenths, rounded.
constexpr Byte GetThreshold(int rank) { return static_cast<Byte>(16 * rank + 8); }

void ClearSurplusBits(int width, Byte* packed) {
  // Width 10 keeps the top two bits of the second byte. At a multiple of 8, packed[width / 8]
  // would lie behind the row.
  if (width % 8) packed[width / 8] &= 0xFF00 >> width % 8;
}

// Pixel x is light from the gray getThreshold(x % 4) on.
template <class GetThreshold>
void PackByThresholds(const Byte* gray, int width, Byte* packed, GetThreshold getThreshold) {
  uint32_t four = 0;
  for (int x = 0; x < kCell; ++x) four |= uint32_t(getThreshold(x)) << 8 * x;
  const __m128i thresholds = _mm_set1_epi32(static_cast<int>(four));
  // The first pixel lies in the lowest byte and gets 0x80, the leftmost bit. Summing distinct bits
  // joins them into one byte.
  const __m128i bits = _mm_set1_epi64x(0x0102040810204080);
  for (int x = 0; x < width; x += 16) {
    // Sixteen bytes are read even at the end, so gray must be readable up to the next multiple of
    // 16.
    const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(gray + x));
    // The maximum equals the pixel just when the pixel reaches the threshold, which gives an
    // unsigned comparison.
    const __m128i light = _mm_cmpeq_epi8(_mm_max_epu8(pixels, thresholds), pixels);
    const __m128i bytes = _mm_sad_epu8(_mm_and_si128(light, bits), _mm_setzero_si128());  // the sum of each half
    packed[x / 8] = static_cast<Byte>(_mm_extract_epi16(bytes, 0));
    if (x + 8 < width) packed[x / 8 + 1] = static_cast<Byte>(_mm_extract_epi16(bytes, 4));
  }
  ClearSurplusBits(width, packed);
}

inline void AddError(Byte& sample, int error) { sample = static_cast<Byte>(std::clamp(sample + error, 0, 255)); }

// Passes the error of a sample on to the same component of four neighbours, `step` bytes apart. None of it is lost at
// the left border.
inline void SpreadFloydSteinberg(int error, Byte* sample, Byte* below, int step, bool isFirst) {
  // Error 100 gives 43, 18, 31 and 8; the last share takes what rounding leaves. In the first
  // column it is 43, 0, 31 and 26, but below[-step] is still accessed and has to exist.
  const int right = 7 * error / 16, left = isFirst ? 0 : 3 * error / 16, down = 5 * error / 16;
  AddError(sample[step], right);
  AddError(below[-step], left);
  AddError(below[0], down);
  AddError(below[step], error - right - left - down);
}

// Calls spread(x, error) for the pixels that are neither black nor white when their turn comes.
template <class Spread>
void PackByDiffusion(const Byte* gray, int width, Byte* packed, Spread spread) {
  for (int left = 0; left < width; left += 8) {
    uint64_t eight;
    memcpy(&eight, gray + left, sizeof eight);
    unsigned byte = eight & 255;
    // Eight black or eight white pixels have no error, and the byte is already 0 or 255. Otherwise
    // eight shifts push the starting value out.
    if (eight != 0 && ~eight != 0) {
      for (int x = left; x < left + 8; ++x) {
        const bool isLight = gray[x] >= 128;
        byte = byte << 1 | isLight;
        const int error = isLight ? gray[x] - 255 : gray[x];
        if (error != 0 && x < width) spread(x, error);
      }
    }
    packed[left / 8] = static_cast<Byte>(byte);
  }
  ClearSurplusBits(width, packed);
}

}  // namespace

void PackGray(const Byte* gray, int width, int bits, Byte* packed) {
  const unsigned highest = (1 << bits) - 1;
  // Eight pixels fill `bits` bytes.
  for (int x = 0; x < width; x += 8) {
    const int count = std::min(width - x, 8);
    uint64_t eight = 0;
    for (int i = 0; i < 8; ++i) eight = eight << bits | (i < count ? REN::Multiply(gray[x + i], highest) : 0);
    // Five pixels of 4 bits are 20 bits and fill three bytes, taken from the top down.
    for (int i = 0; i * 8 < count * bits; ++i) *packed++ = static_cast<Byte>(eight >> 8 * (bits - 1 - i));
  }
}

void PackByThreshold(const Byte* gray, int width, Byte threshold, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int) { return threshold; });
}

void PackByOrderedScreen(const Byte* gray, int width, int y, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int x) { return GetThreshold(kOrdered[y % kCell][x]); });
}

// Dark and light grays are not screened at all.
void PackByClusteredScreen(const Byte* gray, int width, int y, Byte* packed) {
  // Ranks 0 to 3 would need 8 to 56 and are raised to 64; ranks 12 to 15 are lowered to 191.
  constexpr Byte kDarkest = 64, kLightest = 191;
  PackByThresholds(gray, width, packed,
                   [=](int x) { return std::clamp(GetThreshold(kClustered[y % kCell][x]), kDarkest, kLightest); });
}

void PackByCells(const std::array<const Byte*, 4>& cellRows, int width, int y, Byte* packed) {
  const int rows = static_cast<int>(std::ranges::find(cellRows, nullptr) - cellRows.begin());
  std::fill_n(packed, (width + 7) / 8, 0);
  for (int left = 0; left < width; left += kCell) {
    const int columns = std::min(kCell, width - left);
    int sum = 0;
    for (int i = 0; i < rows; ++i)
      for (int x = left; x < left + columns; ++x) sum += cellRows[i][x];
    // Compares the mean without dividing: 16 pixels of 100 sum to 1600, which passes rank 5 (88 x
    // 16 = 1408) but not rank 6 (1664).
    for (int i = 0; i < columns; ++i)
      packed[left / 8] |= (sum >= GetThreshold(kOrdered[y % kCell][i]) * rows * columns) << (7 - left % 8 - i);
  }
}

void PackByFloydSteinberg(Byte* gray, Byte* below, int width, Byte* packed) {
  PackByDiffusion(gray, width, packed,
                  [=](int x, int error) { SpreadFloydSteinberg(error, gray + x, below + x, 1, x == 0); });
}

// Only three quarters of the error are passed on.
void PackByAtkinson(Byte* gray, Byte* below, Byte* third, int width, Byte* packed) {
  PackByDiffusion(gray, width, packed, [=](int x, int error) {
    // Error 100 gives five neighbours 12 each and the sixth 15, together 75.
    const int part = error / 8;
    for (Byte* neighbour : {gray + x + 1, gray + x + 2, below + x - 1, below + x, below + x + 1})
      AddError(*neighbour, part);
    AddError(third[x], 3 * error / 4 - 5 * part);
  });
}

void DiffuseToPalette(Byte* rgb, Byte* below, int width, CHeckbert& palette, Byte* indexes) {
  for (int x = 0; x < width; ++x, rgb += 3, below += 3) {
    // The lookup has to wait for the error from the pixel to the left. Its own error is measured
    // against the entry really chosen, even if that was found for another colour of the cell.
    indexes[x] = static_cast<Byte>(palette.GetIndex(rgb[0], rgb[1], rgb[2]));
    const Byte* entry = palette.GetPalette() + 3 * indexes[x];
    for (int c = 0; c < 3; ++c)
      if (const int error = rgb[c] - entry[c]) SpreadFloydSteinberg(error, rgb + c, below + c, 3, x == 0);
  }
}

}  // namespace PDF
