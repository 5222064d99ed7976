// A colour value: up to 32 components whose meaning is given by the colour space it is used with.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>

namespace DOC {

class CColor {
public:
  static constexpr int MaxComponents = 32;

  CColor() = default;
  CColor(std::initializer_list<double> components) {
    for (double component : components) Add(component);
  }

  CColor& CopyFrom(const CColor& other) { return *this = other; }

  // The number of meaningful components; 0 means that no colour is set.
  int GetCount() const { return m_count; }
  // The only way to change the count: anything outside 0..32 is brought into that range.
  void SetCount(int count) { m_count = std::clamp(count, 0, MaxComponents); }
  bool IsSet() const { return m_count > 0; }
  void Clear() { m_count = 0; }
  // Appends a component; a colour that is full stays as it is.
  void Add(double component) {
    if (m_count < MaxComponents) m_components[m_count++] = component;
  }

  // All 32 components are always there, also those beyond the count.
  const double* GetComponents() const { return m_components; }
  double* GetComponents() { return m_components; }
  // An index outside 0..31 reads as 0 and ignores writes.
  double operator[](int index) const {
    return static_cast<unsigned>(index) < MaxComponents ? m_components[index] : 0.0;
  }
  void Set(int index, double value) {
    if (static_cast<unsigned>(index) < MaxComponents) m_components[index] = value;
  }

  // Equal counts and equal components; two unset colours are equal, a NaN component never is.
  bool operator==(const CColor& other) const {
    return m_count == other.m_count && std::equal(m_components, m_components + m_count, other.m_components);
  }

  // Packed RGB is 0x00BBGGRR.
  static constexpr uint32_t NoRGB = 0xFFFFFFFF;
  void SetRGB(uint32_t rgb);
  void SetGrayFromRGB(uint32_t rgb);
  // Packed CMYK is 0xCCMMYYKK.
  void SetCMYK(uint32_t cmyk);
  void SetCMYK(int c, int m, int y, int k);
  // One component gives a grey, three give RGB, any other count black.
  uint32_t GetRGB() const;
  uint32_t GetGrayAsRGB() const;
  // One component gives black ink only, four give CMYK, any other count no ink.
  uint32_t GetCMYK() const;

private:
  double m_components[MaxComponents] = {};
  int m_count = 0;
};

// A component brought into 0..1; what is not a number becomes 0.
inline double ToUnit(double value) { return value > 0.0 ? std::min(value, 1.0) : 0.0; }
// A component as a byte: truncated, and clamped so that a value just outside 0..1 never wraps.
inline unsigned char ToByte(double value) { return static_cast<unsigned char>(ToUnit(value) * 255.0); }

}  // namespace DOC
