// Fonts whose glyphs are content streams of their own.
#pragma once

#include <string>
#include <unordered_map>

#include "font/pdf/simple_font.h"

namespace PDF {

class CType3Font : public CSimpleFont {
public:
  CType3Font(CDocument* document, const PDF::CObjectPtr& dictionary);

  EType GetFontType() const override { return Type3; }
  double GetGlyphScale() const override { return m_fontMatrix.a; }
  BSE::CMatrix GetFontMatrix() const override { return m_fontMatrix; }
  // The box around all that its glyphs paint, as the one that it states is often wrong; false when that is empty.
  // (pdf/content/read/char_proc_bbox_computer.cpp)
  bool GetFontBBox(BSE::CRect& box) const override;
  CStreamPtr GetCharProc(const char* glyphName) const override;

private:
  const BSE::CMatrix m_fontMatrix;
  mutable std::optional<BSE::CRect> m_box;
  mutable std::unordered_map<std::string, CStreamPtr> m_charProcs;  // the short ones, decoded
};

}  // namespace PDF
