/*
 * Chooses a filter from the scale of a map and reads pixels of a raster through it. Coordinates
 * first go through Locate, which turns them into fixed-point positions within the raster;
 * SampleRow or SamplePoints then read an SPlane at these positions. The code that reads relies on
 * that clamping and checks no bilinear or nearest position itself. Rows are mixed in m_line, which
 * belongs to the filter, so SampleRow changes the object while SamplePoints does not.
 */
#include "render/paint/image_filter.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "bse/system/trace.h"

namespace REN {
namespace {

constexpr int One = 1 << CImageFilter::FractionBits;

inline int PixelOf(int32_t position) { return position >> CImageFilter::FractionBits; }
inline int FractionOf(int32_t position) { return position & (One - 1); }

// Adding One / 2 rounds to the nearest: 10 and 20 at fraction 64 give (1920 + 1280 + 128) / 256 =
// 13. The largest sum, 255 * 256 + 128 = 65408, still fits 16 bits.
inline Byte Between(Byte a, Byte b, uint16_t fraction) {
  return static_cast<Byte>(static_cast<uint16_t>(a * (One - fraction) + b * fraction + One / 2) / One);
}

// The same for vectors of 16-bit components.
inline __m128i Between(__m128i a, __m128i b, int fraction) {
  // The product may be negative or wrap, but the final sum lies in 0..65408 again, so the unsigned
  // shift is right. For 200 and 100 at fraction 128: 51200 + 128 - 12800 = 38528, which gives 150.
  const __m128i way = _mm_mullo_epi16(_mm_sub_epi16(b, a), _mm_set1_epi16(static_cast<short>(fraction)));
  const __m128i start = _mm_add_epi16(_mm_slli_epi16(a, CImageFilter::FractionBits), _mm_set1_epi16(One / 2));
  return _mm_srli_epi16(_mm_add_epi16(start, way), CImageFilter::FractionBits);
}

// A pixel and its right neighbour. That of a row's last pixel is whatever follows, but has no weight.
inline __m128i LoadPair(const Byte* pixel) {
  // Reads eight bytes whatever the pixel size, so a row must be readable for some bytes beyond its
  // last pixel.
  return _mm_unpacklo_epi8(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixel)), _mm_setzero_si128());
}

template <int N>
inline void StoreBetweenPair(Byte* result, __m128i pair, int fraction) {
  // The shift by N components of two bytes brings the right neighbour to where the left one was.
  // Four bytes are stored even for smaller pixels, so results must be written from left to right,
  // each covering the surplus of the one before.
  const __m128i pixel = Between(pair, _mm_srli_si128(pair, 2 * N), fraction);
  const int32_t bytes = _mm_cvtsi128_si32(_mm_packus_epi16(pixel, pixel));
  memcpy(result, &bytes, sizeof bytes);
}

template <int N>
inline void CopyPixel(Byte* result, const Byte* pixel) {
  memcpy(result, pixel, N == 1 ? 1 : MostComponents);
}

REN_VECTORIZED void MixLines(const Byte* lower, const Byte* upper, int fraction, int bytes, Byte* __restrict result) {
  for (int i = 0; i < bytes; ++i) result[i] = Between(lower[i], upper[i], static_cast<uint16_t>(fraction));
}

REN_VECTORIZED void FindExtent(const int32_t* positions, int count, int& first, int& last) {
  int32_t low = INT32_MAX, high = 0;
  for (int i = 0; i < count; ++i) {
    low = std::min(low, positions[i]);
    high = std::max(high, positions[i]);
  }
  first = PixelOf(low);
  // Rounds up, as a position with a fraction needs its right neighbour too: 5 * 256 + 64 gives 6,
  // while 5 * 256 gives 5.
  last = PixelOf(high + One - 1);
}

REN_VECTORIZED void InterpolateLine(const Byte* line, const int32_t* columns, int count, int pixelSize, Byte* result) {
  WithComponents(pixelSize, [=](auto n) {
    for (int i = 0; i < count; ++i) {
      const Byte* pixel = line + PixelOf(columns[i]) * n;
      if constexpr (n == 1)
        result[i] = Between(pixel[0], pixel[1], static_cast<uint16_t>(FractionOf(columns[i])));
      else
        StoreBetweenPair<n>(result + i * n, LoadPair(pixel), FractionOf(columns[i]));
    }
  });
}

}  // namespace

