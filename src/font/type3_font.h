// Fonts whose glyphs are content streams of their own.
#pragma once

#include "font/simple_font.h"

namespace PDF {

class CType3Font : public CSimpleFont {
public:
  using CSimpleFont::CSimpleFont;

  int GetFontType() const override { return -1; }
  double GetGlyphScale() const override { return GetFontMatrix().a; }
  BSE::CMatrix GetFontMatrix() const override;
  // False for an empty box.
  bool GetFontBBox(BSE::CRect& box) const override;
  CStreamPtr GetCharProc(const char* glyphName) const override;
};

}  // namespace PDF
