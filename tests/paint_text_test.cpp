// Text from font programs and from Type 3 procedures.
#include "page_objects.h"

namespace {

// MakePages numbers the extra objects from 5 plus the count of pages, so on a single page the font
// handed over first becomes object 6.
const std::string Font = "/Font<</F 6 0 R>>";
const std::string Sans = "<</Type/Font/Subtype/Type1/BaseFont/Helvetica-Bold>>";

std::string MakeTextPage(const std::string& content) { return MakePages(1, "0 0 100 100", content, Font, "", {Sans}); }

TEST(PaintText, RenderingModes) {
  // At this size the stem of the letter covers the columns from 14 to 27.
  const auto letter = [](const char* name, int mode, std::vector<SPaintCase::SProbe> probes) {
    // The stroke is 4 wide and reaches 2 units to either side of the outline. With the stem's edge
    // at 14 it covers 12 to 16, so column 13 tells stroke from fill and column 21 lies clear of
    // it.
    const std::string text = "1 0 0 rg 0 0 1 RG 4 w BT /F 100 Tf 7 10 Td " + std::to_string(mode) + " Tr (I) Tj ET ";
    // The green bar is painted after ET, when a text clip of modes 4 and 7 has come into force. It
    // then shows inside the letter at 21 but not at 50, while mode 0 lets it cross the page.
    return SPaintCase{name, text + "0 1 0 rg 0 60 100 5 re f", Font, {Sans}, std::move(probes)};
  };
  ExpectPainted({
      letter("fill", 0, {{21, 40, Red}, {12, 40, White}, {50, 62, Green}}),
      letter("stroke", 1, {{21, 40, White}, {13, 40, Blue}}),
      letter("both", 2, {{21, 40, Red}, {13, 40, Blue}}),
      letter("invisible", 3, {{21, 40, White}}),
      letter("fill and clip", 4, {{21, 40, Red}, {21, 62, Green}, {50, 62, White}}),
      letter("clip", 7, {{21, 40, White}, {21, 62, Green}, {50, 62, White}}),
  });
}

TEST(PaintText, BitmapsAndOutlinesMeet) {
  // Counts the painted pixels of one letter at the given size.
  const auto count = [](int size) {
    const std::string content = "BT /F " + std::to_string(size) + " Tf 10 10 Td (R) Tj ET";
    return RenderPDF(MakePages(1, "0 0 300 300", content, Font, "", {Sans})).CountPainted();
  };
  // The area grows with the square of the size, here by (256/255)², or 0.8 %. The 3 % leave room
  // for differing edges, but not for a letter that is lost or drawn at another scale.
  EXPECT_NEAR(count(256), count(255), count(255) * 0.03);
}

TEST(PaintText, SmallGlyphsStandOnWholePixels) {
  const auto render = [](const std::string& place) { return RenderPDF(MakeTextPage("BT /F 12 Tf " + place + " ET")); };
  // 10.4 and 9.6 both round to 10, so the pictures must agree to the last sample.
  EXPECT_EQ(render("10 10 Td (a) Tj"), render("10.4 9.6 Td (a) Tj"));
  // The number in TJ moves back by 1000/1000 of the size 12, from 22 to 10, and the rise lifts the
  // baseline from 5 to 10. The letter ends up in the same place by another way.
  EXPECT_EQ(render("10 10 Td (a) Tj"), render("22 5 Td 5 Ts [1000 (a)] TJ"));
  EXPECT_EQ(render("/F .4 Tf 10 10 Td (a) Tj").CountPainted(), 0);
}

TEST(PaintText, OptionsDoNotLeakThroughTheGlyphsOfEarlierPages) {
  const std::string pdf = MakeTextPage("BT /F 13 Tf 10 10 Td (Example) Tj ET");
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(pdf));
  const CPicture usual = converter.Render();
  // One converter goes through the options in turn, so a glyph kept from the setting before would
  // make its picture differ from that of RenderWithOptions.
  for (const int options : {VORLUX_OPTION_NO_ANTI_ALIASING, VORLUX_OPTION_NO_HINTING}) {
    VorluxSetOptions2(converter, options);
    EXPECT_EQ(converter.Render(), RenderWithOptions(pdf, options));
  }
  const CPicture sharp = RenderWithOptions(pdf, VORLUX_OPTION_NO_ANTI_ALIASING);
  // The length 2 is needed because the zero byte would otherwise end the string. Any sample
  // besides 0 and 255 would be a smoothed edge.
  EXPECT_EQ(sharp.samples.find_first_not_of(std::string("\0\xFF", 2)), std::string::npos);
  EXPECT_GT(sharp.CountPainted(), 50);
  VorluxSetOptions2(converter, 0);
  // Size 13 is below a minimum of 14 and goes unhinted. A minimum of 13 still includes it, which
  // brings back the first picture.
  VorluxSetMinHintingSize(converter, 14);
  EXPECT_EQ(converter.Render(), RenderWithOptions(pdf, VORLUX_OPTION_NO_HINTING));
  VorluxSetMinHintingSize(converter, 13);
  EXPECT_EQ(converter.Render(), usual);
}

