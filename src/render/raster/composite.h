// Inner loops over rows of pixels.
//
// All of them work in blocks of 16 pixels and may touch up to 15 pixels beyond the end: those are written back
// unchanged. Whoever hands in rows must have room there (kRowPadding bytes behind every buffer).
#pragma once

#include <cstdint>

namespace REN {

constexpr int kBlock = 16;
constexpr int kRowPadding = 128;

// p / 255 for products of two bytes, rounded.
inline unsigned Div255(unsigned p) { return (p + 1 + (p >> 8)) >> 8; }
inline unsigned Multiply(unsigned a, unsigned b) { return Div255(a * b); }

// One colour for the 16 pixels of a block.
struct SSolidBlock {
  SSolidBlock() = default;
  SSolidBlock(const unsigned char* pixel, int components) {
    for (int i = 0; i < kBlock * components; ++i) bytes[i] = pixel[i % components];
  }
  alignas(16) unsigned char bytes[kBlock * 4 + 32] = {};
};

// row = row * (255 - weight) + source * weight for `count` pixels of 1, 3 or 4 components. `solid`: the source is one
// block of equal pixels.
void BlendRow(unsigned char* row, const unsigned char* source, bool solid, const unsigned char* weights, int count,
              int components);

// The same with one weight for all pixels; 255 copies.
void BlendRow(unsigned char* row, const unsigned char* source, bool solid, unsigned weight, int count, int components);

// weights = weights * factors.
void MultiplyRow(unsigned char* weights, const unsigned char* factors, int count);
void MultiplyRow(unsigned char* weights, unsigned factor, int count);
void MultiplyRows(unsigned char* result, const unsigned char* a, const unsigned char* b, int count);
void MultiplyRows(unsigned char* result, const unsigned char* a, unsigned factor, int count);

// alpha = alpha + weight - alpha * weight, and the share that the new colour has in the result: 255 * weight / alpha.
void CoverRow(unsigned char* alpha, const unsigned char* weights, unsigned char* shares, int count);

// result = the source blended with the backdrop by a PDF blend mode (1 to 15). `backdropAlpha` null: the backdrop is
// opaque; otherwise the source shows unblended where the backdrop is not.
void BlendModeRow(int mode, const unsigned char* backdrop, const unsigned char* backdropAlpha,
                  const unsigned char* source, bool solid, unsigned char* result, int count, int components);

}  // namespace REN
