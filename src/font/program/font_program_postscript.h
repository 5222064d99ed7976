// What Type 1 and CFF programs have in common: the same dictionary values, and glyphs that go by name.
#pragma once

#include <algorithm>

#include "font/program/font_program.h"

namespace CFF {
class CCFF;
}

namespace PDF {

class CFontProgramPostScript : public CFontProgram {
public:
  int GetFirstChar() override;
  int GetLastChar() override;

protected:
  // The glyph of each name, NoGlyph for none.
  std::vector<uint16_t> FindGlyphs(int count, const char* const* names);
  // The name in Unicode; it lives until the next call.
  const BSE::WChar* ConvertFontName(const char* name);
  // The font set as a file; empty when it can't be written.
  static FONT::CFontData WriteToMemory(CFF::CCFF& set);

private:
  bool IsEncoded(int code);

  BSE::WChar m_fontName[128] = {};
};

// Answers from the dictionary values of a font, which both kinds keep in fields of the same names.
template <class Font>
class CFontProgramWithDictionary : public CFontProgramPostScript {
public:
  bool IsCIDKeyed() const override { return GetFont().IsCIDKeyed(); }
  bool GetFontMatrix(double (&matrix)[6]) const override {
    std::ranges::copy(GetFont().FontMatrix, matrix);
    return true;
  }
  bool GetFontBBox(double (&box)[4]) const override {
    std::ranges::copy(GetFont().FontBBox, box);
    return true;
  }
  uint32_t GetFlags() const override {
    const Font& font = GetFont();
    return (font.IsCIDKeyed() ? Symbolic : Nonsymbolic) | (font.isFixedPitch ? FixedPitch : 0) |
           (font.ItalicAngle != 0 ? Italic : 0) | (font.ForceBold ? ForceBold : 0);
  }
  double GetItalicAngle() const override { return GetFont().ItalicAngle; }
  double GetAscent() const override {
    const Font& font = GetFont();
    double ascent = std::max(font.FontBBox[3], 0.0);
    for (int top = 3; top < font.BlueValues.count; top += 2) ascent = std::max(ascent, font.BlueValues[top]);
    return ascent;
  }
  double GetDescent() const override {
    const Font& font = GetFont();
    double descent = std::min(font.FontBBox[1], 0.0);
    for (int bottom = 0; bottom < font.OtherBlues.count; bottom += 2)
      descent = std::min(descent, font.OtherBlues[bottom]);
    return descent;
  }
  double GetStemV() const override { return GetFont().StdVW; }
  double GetStemH() const override { return GetFont().StdHW; }

protected:
  virtual const Font& GetFont() const = 0;
};

}  // namespace PDF
