// The place of a page, the graphics state, and paths.
#include <cmath>
#include <numbers>

#include "page_objects.h"

namespace {

// Builds small PDF documents in memory, renders them and checks the pixels, so every expectation
// is a colour at a place, a count of painted pixels or a comparison of two pictures. Places are
// counted from the lower left corner, with y upwards as in PDF, and the far edges of a counted
// area are left out. Options are set on a converter after a document is opened and before it is
// rendered. Many cases pair difficult content with a plain equivalent that must give the same
// picture. Extra objects handed to MakePages are numbered from 6, which is why resources refer to
// 6 0 R and 7 0 R.
constexpr SRGB Half{128, 128, 128};

// 200 x 100 points with a red mark in the lower left corner of the crop box, which is 160 x 80.
std::string MakeMarkedPage(int rotate) {
  return MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                  "<</Type/Page/Parent 2 0 R/Contents 4 0 R/MediaBox[0 0 200 100]/CropBox[20 10 180 90]"
                  "/TrimBox[20 10 120 60]/Rotate " +
                      std::to_string(rotate) + ">>",
                  MakeStream("0 0 1 rg 0 0 200 100 re f 1 0 0 rg 20 10 10 10 re f")});
}

// The mark starts in the lower left corner, so where it ends up tells the turn: at 90 degrees
// clockwise the 160 x 80 crop box becomes 80 x 160 and the mark's centre goes from 5, 5 to 5, 155.
// Mode 0 ignores Rotate, 1 follows it, 2 turns a wide page upright and 3 turns an upright page
// wide. Angles are taken modulo 360, so 450 acts as 90, while 45 and 359, being no multiples of
// 90, act as 0.
TEST(PagePlacement, RotationAndBoxDecideSizeAndCorner) {
  enum { Crop = 2, Media = 3, Trim = 4 };
  const struct {
    int rotate, mode, box, width, height, markX, markY;
  } cases[] = {
      {90, 0, Crop, 160, 80, 5, 5},    {90, 1, Crop, 80, 160, 5, 155}, {90, 2, Crop, 80, 160, 5, 155},
      {90, 3, Crop, 160, 80, 155, 75}, {0, 2, Crop, 80, 160, 75, 5},   {0, 3, Crop, 160, 80, 5, 5},
      {-90, 1, Crop, 80, 160, 75, 5},  {450, 1, Trim, 50, 100, 5, 95}, {180, 1, Media, 200, 100, 175, 85},
      {45, 1, Crop, 160, 80, 5, 5},    {45, 2, Crop, 80, 160, 75, 5},  {359, 1, Crop, 160, 80, 5, 5},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(testing::Message() << "Rotate " << test.rotate << " mode " << test.mode);
    CTestConverter converter;
    ASSERT_TRUE(converter.Open(MakeMarkedPage(test.rotate)));
    VorluxSetRotateMode(converter, test.mode);
    VorluxSetPageBoxType(converter, test.box);
    const CPicture page = converter.Render();
    EXPECT_EQ(page.width, test.width);
    EXPECT_EQ(page.height, test.height);
    EXPECT_THAT(page.At(test.markX, test.markY), IsColor(Red));
  }
}

// The sheet is 320 x 240 pixels and the crop box 160 x 80. Centring leaves (320 - 160) / 2 = 80 at
// the sides and (240 - 80) / 2 = 80 above and below. Fitting takes the smaller of 320 / 160 and
// 240 / 80, which is 2, so the page becomes 320 x 160 with 40 rows left free above and below.
TEST(PagePlacement, FittedOrCentredOnALargerSheet) {
  const auto render = [](bool fit, bool center) {
    CTestConverter converter;
    EXPECT_TRUE(converter.Open(MakeMarkedPage(0)));
    VorluxSetPageSize(converter, 320, 240);
    VorluxSetFitPage(converter, fit);
    VorluxSetCenter(converter, center);
    return converter.Render();
  };
  EXPECT_EQ(render(false, false).CountPainted(), 160 * 80);  // nothing outside the crop box
  EXPECT_EQ(render(false, true).CountPainted(80, 80, 240, 160), 160 * 80);
  EXPECT_EQ(render(true, true).CountPainted(0, 40, 320, 200), 320 * 160);
}

