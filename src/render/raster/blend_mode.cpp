#include "render/raster/blend_mode.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>

namespace REN {
namespace {

// Separable modes: b is a component of the backdrop, s that of the source.

inline Byte HardLight(Byte b, Byte s) { return s < 128 ? Multiply(b, 2 * s) : Unite(b, 2 * s - 255); }

// What soft light brightens towards: a cubic for the darkest quarter, the square root for the rest.
constexpr std::array<Byte, 256> SoftLightCurve = [] {
  std::array<Byte, 256> curve{};
  for (int b = 0, root = 0; b < 256; ++b) {
    while ((root + 1) * (root + 1) <= b * 255) ++root;
    const double x = b / 255.0;
    curve[b] = static_cast<Byte>(b < 64 ? ((16 * x - 12) * x + 4) * b + 0.5 : root);
  }
  return curve;
}();

inline int SoftLight(Byte b, Byte s) {
  return s < 128 ? b - Multiply(255 - b, Multiply(255 - 2 * s, b)) : b + Multiply(SoftLightCurve[b] - b, 2 * s - 255);
}

// 255 * part / whole, at most 255; nothing of nothing is 0.
inline int Ratio(int part, int whole) {
  return std::min(static_cast<int>((float(part * 255) + 0.25f) / std::max(float(whole), 0.5f)), 255);
}

template <class Blend>
inline void BlendComponents(const Byte* __restrict backdrop, Byte* __restrict source, int bytes, Blend blend) {
  for (int i = 0; i < bytes; ++i) source[i] = static_cast<Byte>(blend(backdrop[i], source[i]));
}

// The other modes look at the first three components together.

using CTriple = std::array<int, 3>;

inline int Lowest(const CTriple& c) { return std::min({c[0], c[1], c[2]}); }
inline int Highest(const CTriple& c) { return std::max({c[0], c[1], c[2]}); }
inline int GetLuminosity(const CTriple& c) { return (77 * c[0] + 151 * c[1] + 28 * c[2] + 128) >> 8; }

// The colour with the luminosity of the model. What leaves the range is drawn towards the gray of that luminosity.
inline CTriple WithLuminosity(CTriple color, const CTriple& model) {
  const int gray = GetLuminosity(model), delta = gray - GetLuminosity(color);
  for (int& c : color) c += delta;
  const int low = Lowest(color), high = Highest(color);
  if (low < 0) {
    for (int& c : color) c = gray + (c - gray) * gray / (gray - low);
  } else if (high > 255) {
    for (int& c : color) c = gray + (c - gray) * (255 - gray) / (high - gray);
  }
  return color;
}

inline CTriple WithSaturation(CTriple color, const CTriple& model) {
  const int low = Lowest(color), range = Highest(color) - low, saturation = Highest(model) - Lowest(model);
  for (int& c : color) c = range ? (c - low) * saturation / range : 0;
  return color;
}

inline CTriple BlendTriple(int mode, const CTriple& b, const CTriple& s) {
  switch (mode) {
    case BlendHue:
      return WithLuminosity(WithSaturation(s, b), b);
    case BlendSaturation:
      return WithLuminosity(WithSaturation(b, s), b);
    case BlendColor:
      return WithLuminosity(s, b);
    default:
      return WithLuminosity(b, s);
  }
}

// Gray and black have neither hue nor saturation: they follow the colour that gives the luminosity.
void BlendColors(int mode, const Byte* b, Byte* s, int count, int components) {
  for (int i = 0; i < count; ++i, b += components, s += components) {
    if (components != 3 && mode != BlendLuminosity) s[components - 1] = b[components - 1];
    if (components == 1) continue;
    const CTriple result = BlendTriple(mode, {b[0], b[1], b[2]}, {s[0], s[1], s[2]});
    std::copy(result.begin(), result.end(), s);
  }
}

}  // namespace

REN_VECTORIZED void BlendRow(int mode, const Byte* backdrop, Byte* source, int count, int components) {
  auto each = [&](auto blend) { BlendComponents(backdrop, source, count * components, blend); };
  switch (mode) {
    case BlendMultiply:
      return each([](Byte b, Byte s) { return Multiply(b, s); });
    case BlendScreen:
      return each([](Byte b, Byte s) { return Unite(b, s); });
    case BlendOverlay:
      return each([](Byte b, Byte s) { return HardLight(s, b); });
    case BlendDarken:
      return each([](Byte b, Byte s) { return std::min(b, s); });
    case BlendLighten:
      return each([](Byte b, Byte s) { return std::max(b, s); });
    case BlendColorDodge:
      return each([](Byte b, Byte s) { return Ratio(b, 255 - s); });
    case BlendColorBurn:
      return each([](Byte b, Byte s) { return 255 - Ratio(255 - b, s); });
    case BlendHardLight:
      return each([](Byte b, Byte s) { return HardLight(b, s); });
    case BlendSoftLight:
      return each([](Byte b, Byte s) { return SoftLight(b, s); });
    case BlendDifference:
      return each([](Byte b, Byte s) { return std::abs(b - s); });
    case BlendExclusion:
      return each([](Byte b, Byte s) { return Div255(b * (255 - s) + s * (255 - b)); });
    case BlendHue:
    case BlendSaturation:
    case BlendColor:
    case BlendLuminosity:
      return BlendColors(mode, backdrop, source, count, components);
  }
}

}  // namespace REN
