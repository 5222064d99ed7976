// Pages that ask the rasterizer for too much, or for a great deal.
#include "page_objects.h"
#include "test_memory.h"

namespace {

TEST(RasterLimits, WildGeometryCostsOnlyItself) {
  const std::string resources = "/Shading<</A 6 0 R/R 7 0 R/M 8 0 R>>";
  const std::string colors = "/ColorSpace/DeviceGray/Function<</FunctionType 2/Domain[0 1]/N 1>>";
  for (const std::string& wild : {Huge, "-" + Huge, std::string("2000000000"), std::string("0.000000001")}) {
    // @ stands for the wild number, # for the same without its sign.
    auto fill = [&](std::string text) {
      // Ends because the wild numbers contain no @ themselves.
      for (size_t at; (at = text.find('@')) != std::string::npos;) text.replace(at, 1, wild);
      // Skips one character if there is a sign. Line width and miter limit use this form, as they
      // may not be negative. Just the first # is replaced, and no text has two.
      if (size_t at = text.find('#'); at != std::string::npos) text.replace(at, 1, wild.substr(wild[0] == '-'));
      return text;
    };
    // These become the objects 6 to 8. In the patch mesh the zero byte is the flag that starts a
    // new patch; it needs 12 points of two bytes and 4 colours of one, 28 of the 40 bytes of text.
    const std::vector<std::string> shadings = {
        fill("<</ShadingType 2/Coords[@ 0 5 @]/Extend[true true]" + colors + ">>"),
        fill("<</ShadingType 3/Coords[@ 0 @ 5 5 @]/Extend[true true]" + colors + ">>"),
        MakeStream(
            std::string(1, '\0') + "Anything will do for points and colours.",
            fill("/ShadingType 6/BitsPerFlag 8/BitsPerCoordinate 8/BitsPerComponent 8/Decode[-9 @ @ 9 0 @]" + colors))};
    for (const char* content : {
             "5 5 m @ 20 l 3 @ @ @ 20 40 c h B*",
             "5 5 m @ 20 l 3 @ l W n 0 0 99 99 re f",
             "@ 0 0 @ 0 0 cm @ @ @ @ @ 0 cm 0 0 m 1 1 l 1 0 l B",
             "1 J 1 j # w 5 5 m 50 50 l 5 50 l S",
             "# M 5 5 m 90 5 l 5 5.000001 l S",
             "[3 1] @ d 5 5 m @ 90 l S",
             "[@ 1 0] 2 d 0 0 m 90 90 l @ @ l s",
             "/A sh /R sh /M sh @ 1 0 @ 0 0 cm /A sh /R sh /M sh",
         }) {
      // The pair q and Q keeps the wild matrix, clip and dash away from the red square, which must
      // come out whole.
      const CPicture page = RenderContent("q " + fill(content) + " Q 1 0 0 rg 40 40 20 20 re f", resources, shadings);
      EXPECT_THAT(page.At(50, 50), IsColor(Red)) << content;
    }
  }
}

TEST(RasterLimits, SlowLargestPagesTakeMemoryOnlyWhereTheyArePainted) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 2384 3370", "1 g 0 0 2384 3370 re f 0 g 100 3300 2200 20 re f")));
  VorluxSetDPI(converter, 600);
  VorluxSetBitsPerPixel(converter, 1);
  // A peak does not fall again, so it is read before encoding and just the growth counts.
  const long before = GetPeakKilobytes();
  EXPECT_FALSE(converter.Encode(".tif").empty());
  // 3370 * 600 / 72 is 28083.3, rounded up.
  EXPECT_EQ(VorluxGetBitmapHeight(converter), 28084);
  EXPECT_LT(GetPeakKilobytes() - before, 400'000);  // the whole surface has 1.7 GB
}

}  // namespace