// At 720 dpi the 10000 x 5 points would need 100000 x 50 pixels. The width is held to 32768, a
// factor of 0.32768, and the height follows to 16.384, cut to 16. The box begins at x = 1000, so
// the red half from 6000 to 11000 must fill the columns from 16384 on.
TEST(PagePlacement, APageTooLargeForARasterShrinksWithItsResolution) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "1000 0 11000 5", "1 0 0 rg 6000 0 5000 5 re f")));
  VorluxSetDPI(converter, 720);
  const CPicture page = converter.Render();
  EXPECT_EQ(page.width, 32768);
  EXPECT_EQ(page.height, 16);
  // The width reported for a page that is only selected has to agree with that of the rendered
  // picture.
  EXPECT_TRUE(VorluxSetPage(converter, 1));
  EXPECT_EQ(VorluxGetBitmapWidth(converter), 32768);
  EXPECT_EQ(page.CountPainted(16384, 0, 32768, 16), page.CountPainted());
  EXPECT_EQ(page.CountPainted(), 16384 * 16);
  // The resolution is reported as reduced, about 235.9 dpi, so that pixels still convert to the
  // right number of points.
  EXPECT_NEAR(VorluxGetXDPI(converter), 720 * 0.32768, 0.01);
}

TEST(GraphicsState, TooManySavesAreKeptAndNoted) {
  constexpr int TooManySaves = 0x10;
  for (const int saves : {90, 120}) {
    // Each restore must undo exactly its own save, even at the deepest level. The innermost pair
    // moves up by 50 and is undone before the black square, which therefore lies at 50, 20. The
    // red square still has the shift of 50 to the right, and the blue one, after the last Q, has
    // none.
    const std::string content = "q 1 0 0 1 50 0 cm " + Repeated("q ", saves) + "q 1 0 0 1 0 50 cm Q 0 20 5 5 re f " +
                                Repeated("Q ", saves) + "1 0 0 rg 0 0 10 10 re f Q 0 0 1 rg 0 0 10 10 re f";
    CTestConverter converter;
    ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", content)));
    const CPicture page = converter.Render();
    EXPECT_THAT(page.At(52, 22), IsColor(Black));
    EXPECT_THAT(page.At(55, 5), IsColor(Red));
    EXPECT_THAT(page.At(5, 5), IsColor(Blue));
    // The deep nesting is drawn correctly in both cases; the flag only reports that the content
    // went beyond the usual depth.
    EXPECT_EQ(VorluxGetUnsupportedFeatures(converter), saves > 99 ? TooManySaves : 0);
  }
}

TEST(PaintPath, ARepeatedClipHeedsItsRuleAndTheClipBefore) {
  // Both triangles run the same way round, so W keeps the inner one while W* leaves a hole there.
  // This makes a mix-up of the two rules visible.
  const std::string rings = "0 0 m 99 0 l 50 99 l h 30 10 m 70 10 l 50 50 l h ", paint = " n 0 0 99 99 re f Q ";
  // White paint leaves no trace on the page, but the same path has by then been used as a clip
  // under both rules, once inside a 9 x 9 square. A clip that follows must not take over the rule
  // or the surrounding clip of these earlier uses.
  const std::string unseen = "1 g q " + rings + "W" + paint + "q 0 0 9 9 re W n " + rings + "W*" + paint + "0 g ";
  for (const std::string& clip : {rings + "W", rings + "W*", "0 0 40 40 re W n " + rings + "W"})
    EXPECT_EQ(RenderContent(unseen + "q " + clip + paint), RenderContent("q " + clip + paint)) << clip;
}

// The slanted strip is 0.8 wide, so its edge pixels are partly covered. Multiplying the coverage
// at each repetition would fade them: a half covered pixel would be left with 0.5 to the sixth,
// under 2 percent.
TEST(PaintPath, ARepeatedClipKeepsItsEdge) {
  const std::string strip = "10 10 m 10.8 10 l 90.8 70 l 90 70 l W n ", fill = "0 0 100 100 re f";
  EXPECT_EQ(RenderContent(Repeated(strip, 6) + fill), RenderContent(strip + fill));
}

