/*
 * Does the arithmetic on rows of pixels with SSE2, a block of sixteen pixels at a time. Weights
 * have one byte per pixel and are spread over the N vectors that a block of N components fills, so
 * one formula serves every component. The public functions turn the component count into a
 * constant through WithComponents and hand over to templates. At the end of a row the mixing code
 * sets surplus weights to 0, which gives those pixels back their old value, so memory there must
 * be readable and writable.
 */
#include "render/raster/composite.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace REN {
namespace {

using Vector = __m128i;
using Bytes = Byte __attribute__((vector_size(BlockPixels)));

inline Vector Load(const Byte* bytes) { return _mm_loadu_si128(reinterpret_cast<const Vector*>(bytes)); }
inline void Store(Byte* bytes, Vector v) { _mm_storeu_si128(reinterpret_cast<Vector*>(bytes), v); }
inline Vector Repeated(unsigned byte) { return _mm_set1_epi8(static_cast<char>(byte)); }
inline bool AreAll(Vector v, unsigned byte) { return _mm_movemask_epi8(_mm_cmpeq_epi8(v, Repeated(byte))) == 0xFFFF; }

// The first `count` bytes of a vector, and 0 for the others.
inline Vector KeepFirst(Vector v, int count) {
  const Vector positions = _mm_setr_epi8(0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15);
  return _mm_and_si128(v, _mm_cmplt_epi8(positions, Repeated(count)));
}

// Bytes are widened to 16 bits, half a vector at a time; Narrow divides such products by 255 and joins the halves.
inline Vector Low(Vector v) { return _mm_unpacklo_epi8(v, _mm_setzero_si128()); }
inline Vector High(Vector v) { return _mm_unpackhi_epi8(v, _mm_setzero_si128()); }
inline Vector Narrow(Vector low, Vector high) {
  // Computes p / 255 rounded down, without a division, for products up to 255 * 255: 254 gives 255
  // * 257 >> 16 = 0, and 255 gives 256 * 257 >> 16 = 1. The added 1 is what makes exact multiples
  // come out whole.
  auto divide = [](Vector p) { return _mm_mulhi_epu16(_mm_add_epi16(p, _mm_set1_epi16(1)), _mm_set1_epi16(257)); };
  return _mm_packus_epi16(divide(low), divide(high));
}

inline Vector Product(Vector a, Vector b) {
  return Narrow(_mm_mullo_epi16(Low(a), Low(b)), _mm_mullo_epi16(High(a), High(b)));
}

inline Vector Mix(Vector old, Vector source, Vector weights) {
  // The exclusive or gives 255 - weight. Both weights sum to 255, so the sum of the products is at
  // most 65025 and fits 16 bits. A weight of 0 returns the old byte exactly, which the handling of
  // row ends depends on.
  const Vector rest = _mm_xor_si128(weights, Repeated(255));
  return Narrow(_mm_add_epi16(_mm_mullo_epi16(Low(old), Low(rest)), _mm_mullo_epi16(Low(source), Low(weights))),
                _mm_add_epi16(_mm_mullo_epi16(High(old), High(rest)), _mm_mullo_epi16(High(source), High(weights))));
}

// A block of pixels with N components takes N vectors. This gives each byte of one of them the value of its pixel.
template <int N, int Part, int... I>
inline Vector Spread(Vector values, std::integer_sequence<int, I...>) {
  // With three components, part 0 repeats pixels 0 to 5 and part 1 goes on with 5, 5, 6, 6, 6,
  // because pixel 5 straddles the two vectors.
  return Vector(__builtin_shufflevector(Bytes(values), Bytes(values), (Part * BlockPixels + I) / N...));
}

// Calls use(offset, values) for the vectors of a block.
template <int N, class Use>
inline void ForEachVector(Vector values, Use&& use) {
  [&]<int... Part>(std::integer_sequence<int, Part...>) {
    (use(Part * BlockPixels, Spread<N, Part>(values, std::make_integer_sequence<int, BlockPixels>())), ...);
  }
  (std::make_integer_sequence<int, N>());
}

template <int N>
inline void MixBlock(Byte* row, const Byte* source, Vector weights) {
  ForEachVector<N>(weights, [&](int at, Vector w) { Store(row + at, Mix(Load(row + at), Load(source + at), w)); });
}

// The last block of a row, as far as it has pixels.
template <int N>
inline void MixRest(Byte* row, const Byte* source, Vector weights, int count) {
  ForEachVector<N>(KeepFirst(weights, count), [&](int at, Vector w) {
    // Vectors that start behind the last pixel are not touched: three pixels of four components
    // are 12 bytes, so only the first vector is written. A count of 0 writes nothing.
    if (at < count * N) Store(row + at, Mix(Load(row + at), Load(source + at), w));
  });
}

template <int N>
inline void MixBlocks(Byte* row, const Byte* source, bool solid, const Byte* weights, int count) {
  constexpr int size = BlockPixels * N;
  // The loop stops with up to a full block left, which MixRest takes. A solid source does not
  // advance, as it is just one block long.
  for (; count > BlockPixels; count -= BlockPixels, row += size, source += solid ? 0 : size, weights += BlockPixels) {
    const Vector block = Load(weights);
    // Blocks that are fully covered or not covered at all are frequent in masks and need no
    // arithmetic.
    if (AreAll(block, 255))
      memcpy(row, source, size);
    else if (!AreAll(block, 0))
      MixBlock<N>(row, source, block);
  }
  MixRest<N>(row, source, Load(weights), count);
}

// The byte sum may wrap, but the subtraction wraps back: 200 and 100 give 44 - 78, which is 222
// modulo 256, the same as 300 - 78.
inline Vector Union(Vector a, Vector b) { return _mm_sub_epi8(_mm_add_epi8(a, b), Product(a, b)); }

// 255 * parts / wholes. Floats are exact enough for that: no quotient lies closer than 1 / 255 below a whole number.
inline Vector Quotient(Vector parts, Vector wholes) {
  auto divide = [](Vector dividend, Vector divisor) {
    auto four = [](Vector a, Vector b) { return _mm_cvttps_epi32(_mm_div_ps(_mm_cvtepi32_ps(a), _mm_cvtepi32_ps(b))); };
    const Vector zero = _mm_setzero_si128(), scaled = _mm_mullo_epi16(dividend, _mm_set1_epi16(255));
    // Both packing steps saturate, so a part larger than its whole ends as 255.
    return _mm_packs_epi32(four(_mm_unpacklo_epi16(scaled, zero), _mm_unpacklo_epi16(divisor, zero)),
                           four(_mm_unpackhi_epi16(scaled, zero), _mm_unpackhi_epi16(divisor, zero)));
  };
  // A whole of 0 would divide by zero. With 1 in its place, a part of 0 gives a share of 0.
  wholes = _mm_max_epu8(wholes, Repeated(1));
  return _mm_packus_epi16(divide(Low(parts), Low(wholes)), divide(High(parts), High(wholes)));
}

template <int N>
inline void CoverBlocks(Byte* row, Byte* alpha, const Byte* source, bool solid, const Byte* weights, int count) {
  for (int x = 0; x < count; x += BlockPixels, source += solid ? 0 : BlockPixels * N) {
    const int length = std::min(count - x, BlockPixels);
    // Clearing the surplus weights leaves the alpha behind the row unchanged, since the union with
    // 0 is the old value. It also means that a short block never passes for fully covered below.
    const Vector block = KeepFirst(Load(weights + x), length), old = Load(alpha + x), united = Union(old, block);
    Store(alpha + x, united);
    // The source's share is its weight divided by the new alpha. Alpha 128 under weight 128 unites
    // to 192, and the share is 255 * 128 / 192 = 170. Over alpha 0 the share is 255, so the old
    // colour vanishes; over alpha 255 it equals the weight, and the division is spared.
    if (AreAll(block, 255))
      memcpy(row + x * N, source, BlockPixels * N);
    else
      MixRest<N>(row + x * N, source, AreAll(old, 255) ? block : Quotient(block, united), length);
  }
}

template <int N>
inline void MixEvenly(Byte* row, const Byte* source, bool solid, unsigned weight, int count) {
  constexpr int size = BlockPixels * N;
  if (count == 1) {  // the sides of rectangles
    // A single pixel is handled without vectors, so nothing beside it is read or written.
    for (int c = 0; c < N; ++c) row[c] = Div255(row[c] * (255 - weight) + source[c] * weight);
    return;
  }
  if (weight == 255 && !solid) {
    memcpy(row, source, size_t(count) * N);
    return;
  }
  for (; count >= BlockPixels; count -= BlockPixels, row += size, source += solid ? 0 : size) {
    if (weight == 255)
      memcpy(row, source, size);
    else
      MixBlock<N>(row, source, Repeated(weight));
  }
  if (count > 0) MixRest<N>(row, source, Repeated(weight), count);
}

}  // namespace

