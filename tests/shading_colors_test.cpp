// The colour that each type of shading has at a place.
#include "test_page.h"

namespace {

// A pixel is named by its lower left corner, with y going up, but its colour is that of its
// middle: a probe at 50 stands for 50.5.
struct SProbe {
  int x, y;
  SRGB color;
};

// The shading is object 6, and paints the page by "sh" and as a pattern.
void ExpectShading(const std::vector<std::string>& objects, const std::vector<SProbe>& probes) {
  // Either way the whole page is covered, so the same probes hold for both.
  for (const char* content : {"/S sh", "/Pattern cs /P scn 0 0 100 100 re f"}) {
    const CPicture page =
        RenderContent(content, "/Shading<</S 6 0 R>>/Pattern<</P<</PatternType 2/Shading 6 0 R>>>>", objects);
    for (const SProbe& probe : probes)
      EXPECT_THAT(page.At(probe.x, probe.y), IsColor(probe.color, 6))
          << content << " at " << probe.x << ", " << probe.y;
  }
}

const std::string RedToBlue = "/ColorSpace/DeviceRGB/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";
constexpr SRGB Purple{127, 0, 127};

// Coordinates in the data are those of the page.
std::string MakeMesh(int type, const std::vector<int>& data, const std::string& entries = "/ColorSpace/DeviceRGB") {
  // Each number becomes one byte, from 0 to 255, and Decode gives coordinates back unchanged.
  // Entries of the caller replace the default ones, so they must name a colour space.
  return MakeStream(std::string(data.begin(), data.end()),
                    "/ShadingType " + std::to_string(type) + entries +
                        "/BitsPerFlag 8/BitsPerCoordinate 8/BitsPerComponent 8/Decode[0 255 0 255 0 1 0 1 0 1 0 1]");
}

std::vector<int> operator+(std::vector<int> a, const std::vector<int>& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

// Flag and border of the square from (35, 35) to (65, 65), clockwise; its corners are red, green, blue and black.
const std::vector<int> Square = {0,  35, 35, 35, 45, 35, 55, 35, 65, 45, 65, 55, 65,
                                 65, 65, 65, 55, 65, 45, 65, 35, 55, 35, 45, 35};
const std::vector<int> Corners = {255, 0, 0, 0, 255, 0, 0, 0, 255, 0, 0, 0};

TEST(ShadingColors, FunctionBased) {
  // The matrix takes the domain to x from 10 to 90 and y from 0 to 50. The function adds blue 0,
  // so the middle gives (0.5, 0.25, 0).
  ExpectShading({"<</ShadingType 1/ColorSpace/DeviceRGB/Domain[0 1 0 0.5]/Matrix[80 0 0 100 10 0]/Function 7 0 R>>",
                 MakeStream("{0}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]")},
                {{10, 0, Black}, {50, 25, {128, 64, 0}}, {89, 49, {255, 127, 0}}, {9, 20, White}, {50, 50, White}});
}

TEST(ShadingColors, LargeFunctionBasedOnesKeepRampsAndEdges) {
  const CPicture page = RenderPDF(MakePages(
      1, "0 0 1000 1000", "/S sh", "/Shading<</S 6 0 R>>", "",
      {"<</ShadingType 1/ColorSpace/DeviceRGB/Matrix[1000 0 0 1000 0 0]/Function 7 0 R>>",
       MakeStream("{2 copy add 1.0035 gt {1} {0} ifelse}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]")}));
  // At the middle of a pixel the inputs add up to (x + y + 1) / 1000, which passes 1.0035 from x +
  // y = 1003 on; there blue sets in.
  for (int y = 490; y < 520; ++y)
    for (int x = 0; x < 1000; ++x)
      ASSERT_THAT(page.At(x, y), IsColor({x * 255 / 1000, y * 255 / 1000, x + y < 1003 ? 0 : 255})) << x << ", " << y;
}

TEST(ShadingColors, Axial) {
  // The start is extended as far as the box lets it, to x = 5; the end at 80 is not extended.
  ExpectShading({"<</ShadingType 2/Coords[20 0 80 0]/Extend[true false]/BBox[5 5 200 90]" + RedToBlue + ">>"},
                {{4, 50, White}, {5, 50, Red}, {50, 50, Purple}, {79, 50, Blue}, {80, 50, White}, {50, 90, White}});
}

TEST(ShadingColors, AnAxisFarLongerThanThePageKeepsItsDetail) {
  const std::string ramp = "<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[0 0 1]>>";
  // On the page t is 0.5 + x / 100000, so the bounds lie at x = 20 and 80. Encode holds the outer
  // functions at red and blue, and samples spread evenly over the axis would miss the ramp
  // between.
  ExpectShading({"<</ShadingType 2/ColorSpace/DeviceRGB/Coords[-50000 0 50000 0]/Function<</FunctionType 3/Domain[0 1]"
                 "/Bounds[.5002 .5008]/Encode[0 0 0 1 1 1]/Functions[" +
                 ramp + ramp + ramp + "]>>>>"},
                {{10, 50, Red}, {50, 50, Purple}, {90, 50, Blue}});
}

TEST(ShadingColors, AStepOnAnAxisOfSomePagesLiesWhereItIsPut) {
  const auto plain = [](const std::string& color) {
    return "<</FunctionType 2/Domain[0 1]/N 1/C0[" + color + "]/C1[" + color + "]>>";
  };
  // The bound lies at 0.15 * 2000 = 300, between the two probes.
  const std::string shading =
      "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 2000 0]/Function<</FunctionType 3/Domain[0 1]"
      "/Bounds[.15]/Encode[0 1 0 1]/Functions[" +
      plain("1 0 0") + plain("0 0 1") + "]>>>>";
  const CPicture page = RenderPDF(MakePages(1, "0 0 600 10", "/S sh", "/Shading<</S" + shading + ">>"));
  EXPECT_THAT(page.At(298, 5), IsColor(Red));
  EXPECT_THAT(page.At(301, 5), IsColor(Blue));
}

// Where circles overlap, the greatest t within the ends gives the colour. For those side by side,
// (85, 50) lies on the circles of t = 0.917 and 1.25; the second is beyond the end, so blue is
// 0.917 * 255 = 234.
TEST(ShadingColors, Radial) {
  auto radial = [](const std::string& entries) { return "<</ShadingType 3" + entries + RedToBlue + ">>"; };
  ExpectShading({radial("/Coords[50 50 10 50 50 41]")}, {{50, 50, White}, {75, 50, Purple}, {95, 50, White}});
  ExpectShading({radial("/Coords[50 50 0 50 50 30]/Extend[true true]")}, {{50, 50, Red}, {95, 50, Blue}});
  // Circles side by side: the later one is on top, unless it is beyond the end.
  ExpectShading({radial("/Coords[20.5 50.5 10 80.5 50.5 10]")},
                {{40, 50, Purple}, {85, 50, {21, 0, 234}}, {50, 62, White}, {5, 50, White}});
  // One circle touches the other from within.
  ExpectShading({radial("/Coords[30.5 50.5 10 50.5 50.5 30]/Extend[true true]")},
                {{60, 50, Purple}, {30, 50, Red}, {95, 95, Blue}, {10, 50, White}});
  // The cone ends at its tip.
  ExpectShading({radial("/Coords[40 50 5 80 50 15]/Extend[true false]")}, {{25, 50, Red}, {10, 50, White}});
}

TEST(ShadingColors, BackgroundShowsOnlyInPatterns) {
  const std::string background = "/Background[0 1 0]";
  for (const std::string& shading : {"<</ShadingType 2/Coords[35 0 65 0]" + background + RedToBlue + ">>",
                                     MakeMesh(6, Square + Corners, "/ColorSpace/DeviceRGB" + background)}) {
    const CPicture page =
        RenderContent("/Pattern cs /P scn 0 0 100 50 re f 0 50 100 50 re W n /S sh",
                      "/Shading<</S 6 0 R>>/Pattern<</P<</PatternType 2/Shading 6 0 R>>>>", {shading});
    // Both shadings leave x = 10 unpainted, so the pattern in the lower half shows the background
    // there, while "sh" in the upper half does not.
    EXPECT_THAT(page.At(10, 40), IsColor(Green));
    EXPECT_THAT(page.At(35, 35), IsColor(Red, 10));
    EXPECT_THAT(page.At(10, 60), IsColor(White));
  }
}

TEST(ShadingColors, FreeTrianglesShareSidesAndEndWithTheData) {
  // Flag 1 keeps the last two corners of the triangle before, flag 2 the first and the last. The
  // byte 9 is passed over alone, so the next vertex starts at the 1 after it. The centre of a
  // triangle has a third of each corner: green, blue and black give (0, 85, 85).
  ExpectShading(
      {MakeMesh(4, {0, 0,  0,  255, 0, 0, 0, 50,  0,  0,   255, 0, 0, 0, 50, 0, 0, 255,  //
                    9,                                                                   // no flag at all
                    1, 50, 50, 0,   0, 0, 2, 100, 50, 255, 0,   0, 1, 0, 100})},
      {{16, 16, {85, 85, 85}}, {33, 33, {0, 85, 85}}, {66, 33, {85, 85, 0}}, {90, 10, White}, {20, 70, White}});
}

TEST(ShadingColors, LatticeInterpolatesTheInputOfItsFunction) {
  const std::vector<int> rows = {0, 0, 0, 100, 0, 255, 0, 50, 0, 100, 50, 255, 0, 100, 0};
  const std::string square = "/ColorSpace/DeviceGray/Function<</FunctionType 2/Domain[0 1]/N 2>>";
  // In the middle t is 0.5 and its square 0.25, so gray is 64; mixing the grays of the corners
  // would give 128. The fifth vertex fills no row.
  ExpectShading({MakeMesh(5, rows, "/VerticesPerRow 2" + square)}, {{50, 25, {64, 64, 64}}, {10, 60, White}});
  for (const std::string count : {"1", "2147483647"})
    ExpectShading({MakeMesh(5, rows, "/VerticesPerRow " + count + square)}, {{50, 25, White}});
}

TEST(ShadingColors, PatchesContinueFromEachSide) {
  // A patch that continues takes four points and two colours from the one before, which leaves
  // eight points and two colours of three bytes.
  const std::vector<int> black(6, 0);
  const struct {
    std::vector<int> patch;
    SProbe probe;
  } cases[] = {
      {{1, 65, 75, 65, 85, 65, 95, 55, 95, 45, 95, 35, 95, 35, 85, 35, 75}, {40, 65, {0, 205, 46}}},
      {{2, 75, 35, 85, 35, 95, 35, 95, 45, 95, 55, 95, 65, 85, 65, 75, 65}, {65, 59, {0, 0, 205}}},
      {{3, 35, 25, 35, 15, 35, 5, 45, 5, 55, 5, 65, 5, 65, 15, 65, 25}, {40, 34, {205, 0, 0}}},
  };
  for (const auto& c : cases)
    ExpectShading({MakeMesh(6, Square + Corners + c.patch + black)},
                  {{50, 50, {60, 64, 68}}, c.probe, {20, 50, White}});
}

// Inner points a third of the way in leave the colours as they are without them. In the centre
// each of the four weighs 9/64, so the shift is 8 * 9/16 = 4.5.
TEST(ShadingColors, InnerPointsOfTensorPatchesMoveTheColors) {
  ExpectShading({MakeMesh(7, Square + std::vector{45, 45, 45, 55, 55, 55, 55, 45} + Corners)},
                {{50, 50, {60, 64, 68}}});
  // All four are 8 further right, which moves the centre by 9/16 of that.
  ExpectShading({MakeMesh(7, Square + std::vector{53, 45, 53, 55, 63, 55, 63, 45} + Corners)},
                {{54, 50, {62, 66, 66}}});
}

TEST(ShadingColors, MeshesInterpolateInTheirOwnColorSpace) {
  // The corner at x = 101 puts the half at 50.5, the middle of pixel 50, where cyan and black are
  // both 0.5. The square painted by "k" gives the colour to compare with.
  const CPicture page =
      RenderContent("/S sh 0.5 0 0 0.5 k 0 90 10 10 re f", "/Shading<</S 6 0 R>>",
                    {MakeMesh(4, {0, 0, 0, 255, 0, 0, 0, 0, 101, 0, 0, 0, 0, 255, 0, 0, 90, 255, 0, 0, 0},
                              "/ColorSpace/DeviceCMYK")});
  EXPECT_THAT(page.At(50, 10), IsColor(page.At(5, 95), 2));
}

// A corner takes 12 bits and 4 of padding, so three fill the 6 bytes.
TEST(ShadingColors, MeshDataNeedNotComeInWholeBytes) {
  // Each corner: a flag of 2 bits, x and y of 4, gray of 2, and padding.
  ExpectShading({MakeStream(std::string("\x00\x10\x3C\x10\x03\xD0", 6),
                            "/ShadingType 4/ColorSpace/DeviceGray/BitsPerFlag 2/BitsPerCoordinate 4/BitsPerComponent 2"
                            "/Decode[0 100 0 100 0 1]")},
                {{40, 40, {85, 85, 85}}, {60, 60, White}});
}

}  // namespace
