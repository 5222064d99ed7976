// Tells pages that look like photographs from others by their gray levels.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "image/codec/codec.h"

namespace PDF {

namespace {

// Expected share of a level in 1/65536 of the pixels, and the weight of a difference.
struct SExpected {
  int level;
  double share;
  double weight;
};

// The levels between these lie on straight lines.
constexpr SExpected Expected[] = {
    {10, 139.368421, 0.692021},  {11, 148.842105, 0.692955},  {50, 273.157895, 0.696493},
    {100, 369.578947, 0.443253}, {128, 364.0, 0.349436},      {150, 270.105263, 0.549759},
    {200, 119.789474, 0.589499}, {250, 129.157895, 1.072498}, {254, 95.473684, 1.189809},
};

SExpected GetExpected(int level) {
  const SExpected* next =
      std::find_if(std::begin(Expected), std::end(Expected), [=](auto& e) { return e.level >= level; });
  if (next->level == level) return *next;
  const SExpected& before = next[-1];
  const double part = double(level - before.level) / (next->level - before.level);
  return {level, before.share + part * (next->share - before.share),
          before.weight + part * (next->weight - before.weight)};
}

constexpr double Passed = 25000;

}  // namespace

void CCodec::ComputeHistogram() {
  std::array<unsigned, 256> bins{};
  std::vector<unsigned char> row(static_cast<size_t>(std::max(m_bytesPerRow, int64_t(m_width) * m_components)));
  const int step = m_components == 1 ? 1 : 3;
  for (int y = 0; y < m_height; ++y) {
    if (!ReadLine(y, row.data())) continue;
    for (int x = 0; x < m_width; ++x) ++bins[row[static_cast<size_t>(x) * static_cast<size_t>(step)]];
  }
  const double unit = double(m_width) * m_height / 65536;
  double sum = 0;
  unsigned before = 0;
  for (int i = 0; i < 255; ++i) {
    sum += bins[i];
    const auto share = static_cast<unsigned>(sum / unit + 0.5);
    bins[i] = share - before;
    before = share;
  }
  m_histogramTop = 65536 - before;

  int low = 0, high = 255;
  if (!bins[0])
    for (low = 1; low < 255 && !bins[low];) ++low;
  if (!m_histogramTop)
    for (high = 254; high > 0 && !bins[high];) --high;
  const int range = high - low;
  const double factor = range > 0 ? 255.0 / range : 1;
  m_histogram = bins;
  if (range >= 3 && factor > 1) {
    std::array<unsigned, 256> stretched{};
    unsigned carry = 0;
    auto level = [&](int i) { return low + i < 256 ? bins[low + i] : 0; };
    for (int j = 1, k = 0; j <= 256; ++j) {
      const double over = j - (k + 1) * factor;
      if (over > 0) {
        const auto part = static_cast<unsigned>(over / factor * level(k + 1) + 0.5);
        stretched[j - 1] = level(k) - carry + part;
        carry = part;
        ++k;
      } else {
        const auto part = static_cast<unsigned>(level(k) / factor + 0.5);
        stretched[j - 1] = part;
        carry += part;
      }
    }
    m_histogram = stretched;
  }
  m_hasHistogram = true;
}

bool CCodec::AutoLevels() {
  if (m_width <= 0 || m_height <= 0) return false;
  if (!m_hasHistogram) ComputeHistogram();
  double score = -25.0 * m_histogram[0] - 20.0 * m_histogramTop;
  for (int i = 2; i < 10; ++i) score += 5.0 * m_histogram[i];
  for (int i = 10; i < 255; ++i) {
    const SExpected expected = GetExpected(i);
    score += std::fabs(expected.share - static_cast<int>(m_histogram[i])) / expected.weight;
  }
  return score < Passed;
}

bool CCodec::AutoLevelsIfGray() {
  if (m_bitsPerComponent != 8) return false;
  if (m_components == 1) return AutoLevels();
  if (m_components != 3) return false;
  constexpr int Tolerance = 3;
  std::vector<unsigned char> row(static_cast<size_t>(m_bytesPerRow));
  for (int y = 0; y < m_height; ++y) {
    if (!ReadLine(y, row.data())) continue;
    for (size_t x = 0; x + 2 < row.size(); x += 3) {
      const auto [least, most] = std::minmax({row[x], row[x + 1], row[x + 2]});
      if (most - least > Tolerance) return false;
    }
  }
  return AutoLevels();
}

}  // namespace PDF
