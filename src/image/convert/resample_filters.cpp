/*
 * Changes the grid of an image row by row: shrinking by averages, enlarging by repeated or blended
 * pixels, turning bits into gray, and cropping; a separate function turns a whole pixel buffer
 * upright. The filters read their source only forwards, so MakeRow relies on rows being asked for
 * in order from 0. The scaling constructors write the new size into the caller's parameters, while
 * m_params keeps the source size that MakeRow needs.
 */
#include "image/convert/resample_filters.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <cstring>
#include <numeric>

#include "bse/limits.h"
#include "bse/stream/memory_stream.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

// False when no filter can deliver the new size.
bool ScaleSize(CScaleParams& params, double least, double most) {
  // Rounds to the nearest whole pixel, then corrects the factor to match: 101 pixels at 0.5 give
  // 51 and a factor of 51/101. The negated comparison also turns away a NaN.
  const auto scale = [=](int& pixels, double& factor) {
    const double scaled = pixels * std::clamp(factor, least, most) + 0.5;
    if (pixels < 1 || !(scaled < INT_MAX)) return false;
    const int before = std::exchange(pixels, std::max(int(scaled), 1));
    factor = double(pixels) / before;
    return pixels >= 2;
  };
  // Both sides are scaled before either result is tested, as && between the calls would leave the
  // height unscaled after a width that is too small.
  const bool isWide = scale(params.width, params.scaleX), isHigh = scale(params.height, params.scaleY);
  return isWide && isHigh && params.GetRowSize();
}

// Reads as many bytes as there are sums, so the row must be at least that long. The two must not
// overlap, which __restrict promises.
template <class Sum>
void AddBytes(const unsigned char* __restrict bytes, std::vector<Sum>& sums) {
  Sum* __restrict sum = sums.data();
  for (size_t i = 0, count = sums.size(); i < count; ++i) sum[i] += bytes[i];
}

}  // namespace

CResampleFilter::CResampleFilter(BSE::IStream* source, CScaleParams& params) : CImageFilter(source, params) {
  if (!ScaleSize(params, 0, 1)) return;
  m_width = params.width;
  m_height = params.height;
  SetOutput(params.GetRowSize(), m_height);
}

bool CResampleFilter::AddSourceRow() {
  const int bits = m_params.bitsPerComponent;
  // Up to 8 bits, the row has a byte for each sample and can be added directly; deeper samples
  // must be extracted one by one.
  const unsigned char* row = bits > 8 ? ReadRow() : ReadBytes(false);
  if (!row) return false;
  if (bits <= 8)
    AddBytes(row, m_sums);
  else
    for (size_t i = 0; i < m_sums.size(); ++i) m_sums[i] += GetSample(row, i, bits);
  return true;
}

bool CResampleFilter::MakeRow(int64_t y, unsigned char* row) {
  const int components = m_params.GetComponents();
  // Integer division shares out the source rows without gap or overlap: 10 rows for a height of 4
  // go as 2, 3, 2 and 3. As this filter never enlarges, there is at least one for each output row.
  const int64_t wanted = (y + 1) * m_params.height / m_height - y * m_params.height / m_height;
  m_sums.assign(m_params.GetRowSamples(), 0);
  // Counts the rows that were really read, so that a source ending within a cell still gives the
  // mean of what was there. Only a cell without any row fails.
  int64_t rows = 0;
  while (rows < wanted && AddSourceRow()) ++rows;
  if (rows == 0) return false;
  std::memset(row, 0, m_rowSize);
  for (int64_t x = 0, left = 0; x < m_width; ++x) {
    // Columns are shared out like the rows, so right is always beyond left and the divisor below
    // is not 0.
    const int64_t right = (x + 1) * m_params.width / m_width;
    for (int c = 0; c < components; ++c) {
      uint64_t sum = 0;
      for (int64_t column = left; column < right; ++column) sum += m_sums[column * components + c];
      PutSample(row, x * components + c, m_params.bitsPerComponent, sum / ((right - left) * rows));
    }
    left = right;
  }
  return true;
}

CUpsampleFilter::CUpsampleFilter(BSE::IStream* source, CScaleParams& params) : CImageFilter(source, params) {
  if (!ScaleSize(params, 1, INT_MAX) || params.bitsPerComponent != 8) return;
  m_columns = FindPlaces(m_params.width, params.width, params.interpolate);
  m_rows = FindPlaces(m_params.height, params.height, params.interpolate);
  SetOutput(params.GetRowSize(), params.height);
}

// Maps new pixels to source positions. Without interpolation, 2 pixels enlarged to 4 take the
// indexes 0, 0, 1, 1. With it, source pixels count as points at their centres: position 1.0 lies
// midway between the first two and gives index 0, fraction 0.5. Positions within half a pixel of
// an edge take the edge pixel alone, so wherever the fraction is not 0 there is a next pixel.
std::vector<CUpsampleFilter::SPlace> CUpsampleFilter::FindPlaces(int sourceSize, int size, bool interpolate) {
  std::vector<SPlace> places(size);
  for (int i = 0; i < size; ++i) {
    const double at = double(i) * sourceSize / size;
    const bool isBetween = interpolate && at > 0.5 && at < sourceSize - 0.5;
    places[i].index = static_cast<int>(isBetween ? at - 0.5 : at);
    places[i].fraction = isBetween ? at - places[i].index - 0.5 : 0;
  }
  return places;
}

