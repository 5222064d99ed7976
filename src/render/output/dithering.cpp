#include "render/output/dithering.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

#include "render/output/quantizer.h"
#include "render/raster/pixel.h"

namespace PDF {

namespace {

using REN::Byte;

constexpr int CellSide = 4;
constexpr Byte Ordered[CellSide][CellSide] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
constexpr Byte Clustered[CellSide][CellSide] = {{6, 7, 8, 9}, {5, 0, 1, 10}, {4, 3, 2, 11}, {15, 14, 13, 12}};

// The darkest gray that is light at a place of this rank in a screen: gray counts in sixteenths, rounded.
constexpr Byte GetThreshold(int rank) { return static_cast<Byte>(16 * rank + 8); }

void ClearSurplusBits(int width, Byte* packed) {
  if (width % 8) packed[width / 8] &= 0xFF00 >> width % 8;
}

// Pixel x is light from the gray getThreshold(x % 4) on.
template <class GetThreshold>
void PackByThresholds(const Byte* gray, int width, Byte* packed, GetThreshold getThreshold) {
  uint32_t four = 0;
  for (int x = 0; x < CellSide; ++x) four |= uint32_t(getThreshold(x)) << 8 * x;
  const __m128i thresholds = _mm_set1_epi32(static_cast<int>(four));
  const __m128i bits = _mm_set1_epi64x(0x0102040810204080);
  for (int x = 0; x < width; x += 16) {
    const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(gray + x));
    const __m128i light = _mm_cmpeq_epi8(_mm_max_epu8(pixels, thresholds), pixels);
    const __m128i bytes = _mm_sad_epu8(_mm_and_si128(light, bits), _mm_setzero_si128());  // the sum of each half
    packed[x / 8] = static_cast<Byte>(_mm_extract_epi16(bytes, 0));
    if (x + 8 < width) packed[x / 8 + 1] = static_cast<Byte>(_mm_extract_epi16(bytes, 4));
  }
  ClearSurplusBits(width, packed);
}

constexpr int LargestError = 256;

// A table of make(sample) for every sum of a sample and an error, which is cut to 0 to 255 first. Comparisons would
// become branches, which go wrong at every edge.
template <class Make>
constexpr auto MakeTableOfSums(Make make) {
  std::array<decltype(make(0)), 256 + 2 * LargestError> table;
  for (int i = 0; i < std::ssize(table); ++i) table[i] = make(std::clamp(i - LargestError, 0, 255));
  return table;
}

inline int Limit(int sum) {
  static constexpr auto Samples = MakeTableOfSums([](int sample) { return static_cast<Byte>(sample); });
  return Samples[sum + std::ptrdiff_t(LargestError)];
}

inline void AddError(Byte& sample, int error) { sample = static_cast<Byte>(Limit(sample + error)); }

// How an error is shared out among the neighbours to the right and in the row below. None of it is lost at the left
// border.
struct SShares {
  constexpr SShares(int error = 0, bool isFirst = false)
      : right(7 * error / 16),
        belowLeft(isFirst ? 0 : 3 * error / 16),
        below(5 * error / 16),
        belowRight(error - right - belowLeft - below) {}

  int8_t right, belowLeft, below, belowRight;
};

constexpr bool IsLight(int gray) { return gray >= 128; }
constexpr int GetError(int gray) { return IsLight(gray) ? gray - 255 : gray; }

inline const SShares& GetShares(std::ptrdiff_t sum) {
  static constexpr auto Shares = MakeTableOfSums([](int gray) { return SShares(GetError(gray)); });
  return Shares[sum + LargestError];
}

// Passes the error of a sample on to the same component of four neighbours, `step` bytes apart.
inline void SpreadFloydSteinberg(const SShares& shares, Byte* sample, Byte* below, int step) {
  AddError(sample[step], shares.right);
  AddError(below[-step], shares.belowLeft);
  AddError(below[0], shares.below);
  AddError(below[step], shares.belowRight);
}

// diffuse(x) gives the bits of eight pixels from x on. It is spared where they are all black or all white.
template <class Diffuse>
void PackByDiffusion(const Byte* gray, int width, Byte* packed, Diffuse diffuse) {
  for (int left = 0; left < width; left += 8) {
    uint64_t eight;
    memcpy(&eight, gray + left, sizeof eight);
    packed[left / 8] = static_cast<Byte>(eight != 0 && ~eight != 0 ? diffuse(left) : eight);
  }
  ClearSurplusBits(width, packed);
}

// The bits of eight pixels; spread(x, error) passes the error of each on when its turn has come.
template <class Spread>
unsigned DiffuseOneByOne(const Byte* gray, int left, int width, Spread spread) {
  unsigned bits = 0;
  for (int x = left; x < left + 8; ++x) {
    bits = bits << 1 | IsLight(gray[x]);
    if (x < width && GetError(gray[x]) != 0) spread(x, GetError(gray[x]));
  }
  return bits;
}

// An error of one or two levels goes wholly to the neighbour below on the right, and so runs on through white paper.
// False when one of the eight pixels is darker.
bool DiffuseFaintErrors(const Byte* gray, Byte* below) {
  constexpr int Faint = 2;
  static_assert(SShares(-Faint).belowRight == -Faint);
  auto load = [](const Byte* eight) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(eight)); };
  const __m128i errors = ~load(gray);
  if (_mm_cvtsi128_si64(_mm_subs_epu8(errors, _mm_set1_epi8(Faint))) != 0) return false;
  _mm_storel_epi64(reinterpret_cast<__m128i*>(below + 1), _mm_subs_epu8(load(below + 1), errors));
  return true;
}

