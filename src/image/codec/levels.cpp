// Tells pages that look like photographs from others by their gray levels.
#include <algorithm>
#include <cmath>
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

// The level must lie from 10 to 254, or there is no neighbour on one side. Level 30 is 19/39 of
// the way from 11 to 50: 148.8 + 0.487 * 124.3 = 209.4.
SExpected GetExpected(int level) {
  const SExpected* next =
      std::find_if(std::begin(Expected), std::end(Expected), [=](auto& e) { return e.level >= level; });
  if (next->level == level) return *next;
  const SExpected& before = next[-1];
  const double part = double(level - before.level) / (next->level - before.level);
  return {level, before.share + part * (next->share - before.share),
          before.weight + part * (next->weight - before.weight)};
}

using Histogram = std::array<int, 256>;

constexpr int TopLevel = 255;
constexpr int Whole = 65536;  // shares are parts of this

// Turns the counts below the top level into shares that add up without a rounding error; returns what they leave.
int Normalize(const std::array<int64_t, 256>& counts, double pixels, Histogram& shares) {
  int64_t sum = 0;
  int before = 0;
  for (int level = 0; level < TopLevel; ++level) {
    sum += counts[level];
    // Rounding the running sum keeps errors from piling up: three levels with a third of the
    // pixels each get 21845, 21846 and 21845, together 65536.
    const int share = static_cast<int>(sum / (pixels / Whole) + 0.5);
    shares[level] = share - std::exchange(before, share);
  }
  // The top level keeps its count of pixels, capped to fit an int; its share is the return value.
  shares[TopLevel] = static_cast<int>(std::min<int64_t>(counts[TopLevel], INT32_MAX / 2));
  return Whole - before;
}

// Spreads the levels from low to high over all of them.
Histogram Stretch(const Histogram& bins, int low, int high) {
  // Needs high above low. Each old level covers this many new ones.
  const double factor = double(TopLevel) / (high - low);
  auto get = [&](int index) { return low + index <= TopLevel ? bins[low + index] : 0; };
  Histogram stretched{};
  int source = 0, carry = 0;
  for (int level = 0; level <= TopLevel; ++level) {
    // The new level reaches into the next old one: it takes what is left of the current one and a
    // part of the next, and carry remembers how much has been handed out. With factor 1.5 and
    // counts 30 and 60, the new levels get 20, 30 - 20 + 20 = 30 and 40, so nothing is lost.
    if (const double over = level + 1 - (source + 1) * factor; over > 0) {
      const int part = static_cast<int>(over / factor * get(source + 1) + 0.5);
      stretched[level] = get(source++) - std::exchange(carry, part) + part;
    } else {
      stretched[level] = static_cast<int>(get(source) / factor + 0.5);
      carry += stretched[level];
    }
  }
  return stretched;
}

}  // namespace

void CCodec::ComputeHistogram() {
  constexpr int LeastRange = 3;
  std::array<int64_t, 256> counts{};
  std::vector<unsigned char> row(m_bytesPerRow);
  for (int y = 0; y < m_height; ++y) {
    ReadLineOrWhite(y, row.data());
    // The first component stands for the pixel, which suits gray pages and those whose components
    // nearly agree.
    for (size_t first = 0; first < row.size(); first += m_components) ++counts[row[first]];
  }
  m_histogramTop = Normalize(counts, double(m_width) * m_height, m_histogram);

  // The count at the top may be nonzero yet round to no share; the share decides.
  int low = 0, high = m_histogramTop != 0 ? TopLevel : TopLevel - 1;
  while (low < TopLevel && m_histogram[low] == 0) ++low;
  while (high > 0 && high < TopLevel && m_histogram[high] == 0) --high;
  // Fewer than four neighbouring levels are too few to spread, and a full range needs no
  // spreading.
  if (high - low >= LeastRange && high - low < TopLevel) m_histogram = Stretch(m_histogram, low, high);
  m_hasHistogram = true;
}

// True for a low score. Pure black and white lower it; dark levels 2 to 9 and deviations from the
// expected shares raise it. A wholly white page starts at -20 * 65536 = -1310720, which the
// deviations can't make up for. Level 1 doesn't count.
bool CCodec::AutoLevels() {
  constexpr double BlackWeight = -25, WhiteWeight = -20, ShadowWeight = 5, HighestScore = 25000;
  constexpr int FirstShadow = 2;
  if (m_currentPage <= 0) return false;
  if (!m_hasHistogram) ComputeHistogram();
  double score = BlackWeight * m_histogram[0] + WhiteWeight * m_histogramTop;
  for (int level = FirstShadow; level < Expected[0].level; ++level) score += ShadowWeight * m_histogram[level];
  for (int level = Expected[0].level; level < TopLevel; ++level) {
    const SExpected expected = GetExpected(level);
    score += std::fabs(expected.share - m_histogram[level]) / expected.weight;
  }
  return score < HighestScore;
}

// Components may differ by up to 3 within a pixel: 10, 12, 13 passes as gray, 10, 12, 14 ends the
// search with false.
bool CCodec::AutoLevelsIfGray() {
  if (m_bitsPerComponent != 8) return false;
  if (m_components == 1) return AutoLevels();
  if (m_components != 3) return false;
  constexpr int Tolerance = 3;
  std::vector<unsigned char> row(static_cast<size_t>(m_bytesPerRow));
  for (int y = 0; y < m_height; ++y) {
    // Unreadable rows say nothing about colour, though the histogram counts them as white.
    if (!ReadLine(y, row.data())) continue;
    for (size_t x = 0; x + 2 < row.size(); x += 3) {
      // Given a list, minmax returns copies, so the pair doesn't refer to temporaries.
      const auto [least, most] = std::minmax({row[x], row[x + 1], row[x + 2]});
      if (most - least > Tolerance) return false;
    }
  }
  return AutoLevels();
}

}  // namespace PDF