// With fitting, a box from 10.4 to 50.5 grows to the whole pixels from 10 to 51, the same 41 x 41
// square that is drawn without options for comparison. The function has C1 0 and the default C0 of
// 0, so the shading is as black as the form.
TEST(PaintPath, GridFittingHoldsForTheBoxesOfFormsAndShadings) {
  const std::string box = "/BBox[10.4 10.4 50.5 50.5]";
  const std::string resources =
      "/XObject<</F 6 0 R>>/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[0 0 100 0]"
      "/Function<</FunctionType 2/Domain[0 1]/N 1/C1[0]>>" +
      box + ">>>>";
  for (const char* content : {"/F Do", "/S sh"}) {
    const std::string pdf =
        MakePages(1, "0 0 100 100", content, resources, "", {MakeStream("0 0 99 99 re f", "/Subtype/Form" + box)});
    EXPECT_EQ(RenderWithOptions(pdf, VORLUX_OPTION_FIT_LINES), RenderContent("10 10 41 41 re f")) << content;
  }
}

TEST(PaintPath, FillsStrokesAndClips) {
  // Maps 0 to 1 and 1 to 0, so red comes out as cyan. Applied twice it would give red again, which
  // is how the group case notices a second application.
  const std::string inverse = "<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>";
  // The last column lists probes of x, y and colour. An area of almost no height still gets a
  // quarter of a pixel's coverage: 255 * 0.75 is 191. Strips that touch must not each be widened
  // like that: five of 0.1 and one of 0.5 fill the row from 50 to 51 exactly once and give plain
  // black. In the rule with a hole, the inner rectangle has a negative height and so runs the
  // other way, which cancels the winding.
  ExpectPainted({
      {"even-odd", "10 10 80 80 re 30 30 40 40 re f*", "", {}, {{20, 20, Black}, {50, 50, White}}},
      {"even-odd clip",
       "10 10 80 80 re 30 30 40 40 re W* n 0 0 100 100 re f",
       "",
       {},
       {{20, 20, Black}, {50, 50, White}, {5, 5, White}}},
      {"nonzero", "10 10 80 80 re 30 30 40 40 re f", "", {}, {{50, 50, Black}}},
      {"hairline", "0 w 0 50.5 m 100 50.5 l S", "", {}, {{50, 50, Black}, {50, 49, White}, {50, 51, White}}},
      {"hairline, squeezed", ".01 0 0 10 0 0 cm 0 w 5050 1 m 5050 9 l S", "", {}, {{50, 50, Black}, {49, 50, White}}},
      {"fill without area", "10 50.5 80 0 re f", "", {}, {{50, 50, {191, 191, 191}}}},
      {"fills of hardly any area",
       "10 50.5 80 .02 re f 10 20.5 80 .02 re 20.5 10 0 60 re f",
       "",
       {},
       {{50, 50, {191, 191, 191}}, {50, 20, {191, 191, 191}}, {20, 40, {191, 191, 191}}}},
      {"strips of hardly any area, side by side",
       "10 50 80 .1 re 10 50.1 80 .1 re 10 50.2 80 .1 re 10 50.3 80 .1 re 10 50.4 80 .1 re 10 50.5 80 .5 re f*",
       "",
       {},
       {{50, 50, Black}}},
      {"a hole in a rule", "20 10 3 80 re 21 90 1 -80 re 50 10 .1 80 re f", "", {}, {{20, 50, Black}, {21, 50, White}}},
      {"the clip comes after the paint",
       "10 w 1 0 0 RG 20 20 60 60 re W S 0 0 1 rg 0 0 100 50 re f",
       "",
       {},
       {{17, 30, Red}, {30, 30, Blue}, {5, 5, White}}},
      {"stroke without fill opacity",
       "/G gs 10 w 1 0 0 RG 20 20 60 60 re B",
       "/ExtGState<</G<</ca 0>>>>",
       {},
       {{20, 50, Red}, {50, 50, White}}},
      {"transfer function",
       "/G gs 1 0 0 rg 0 0 50 50 re f",
       "/ExtGState<</G<</TR 6 0 R>>>>",
       {inverse},
       {{5, 5, {0, 255, 255}}}},
      {"transfer function applies once in a group",
       "/G gs /F Do",
       "/ExtGState<</G<</TR 6 0 R/BM/Multiply>>>>/XObject<</F 7 0 R>>",
       {inverse, MakeForm("1 0 0 rg 0 0 50 50 re f", "/Group<</S/Transparency>>")},
       {{5, 5, {0, 255, 255}}}},
  });
}

