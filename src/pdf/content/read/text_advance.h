// How far showing text moves the text position.
#pragma once

#include "bse/geometry.h"
#include "pdf/content/read/operand.h"

namespace PDF {

class CFont;

struct STextSpacing {
  double fontSize;
  double charSpacing;
  double wordSpacing;
  double horizontalScaling;  // a fraction
};

// Moves the text matrix over strings and the numbers between them.
void AdvanceText(BSE::CMatrix& textMatrix, const CFont& font, const STextSpacing& spacing, const COperand* elements,
                 int count);

}  // namespace PDF
