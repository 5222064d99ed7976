// The arithmetic of 8-bit samples, and what the inner loops over them have in common.
#pragma once

#include <cstdint>
#include <type_traits>

// Compiles a function, with all that it calls, a second time for processors with AVX2. Both versions give the same
// results. Such a function must not throw. The sanitizers get the plain version alone, so their runs test that one.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__) || defined(__clang__)
#define REN_VECTORIZED
#else
#define REN_VECTORIZED __attribute__((target_clones("avx2", "default"), flatten))
#endif

namespace REN {

using Byte = unsigned char;

// Inner loops work on whole blocks of pixels, so every buffer of pixels is followed by bytes that they may touch.
constexpr int BlockPixels = 16;
constexpr int RowPadding = 128;

// Of anything that is painted on: gray, RGB or CMYK.
constexpr int MostComponents = 4;

constexpr int RoundUpToBlock(int count) { return (count + BlockPixels - 1) / BlockPixels * BlockPixels; }

// p / 255 for p up to 255 * 255, rounded down. It stays within 16 bits, which lets twice as many into a vector.
constexpr Byte Div255(unsigned p) {
  const uint16_t product = static_cast<uint16_t>(p);
  return static_cast<Byte>(static_cast<uint16_t>(product + 1 + (product >> 8)) >> 8);
}
constexpr Byte Multiply(unsigned a, unsigned b) { return Div255(a * b); }

// What two coverages or opacities cover together.
constexpr Byte Unite(unsigned a, unsigned b) { return static_cast<Byte>(a + b - Multiply(a, b)); }

constexpr Byte Luma(unsigned r, unsigned g, unsigned b) {
  return static_cast<Byte>((306 * r + 601 * g + 116 * b + 512) >> 10);
}

// Calls loop(n) with 1, 3 or 4 components as a constant, so that each count gets a loop of its own.
template <class Loop>
inline void WithComponents(int components, Loop&& loop) {
  if (components == 3)
    loop(std::integral_constant<int, 3>());
  else if (components == 1)
    loop(std::integral_constant<int, 1>());
  else
    loop(std::integral_constant<int, 4>());
}

// Calls loop(count), with a constant if the count is among the usual ones, so that loops over it are unrolled.
template <int... Usual, class Loop>
inline void WithConstant(int count, Loop&& loop) {
  const bool isUsual = ((count == Usual && (loop(std::integral_constant<int, Usual>()), true)) || ...);
  if (!isUsual) loop(count);
}

}  // namespace REN