TEST(PaintPath, ACircleInUnitCoordinatesIsRound) {
  const CPicture page = RenderPDF(MakePages(1, "0 0 500 500",
                                            "500 0 0 500 0 0 cm .006 w .9 .5 m .9 .7209 .7209 .9 .5 .9 c "
                                            ".2791 .9 .1 .7209 .1 .5 c .1 .2791 .2791 .1 .5 .1 c "
                                            ".7209 .1 .9 .2791 .9 .5 c s"));
  for (int degrees = 0; degrees < 360; degrees += 7) {
    const double angle = degrees * std::numbers::pi / 180;
    EXPECT_THAT(page.At(250 + 200 * std::cos(angle), 250 + 200 * std::sin(angle)), IsColor(Black, 30)) << degrees;
  }
}

TEST(PaintPath, ATightCurveMakesNoSpikeButACornerOfCurvesKeepsItsTip) {
  // The dash of 90 is longer than the whole path, so it changes nothing visible but sends the
  // stroke through dashing.
  for (const std::string dash : {"", "[90 1] 0 d "}) {
    // The curve turns back on itself within half a point, far less than the line width of 20. A
    // mitre at such a turn would shoot out of the bar from 30 to 70 and 40 to 60, which the count
    // allows one pixel of margin.
    const CPicture page = RenderContent(dash + "20 w 30 50 m 50 50 l 50.1 50 49.7 50.05 49.8 50.05 c 70 50.05 l S");
    EXPECT_EQ(page.CountPainted(), page.CountPainted(29, 39, 71, 61)) << dash;
  }
  // Here the two curves really meet at an angle in 50, 50. Half the line width reaches only to x =
  // 55, so black at 58 can come only from the mitre.
  EXPECT_THAT(RenderContent("10 w 10 40 m 20 41 40 47 50 50 c 40 53 20 59 10 60 c S").At(58, 50), IsColor(Black));
}

// The 4999 extra points, from 20.012 to 79.988, all lie on the bottom side and add nothing to the
// shape. The picture must equal that of the plain square, both open with S and closed with s.
TEST(PaintPath, AStrokeOfThousandsOfSegmentsIsWhole) {
  std::string bottom = "6 w 20 20 m ";
  for (int i = 1; i < 5000; ++i) bottom += std::to_string(20 + i * 0.012) + " 20 l ";
  for (const std::string rest : {"80 20 l 80 80 l 20 80 l S", "80 20 l 80 80 l 20 80 l s"})
    EXPECT_EQ(RenderContent(bottom + rest), RenderContent("6 w 20 20 m " + rest)) << rest;
}

TEST(PaintPath, OptionsGiveWholePixels) {
  const std::string pdf =
      MakePages(1, "0 0 100 100", ".5 .5 10 10 re f 20.1 0 .1 10 re f 30.4 .4 m 40.4 .4 l 30.4 9 l f");
  // The square starts at 0.5, so column 0 is half covered and comes out as middle grey.
  EXPECT_THAT(RenderWithOptions(pdf, 0).At(0, 5), IsColor(Half));
  EXPECT_THAT(RenderWithOptions(pdf, VORLUX_OPTION_NO_ANTI_ALIASING).At(0, 5), IsColor(Black));
  const CPicture fitted = RenderWithOptions(pdf, VORLUX_OPTION_FIT_LINES);
  // From 0.5 to 10.5 the square touches 11 columns and 11 rows, and fitting fills all of them. The
  // area counted ends at 15 to keep the other shapes out.
  EXPECT_EQ(fitted.CountPainted(0, 0, 15, 15), 11 * 11);
  EXPECT_THAT(fitted.At(0, 0), IsColor(Black));
  EXPECT_THAT(fitted.At(20, 5), IsColor(Black));
  // The triangle is no line or box, so fitting lines leaves its edge smooth; it takes the polygon
  // option to fill the pixel.
  EXPECT_THAT(fitted.At(30, 4), testing::Not(IsColor(Black)));
  EXPECT_THAT(RenderWithOptions(pdf, VORLUX_OPTION_FIT_POLYGONS).At(30, 4), IsColor(Black));
}

