// How far the paint of a stroke can lie from its path.
#pragma once

#include <algorithm>
#include <numbers>

#include "bse/geometry.h"
#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF {

// In user space, for a line of the given width: square caps and miters reach beyond half of it.
inline double GetStrokeReach(const PDFDOC::CLineParameters& line, double width) {
  constexpr int MiterJoin = 0;
  return width / 2 * std::max(std::numbers::sqrt2, line.join == MiterJoin ? line.miterLimit : 0);
}

inline BSE::CRect Grow(const BSE::CRect& box, double by) {
  return BSE::CRect(box.x1 - by, box.y1 - by, box.x2 + by, box.y2 + by);
}

}  // namespace PDF
