/*
 * Checks reading, seeking and length on two whole pixels and a broken one.
 */
#include "image/samples/channel_filter.h"

#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"

namespace PDF {
namespace {

TEST(ChannelFilter, DeliversWholePixelsOfTheChosenChannels) {
  CChannelFilter colors(BSE::MakeStream("rgbaRGBA12"), {true, true, true, false});
  EXPECT_EQ(BSE::ReadAll(colors, 2), "");
  EXPECT_EQ(BSE::ReadAll(colors, 4), "rgbRGB12");
  EXPECT_TRUE(colors.Seek(4));
  EXPECT_EQ(BSE::ReadAll(colors), "RGB12");
  // The two bytes of the broken pixel are read but not counted.
  EXPECT_EQ(colors.GetLength(), 6);
}

}  // namespace
}  // namespace PDF