TEST(PaintPath, FittedRulesAreEquallyWideHoweverTheyAreDrawn) {
  using CText = const std::string&;
  const struct {
    const char* name;
    std::string (*draw)(CText bottom, CText top);
    // Added after the last rule. The ways whose drawing text has no painting operator put it here,
    // so that all their rules are painted as one path.
    const char* end;
    // Pixels that one drawing adds to column 50. Frames and hollow shapes cross it twice, at the
    // bottom and at the top.
    int thickness;
  } ways[] = {
      {"strokes", [](CText y, CText) { return "20 " + y + " m 80 " + y + " l S "; }, "", 1},
      {"one stroke", [](CText y, CText) { return "20 " + y + " m 80 " + y + " l "; }, "S", 1},
      {"frames", [](CText y, CText) { return "20 " + y + " 60 4.6 re S "; }, "", 2},
      {"corners", [](CText y, CText top) { return "20 " + y + " m 80 " + y + " l 80 " + top + " l "; }, "S", 1},
      {"fills", [](CText y, CText) { return "20 " + y + " 60 1.4 re f "; }, "", 2},
      {"one fill", [](CText y, CText) { return "20 " + y + " 60 1.4 re "; }, "f", 2},
      {"thicker fills", [](CText y, CText) { return "20 " + y + " 60 1.6 re f "; }, "", 2},
      {"hollow fills", [](CText y, CText t) { return "20 " + y + " 60 6 re 21.4 " + t + " 57.2 -3.2 re f "; }, "", 4},
      {"even-odd fills", [](CText y, CText t) { return "20 " + y + " 60 6 re 21.4 " + t + " 57.2 -3.2 re f* "; }, "",
       4},
  };
  for (const auto& way : ways) {
    std::string content = "1.4 w ";
    // Steps of 12.87 from 5 give 7 rules, the last at 82.22, each at another fraction of a pixel.
    // A width that depended on this fraction would change the sum.
    for (double y = 5; y < 95; y += 12.87) content += way.draw(std::to_string(y), std::to_string(y + 4.6));
    const CPicture page = RenderWithOptions(MakePages(1, "0 0 100 100", content + way.end),
                                            VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES);
    EXPECT_EQ(page.CountPainted(50, 0, 51, 100), 7 * way.thickness) << way.name;
  }
}

TEST(PaintPath, FittedLinesOnTheEdgeOfWhatIsVisibleStayVisible) {
  constexpr int Fitted = VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES;
  const std::string resources = "/ExtGState<</A<</SA true>>>>/XObject<</F 6 0 R>>";
  // Moves the box through a whole pixel in tenths, since rounding could push a line out of its
  // clip at some fractions only.
  for (double place = 20; place < 21; place += 0.1) {
    const std::string corner = std::to_string(place) + ' ' + std::to_string(place), box = corner + " 30 40 re ";
    const std::string move = "1 0 0 1 " + corner + " cm ";
    // In each way the clip runs along the middle of the lines and cuts off their outer half: a box
    // clipped to itself, four separate lines with stroke adjustment, and a form whose BBox is its
    // own outline.
    for (const std::string& content :
         {box + "W n " + box + "S",
          move + "0 0 30 40 re W n /A gs 0 0 m 0 40 l S 30 0 m 30 40 l S 0 0 m 30 0 l S 0 40 m "
                 "30 40 l S",
          move + "/F Do"}) {
      const CPicture page =
          RenderWithOptions(MakePages(1, "0 0 100 100", content, resources, "",
                                      {MakeStream("0 0 30 40 re S", "/Subtype/Form/BBox[0 0 30 40]")}),
                            Fitted);
      // Row 40 crosses the left and right sides and column 35 the bottom and top, so 2 means that
      // both are there, each one pixel wide.
      EXPECT_EQ(page.CountPainted(0, 40, 100, 41), 2) << content;
      EXPECT_EQ(page.CountPainted(35, 0, 36, 100), 2) << content;
    }
  }
  const CPicture page = RenderWithOptions(MakePages(1, "0 0 60 50", "0 0 60 50 re S"), Fitted);
  // Two full rows of 60 and two columns of 48, as the corners already belong to the rows.
  EXPECT_EQ(page.CountPainted(), 2 * 60 + 2 * 48);
}

TEST(PaintPath, FittedBarsKeepTheirSpacesAndStripsLeaveNone) {
  std::string bars, strips, strokes = "3.3 w ";
  double end = 10;
  for (int i = 0; i < 16; ++i) {
    bars += std::to_string(10 + 4.4 * i) + " 10 2.2 50 re f ";
    strokes += std::to_string(10 + 3.3 * i) + " 30.2 m " + std::to_string(10 + 3.3 * i) + " 50 l S ";
    const double width = 0.8 + i % 5 * 0.37;
    strips += std::to_string(end) + " 10 " + std::to_string(width) + " 50 re f ";
    end += width;
  }
  const auto count = [](const std::string& content) {
    return RenderWithOptions(MakePages(1, "0 0 100 100", content),
                             VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES)
        .CountPainted(0, 40, 100, 41);
  };
  EXPECT_NEAR(count(bars), 16 * 2.2, 2);
  EXPECT_NEAR(count(strips), end - 10, 1);
  EXPECT_NEAR(count(strokes), 16 * 3.3, 1);
}

