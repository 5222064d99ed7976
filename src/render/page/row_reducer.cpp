#include "render/page/row_reducer.h"

#include <algorithm>
#include <cstring>

namespace PDF {

namespace {

// Divides sums by the few pixel counts that occur in a row: spans differ by one at most.
struct SDivisors {
  SDivisors(int narrowSpan, int rows)
      : narrow(narrowSpan), reciprocals{1 / (double(narrowSpan) * rows), 1 / ((narrowSpan + 1.0) * rows)} {}

  // The half keeps exact quotients from falling just short.
  unsigned char Divide(int64_t sum, int span) const {
    return static_cast<int>((sum + 0.5) * reciprocals[span - narrow]);
  }

  int narrow;
  double reciprocals[2];
};

// `Components` is known at compile time for the usual spaces, and 0 for the others.
template <int Components>
void AverageAcross(const uint32_t* sums, const std::vector<int>& spans, const SDivisors divisors, int components,
                   unsigned char* target) {
  const int n = Components ? Components : components;
  for (const int span : spans) {
    for (int c = 0; c < n; ++c) {
      int64_t sum = sums[c];
      for (int i = 1; i < span; ++i) sum += sums[i * n + c];
      *target++ = divisors.Divide(sum, span);
    }
    sums += span * n;
  }
}

}  // namespace

CRowReducer::CRowReducer(int width, int height, REN::CSurface& target)
    : m_target(target), m_width(width), m_height(height), m_components(target.GetComponentCount()) {
  const int64_t columns = target.GetWidth();
  if (width == columns && height == target.GetHeight()) return;
  m_sums.resize(size_t(width) * m_components);
  m_spans.resize(columns);
  for (int64_t x = 0; x < columns; ++x) m_spans[x] = static_cast<int>((x + 1) * width / columns - x * width / columns);
}

void CRowReducer::AddRow(const unsigned char* __restrict row) {
  if (m_targetRows == m_target.GetHeight()) return;
  const size_t count = size_t(m_width) * m_components;
  if (m_sums.empty()) {
    std::memcpy(NextTargetRow(), row, count);
    return;
  }
  uint32_t* __restrict sums = m_sums.data();
  if (m_summedRows++ == 0) {
    std::copy_n(row, count, sums);
  } else {
    for (size_t i = 0; i < count; ++i) sums[i] += row[i];
  }
  if (++m_sourceRows >= (m_targetRows + int64_t(1)) * m_height / m_target.GetHeight()) Average();
}

void CRowReducer::Average() {
  const auto average = m_components == 1   ? AverageAcross<1>
                       : m_components == 3 ? AverageAcross<3>
                       : m_components == 4 ? AverageAcross<4>
                                           : AverageAcross<0>;
  average(m_sums.data(), m_spans, SDivisors(m_width / m_target.GetWidth(), m_summedRows), m_components,
          NextTargetRow());
  m_summedRows = 0;
}

void CRowReducer::Finish(unsigned char blank) {
  if (m_summedRows > 0) Average();
  // A raster is 0 at first, and takes no memory where it stays so.
  while (blank != 0 && m_targetRows < m_target.GetHeight()) std::memset(NextTargetRow(), blank, m_target.GetStride());
}

}  // namespace PDF
