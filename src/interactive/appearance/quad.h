// The quadrilaterals by which links and marked text say where the words are.
#pragma once

#include <span>
#include <vector>

#include "bse/geometry.h"

namespace PDF {

struct SQuad {
  // The quadrilateral for a reader who sees the page turned clockwise by so many degrees.
  SQuad AsSeen(int pageRotation) const;

  BSE::CPoint topStart, topEnd, bottomStart, bottomEnd;
};

// From groups of eight numbers, as seen from the lower left corner of a rectangle. Most files list the corners in the
// order above, some go round.
std::vector<SQuad> ReadQuads(std::span<const double> values, const BSE::CRect& rect);

}  // namespace PDF