TEST(PaintPath, FittedStemsOfGlyphsKeepTheirWeight) {
  // Each is an l, 1.6 pixels wide, on a raster of its own.
  const std::string font =
      "<</Type/Font/Subtype/Type3/FontBBox[0 0 1 1]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 97/Widths[1]"
      "/Encoding<</Differences[97/l]>>/CharProcs<</l 7 0 R>>>>";
  const CPicture page =
      RenderWithOptions(MakePages(1, "0 0 100 100", "BT /F 10 Tf 10 10 Td (aaaaaaaa) Tj ET", "/Font<</F 6 0 R>>", "",
                                  {font, MakeStream("1 0 0 0 1 1 d1 .455 0 .16 .9 re f")}),
                        VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES);
  // At 10 points the stem is 9 pixels high and 1.6 wide; each of the 8 letters must get 2 full
  // columns, whatever place it has.
  EXPECT_EQ(page.CountPainted(), 9 * 8 * 2);
}

TEST(PopupNote, OpenOnesAreDrawnWhenAskedFor) {
  // Object 4 is a red square from 5 to 15 and object 5 its popup, which refer to each other.
  // Rotate 45 is ignored, so the same probe serves for it.
  const auto pdf = [](const std::string& open, const std::string& rotate = "0") {
    return MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[4 0 R 5 0 R]/Rotate " + rotate + ">>",
                    "<</Subtype/Square/Rect[5 5 15 15]/C[1 0 0]/Subj(Subject)/T(Author)/Contents(Words)/Popup 5 0 R>>",
                    "<</Subtype/Popup/Rect[50 30 190 90]/Parent 4 0 R/Open " + open + ">>"});
  };
  const CPicture page = RenderWithOptions(pdf("true"), VORLUX_OPTION_OPEN_NOTES);
  EXPECT_THAT(page.At(180, 80), IsColor({255, 21, 21}));  // title bar
  EXPECT_THAT(page.At(100, 30), IsColor({255, 31, 31}));  // frame
  EXPECT_GT(page.CountPainted(52, 54, 100, 65), 20);      // contents
  EXPECT_GT(page.CountPainted(25, 15, 40, 30), 10);       // the line to the annotation
  EXPECT_THAT(RenderWithOptions(pdf("true", "45"), VORLUX_OPTION_OPEN_NOTES).At(180, 80), IsColor({255, 21, 21}));
  // Counting starts at x = 20 to leave out the square annotation itself, which is drawn in any
  // case.
  EXPECT_EQ(RenderWithOptions(pdf("false"), VORLUX_OPTION_OPEN_NOTES).CountPainted(20, 0, 200, 100), 0);
  EXPECT_EQ(RenderWithOptions(pdf("true"), 0).CountPainted(20, 0, 200, 100), 0);
}

TEST(PaintForm, StampsAreHiddenOnlyWhileAskedFor) {
  CTestConverter converter;
  // PieceInfo refers to object 6, the form of 10 x 10, and not to object 7 of 20 x 20. Hiding thus
  // leaves 400 of the 500 pixels.
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", "/Stamp Do /Other Do", "/XObject<</Stamp 6 0 R/Other 7 0 R>>",
                                       "/PieceInfo<</Quill#20Mark#20AG<</Private<</Stamps<</A<</X 6 0 R>>>>>>>>>>",
                                       {MakeForm("0 0 10 10 re f"), MakeForm("50 50 20 20 re f")})));
  constexpr int HideStamps = 0x7FFFFFFF;
  ASSERT_TRUE(VorluxSetRenderingPropertyA(converter, HideStamps, "true"));
  EXPECT_EQ(converter.Render().CountPainted(), 400);
  // The same converter renders again, so the property must take effect on an open document in both
  // directions.
  ASSERT_TRUE(VorluxSetRenderingPropertyA(converter, HideStamps, "false"));
  EXPECT_EQ(converter.Render().CountPainted(), 500);
}

}  // namespace
