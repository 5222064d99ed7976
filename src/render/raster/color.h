// A colour as a surface stores it.
#pragma once

namespace REN {

// Up to 32 components of 0 to 255.
struct SColor {
  SColor() = default;
  SColor(const unsigned char* bytes, int n) : count(Limit(n)) {
    for (int i = 0; i < count; ++i) value[i] = bytes[i];
  }
  SColor(const double* components, int n) : count(Limit(n)) {
    for (int i = 0; i < count; ++i) {
      double c = components[i];
      value[i] = c > 0 ? static_cast<unsigned char>((c < 1 ? c : 1) * 255 + 0.5) : 0;
    }
  }

  int count = 0;
  unsigned char value[32] = {};

private:
  static int Limit(int n) { return n < 0 ? 0 : n > 32 ? 32 : n; }
};

}  // namespace REN
