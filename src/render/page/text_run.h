// One operation that shows text, as the renderer's ways of painting glyphs receive it.
#pragma once

#include "render/page/renderer_font.h"
#include "render/page/text_layout.h"

namespace PDF {

struct STextRun {
  const CImageRendererFont& font;
  const PDFDOC::CTextParameters& text;
  const COperand* elements;
  int count;
  const BSE::CMatrix& textMatrix;
  const PDFDOC::CPaintParameters* fill;  // null for what is not done
  const PDFDOC::CPaintParameters* stroke;
  const PDFDOC::CLineParameters& line;
  bool clips;

  // From the em of a glyph at (x, y) of text space to user space.
  BSE::CMatrix GetEmToUser(double x = 0, double y = 0) const {
    const BSE::CMatrix em(text.fontSize * text.horizontalScaling, 0, 0, text.fontSize, x, y + text.rise);
    return BSE::CMatrix(textMatrix).Concat(em);
  }

  // Calls glyph(code, x, y) with each glyph's place in text space.
  template <class Glyph>
  void ForEachGlyph(Glyph&& glyph) const {
    CTextLayout(text).Walk(elements, count, glyph);
  }
};

}  // namespace PDF