bool CUpsampleFilter::MakeRow(int64_t y, unsigned char* row) {
  // Row 0 starts a new pass over the source, so the count from an earlier pass must go.
  if (y == 0) m_rowsRead = 0;
  const auto [upper, down] = m_rows[y];
  // With no fraction, lower equals upper, and no row beyond the last is asked for.
  const int lower = upper + (down != 0), components = m_params.GetComponents();
  for (; m_rowsRead <= lower; ++m_rowsRead) {
    const unsigned char* source = ReadRow();
    if (!source) return false;
    // Neighbouring rows differ in parity, so row n replaces row n - 2 and leaves n - 1 in place
    // for blending.
    m_held[m_rowsRead % 2].assign(source, source + m_params.GetRowSize());
  }
  for (const auto [column, across] : m_columns) {
    // A step of 0 blends a sample with itself, which keeps the last column from reading past the
    // row.
    const size_t left = size_t(column) * components, step = across != 0 ? components : 0;
    for (size_t i = left; i < left + components; ++i) {
      const auto mix = [&](int at) { return std::lerp(m_held[at % 2][i], m_held[at % 2][i + step], across); };
      *row++ = static_cast<unsigned char>(std::lerp(mix(upper), mix(lower), down));
    }
  }
  return true;
}

CAntialiasFilter::CAntialiasFilter(BSE::IStream* source, const CImageParams& params, int factor,
                                   std::array<unsigned char, 2> levels)
    : CImageFilter(source, params), m_factor(factor), m_levels(levels) {
  if (factor > 0 && factor <= UINT16_MAX && params.height > 0 && params.bitsPerComponent * params.GetComponents() == 1)
    SetOutput(Reduce(params.width, factor), Reduce(params.height, factor));
}

bool CAntialiasFilter::MakeRow(int64_t y, unsigned char* row) {
  m_counts.assign(m_params.width, 0);
  // The bottom squares may reach beyond the image: 10 rows at factor 4 leave only 2 for the third
  // output row. A row that can't be read adds no ones.
  for (int64_t rows = std::min<int64_t>(m_factor, m_params.height - y * m_factor); rows > 0; --rows)
    if (const unsigned char* bits = ReadBytes(false)) AddBytes(bits, m_counts);
  // The full square is the divisor even at the edges, so bits outside weigh in as 0. With factor 4
  // and levels 0 and 255, 8 ones give 2040 / 16 = 127.
  const int64_t square = int64_t(m_factor) * m_factor;
  for (size_t left = 0; left < m_counts.size(); left += m_factor) {
    const size_t right = std::min(left + m_factor, m_counts.size());
    const int64_t ones = std::accumulate(m_counts.begin() + left, m_counts.begin() + right, int64_t(0));
    *row++ = (ones * m_levels[1] + (square - ones) * m_levels[0]) / square;
  }
  return true;
}

CCropFilter::CCropFilter(BSE::IStream* source, const CImageParams& params, int x, int y, int width, int height)
    : CImageFilter(source, params), m_x(x), m_y(y) {
  // Subtracting first from all avoids the overflow that first + count could run into.
  const auto isWithin = [](int first, int count, int all) { return first >= 0 && count > 0 && count <= all - first; };
  if (params.bitsPerComponent == 8 && isWithin(x, width, params.width) && isWithin(y, height, params.height))
    SetOutput(int64_t(width) * params.GetComponents(), height);
}

bool CCropFilter::MakeRow(int64_t y, unsigned char* row) {
  // Rows above the rectangle are skipped once, before the first output row. The loop also ends
  // when the source does.
  for (int above = y == 0 ? m_y : 0; above > 0 && ReadRow();) --above;
  if (const unsigned char* source = ReadRow())
    std::memcpy(row, source + size_t(m_x) * m_params.GetComponents(), m_rowSize);
  else
    std::memset(row, UINT8_MAX, m_rowSize);
  return true;
}

CStreamPtr ApplyOrientation(std::span<const unsigned char> pixels, int& width, int& height, int bits, int components,
                            int orientation) {
  const std::optional<int64_t> size = BSE::CheckedMultiply({width, height, components}, pixels.size());
  if (bits != 8 || !size) return nullptr;
  const auto isOneOf = [=](auto... codes) { return ((orientation == codes) || ...); };
  const bool mirrorsX = isOneOf(2, 3, 6, 7), mirrorsY = isOneOf(3, 4, 7, 8), transposes = isOneOf(5, 6, 7, 8);
  const size_t stride = size_t(width) * components;
  // The stride belongs to the source and so must be computed before this swap.
  if (transposes) std::swap(width, height);
  const CStreamPtr turned = new BSE::CMemoryStream(*size);
  std::vector<unsigned char> row(size_t(width) * components);
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      size_t column = mirrorsX ? width - 1 - x : x, line = mirrorsY ? height - 1 - y : y;
      if (transposes) std::swap(column, line);
      std::copy_n(pixels.data() + line * stride + column * components, components, row.data() + size_t(x) * components);
    }
    if (!turned->WriteAll(row.data(), row.size())) return nullptr;
  }
  turned->Rewind();
  return turned;
}

}  // namespace PDF