// Floyd-Steinberg for eight pixels away from the borders. The neighbours wait in registers, and no branch has to be
// foretold.
unsigned DiffuseEight(Byte* __restrict gray, Byte* __restrict below) {
  if (DiffuseFaintErrors(gray, below)) return 0xFF;
  unsigned bits = 0;
  int sample = gray[0], belowLeft = below[-1], straightBelow = below[0];
  for (int x = 0; x < 8; ++x) {
    const SShares& shares = GetShares(sample);
    bits = bits << 1 | IsLight(sample);
    below[x - 1] = static_cast<Byte>(Limit(belowLeft + shares.belowLeft));
    belowLeft = Limit(straightBelow + shares.below);
    straightBelow = Limit(below[x + 1] + shares.belowRight);
    sample = gray[x + 1] + shares.right;
  }
  gray[8] = static_cast<Byte>(Limit(sample));
  below[7] = static_cast<Byte>(belowLeft);
  below[8] = static_cast<Byte>(straightBelow);
  return bits;
}

}  // namespace

void PackGray(const Byte* gray, int width, int bits, Byte* packed) {
  const unsigned highest = (1 << bits) - 1;
  // Eight pixels fill `bits` bytes.
  for (int x = 0; x < width; x += 8) {
    const int count = std::min(width - x, 8);
    uint64_t eight = 0;
    for (int i = 0; i < 8; ++i) eight = eight << bits | (i < count ? REN::Multiply(gray[x + i], highest) : 0);
    for (int i = 0; i * 8 < count * bits; ++i) *packed++ = static_cast<Byte>(eight >> 8 * (bits - 1 - i));
  }
}

void PackByThreshold(const Byte* gray, int width, Byte threshold, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int) { return threshold; });
}

void PackByOrderedScreen(const Byte* gray, int width, int y, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int x) { return GetThreshold(Ordered[y % CellSide][x]); });
}

// Dark and light grays are not screened at all.
void PackByClusteredScreen(const Byte* gray, int width, int y, Byte* packed) {
  constexpr Byte Darkest = 64, Lightest = 191;
  PackByThresholds(gray, width, packed,
                   [=](int x) { return std::clamp(GetThreshold(Clustered[y % CellSide][x]), Darkest, Lightest); });
}

void PackByCells(const std::array<const Byte*, 4>& cellRows, int width, int y, Byte* packed) {
  const int rows = static_cast<int>(std::ranges::find(cellRows, nullptr) - cellRows.begin());
  std::fill_n(packed, (width + 7) / 8, 0);
  for (int left = 0; left < width; left += CellSide) {
    const int columns = std::min(CellSide, width - left);
    int sum = 0;
    for (int i = 0; i < rows; ++i)
      for (int x = left; x < left + columns; ++x) sum += cellRows[i][x];
    for (int i = 0; i < columns; ++i)
      packed[left / 8] |= (sum >= GetThreshold(Ordered[y % CellSide][i]) * rows * columns) << (7 - left % 8 - i);
  }
}

void PackByFloydSteinberg(Byte* gray, Byte* below, int width, Byte* packed) {
  PackByDiffusion(gray, width, packed, [=](int left) {
    if (left > 0 && left + 8 <= width) return DiffuseEight(gray + left, below + left);
    return DiffuseOneByOne(gray, left, width, [=](int x, int error) {
      SpreadFloydSteinberg({error, x == 0}, gray + x, below + x, 1);
    });
  });
}

// Only three quarters of the error are passed on.
void PackByAtkinson(Byte* gray, Byte* below, Byte* third, int width, Byte* packed) {
  auto spread = [=](int x, int error) {
    const int part = error / 8;
    for (Byte* neighbour : {gray + x + 1, gray + x + 2, below + x - 1, below + x, below + x + 1})
      AddError(*neighbour, part);
    AddError(third[x], 3 * error / 4 - 5 * part);
  };
  PackByDiffusion(gray, width, packed, [=](int left) { return DiffuseOneByOne(gray, left, width, spread); });
}

void DiffuseToPalette(Byte* rgb, Byte* below, int width, CHeckbert& palette, Byte* indexes) {
  for (int x = 0; x < width; ++x, rgb += 3, below += 3) {
    indexes[x] = static_cast<Byte>(palette.GetIndex(rgb[0], rgb[1], rgb[2]));
    const Byte* entry = palette.GetPalette() + 3 * indexes[x];
    for (int c = 0; c < 3; ++c)
      if (const int error = rgb[c] - entry[c]) SpreadFloydSteinberg({error, x == 0}, rgb + c, below + c, 3);
  }
}

}  // namespace PDF
