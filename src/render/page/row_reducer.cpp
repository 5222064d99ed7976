/*
 * Shrinks an image row by row, holding one row of weighted sums instead of the image. AddRow adds
 * each row to the sums with the part of it that lies in the current target row; once that row's
 * lower border is reached, Average scales the sums, applies the horizontal weights and writes the
 * result. When the size does not change, the sums stay empty and rows are copied. Finish must come
 * after the last row, as it writes out a target row that is only partly covered.
 */
#include "render/page/row_reducer.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>

namespace PDF {

namespace {

constexpr int kWhole = 256;
constexpr int kLanes = 4;
constexpr float kAgainstRounding = 0.01f;  // keeps exact quotients from falling just short

__m128 LoadSums(const uint32_t* sums) {
  return _mm_cvtepi32_ps(_mm_loadu_si128(reinterpret_cast<const __m128i*>(sums)));
}

int32_t ToBytes(__m128 means) {
  const __m128i whole = _mm_cvttps_epi32(means + kAgainstRounding), words = _mm_packs_epi32(whole, whole);
  // The conversion truncates, hence the small addend: a mean of 199.99999 must give 200. Both
  // packing steps saturate, and the low four bytes then hold the four lanes in order.
  return _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
}

}  // namespace

CRowReducer::CRowReducer(int width, int height, REN::CSurface& target)
    : m_target(target),
      m_height(height),
      m_components(target.GetComponentCount()),
      m_rowSize(size_t(width) * m_components) {
  if (width == target.GetWidth() && height == target.GetHeight()) return;
  MakeWeights(width, target.GetWidth());
  // Sums beyond the row stay 0. They are there because the last pixels read all their taps, and
  // four lanes at a time, past the final sample.
  m_sums.resize(m_rowSize + size_t(m_taps) * m_components + kLanes);
}

// In units of which a sample has `columns` and a target pixel `width`.
void CRowReducer::MakeWeights(int64_t width, int64_t columns) {
  // A pixel 2.5 samples wide can touch four of them, so a remainder adds two taps. Without one,
  // the borders fall between samples.
  m_taps = static_cast<int>(width / columns + (width % columns ? 2 : 0));
  // AverageGray takes four weights per step, so their number must be a multiple of four.
  if (m_components == 1) m_taps = (m_taps + kLanes - 1) / kLanes * kLanes;
  m_starts.reserve(columns);
  m_weights.reserve(columns * m_taps);
  for (int64_t left = 0; left < columns * width; left += width) {
    const int64_t first = left / columns;
    m_starts.push_back(static_cast<int32_t>(first * m_components));
    for (int64_t sample = first; sample < first + m_taps; ++sample) {
      // From 5 samples to 2 pixels, a sample has 2 units and a pixel 5. The first pixel covers 2,
      // 2 and 1 units, which gives 0.4, 0.4, 0.2 and, for the fourth tap outside it, 0.
      const int64_t inside = std::min((sample + 1) * columns, left + width) - std::max(sample * columns, left);
      m_weights.push_back(std::max<float>(inside, 0) / width);
    }
  }
}

void CRowReducer::AddRow(const unsigned char* row) {
  if (m_targetRows == m_target.GetHeight()) return;
  if (m_sums.empty()) {
    std::memcpy(NextTargetRow(), row, m_rowSize);
    return;
  }
  // From 5 rows to 2, the first border is at 640. Rows 0 and 1 count with 256 each and row 2 with
  // 128; its other 128 open the next target row.
  const int64_t border = (m_targetRows + int64_t(1)) * m_height * kWhole / m_target.GetHeight();
  const int inside = static_cast<int>(std::min<int64_t>(border - m_position, kWhole));
  Sum(row, inside);
  m_position += kWhole;
  if (m_position < border) return;
  Average();
  if (m_position > border) Sum(row, kWhole - inside);
}

void CRowReducer::Sum(const unsigned char* __restrict row, int weight) {
  uint32_t* __restrict sums = m_sums.data();
  const size_t count = m_rowSize;
  // Products that fit into 16 bits are made eight at a time.
  if (m_summedWeight == 0) {
    // The first row of a sum overwrites what the last one left, so nothing has to be cleared. A
    // weight is at most 256, and 255 * 256 = 65280 still fits into 16 bits.
    for (size_t i = 0; i < count; ++i) sums[i] = static_cast<uint16_t>(row[i] * weight);
  } else {
    for (size_t i = 0; i < count; ++i) sums[i] += static_cast<uint16_t>(row[i] * weight);
  }
  m_summedWeight += weight;
}

// Four neighbours at a time.
void CRowReducer::AverageGray(unsigned char* target) const {
  const float scale = 1.0f / m_summedWeight;
  const float* weights = m_weights.data();
  const uint32_t* const sums = m_sums.data();
  const int taps = m_taps;
  for (const int32_t start : m_starts) {
    __m128 parts = {};
    for (int i = 0; i < taps; i += kLanes, weights += kLanes)
      parts += LoadSums(sums + start + i) * _mm_loadu_ps(weights);
    // Adds the upper two lanes to the lower two, so that lanes 0 and 1 together hold the whole
    // sum.
    parts += _mm_movehl_ps(parts, parts);
    *target++ = static_cast<int>((parts[0] + parts[1]) * scale + kAgainstRounding);
  }
}

// `Count` components at a time, from the given one on.
template <int Count>
void CRowReducer::AverageColors(int component, unsigned char* target) const {
  const float scale = 1.0f / m_summedWeight;
  const float* weights = m_weights.data();
  const uint32_t* const sums = m_sums.data() + component;
  const int taps = m_taps, n = m_components;
  target += component;
  for (const int32_t start : m_starts) {
    __m128 color = {};
    for (int i = 0; i < taps; ++i) color += LoadSums(sums + start + i * n) * *weights++;
    const int32_t bytes = ToBytes(color * scale);
    // Four lanes are computed, but only Count bytes may be written: the others belong to
    // neighbouring samples.
    std::memcpy(target, &bytes, Count);
    target += n;
  }
}

void CRowReducer::Average() {
  unsigned char* target = NextTargetRow();
  if (m_components == 1) {
    AverageGray(target);
  } else if (m_components == 3) {
    AverageColors<3>(0, target);
  } else if (m_components == 4) {
    AverageColors<4>(0, target);
  } else {
    for (int component = 0; component < m_components; ++component) AverageColors<1>(component, target);
  }
  m_summedWeight = 0;
}

void CRowReducer::Finish(unsigned char blank) {
  if (m_summedWeight > 0) Average();
  // A raster is 0 at first, and takes no memory where it stays so.
  while (blank != 0 && m_targetRows < m_target.GetHeight()) std::memset(NextTargetRow(), blank, m_target.GetStride());
}

}  // namespace PDF
