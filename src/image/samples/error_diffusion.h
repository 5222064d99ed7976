// How the error of one 8-bit sample is passed on to its neighbours.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>

namespace PDF::Diffusion {

using Byte = unsigned char;

inline constexpr int LargestError = 256;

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

}  // namespace PDF::Diffusion
