// The looks of a font in numbers, by which a substitute is compared with what a document asks for.
#pragma once

#include <cstdint>

namespace PDF {

class CFont;

// Bits of the first word of code pages. The library has a use of its own for 22 and 23, which fonts leave clear.
enum ECodePage : uint32_t {
  CodePageLatin = 1 << 0,
  CodePageCyrillic = 1 << 2,
  CodePageGreek = 1 << 3,
  CodePageTurkish = 1 << 4,
  CodePageHebrew = 1 << 5,
  CodePageBaltic = 1 << 7,
  CodePageThai = 1 << 16,
  CodePageJapanese = 1 << 17,
  CodePageSimplifiedChinese = 1 << 18,
  CodePageKorean = 1 << 19,
  CodePageTraditionalChinese = 1 << 20,
  CodePageKoreanJohab = 1 << 21,
  CodePageSymbol = 1 << 22,
  CodePageDingbats = 1 << 23,
};

// The cache files hold it byte for byte. Metrics are in 1/1000 em; 0 means unknown.
struct CFontCharacteristics {
  static constexpr double SemiboldWeight = 600;  // from here on a font is bold
  static constexpr double Unfit = 65000;

  uint32_t CodePageRange1 = 0, CodePageRange2 = 0;  // as in the OS/2 table
  double Ascent = 0, Descent = 0, XHeight = 0, CapHeight = 0;
  double AvgWidth = 600;
  double Weight = 400;
  double ItalicAngle = 0;
  bool IsBold = false, IsItalic = false, IsFixedPitch = false, IsSerif = false, IsScript = false, IsSymbolic = false;
  bool HasOldstyleClass = false, HasOtherClass = false;

  // What a font of a document asks for. Nothing for a null font.
  void SetFromFont(const CFont* font);
  // Whether it is a simple font of letters.
  static bool IsTextFont(const CFont& font);
  // Latin and the script of the font's character collection.
  static uint32_t GetCodePages(const CFont& font);
  bool HasCodePages(const CFontCharacteristics& requested) const;
  // How far this face is from what is asked for; Unfit and more means that it only serves when there is no other.
  double GetDistance(const CFontCharacteristics& requested) const;
};

}  // namespace PDF
