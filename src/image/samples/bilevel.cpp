/*
 * Turns rows of 8-bit gray into packed bits, the leftmost pixel in the highest bit and 1 for
 * light. Thresholds and screens look at one row alone, cells average blocks of four by four
 * pixels, and error diffusion changes the gray rows that are still to come. PackBilevel chooses
 * the method: those that need neighbouring rows go through PackInWindow, which works on copies in
 * a ring of WindowRows rows, while the others read the source row directly. With a window, rows
 * must be asked for from the top down, because newer rows overwrite older ones.
 */
#include "image/samples/bilevel.h"

#include <emmintrin.h>

#include <cstring>

#include "image/samples/error_diffusion.h"

namespace PDF {

namespace {

using Diffusion::AddError;
using Diffusion::Byte;
using Diffusion::GetError;
using Diffusion::GetShares;
using Diffusion::IsLight;
using Diffusion::Limit;
using Diffusion::SpreadFloydSteinberg;
using Diffusion::SShares;

constexpr int CellSide = 4;
// Each rank from 0 to 15 occurs once. Low ranks turn light first: here they lie scattered, in the
// table below they grow outwards from the middle as one dot.
constexpr Byte Ordered[CellSide][CellSide] = {{0, 8, 2, 10}, {12, 4, 14, 6}, {3, 11, 1, 9}, {15, 7, 13, 5}};
constexpr Byte Clustered[CellSide][CellSide] = {{6, 7, 8, 9}, {5, 0, 1, 10}, {4, 3, 2, 11}, {15, 14, 13, 12}};

// The darkest gray that is light at a place of this rank in a screen: gray counts in sixteenths, rounded.
constexpr Byte GetThreshold(int rank) { return static_cast<Byte>(16 * rank + 8); }

void ClearSurplusBits(int width, Byte* packed) {
  // For width 10 the mask is 0xFF00 >> 2, whose low byte 0xC0 keeps the two bits in use.
  if (width % 8) packed[width / 8] &= 0xFF00 >> width % 8;
}

// Pixel x is light from the gray getThreshold(x % 4) on.
template <class GetThreshold>
void PackByThresholds(const Byte* gray, int width, Byte* packed, GetThreshold getThreshold) {
  uint32_t four = 0;
  // Byte x holds the threshold of column x, lowest byte first, as the pixels lie in memory.
  for (int x = 0; x < CellSide; ++x) four |= uint32_t(getThreshold(x)) << 8 * x;
  const __m128i thresholds = _mm_set1_epi32(static_cast<int>(four));
  // The lowest byte is 0x80, so the first pixel of each eight gets the highest bit.
  const __m128i bits = _mm_set1_epi64x(0x0102040810204080);
  for (int x = 0; x < width; x += 16) {
    // Reads 16 pixels at once, so the row must be readable up to the next multiple of 16: 32 bytes
    // for width 20. Of packed, only the bytes that the width needs are written.
    const __m128i pixels = _mm_loadu_si128(reinterpret_cast<const __m128i*>(gray + x));
    // SSE2 has no unsigned "at least" for bytes; a pixel that equals the larger of itself and the
    // threshold has reached it.
    const __m128i light = _mm_cmpeq_epi8(_mm_max_epu8(pixels, thresholds), pixels);
    const __m128i bytes = _mm_sad_epu8(_mm_and_si128(light, bits), _mm_setzero_si128());  // the sum of each half
    packed[x / 8] = static_cast<Byte>(_mm_extract_epi16(bytes, 0));
    if (x + 8 < width) packed[x / 8 + 1] = static_cast<Byte>(_mm_extract_epi16(bytes, 4));
  }
  ClearSurplusBits(width, packed);
}

// diffuse(x) gives the bits of eight pixels from x on. It is spared where they are all black or all white.
template <class Diffuse>
void PackByDiffusion(const Byte* gray, int width, Byte* packed, Diffuse diffuse) {
  for (int left = 0; left < width; left += 8) {
    uint64_t eight;
    memcpy(&eight, gray + left, sizeof eight);
    // Pure black and pure white leave no error to pass on, and the low byte of eight is then
    // already the right 0x00 or 0xFF.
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
    // Must follow the pixel's own bit and precede the next pixel, whose gray it may change. Pixels
    // past the width spread nothing, and their bits are cleared later.
    if (x < width && GetError(gray[x]) != 0) spread(x, GetError(gray[x]));
  }
  return bits;
}

// An error of one or two levels goes wholly to the neighbour below on the right, and so runs on through white paper.
// False when one of the eight pixels is darker.
bool DiffuseFaintErrors(const Byte* gray, Byte* below) {
  constexpr int Faint = 2;
  // Ties the shortcut to the table of shares: if that split faint errors differently, the result
  // would depend on which path a block takes.
  static_assert(SShares(-Faint).belowRight == -Faint);
  auto load = [](const Byte* eight) { return _mm_loadl_epi64(reinterpret_cast<const __m128i*>(eight)); };
  const __m128i errors = ~load(gray);
  if (_mm_cvtsi128_si64(_mm_subs_epu8(errors, _mm_set1_epi8(Faint))) != 0) return false;
  // Subtracts 255 - gray from the pixel below on the right, stopping at 0: a 254 turns a 200 there
  // into 199.
  _mm_storel_epi64(reinterpret_cast<__m128i*>(below + 1), _mm_subs_epu8(load(below + 1), errors));
  return true;
}

// Floyd-Steinberg for eight pixels away from the borders. The neighbours wait in registers, and no branch has to be
// foretold.
unsigned DiffuseEight(Byte* __restrict gray, Byte* __restrict below) {
  // Touches below[-1], gray[8] and below[8] as well, so the caller keeps it away from the left
  // border and the row needs padding behind it.
  if (DiffuseFaintErrors(gray, below)) return 0xFF;
  unsigned bits = 0;
  int sample = gray[0], belowLeft = below[-1], straightBelow = below[0];
  for (int x = 0; x < 8; ++x) {
    const SShares& shares = GetShares(sample);
    bits = bits << 1 | IsLight(sample);
    // Pixel x is the last of this block to add to below[x - 1], so the value can be stored now.
    below[x - 1] = static_cast<Byte>(Limit(belowLeft + shares.belowLeft));
    belowLeft = Limit(straightBelow + shares.below);
    straightBelow = Limit(below[x + 1] + shares.belowRight);
    // Not limited until it leaves the block, so GetShares has to accept values outside 0 to 255.
    sample = gray[x + 1] + shares.right;
  }
  gray[8] = static_cast<Byte>(Limit(sample));
  below[7] = static_cast<Byte>(belowLeft);
  below[8] = static_cast<Byte>(straightBelow);
  return bits;
}

}  // namespace

void PackByThreshold(const Byte* gray, int width, Byte threshold, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int) { return threshold; });
}

