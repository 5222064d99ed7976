// What Type 1 and CFF programs have in common: the same dictionary values, and glyphs that go by name.
#pragma once

#include <algorithm>
#include <string>

#include "font/base/dictionary_values.h"
#include "font/program/font_program.h"

namespace PDF {

class CFontProgramPostScript : public CFontProgram {
public:
  int GetFirstChar() override;
  int GetLastChar() override;
  bool GetFontMatrix(double (&matrix)[6]) const override;
  bool GetFontBBox(double (&box)[4]) const override;
  uint32_t GetFlags() const override;
  double GetItalicAngle() const override { return GetFont().ItalicAngle; }
  double GetAscent() const override;
  double GetDescent() const override;
  double GetStemV() const override { return GetFont().StdVW; }
  double GetStemH() const override { return GetFont().StdHW; }
  std::vector<uint16_t> GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                            const CCharacterOf& characterOf) override;

  bool SetFlags(uint32_t flags) override;
  bool SetItalicAngle(double degrees) override { return Set(EditFont().ItalicAngle, degrees); }
  bool AddFontBBox(const double (&box)[4]) override;
  bool SetAscent(double ascent) override {
    return Set(EditFont().FontBBox[3], std::max(GetFont().FontBBox[3], ascent));
  }
  bool SetDescent(double descent) override {
    return Set(EditFont().FontBBox[1], std::min(GetFont().FontBBox[1], descent));
  }
  bool SetStemV(double width) override { return Set(EditFont().StdVW, width); }
  bool SetStemH(double width) override { return Set(EditFont().StdHW, width); }

protected:
  virtual const FONT::SDictionaryValues& GetFont() const = 0;
  // The values, to be changed: what was made of them for FreeType is dropped.
  virtual FONT::SDictionaryValues& EditFont() = 0;

  // The glyph of each name, NoGlyph for none.
  std::vector<uint16_t> FindGlyphs(int count, const char* const* names);
  // The name in Unicode; it lives until the next call.
  const BSE::WChar* ConvertFontName(const char* name);
  // The other way round, with "?" for what has no byte.
  static std::string EncodeFontName(const BSE::WChar* name);
  // The font set as a file; empty when it can't be written.
  static FONT::CFontData WriteToMemory(CFF::CCFF& set);

private:
  static constexpr size_t MaxNameLength = 127;

  static bool Set(double& field, double value) {
    field = value;
    return true;
  }
  bool IsEncoded(int code);

  BSE::WChar m_fontName[MaxNameLength + 1] = {};
};

}  // namespace PDF
