/*
 * Pins results of the matrix, rectangle and quadrilateral arithmetic on figures small enough to
 * work out by hand. Matrix cases compare with == where the outcome must be exact, and with a
 * tolerance where an arbitrary angle comes in. Quadrilateral cases build a figure from a rectangle
 * and a matrix, then test points, boxes or other figures against it.
 */
#include "bse/geometry.h"

#include <gtest/gtest.h>
#include <cmath>

namespace BSE {
namespace {

TEST(Matrix, OrientationsAndPageTurns) {
  CMatrix matrix;
  for (int k = 1; k <= 8; ++k) {
    matrix.SetOrientation(k);
    EXPECT_EQ(k, matrix.GetOrientation());
  }
  // -270 is the same turn as 90: x' = y and y' = 600 - x. The orientation left by the loop must
  // not show in the result.
  matrix.SetPageRotation(-270, CRect(0, 0, 600, 800));
  EXPECT_EQ((CPoint{0, 600}), matrix.Transform(0, 0));
  EXPECT_EQ((CPoint{800, 0}), matrix.Transform(600, 800));
  matrix = CMatrix(2, 0, 0, 2, 0, 0);
  // Concat moves first, so the 10 is doubled to 20; Append moves last, so it stays 10.
  EXPECT_EQ(CMatrix(2, 0, 0, 2, 20, 0), CMatrix(matrix).Concat({1, 0, 0, 1, 10, 0}));
  EXPECT_EQ(CMatrix(2, 0, 0, 2, 10, 0), CMatrix(matrix).Append({1, 0, 0, 1, 10, 0}));
  EXPECT_FALSE(CMatrix(1, 2, 2, 4, 0, 0).Invert());
}

TEST(Quadrilateral, ContainsAndIntersects) {
  CMatrix turn;
  // The turn acts before the move, so the corners lie 7.07 from (5, 5) along the axes.
  turn.Translate(5, 5).Rotate(0.785398);
  CQuadrilateral diamond(CRect(-5, -5, 5, 5), turn);
  EXPECT_TRUE(diamond.ContainsPoint({5, 5}, 0));
  EXPECT_FALSE(diamond.ContainsPoint({0, 0.5}, 0.001));
  // The boxes overlap, but the corner (0.5, 0.5) is 4.5 + 4.5 = 9 away from the centre, more than
  // 7.07, so only a slanted edge separates the two.
  EXPECT_FALSE(diamond.Intersects(CQuadrilateral(CRect(-2, -2, 0.5, 0.5))));
  EXPECT_TRUE(diamond.Intersects(CQuadrilateral(CRect(-2, -2, 4, 4))));
}

TEST(Matrix, InvertsAndTurnsExactly) {
  CMatrix matrix(2, 0, 0, 4, 10, 20);
  EXPECT_TRUE(matrix.Invert());
  EXPECT_EQ(matrix, CMatrix(0.5, 0, 0, 0.25, -5, -5));
  CRect rect(0, 0, 2, 1);
  CMatrix().RotateDegrees(-270).TransformRect(rect);
  EXPECT_EQ(rect, CRect(-1, 0, 0, 2));
  EXPECT_NEAR(CMatrix().Rotate(2.5).GetRotation(), 2.5, 1e-12);
}

TEST(IntRect, HasAWidthWhateverTheCoordinates) {
  EXPECT_EQ(CIntRect::Around(CRect(0.2, -0.7, 9.1, 4)), (CIntRect{0, -1, 10, 4}));
  EXPECT_GT(CIntRect::Around(CRect(-INFINITY, -1e300, INFINITY, 1e300)).GetWidth(), 0);
}

TEST(Quadrilateral, SnapsOutwardAroundItself) {
  for (const CMatrix& matrix : {CMatrix(1, 0, 0, 1, 0.3, -0.6), CMatrix(1, 1, -1, 1, 0.5, 0.5)}) {
    const CQuadrilateral before(CRect(0, 0, 10, 10), matrix);
    CQuadrilateral after = before;
    after.SnapOutward();
    const CRect& box = before.GetBox();
    EXPECT_EQ(after.GetBox(), CRect(std::floor(box.x1), std::floor(box.y1), std::ceil(box.x2), std::ceil(box.y2)));
    EXPECT_TRUE(after.ContainsQuadrilateral(&before.GetPoint(0), 0.5));
    EXPECT_FALSE(before.ContainsQuadrilateral(&after.GetPoint(0), 0.1));
  }
  int width, height;
  // Lengths 20 and 30 that start at half a pixel touch 21 and 31 pixels.
  EXPECT_TRUE(CMatrix(0, 2, -3, 0, 0.5, 0.5).GetPixelSize(CRect(0, 0, 10, 10), width, height));
  EXPECT_EQ(std::pair(width, height), std::pair(21, 31));
}

}  // namespace
}  // namespace BSE
