// What Type 1 and CFF programs have in common: the same dictionary values, and glyphs that go by name.
#pragma once

#include <algorithm>

#include "font/base/dictionary_values.h"
#include "font/program/font_program.h"

namespace CFF {
class CCFF;
}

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

protected:
  virtual const FONT::SDictionaryValues& GetFont() const = 0;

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

}  // namespace PDF
