// One operation that shows text, as the renderer's ways of painting glyphs receive it.
#pragma once

#include "bse/work_limit.h"
#include "pdf/content/read/text_layout.h"
#include "pdfdoc/interpreter/graphics_state.h"
#include "render/text/renderer_font.h"

namespace PDF {

inline CTextLayout MakeLayout(const PDFDOC::CTextParameters& text) {
  return CTextLayout(*text.font, {text.fontSize, text.charSpacing, text.wordSpacing, text.horizontalScaling});
}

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
    constexpr int GlyphWork = 20;
    MakeLayout(text).Walk(elements, count, [&](unsigned code, double x, double y) {
      if (BSE::CWorkLimit::Spend(GlyphWork)) glyph(code, x, y);
    });
  }
};

}  // namespace PDF