SSolidBlock::SSolidBlock(const Byte* pixel, int components) {
  WithComponents(components, [&](auto n) {
    for (int i = 0; i < BlockPixels; ++i) memcpy(bytes + i * n, pixel, n);
  });
}

REN_VECTORIZED void MixRow(Byte* row, const Byte* source, bool solid, const Byte* weights, int count, int components) {
  WithComponents(components, [&](auto n) { MixBlocks<n>(row, source, solid, weights, count); });
}

REN_VECTORIZED void MixRow(Byte* row, const Byte* source, bool solid, unsigned weight, int count, int components) {
  WithComponents(components, [&](auto n) { MixEvenly<n>(row, source, solid, weight, count); });
}

REN_VECTORIZED void MixRows(Byte* const* rows, int x, const SSolidBlock& color, const Byte* weights, size_t stride,
                            int count, int height, int components) {
  // Unlike a reference, the local copy cannot be changed by the writes to the rows.
  const SSolidBlock block = color;  // a copy can stay in registers
  WithComponents(components, [&](auto n) {
    for (int y = 0; y < height; ++y) MixBlocks<n>(rows[y] + x * n, block.bytes, true, weights + y * stride, count);
  });
}

REN_VECTORIZED void CoverRow(Byte* row, Byte* alpha, const Byte* source, bool solid, const Byte* weights, int count,
                             int components) {
  WithComponents(components, [&](auto n) { CoverBlocks<n>(row, alpha, source, solid, weights, count); });
}

