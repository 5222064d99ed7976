// Cubic curves as the quadratic ones of TrueType glyphs.
#pragma once

#include <vector>

#include "bse/geometry.h"

namespace PDF {

struct SQuadraticPoint {
  BSE::CPoint point;
  bool isOnCurve;
};

// Appends the points behind the curve's first one. They stay within a unit of it.
void ConvertCubicToQuadratic(const BSE::CPoint (&curve)[4], std::vector<SQuadraticPoint>& points);

}  // namespace PDF
