/*
 * Shrinks an image row by row, first down and then across. AddRow cuts each source row at the
 * borders of the target rows and adds the parts to one sum per sample; when a border is reached,
 * Average weighs neighbouring sums into pixels and writes the target row. The constructor works
 * out those weights once, as they are the same for each row. Where the size stays the same, m_sums
 * is empty and rows are simply copied. Restrict must come before the first row, and Finish after
 * the last one.
 */
#include "render/image/row_reducer.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>
#include <span>
#include <utility>

namespace PDF {

namespace {

constexpr int Whole = 256;
constexpr int Lanes = 4;
constexpr float AgainstRounding = 0.01f;  // keeps exact quotients from falling just short

// Where the pixels of a target row find their sums, and how they weigh them.
struct SColumns {
  std::span<const int32_t> starts;
  const float* weights;  // `taps` for each pixel
  int taps;
  // One over the weight that the sums have gathered, which makes them means.
  float scale;
};

// Truncates, then narrows with saturation to 16 and 8 bits, so that a mean slightly above 255
// cannot wrap round. The four bytes fill the result from its lowest.
int32_t ToBytes(__m128 means) {
  const __m128i whole = _mm_cvttps_epi32(means + AgainstRounding), words = _mm_packs_epi32(whole, whole);
  return _mm_cvtsi128_si32(_mm_packus_epi16(words, words));
}

template <class Sum, class Sample>
inline void AddSamples(Sum* __restrict sums, bool isFirst, const Sample* __restrict samples, size_t count, Sum weight) {
  // The first row overwrites, which spares clearing the sums between target rows.
  if (isFirst) {
    for (size_t i = 0; i < count; ++i) sums[i] = samples[i] * weight;
  } else {
    for (size_t i = 0; i < count; ++i) sums[i] += samples[i] * weight;
  }
}

REN_VECTORIZED void AddWeighted(float* sums, bool isFirst, const unsigned char* row, size_t count, float weight) {
  AddSamples(sums, isFirst, row, count, weight);
}

REN_VECTORIZED void AddWeighted(float* sums, bool isFirst, const uint16_t* rows, size_t count, float weight) {
  AddSamples(sums, isFirst, rows, count, weight);
}

REN_VECTORIZED void AddWhole(uint16_t* sums, bool isFirst, const unsigned char* row, size_t count) {
  AddSamples<uint16_t>(sums, isFirst, row, count, 1);
}

// Four neighbours at a time, for four pixels at a time.
REN_VECTORIZED void AverageGray(const float* sums, const SColumns columns, unsigned char* target) {
  REN::WithConstant<Lanes, 2 * Lanes>(columns.taps, [=](auto taps) {
    const size_t count = columns.starts.size();
    auto getParts = [&](size_t x) {
      // May read past the last sample of the row: m_sums has spare room there, and the weights are
      // 0.
      const float *from = sums + columns.starts[x], *weights = columns.weights + x * taps;
      __m128 parts = _mm_loadu_ps(from) * _mm_loadu_ps(weights);
      for (int i = Lanes; i < taps; i += Lanes) parts += _mm_loadu_ps(from + i) * _mm_loadu_ps(weights + i);
      return parts;
    };
    auto addUp = [&](__m128 a, __m128 b, __m128 c, __m128 d) {
      // Each argument holds four partial sums of one pixel. Transposed, each vector holds one part
      // of all four pixels, and three additions finish them together.
      _MM_TRANSPOSE4_PS(a, b, c, d);
      return ToBytes(((a + c) + (b + d)) * columns.scale);
    };
    size_t x = 0;
    for (; x + Lanes <= count; x += Lanes) {
      const int32_t bytes = addUp(getParts(x), getParts(x + 1), getParts(x + 2), getParts(x + 3));
      std::memcpy(target + x, &bytes, Lanes);
    }
    // The rest go one by one, so nothing is written beyond the row: of 11 pixels, eight go in two
    // groups and three singly.
    for (const __m128 none = {}; x < count; ++x)
      target[x] = static_cast<unsigned char>(addUp(getParts(x), none, none, none));
  });
}

// Four components at a time. What is stored beyond a pixel is overwritten by the next one.
REN_VECTORIZED void AverageColors(const float* sums, const SColumns columns, int components, unsigned char* target) {
  auto average = [=](auto taps, auto n) {
    const size_t last = columns.starts.size() - 1;
    auto getBytes = [&](size_t x, int component) {
      const float *from = sums + columns.starts[x] + component, *weights = columns.weights + x * taps;
      __m128 color = _mm_loadu_ps(from) * weights[0];
      for (int i = 1; i < taps; ++i) color += _mm_loadu_ps(from + i * n) * weights[i];
      return ToBytes(color * columns.scale);
    };
    auto store = [&](size_t x, int c, int size) {
      const int32_t bytes = getBytes(x, c);
      std::memcpy(target + x * n + c, &bytes, size);
    };
    for (size_t x = 0; x < last; ++x)
      for (int c = 0; c < n; c += Lanes) store(x, c, Lanes);
    // No pixel follows the last one to overwrite the excess, so only its own bytes are stored: 3
    // instead of 4 for three components.
    for (int c = 0; c < n; c += Lanes) store(last, c, std::min<int>(n - c, Lanes));
  };
  REN::WithConstant<3, 4>(
      components, [=](auto n) { REN::WithConstant<2, 3, 4>(columns.taps, [=](auto taps) { average(taps, n); }); });
}

SOverhang WhereReduced(SOverhang overhang, int samples, int pixels) {
  return samples > pixels && pixels > 1 ? overhang : SOverhang();
}

// The quarters of pixels that the image covers up to the start of one of them.
int64_t GetQuartersBefore(int64_t pixel, int64_t pixels, SOverhang overhang) {
  // Counted from where the image begins. For 3 pixels with 1 quarter outside before and 2 after,
  // the borders are at 0, 3, 7 and 9, so the pixels cover 3, 4 and 2 quarters.
  const int64_t end = pixels * SOverhang::Quarters - overhang.after;
  return std::max<int64_t>(std::min(pixel * SOverhang::Quarters, end) - overhang.before, 0);
}

}  // namespace

CRowReducer::CRowReducer(int width, int height, REN::CSurface& target, SOverhang across, SOverhang down)
    : m_target(target),
      m_height(height),
      m_components(target.GetComponentCount()),
      m_rowSize(size_t(width) * m_components),
      m_overhang(WhereReduced(down, height, target.GetHeight())),
      m_endRow(target.GetHeight()) {
  if (width == target.GetWidth() && height == target.GetHeight()) return;
  MakeWeights(width, target.GetWidth(), WhereReduced(across, width, target.GetWidth()));
  // The pixels at the right edge also read m_taps sums, in whole vectors. The room for that stays
  // 0, since rows are added only up to m_rowSize.
  m_sums.resize(m_rowSize + size_t(m_taps) * m_components + Lanes);
  m_wholeSums.resize(m_rowSize);
}

// In units of which a sample has as many as the image has quarters of pixels, and such a quarter `width`.
void CRowReducer::MakeWeights(int64_t width, int columns, SOverhang overhang) {
  const int64_t sampleSize = GetQuartersBefore(columns, columns, overhang), pixelSize = width * SOverhang::Quarters;
  // A pixel can cut a sample at both ends, hence 2 more than the whole ones. If sizes divide
  // evenly, only an overhang can shift the borders into a sample.
  m_taps = static_cast<int>(pixelSize / sampleSize + (pixelSize % sampleSize ? 2 : overhang.before > 0));
  if (m_components == 1) m_taps = (m_taps + Lanes - 1) / Lanes * Lanes;
  m_starts.reserve(columns);
  m_weights.reserve(size_t(columns) * m_taps);
  for (int x = 0; x < columns; ++x) {
    const int64_t left = GetQuartersBefore(x, columns, overhang) * width;
    const int64_t right = GetQuartersBefore(x + 1, columns, overhang) * width;
    const int64_t first = left / sampleSize;
    m_starts.push_back(static_cast<int32_t>(first * m_components));
    for (int64_t sample = first; sample < first + m_taps; ++sample) {
      // With 10 samples for 4 pixels a sample has 16 units and a pixel 40. The first pixel gets
      // 16, 16, 8 and 0 units, thus the weights 0.4, 0.4, 0.2 and 0. Samples beyond the pixel come
      // out negative and are cut to 0.
      const int64_t inside = std::min((sample + 1) * sampleSize, right) - std::max(sample * sampleSize, left);
      m_weights.push_back(std::max<float>(inside, 0) / (right - left));
    }
  }
}

void CRowReducer::Restrict(double top, double bottom) {
  constexpr double Margin = 8;
  const double height = m_target.GetHeight();
  // Of 1000 rows, the shares 0.5 to 0.75 make rows 492 to 757. IsComplete tests for equality, so
  // m_endRow must not be set below the rows already counted.
  m_firstRow = static_cast<int>(std::clamp(top * height - Margin, 0.0, height));
  m_endRow = static_cast<int>(std::clamp(bottom * height + Margin, 0.0, height));
}

unsigned char* CRowReducer::NextTargetRow() {
  // Rows that are not made are counted too, or the later ones would land in the wrong place.
  return m_targetRows++ < m_firstRow ? nullptr : m_target.GetRow(m_target.GetHeight() - m_targetRows);
}

void CRowReducer::AddRow(const unsigned char* row) {
  if (IsComplete()) return;
  if (m_sums.empty()) {
    if (unsigned char* target = NextTargetRow()) std::memcpy(target, row, m_rowSize);
    return;
  }
  const int rows = m_target.GetHeight();
  for (const int64_t end = m_position + Whole; m_position < end && !IsComplete();) {
    // Computed from the start each time, so rounding does not add up. With 8 rows for 3 the first
    // border is 4 * 8 * 256 / 12 = 682: two whole rows and 170 parts of the third, whose other 86
    // go to the next target row. The last border is exactly the end of the image.
    const int64_t border = GetQuartersBefore(m_targetRows + 1, rows, m_overhang) * m_height * Whole /
                           GetQuartersBefore(rows, rows, m_overhang);
    const int64_t reached = std::min(border, end);
    Sum(row, static_cast<int>(reached - m_position), border - m_position);
    m_position = reached;
    if (reached == border) Average();
  }
}

// missing: what the target row still has to get, this row included.
void CRowReducer::Sum(const unsigned char* row, int weight, int64_t missing) {
  // 257 rows of 255 make 65535, the most that 16 bits hold.
  constexpr int MostWholeRows = UINT16_MAX / UINT8_MAX;
  m_summedWeight += weight;
  if (m_targetRows < m_firstRow) return;
  // Plain sums are begun only if at least two whole rows fit, as a single one would cost an extra
  // pass to take over.
  if (weight == Whole && (m_wholeRows > 0 || missing >= 2 * Whole)) {
    AddWhole(m_wholeSums.data(), m_wholeRows++ == 0, row, m_rowSize);
    if (m_wholeRows == MostWholeRows) TakeWholeRows();
  } else {
    AddWeighted(m_sums.data(), !std::exchange(m_hasSums, true), row, m_rowSize, weight);
  }
}

void CRowReducer::TakeWholeRows() {
  if (std::exchange(m_wholeRows, 0) > 0)
    AddWeighted(m_sums.data(), !std::exchange(m_hasSums, true), m_wholeSums.data(), m_rowSize, Whole);
}

void CRowReducer::Average() {
  // Plain sums still waiting belong to this target row and must be in before the division.
  TakeWholeRows();
  m_hasSums = false;
  const SColumns columns{m_starts, m_weights.data(), m_taps, 1.0f / m_summedWeight};
  m_summedWeight = 0;
  unsigned char* target = NextTargetRow();
  if (!target) return;
  if (m_components == 1)
    AverageGray(m_sums.data(), columns, target);
  else
    AverageColors(m_sums.data(), columns, m_components, target);
}

void CRowReducer::Finish(unsigned char blank) {
  // A target row that got only some of its source rows becomes the mean of those, as the scale
  // comes from the weight that arrived.
  if (m_summedWeight > 0 && !IsComplete()) Average();
  // A raster is 0 at first, and takes no memory where it stays so.
  while (blank != 0 && !IsComplete())
    if (unsigned char* target = NextTargetRow()) std::memset(target, blank, m_target.GetStride());
}

}  // namespace PDF