void PackByOrderedScreen(const Byte* gray, int width, int y, Byte* packed) {
  PackByThresholds(gray, width, packed, [=](int x) { return GetThreshold(Ordered[y % CellSide][x]); });
}

// Dark and light grays are not screened at all.
void PackByClusteredScreen(const Byte* gray, int width, int y, Byte* packed) {
  // Thresholds stay within these limits, so grays under 64 become all black and those from 191 on
  // all white.
  constexpr Byte Darkest = 64, Lightest = 191;
  PackByThresholds(gray, width, packed,
                   [=](int x) { return std::clamp(GetThreshold(Clustered[y % CellSide][x]), Darkest, Lightest); });
}

void PackByCells(const std::array<const Byte*, 4>& cellRows, int width, int y, Byte* packed, bool isTransposed) {
  // Counts the rows before the first null, so missing rows may only stand at the end.
  const int rows = static_cast<int>(std::ranges::find(cellRows, nullptr) - cellRows.begin());
  std::fill_n(packed, (width + 7) / 8, 0);
  for (int left = 0; left < width; left += CellSide) {
    const int columns = std::min(CellSide, width - left);
    int sum = 0;
    for (int i = 0; i < rows; ++i)
      for (int x = left; x < left + columns; ++x) sum += cellRows[i][x];
    for (int i = 0; i < columns; ++i) {
      const int rank = isTransposed ? Ordered[i][y % CellSide] : Ordered[y % CellSide][i];
      // Compares sums to avoid a division, which also suits cells cut off at the border. A full
      // cell of mean 100 has the sum 1600: rank 5 needs 88 * 16 = 1408 and is light, rank 6 needs
      // 1664 and is dark.
      packed[left / 8] |= (sum >= GetThreshold(rank) * rows * columns) << (7 - left % 8 - i);
    }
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
    // The sixth neighbour also gets what the division lost: an error of 100 gives five times 12,
    // and 75 - 60 = 15 here.
    AddError(third[x], 3 * error / 4 - 5 * part);
  };
  PackByDiffusion(gray, width, packed, [=](int left) { return DiffuseOneByOne(gray, left, width, spread); });
}

