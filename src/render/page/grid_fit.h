// Moves shapes in device space to whole pixels, so that they have sharp edges and neighbours meet without a seam.
#pragma once

#include "bse/geometry.h"

namespace REN {
class CPathStream;
}

namespace PDF {

enum class EGridFit {
  Covered,    // the pixels of which more than a quarter is covered along each axis
  EqualSize,  // corner and size are rounded apart, so that equal lines stay equal wherever they lie
  Outward,    // all pixels that are touched
};

// The result is at least one pixel wide and high.
BSE::CRect FitRect(const BSE::CRect& rect, EGridFit fit);

// Rewrites an upright rectangle, and with `polygons` also any other small figure of straight lines.
void FitPath(REN::CPathStream& path, EGridFit fit, bool polygons, bool evenOdd);

}  // namespace PDF