// Holds pointers into the surface and copies no pixels. At least one row is needed, since the last
// is repeated.
SPlane::SPlane(const ISurface& surface, bool isAlpha)
    : width(surface.GetWidth()), height(surface.GetHeight()), pixelSize(isAlpha ? 1 : surface.GetComponentCount()) {
  rows.reserve(height + 1);
  for (int y = 0; y < height; ++y) rows.push_back(isAlpha ? surface.GetAlphaRow(y) : surface.GetRow(y));
  rows.push_back(rows.back());
}

CImageFilter::SKernel::SKernel(double scale, bool isBox)
    : radius(static_cast<int>(std::min<double>(LargestRadius, (isBox ? scale / 2 : scale * 2 / 3) + 0.5))) {
  // The lower limit matters at radius 0, where the exponent would be 0 / 0. A Gaussian kernel for
  // scale 3 has radius 2 and deviation 1, so its weights are 34, 155, 256, 155, 34 with the sum
  // 634.
  const double deviation = std::max(radius / 2.0, 0.5);
  for (int i = -radius; i <= radius; ++i) {
    weights[radius + i] = isBox ? 1 : static_cast<int>(256 * std::exp(-i * i / (2 * deviation * deviation)));
    sum += weights[radius + i];
  }
}

CImageFilter::CImageFilter(const ISurface& source, const BSE::CTransformMatrix& map, unsigned mode) {
  // Pixels of the raster for each one of the device.
  const double sx = std::max(std::fabs(map.a), std::fabs(map.c)), sy = std::max(std::fabs(map.b), std::fabs(map.d));
  // True if the whole axis shrinks by no more than half a pixel in scale: for 100 pixels, 0.996
  // passes with 100.1 and 0.99 fails with 99.5.
  auto covers = [](double scale, int size) { return size * scale + 0.5 >= size; };
  const bool reduces =
      map.IsAxisAligned() ? covers(sx, source.GetWidth()) && covers(sy, source.GetHeight()) : sx >= 2 || sy >= 2;
  // Colours are not weighed by their alpha, so filters would bring out those that cannot be seen.
  if (!reduces && (mode & ImageInterpolate || (sx > 0.5 && sy > 0.5))) {
    if (!source.HasAlpha()) m_kind = EKind::Bilinear;
    return;
  }
  // Keeps rounding errors in the matrix from calling for a reduction at the raster's own size.
  constexpr double SameSize = 1 + 1e-6;
  if (!(mode & ImageReduce) || !(sx > SameSize || sy > SameSize)) return;
  if (source.HasAlpha() && !(sx >= 2 && sy >= 2)) {
    BSE::Trace("D", "CImageSpanGenerator", "Filter on transparent surface");
    return;
  }
  m_kind = EKind::Window;
  m_horizontal = SKernel(sx, mode & ImageBox);
  m_vertical = SKernel(sy, mode & ImageBox);
}

// Bilinear positions count from the centre of the first pixel.
REN_VECTORIZED void CImageFilter::Locate(const double* coordinates, int count, int size, int32_t* positions) const {
  constexpr int LargestSize = INT32_MAX / One;
  const bool isBilinear = m_kind == EKind::Bilinear;
  // The half step taken off the bilinear origin makes the cast below round to the nearest: 3.75
  // becomes 3.25 pixels, or 832 = 3 * 256 + 64. Other kinds drop the fraction, so 3.75 becomes
  // 768. The upper limit is a whole pixel, which leaves the last one no weight for a neighbour.
  const double origin = isBilinear ? 0.5 - 0.5 / One : 0, last = std::min(size, LargestSize) - 1;
  const int32_t keptBits = isBilinear ? -1 : -One;
  for (int i = 0; i < count; ++i) {
    const double position = coordinates[i] - origin;
    positions[i] = static_cast<int32_t>(std::min(position > 0 ? position : 0, last) * One) & keptBits;
  }
}

