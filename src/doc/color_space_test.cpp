/*
 * Checks that 8-bit RGB survives the way to YCbCr and back, with no colour-management engine
 * given.
 */
#include "doc/color_space.h"

#include <gtest/gtest.h>

namespace DOC {
namespace {

TEST(ColorSpaceYCC, ColorsComeBack) {
  const unsigned char colors[] = {0, 0, 0, 255, 255, 255, 255, 0, 0, 10, 200, 90};
  unsigned char coded[12], back[12];
  CColorSpaceYCC::RGBToYCbCr(colors, coded, 4);
  // Byte 6 opens the third pixel: 0.299 * 255 = 76.2.
  EXPECT_EQ(coded[6], 76) << "the luminance of red";
  // A refusal leaves back unset, so stop here.
  ASSERT_TRUE(BSE::MakeObject<CColorSpaceYCC>(nullptr)->ConvertSamples(coded, back, 4, FormatRGB));
  // Both directions round to bytes, hence the tolerance.
  for (int i = 0; i < 12; ++i) EXPECT_NEAR(back[i], colors[i], 2) << i;
}

}  // namespace
}  // namespace DOC