void LayOnWhite(const Byte* colors, const Byte* alpha, Byte* result, int count, int components) {
  // White goes in before the colours are read, so a result that shared their memory would destroy
  // them.
  memset(result, 255, size_t(count) * components);
  MixRow(result, colors, false, alpha, count, components);
}

REN_VECTORIZED void ConvertToGray(const Byte* __restrict colors, Byte* __restrict gray, int count, int components) {
  if (components == 1) {
    memcpy(gray, colors, count);
  } else if (components == 3) {
    for (int i = 0; i < count; ++i, colors += 3) gray[i] = Luma(colors[0], colors[1], colors[2]);
  } else {
    // Light of black scales the luma of the other three: 255 leaves it alone, and 0, full black,
    // gives 0.
    for (int i = 0; i < count; ++i, colors += 4) gray[i] = Multiply(Luma(colors[0], colors[1], colors[2]), colors[3]);
  }
}

REN_VECTORIZED void ConvertGrayToRGB(const Byte* gray, Byte* colors, int count) {
  for (; count >= BlockPixels; count -= BlockPixels, gray += BlockPixels, colors += 3 * BlockPixels)
    ForEachVector<3>(Load(gray), [&](int at, Vector values) { Store(colors + at, values); });
  // The remaining pixels are written one by one, so this function does not write past the end of
  // the row.
  for (int i = 0; i < count; ++i) memset(colors + 3 * i, gray[i], 3);
}

void LookUpColors(const Byte (*table)[MostComponents], const Byte* indexes, Byte* colors, int count, int components) {
  WithComponents(components, [=](auto n) {
    // Four bytes are copied faster than three, and the next pixel overwrites the surplus.
    for (int i = 0; i < count - 1; ++i) memcpy(colors + i * n, table[indexes[i]], n == 1 ? 1 : MostComponents);
    // The last pixel has no successor to overwrite a surplus, so exactly n bytes are copied.
    if (count > 0) memcpy(colors + (count - 1) * n, table[indexes[count - 1]], n);
  });
}

void MultiplyRows(Byte* result, const Byte* a, const Byte* b, int count) {
  // Each block is loaded before it is stored, so the result may replace an operand in place.
  for (int i = 0; i < count; i += BlockPixels) Store(result + i, Product(Load(a + i), Load(b + i)));
}

void MultiplyRows(Byte* result, const Byte* a, unsigned factor, int count) {
  for (int i = 0; i < count; i += BlockPixels) Store(result + i, Product(Load(a + i), Repeated(factor)));
}

void UniteRows(Byte* result, const Byte* a, const Byte* b, int count) {
  for (int i = 0; i < count; i += BlockPixels) Store(result + i, Union(Load(a + i), Load(b + i)));
}

SSpan Multiply(const SSpan& a, const SSpan& b, Byte* buffer) {
  if (!a.mask && !b.mask) return {a.x, a.length, Multiply(a.coverage, b.coverage)};
  // Swaps the spans so that the first one has the mask. This happens at most once, as the case of
  // no mask at all is already dealt with.
  if (!a.mask) return Multiply(b, a, buffer);
  // A span with a mask counts by its mask alone; its coverage is not read. The buffer must live as
  // long as the result, which may point to it.
  if (b.mask)
    MultiplyRows(buffer, a.mask, b.mask, a.length);
  else if (b.coverage < 255)
    MultiplyRows(buffer, a.mask, b.coverage, a.length);
  else
    return a;
  return {a.x, a.length, 255, buffer};
}

void DivideRows(Byte* shares, const Byte* parts, const Byte* wholes, int count) {
  for (int i = 0; i < count; i += BlockPixels) Store(shares + i, Quotient(Load(parts + i), Load(wholes + i)));
}

void SkipEmptyBlocks(const Byte* weights, int& first, int& last) {
  while (last - first >= BlockPixels && AreAll(Load(weights + first), 0)) first += BlockPixels;
  while (last - first >= BlockPixels && AreAll(Load(weights + last - BlockPixels), 0)) last -= BlockPixels;
  // Fewer than sixteen weights are left, so those behind `last` are masked out of the test. With
  // 40 weights of which only number 20 is set, [0, 40) becomes [16, 24); an empty range ends with
  // last equal to first.
  if (last - first < BlockPixels && AreAll(KeepFirst(Load(weights + first), last - first), 0)) last = first;
}

}  // namespace REN
