// The part of the device for which something costly (a soft mask, a mesh, the cells of a pattern) has been drawn.
//
// Most such things are used once, for a small object, and no more of them is drawn than that needs. One that is asked
// for in place after place is drawn whole.
#pragma once

#include "bse/geometry.h"

namespace PDF {

inline BSE::CRect ToRect(const BSE::CIntRect& pixels) { return BSE::CRect(pixels.x1, pixels.y1, pixels.x2, pixels.y2); }

class CDrawnArea {
public:
  // False when the needed pixels have been drawn. Otherwise Get tells what to draw now.
  bool Renew(const BSE::CIntRect& needed, const BSE::CIntRect& everything) {
    if (m_count > 0 && m_area.Contains(needed)) return false;
    m_area = ++m_count > MostParts ? everything : needed;
    return true;
  }

  const BSE::CIntRect& Get() const { return m_area; }

private:
  static constexpr int MostParts = 3;

  BSE::CIntRect m_area;
  int m_count = 0;
};

}  // namespace PDF
