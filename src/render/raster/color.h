// A colour as a surface stores it.
#pragma once

#include <algorithm>

namespace REN {

// From 0 to 1 to the nearest of 0 to 255; what is not a number gives 0.
inline unsigned char RoundToByte(double value) {
  return value > 0 ? static_cast<unsigned char>(std::min(value, 1.0) * 255 + 0.5) : 0;
}

// Components of 0 to 255.
struct SColor {
  static constexpr int MostValues = 32;

  SColor() = default;
  // From components of 0 to 1, rounded.
  SColor(const double* components, int n) : count(std::clamp(n, 0, MostValues)) {
    for (int i = 0; i < count; ++i) value[i] = RoundToByte(components[i]);
  }

  int count = 0;
  unsigned char value[MostValues] = {};
};

}  // namespace REN
