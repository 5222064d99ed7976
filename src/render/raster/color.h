// A colour as a surface stores it.
#pragma once

#include <algorithm>

namespace REN {

// Components of 0 to 255.
struct SColor {
  static constexpr int kMostValues = 32;

  SColor() = default;
  // From components of 0 to 1, rounded.
  SColor(const double* components, int n) : count(std::clamp(n, 0, kMostValues)) {
    for (int i = 0; i < count; ++i)
      value[i] = components[i] > 0 ? static_cast<unsigned char>(std::min(components[i], 1.0) * 255 + 0.5) : 0;
  }

  int count = 0;
  unsigned char value[kMostValues] = {};
};

}  // namespace REN
