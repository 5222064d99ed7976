#include "render/raster/composite.h"

#include <algorithm>
#include <cstring>

namespace REN {
namespace {

using Byte = unsigned char;

// 255 for the first n bytes from kOnes + 16 - n on, then 0.
alignas(32) constexpr Byte kOnes[32] = {255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255, 255};

inline void Lerp(Byte* __restrict row, const Byte* __restrict source, const Byte* __restrict weights, int bytes) {
  for (int i = 0; i < bytes; ++i) {
    uint16_t w = weights[i];
    uint16_t p = uint16_t(row[i] * uint16_t(255 - w)) + uint16_t(source[i] * w);
    row[i] = uint16_t(uint16_t(p + 1) + uint16_t(p >> 8)) >> 8;
  }
}

// One weight for each component of a block.
template <int N>
inline void Expand(Byte* __restrict result, const Byte* __restrict weights) {
  if constexpr (N == 1) {
    memcpy(result, weights, kBlock);
  } else {
    for (int i = 0; i < kBlock; ++i) {
      uint32_t four = weights[i] * 0x01010101u;
      memcpy(result + i * N, &four, 4);
    }
  }
}

template <int N>
void BlendBlocks(Byte* row, const Byte* source, int step, const Byte* weights, int count) {
  alignas(16) Byte last[kBlock];
  alignas(16) Byte expanded[kBlock * N + 4];
  for (; count > 0; count -= kBlock, row += kBlock * N, source += step, weights += kBlock) {
    const Byte* block = weights;
    if (count < kBlock) {
      const Byte* ones = kOnes + kBlock - count;
      for (int i = 0; i < kBlock; ++i) last[i] = weights[i] & ones[i];
      block = last;
    }
    Expand<N>(expanded, block);
    Lerp(row, source, expanded, kBlock * N);
  }
}

template <int N>
void FillSolid(Byte* row, const Byte* block, int count) {
  constexpr int size = kBlock * N;
  int bytes = count * N;
  for (; bytes >= size; bytes -= size, row += size) memcpy(row, block, size);
  for (; bytes >= 8; bytes -= 8, row += 8, block += 8) memcpy(row, block, 8);
  for (int i = 0; i < bytes; ++i) row[i] = block[i];
}

template <int N>
void BlendEven(Byte* row, const Byte* source, bool solid, unsigned weight, int count) {
  if (weight == 255) {
    if (solid)
      FillSolid<N>(row, source, count);
    else
      memcpy(row, source, size_t(count) * N);
    return;
  }
  Byte weights[kBlock * N];
  memset(weights, static_cast<int>(weight), sizeof weights);
  int step = solid ? 0 : kBlock * N;
  for (; count >= kBlock; count -= kBlock, row += kBlock * N, source += step) Lerp(row, source, weights, kBlock * N);
  if (count > 0) {
    memset(weights + count * N, 0, sizeof weights - count * N);
    Lerp(row, source, weights, kBlock * N);
  }
}

}  // namespace

void BlendRow(Byte* row, const Byte* source, bool solid, const Byte* weights, int count, int components) {
  int step = solid ? 0 : kBlock * components;
  switch (components) {
    case 1:
      return BlendBlocks<1>(row, source, step, weights, count);
    case 3:
      return BlendBlocks<3>(row, source, step, weights, count);
    case 4:
      return BlendBlocks<4>(row, source, step, weights, count);
  }
}

void BlendRow(Byte* row, const Byte* source, bool solid, unsigned weight, int count, int components) {
  if (weight == 0) return;
  switch (components) {
    case 1:
      return BlendEven<1>(row, source, solid, weight, count);
    case 3:
      return BlendEven<3>(row, source, solid, weight, count);
    case 4:
      return BlendEven<4>(row, source, solid, weight, count);
  }
}

void MultiplyRows(Byte* result, const Byte* a, const Byte* b, int count) {
  for (int i = 0; i < count; ++i) {
    uint16_t p = uint16_t(a[i] * b[i]);
    result[i] = uint16_t(uint16_t(p + 1) + uint16_t(p >> 8)) >> 8;
  }
}

void MultiplyRows(Byte* result, const Byte* a, unsigned factor, int count) {
  uint16_t f = uint16_t(factor);
  for (int i = 0; i < count; ++i) {
    uint16_t p = uint16_t(a[i] * f);
    result[i] = uint16_t(uint16_t(p + 1) + uint16_t(p >> 8)) >> 8;
  }
}

void MultiplyRow(Byte* weights, const Byte* factors, int count) { MultiplyRows(weights, weights, factors, count); }
void MultiplyRow(Byte* weights, unsigned factor, int count) {
  if (factor != 255) MultiplyRows(weights, weights, factor, count);
}

void CoverRow(Byte* __restrict alpha, const Byte* __restrict weights, Byte* __restrict shares, int count) {
  for (int i = 0; i < count; ++i) {
    int w = weights[i];
    int p = alpha[i] * w;
    int covered = alpha[i] + w - ((p + 1 + (p >> 8)) >> 8);
    // Half a unit more than the product keeps the quotient from falling just below a whole number.
    float share = (static_cast<float>(w * 255) + 0.5f) / static_cast<float>(std::max(covered, 1));
    shares[i] = static_cast<Byte>(static_cast<int>(share));
    alpha[i] = static_cast<Byte>(covered);
  }
}

// Blend modes
// -----------------------------------------------------------------------------------------------------------

namespace {

enum EBlendMode {
  kMultiply = 1,
  kScreen,
  kOverlay,
  kDarken,
  kLighten,
  kColorDodge,
  kColorBurn,
  kHardLight,
  kSoftLight,
  kDifference,
  kExclusion,
  kHue,
  kSaturation,
  kColor,
  kLuminosity
};

inline int Mul(int a, int b) {
  int p = a * b;
  return (p + 1 + (p >> 8)) >> 8;
}
inline int Screen(int b, int s) { return b + s - Mul(b, s); }
inline int HardLight(int b, int s) { return s < 128 ? Mul(b, 2 * s) : Screen(b, 2 * s - 255); }

// Square roots in 0 to 255, made without the host's library so that the table is data.
struct SRoots {
  Byte root[256];
  constexpr SRoots() : root{} {
    int r = 0;
    for (int i = 0; i < 256; ++i) {
      while ((r + 1) * (r + 1) <= i * 255) ++r;
      root[i] = static_cast<Byte>(r);
    }
  }
};
constexpr SRoots kRoots;

inline int SoftLight(int b, int s) {
  if (s < 128) return b - Mul(255 - b, Mul(255 - 2 * s, b));
  int d = kRoots.root[b];
  if (b < 64) {  // ((16 b - 12) b + 4) b in units of 1/255
    double x = b / 255.0;
    d = static_cast<int>(((16 * x - 12) * x + 4) * x * 255 + 0.5);
  }
  return std::clamp(b + Mul(std::max(d - b, 0), 2 * s - 255), 0, 255);
}
inline int ColorDodge(int b, int s) { return b == 0 ? 0 : b >= 255 - s ? 255 : b * 255 / (255 - s); }
inline int ColorBurn(int b, int s) { return b == 255 ? 255 : 255 - b < s ? 255 - (255 - b) * 255 / s : 0; }

template <class Blend>
inline void Separable(const Byte* __restrict backdrop, const Byte* __restrict source, Byte* __restrict result,
                      int bytes, Blend blend) {
  for (int i = 0; i < bytes; ++i) result[i] = static_cast<Byte>(blend(int(backdrop[i]), int(source[i])));
}

struct SRGB {
  int c[3];
};
inline int Luminosity(const SRGB& x) { return (77 * x.c[0] + 151 * x.c[1] + 28 * x.c[2]) / 256; }
inline int Saturation(const SRGB& x) { return std::max({x.c[0], x.c[1], x.c[2]}) - std::min({x.c[0], x.c[1], x.c[2]}); }

inline SRGB SetLuminosity(SRGB x, int luminosity) {
  int delta = luminosity - Luminosity(x);
  for (int& c : x.c) c += delta;
  int l = Luminosity(x), low = std::min({x.c[0], x.c[1], x.c[2]}), high = std::max({x.c[0], x.c[1], x.c[2]});
  if (low < 0 && l > low)
    for (int& c : x.c) c = l + (c - l) * l / (l - low);
  if (high > 255 && high > l)
    for (int& c : x.c) c = l + (c - l) * (255 - l) / (high - l);
  for (int& c : x.c) c = std::clamp(c, 0, 255);
  return x;
}

inline SRGB SetSaturation(SRGB x, int saturation) {
  int low = std::min({x.c[0], x.c[1], x.c[2]}), range = Saturation(x);
  for (int& c : x.c) c = range ? (c - low) * saturation / range : 0;
  return x;
}

// The fourth component (black) follows the colour that gives the luminosity.
void NonSeparable(int mode, const Byte* backdrop, const Byte* source, Byte* result, int count, int components) {
  for (int i = 0; i < count; ++i, backdrop += components, source += components, result += components) {
    SRGB b{{backdrop[0], backdrop[1], backdrop[2]}}, s{{source[0], source[1], source[2]}}, r{};
    switch (mode) {
      case kHue:
        r = SetLuminosity(SetSaturation(s, Saturation(b)), Luminosity(b));
        break;
      case kSaturation:
        r = SetLuminosity(SetSaturation(b, Saturation(s)), Luminosity(b));
        break;
      case kColor:
        r = SetLuminosity(s, Luminosity(b));
        break;
      default:
        r = SetLuminosity(b, Luminosity(s));
        break;
    }
    for (int c = 0; c < 3; ++c) result[c] = static_cast<Byte>(r.c[c]);
    if (components == 4) result[3] = mode == kLuminosity ? source[3] : backdrop[3];
  }
}

void Blend(int mode, const Byte* backdrop, const Byte* source, Byte* result, int count, int components) {
  int bytes = count * components;
  switch (mode) {
    case kMultiply:
      return Separable(backdrop, source, result, bytes, Mul);
    case kScreen:
      return Separable(backdrop, source, result, bytes, Screen);
    case kOverlay:
      return Separable(backdrop, source, result, bytes, [](int b, int s) { return HardLight(s, b); });
    case kDarken:
      return Separable(backdrop, source, result, bytes, [](int b, int s) { return std::min(b, s); });
    case kLighten:
      return Separable(backdrop, source, result, bytes, [](int b, int s) { return std::max(b, s); });
    case kColorDodge:
      return Separable(backdrop, source, result, bytes, ColorDodge);
    case kColorBurn:
      return Separable(backdrop, source, result, bytes, ColorBurn);
    case kHardLight:
      return Separable(backdrop, source, result, bytes, HardLight);
    case kSoftLight:
      return Separable(backdrop, source, result, bytes, SoftLight);
    case kDifference:
      return Separable(backdrop, source, result, bytes, [](int b, int s) { return std::abs(b - s); });
    case kExclusion:
      return Separable(backdrop, source, result, bytes, [](int b, int s) { return b + s - 2 * Mul(b, s); });
    case kHue:
    case kSaturation:
    case kColor:
    case kLuminosity:
      if (components >= 3) return NonSeparable(mode, backdrop, source, result, count, components);
      // A gray has neither hue nor saturation: only the luminosity can come from the source.
      memcpy(result, mode == kLuminosity ? source : backdrop, bytes);
      return;
    default:
      memcpy(result, source, bytes);
      return;
  }
}

}  // namespace

void BlendModeRow(int mode, const Byte* backdrop, const Byte* backdropAlpha, const Byte* source, bool solid,
                  Byte* result, int count, int components) {
  Byte block[kBlock * 4];
  for (int x = 0; x < count; x += kBlock) {
    int n = std::min(kBlock, count - x), bytes = n * components;
    const Byte* from = solid ? source : source + x * components;
    Blend(mode, backdrop + x * components, from, block, n, components);
    if (backdropAlpha) {
      for (int i = 0; i < n; ++i) {
        unsigned alpha = backdropAlpha[x + i];
        for (int c = i * components; c < (i + 1) * components; ++c)
          block[c] = static_cast<Byte>(Div255(from[c] * (255 - alpha) + block[c] * alpha));
      }
    }
    memcpy(result + x * components, block, bytes);
  }
}

}  // namespace REN
