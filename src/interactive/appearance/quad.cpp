/*
 * Reads quadrilaterals into a fixed order of corners and reorders them for a turned page.
 */
#include "interactive/appearance/quad.h"

#include "interactive/appearance/polygon.h"

namespace PDF {

SQuad SQuad::AsSeen(int pageRotation) const {
  // Corners that were listed along the text run in the reader's direction already.
  const BSE::CPoint along = BSE::CMatrix()
                                .RotateDegrees(-BSE::NormalizeDegrees(pageRotation))
                                .Transform(topEnd.x - topStart.x, topEnd.y - topStart.y);
  // The text already runs mostly to the reader's right, so turning the corners again would be
  // wrong.
  if (along.x > std::fabs(along.y)) return *this;
  switch (BSE::NormalizeDegrees(pageRotation)) {
    case 90:
      return {bottomStart, topStart, bottomEnd, topEnd};
    case 180:
      return {bottomEnd, bottomStart, topEnd, topStart};
    case 270:
      return {topEnd, bottomEnd, topStart, bottomStart};
    default:
      return *this;
  }
}

std::vector<SQuad> ReadQuads(std::span<const double> values, const BSE::CRect& rect) {
  const std::vector<BSE::CPoint> points = GetPointsWithin(rect, values);
  std::vector<SQuad> quads;
  for (size_t i = 0; i + 4 <= points.size(); i += 4) {
    const BSE::CPoint a = points[i], b = points[i + 1], c = points[i + 2], d = points[i + 3];
    // Opposite directions of a to b and c to d mean that the corners go round. For 0 0, 10 0, 10
    // 5, 0 5, the last corner lies left of the first side, which is therefore the bottom, and d, c
    // become the top.
    const bool goesRound = (b.x - a.x) * (d.x - c.x) + (b.y - a.y) * (d.y - c.y) < 0;
    const bool turnsLeft = (b.x - a.x) * (d.y - a.y) > (b.y - a.y) * (d.x - a.x);
    quads.push_back(!goesRound ? SQuad{a, b, c, d} : turnsLeft ? SQuad{d, c, a, b} : SQuad{a, b, d, c});
  }
  return quads;
}

}  // namespace PDF
