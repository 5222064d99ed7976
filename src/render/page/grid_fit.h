// Moves shapes in device space to whole pixels, so that they have sharp edges and neighbours meet without a seam.
#pragma once

#include "bse/geometry.h"

namespace REN {
class CPathStream;
}

namespace PDF {

enum class EGridFit {
  Covered,    // the pixels of which more than a quarter is covered along each axis
  EqualSize,  // corner and size are rounded apart, so that equal lines stay equal in length too
  Outward,    // all pixels that are touched
};

// The result is at least one pixel wide and high.
BSE::CRect FitRect(const BSE::CRect& rect, EGridFit fit);

// Rewrites an upright rectangle, and with `polygons` also any other small figure of straight lines.
void FitPath(REN::CPathStream& path, EGridFit fit, bool polygons, bool evenOdd);

// Does the same for what is filled, as Covered, and takes several narrow rectangles as well, and frames made of two.
// Rules of equal width stay equal wherever they lie. Narrow rectangles beside each other, such as the bars of a code,
// keep the spaces between them instead; so it remembers the last one.
class CFillFitter {
public:
  // From now on shapes belong to a glyph of this extent, up to a pixel or so. A bar that fills its whole width or
  // height is a stem, and is fitted as a rule.
  void SetGlyph(const BSE::CRect& glyph) { m_glyph = glyph; }

  void Fit(REN::CPathStream& path, bool polygons, bool evenOdd);

private:
  BSE::CRect FitRect(const BSE::CRect& rect, const BSE::CRect& next);

  BSE::CRect m_glyph, m_last, m_lastFitted;
  bool m_isAfterRule = false;
};

// What a stroke covers: its level and upright parts become equally wide, and still meet.
struct SStrokeFit {
  double uprightWidth, levelWidth;  // of upright and of level lines
  bool isMirrored;                  // the stroke was made in a space that the device mirrors
  bool keepsLength;                 // of a single line, so that equal ones stay equal in length too
  bool isDashed;                    // short lines that are not dashes may be the rows of a code
  BSE::CRect visible;               // whole pixels: a line that lies partly within them doesn't leave them
};
void FitStroke(REN::CPathStream& outline, const SStrokeFit& fit, bool polygons);

}  // namespace PDF