void CDitherer::StartDithering(const SSettings& settings) {
  m_settings = settings;
  m_windowEnd = 0;
}

Byte* CDitherer::GetWindowRow(int y) {
  const size_t rowSize = size_t(m_settings.width) * m_settings.components, stride = rowSize + DitherPadding;
  // The size stays the same throughout an image, so row pointers obtained earlier remain valid
  // over further calls.
  m_window.resize(DitherPadding + WindowRows * stride);
  auto getSlot = [&](int row) { return &m_window[DitherPadding + row % WindowRows * stride]; };
  // Each source row is copied once, so errors already spread into it survive. When the source ends
  // early, the height shrinks to the rows that came. Beyond the end the caller still gets a slot,
  // which takes the errors that leave the last row.
  while (m_windowEnd <= std::min(y, m_settings.height - 1)) {
    if (const Byte* row = GetSourceRow(m_windowEnd))
      std::copy_n(row, rowSize, getSlot(m_windowEnd++));
    else
      m_settings.height = m_windowEnd;
  }
  return getSlot(y);
}

bool CDitherer::PackInWindow(int y, Byte* packed) {
  const int width = m_settings.width;
  Byte* row = GetWindowRow(y);
  // Tested only after the row was fetched, since that may have lowered the height.
  if (y >= m_settings.height) return false;
  if (m_settings.method == FloydSteinberg) {
    PackByFloydSteinberg(row, GetWindowRow(y + 1), width, packed);
  } else if (m_settings.method == Atkinson) {
    PackByAtkinson(row, GetWindowRow(y + 1), GetWindowRow(y + 2), width, packed);
  } else {
    std::array<const Byte*, WindowRows> cellRows{};
    // All rows of a cell use the same four source rows: for y = 6 these are 4 to 7. Those past the
    // end stay null.
    for (int i = 0, top = y - y % WindowRows; i < WindowRows; ++i)
      if (const Byte* cellRow = GetWindowRow(top + i); top + i < m_settings.height) cellRows[i] = cellRow;
    PackByCells(cellRows, width, y, packed, m_settings.transposesCells);
  }
  return true;
}

bool CDitherer::PackBilevel(int y, Byte* packed) {
  const int method = m_settings.method;
  if (method == FloydSteinberg || method == Atkinson || method == Halftone) return PackInWindow(y, packed);
  // These methods change nothing in the row, so it needs no copy.
  const Byte* row = y < m_settings.height ? GetSourceRow(y) : nullptr;
  if (!row) return false;
  if (method == Ordered)
    PackByOrderedScreen(row, m_settings.width, y, packed);
  else if (method == Clustered1 || method == Clustered2)
    PackByClusteredScreen(row, m_settings.width, y, packed);
  else
    PackByThreshold(row, m_settings.width, m_settings.threshold, packed);
  return true;
}

}  // namespace PDF