TEST(PaintText, HintsBeginAtTheSizeThatTheFontNames) {
  for (const int size : {7, 8}) {
    const std::string pdf = MakeTextPage("BT /F " + std::to_string(size) + " Tf 10 10 Td (Example) Tj ET");
    // At 7 hinting must change nothing, at 8 it must change something.
    EXPECT_EQ(RenderWithOptions(pdf, 0) == RenderWithOptions(pdf, VORLUX_OPTION_NO_HINTING), size < 8) << size;
  }
}

TEST(PaintText, VerticalWritingRunsDown) {
  const std::string font =
      "<</Type/Font/Subtype/Type0/BaseFont/Gothic/Encoding/UniJIS-UCS2-V/DescendantFonts[<</Type/Font/Subtype"
      "/CIDFontType0/BaseFont/Gothic/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 4>>>>]>>";
  // A glyph takes one em of 20 downwards and the 1000 adds another 20, so the two stand at about
  // 70 to 90 and 30 to 50, centred on x = 50.
  const CPicture page = RenderContent("BT /F 20 Tf 50 90 Td [<0048> 1000 <0048>] TJ ET", Font, {font});
  EXPECT_EQ(page.CountPainted(38, 70, 62, 92), page.CountPainted(0, 50, 100, 100));
  EXPECT_GT(page.CountPainted(38, 70, 62, 92), 0);
  EXPECT_GT(page.CountPainted(38, 28, 62, 50), 0);
}

// A font of the letter a alone, 20 units wide, shown in blue.
SPaintCase Type3(const char* name, const std::string& procedure, const std::string& text,
                 std::vector<SPaintCase::SProbe> probes) {
  // The matrix .1 times the size 10 makes a glyph unit one page unit. Code 98 is named b, but
  // CharProcs has no b. Both ends of the shading are the same green, so it paints green wherever
  // it is clipped to.
  return {name,
          "0 0 1 rg BT /F 10 Tf " + text + " ET",
          Font +
              "/Shading<</S<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 1 0]/Extend[true true]/Function"
              "<</FunctionType 2/Domain[0 1]/N 1/C0[0 1 0]/C1[0 1 0]>>>>>>",
          {"<</Type/Font/Subtype/Type3/FontBBox[0 0 0 0]/FontMatrix[.1 0 0 .1 0 0]/FirstChar 97/LastChar 98"
           "/Widths[20 20]/Encoding<</Differences[97/a/b]>>/CharProcs<</a 7 0 R>>>>",
           MakeStream(procedure)},
          std::move(probes)};
}

TEST(PaintText, Type3Glyphs) {
  const std::string shape = "20 0 0 0 10 10 d1 0 0 10 10 re f";
  // The turned matrix sends (x, y) to (50 - 2y, 50 + 2x), so the square covers 30 to 50 across and
  // 50 to 70 up. In the bitmap, hex 40 starts with the bits 0 and 1, and an image mask paints
  // where the bit is 0, hence the left half.
  ExpectPainted({
      Type3("shapes take the text's colour", shape, "(a) Tj 0 1 0 rg (a) Tj",
            {{5, 5, Blue}, {9, 9, Blue}, {10, 5, White}, {25, 5, Green}}),
      Type3("a missing procedure keeps its width", shape, "(ba) Tj", {{5, 5, White}, {25, 5, Blue}}),
      Type3("another direction", shape, "(a) Tj 0 2 -2 0 50 50 Tm (a) Tj", {{35, 65, Blue}, {55, 55, White}}),
      Type3("too large to be kept", shape, "/F 9000 Tf (a) Tj", {{95, 95, Blue}}),
      Type3("a wrong box cuts nothing", "20 0 0 0 1 1 d1 0 0 10 10 re f", "(a) Tj", {{5, 5, Blue}}),
      Type3("a hairline", "20 0 0 0 0 0 d1 0 w 0 5.5 m 10 5.5 l S", "(a) Tj", {{5, 5, Blue}}),
      Type3("a bitmap", "20 0 0 0 10 10 d1 10 0 0 10 0 0 cm BI /IM true /W 2 /H 1 /F /AHx ID 40> EI", "(a) Tj",
            {{2, 5, Blue}, {7, 5, White}}),
      Type3("colours of its own", "20 0 d0 1 0 0 rg 0 0 10 10 re f", "(aa) Tj", {{5, 5, Red}, {25, 5, Red}}),
      Type3("colours that it does not set", "20 0 d0 0 0 10 10 re f", "(a) Tj", {{5, 5, Blue}}),
      Type3("a shading", "20 0 d0 0 0 10 10 re W n /S sh", "(a) Tj", {{5, 5, Green}, {15, 5, White}}),
  });
}

}  // namespace