// The raster's line at a height between two rows, as far as the columns reach.
const Byte* CImageFilter::MixRows(const SPlane& plane, const int32_t* columns, int32_t row, int count) {
  const Byte* lower = plane.rows[PixelOf(row)];
  if (FractionOf(row) == 0) return lower;
  int first, last;
  FindExtent(columns, count, first, last);
  const int n = plane.pixelSize, start = first * n, end = (last + 1) * n;
  // The line is indexed like a full row of the raster, but only the pixels between first and last
  // are filled in. It holds until the next call.
  if (m_line.size() < size_t(end) + RowPadding) m_line.resize(end + RowPadding);
  MixLines(lower + start, plane.rows[PixelOf(row) + 1] + start, FractionOf(row), end - start, &m_line[start]);
  return m_line.data();
}

void CImageFilter::SampleRow(const SPlane& plane, const int32_t* columns, int32_t row, int count, Byte* result) {
  const int pixelSize = plane.pixelSize;
  switch (m_kind) {
    case EKind::Nearest:
      return WithComponents(pixelSize, [=, line = plane.rows[PixelOf(row)]](auto n) {
        for (int i = 0; i < count; ++i) CopyPixel<n>(result + i * n, line + PixelOf(columns[i]) * n);
      });
    case EKind::Bilinear:
      return InterpolateLine(MixRows(plane, columns, row, count), columns, count, pixelSize, result);
    case EKind::Window:
      for (int i = 0; i < count; ++i) SampleWindow(plane, PixelOf(columns[i]), PixelOf(row), result + i * pixelSize);
  }
}

REN_VECTORIZED void CImageFilter::SamplePoints(const SPlane& plane, const int32_t* columns, const int32_t* rows,
                                               int count, Byte* __restrict result) const {
  WithComponents(plane.pixelSize, [=, this, &plane, lines = plane.rows.data()](auto n) {
    auto getPixel = [=](int i, int up) { return lines[PixelOf(rows[i]) + up] + PixelOf(columns[i]) * n; };
    if (m_kind == EKind::Nearest) {
      for (int i = 0; i < count; ++i) CopyPixel<n>(result + i * n, getPixel(i, 0));
    } else if (m_kind == EKind::Bilinear) {
      for (int i = 0; i < count; ++i) {
        // Mixes both columns between the two rows first, then the results across. In the last row
        // the upper pixel comes from the repeated entry of the plane.
        const __m128i pair = Between(LoadPair(getPixel(i, 0)), LoadPair(getPixel(i, 1)), FractionOf(rows[i]));
        StoreBetweenPair<n>(result + i * n, pair, FractionOf(columns[i]));
      }
    } else {
      for (int i = 0; i < count; ++i) SampleWindow(plane, PixelOf(columns[i]), PixelOf(rows[i]), result + i * n);
    }
  });
}

// Beyond the raster its edge repeats.
void CImageFilter::SampleWindow(const SPlane& plane, int column, int row, Byte* result) const {
  const int lastColumn = plane.width - 1, lastRow = plane.height - 1;
  const int n = plane.pixelSize;
  // With the largest radius the Gaussian weights of an axis add up to less than 2300, so a sum
  // stays below 2300 * 2300 * 255, about 1.35 billion, and fits an int. A larger LargestRadius
  // would need this worked out again.
  int sums[MostComponents] = {};
  for (int j = 0; j <= 2 * m_vertical.radius; ++j) {
    const Byte* line = plane.rows[std::clamp(row + j - m_vertical.radius, 0, lastRow)];
    for (int i = 0; i <= 2 * m_horizontal.radius; ++i) {
      const Byte* pixel = line + std::clamp(column + i - m_horizontal.radius, 0, lastColumn) * n;
      for (int c = 0; c < n; ++c) sums[c] += pixel[c] * m_vertical.weights[j] * m_horizontal.weights[i];
    }
  }
  // Only the Window kind fills the kernels; for the others both sums are 0 and this would divide
  // by zero.
  for (int c = 0; c < n; ++c) result[c] = static_cast<Byte>(sums[c] / (m_horizontal.sum * m_vertical.sum));
}

}  // namespace REN
