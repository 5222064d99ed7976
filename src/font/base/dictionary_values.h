// The numbers in the dictionaries of a PostScript font, which Type 1 and CFF programs have in common. The names are
// the keys of the dictionaries, the values their defaults.
#pragma once

#include <cstdint>

namespace FONT {

// An array of at most N numbers, as the hinting values of a font have them. What exceeds the capacity is dropped.
template <int N, class T = double>
struct SNumbers {
  T values[N] = {};
  int count = 0;

  bool Add(T value) {
    if (count >= N) return false;
    values[count++] = value;
    return true;
  }
  void Clear() { count = 0; }
  const T& operator[](int index) const { return values[index]; }
  T& operator[](int index) { return values[index]; }
  const T* begin() const { return values; }
  const T* end() const { return values + count; }
  static constexpr int Capacity = N;
};

struct SDictionaryValues {
  int32_t PaintType = 0;
  int32_t FontType = 1;
  double FontMatrix[6] = {0.001, 0, 0, 0.001, 0, 0};
  double FontBBox[4] = {};
  int32_t UniqueID = 0;
  int32_t UIDBase = 0;
  int32_t FID = 0;
  double StrokeWidth = 0;

  // FontInfo.
  double ItalicAngle = 0;
  bool isFixedPitch = false;
  double UnderlinePosition = -100;
  double UnderlineThickness = 50;

  // Private. The arrays hold absolute values.
  SNumbers<14> BlueValues;
  SNumbers<10> OtherBlues;
  SNumbers<14> FamilyBlues;
  SNumbers<10> FamilyOtherBlues;
  double BlueScale = 0.039625;
  int32_t BlueShift = 7;
  int32_t BlueFuzz = 1;
  double StdHW = 0;  // 0 means absent
  double StdVW = 0;
  SNumbers<12> StemSnapH;
  SNumbers<12> StemSnapV;
  bool ForceBold = false;
  int32_t LanguageGroup = 0;
  int32_t lenIV = 4;  // random bytes before each stored Type 1 program; below 0 programs are stored in clear
  double ExpansionFactor = 0.06;
};

}  // namespace FONT
