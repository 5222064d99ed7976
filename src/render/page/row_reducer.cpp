#include "render/page/row_reducer.h"

#include <algorithm>
#include <cstring>

namespace PDF {

namespace {

constexpr uint32_t kWhole = 256;

// `Components` is known at compile time for the usual spaces, and 0 for the others.
template <int Components>
void AverageAcross(const uint32_t* sums, const std::vector<uint32_t>& borders, int64_t rowWeight, int components,
                   unsigned char* target) {
  const int n = Components ? Components : components;
  // No pixel is narrower than the first, nor wider by more than a unit.
  const uint32_t narrow = borders[1];
  const double reciprocals[2] = {1 / (double(narrow) * rowWeight), 1 / ((narrow + 1.0) * rowWeight)};
  for (const uint32_t *border = borders.data(), *end = &borders.back(); border != end; ++border) {
    const uint32_t *first = sums + border[0] / kWhole * n, *last = sums + border[1] / kWhole * n;
    const int64_t before = border[0] % kWhole, beyond = border[1] % kWhole;
    const double reciprocal = reciprocals[border[1] - border[0] - narrow];
    for (int c = 0; c < n; ++c) {
      int64_t sum = first[c];
      for (const uint32_t* next = first + n; next < last; next += n) sum += next[c];
      sum = sum * kWhole - first[c] * before + last[c] * beyond;
      *target++ = static_cast<int>((sum + 1) * reciprocal);  // the 1 keeps exact quotients from falling just short
    }
  }
}

}  // namespace

CRowReducer::CRowReducer(int width, int height, REN::CSurface& target)
    : m_target(target),
      m_height(height),
      m_components(target.GetComponentCount()),
      m_rowSize(size_t(width) * m_components) {
  const int64_t columns = target.GetWidth();
  if (width == columns && height == target.GetHeight()) return;
  m_sums.resize(m_rowSize + m_components);  // the last border lies at the beginning of one more pixel
  for (int64_t x = 0; x <= columns; ++x) m_borders.push_back(static_cast<uint32_t>(x * width * kWhole / columns));
}

void CRowReducer::AddRow(const unsigned char* row) {
  if (m_targetRows == m_target.GetHeight()) return;
  if (m_sums.empty()) {
    std::memcpy(NextTargetRow(), row, m_rowSize);
    return;
  }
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
    for (size_t i = 0; i < count; ++i) sums[i] = static_cast<uint16_t>(row[i] * weight);
  } else {
    for (size_t i = 0; i < count; ++i) sums[i] += static_cast<uint16_t>(row[i] * weight);
  }
  m_summedWeight += weight;
}

void CRowReducer::Average() {
  const auto average = m_components == 1   ? AverageAcross<1>
                       : m_components == 3 ? AverageAcross<3>
                       : m_components == 4 ? AverageAcross<4>
                                           : AverageAcross<0>;
  average(m_sums.data(), m_borders, m_summedWeight, m_components, NextTargetRow());
  m_summedWeight = 0;
}

void CRowReducer::Finish(unsigned char blank) {
  if (m_summedWeight > 0) Average();
  // A raster is 0 at first, and takes no memory where it stays so.
  while (blank != 0 && m_targetRows < m_target.GetHeight()) std::memset(NextTargetRow(), blank, m_target.GetStride());
}

}  // namespace PDF
