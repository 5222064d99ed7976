/*
 * Measures shown text by laying it out with a callback that does nothing, then moves the matrix to
 * the layout's end.
 */
#include "pdf/content/read/text_advance.h"

#include "pdf/content/read/text_layout.h"

namespace PDF {

void AdvanceText(BSE::CMatrix& matrix, const CFont& font, const STextSpacing& spacing, const COperand* elements,
                 int count) {
  CTextLayout layout(font, spacing);
  layout.Walk(elements, count, [](unsigned, double, double) {});
  matrix.Translate(layout.GetX(), layout.GetY());
}

}  // namespace PDF
