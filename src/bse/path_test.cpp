/*
 * Checks the exact vertices that path operators store.
 */
#include "bse/path.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(Path, SegmentsFindTheirStart) {
  CPath path;
  path.MoveTo(9, 9);
  path.MoveTo(0, 0);
  path.LineTo(10, 0);
  path.ClosePath();
  path.Bezier3To(1, 2, 3, 4, 20, 20);
  CPath expected;
  // 0x81 is a line with the closing flag; the move after it comes from the curve that follows the
  // close.
  for (CVertex v : {CVertex{0, 0, 0}, {10, 0, 0x81}, {0, 0, 0}, {1, 2, 3}, {3, 4, 3}, {20, 20, 3}})
    expected.AddPoint(v);
  EXPECT_EQ(expected, path);
}

TEST(Path, RectanglesKeepTheirCornersExactly) {
  // A corner computed as x1 + width would come out as 0 instead of 0.3.
  const CRect rect(-1e17, 0.1, 0.3, 0.7);
  CPath path;
  path.AddRect(rect);
  EXPECT_EQ(path.GetVertices()[2], (CVertex{0.3, 0.7, CVertex::Line}));
  EXPECT_EQ(path.GetVertices()[3].command, CVertex::Line | CVertex::Closes);
}

}  // namespace
}  // namespace BSE
