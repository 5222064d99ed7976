// Shadings and tiling patterns.
#include "page_objects.h"

namespace {

// Renders pages painted with shadings and tiling patterns and compares single pixels with colours
// worked out from the geometry. The helpers build axial and mesh shadings as object text, which a
// test hands over as extra objects, numbered from 6, or writes directly into the resources.
// Gradients run from red to blue, so a colour also tells the position along them. Tiles are mostly
// a 10 x 10 square in a step of 20, so that a place's remainder by 20 tells whether it is painted.
std::string MakeAxial(const std::string& entries) {
  return "<</ShadingType 2/ColorSpace/DeviceRGB/Function" + RedToBlue + entries + ">>";
}

// The data are hexadecimal digits and the added > ends them. Decode maps coordinate bytes 0 to FF
// onto 0 to 100 points and colour bytes onto 0 to 1, so 55 stands for a third of the page and AA
// for two thirds.
std::string MakeMesh(int type, const std::string& entries, const std::string& data) {
  return MakeStream(data + ">",
                    "/Filter/ASCIIHexDecode/ColorSpace/DeviceRGB/BitsPerCoordinate 8/BitsPerComponent 8"
                    "/BitsPerFlag 8/Decode[0 100 0 100 0 1 0 1 0 1]/ShadingType " +
                        std::to_string(type) + entries);
}

TEST(PaintShading, EveryTypeAsPaintAndAsPattern) {
  // Flag 00 starts a new patch, and twelve control points follow around the page, beginning at the
  // lower left and going up the left side. The four corner colours keep that order: red twice at
  // the left, blue twice at the right. Type 7 puts four inner points between the two parts.
  const std::string border = "00 0000 0055 00AA 00FF 55FF AAFF FFFF FFAA FF55 FF00 AA00 5500";
  const std::string corners = "FF0000 FF0000 0000FF 0000FF";
  // All run from red at the left to blue at the right.
  const std::string shadings[] = {
      "<</ShadingType 1/ColorSpace/DeviceRGB/Matrix[100 0 0 100 0 0]/Function 7 0 R>>",
      MakeAxial("/Coords[0 0 100 0]/BBox[-32767 -32767 32767 32767]"),
      "<</ShadingType 3/ColorSpace/DeviceRGB/Coords[0 50 0 0 50 100]/Function" + RedToBlue + ">>",
      MakeMesh(4, "/BBox[-32767 -32767 32767 32767]", "00 0000 FF0000 00 00FF FF0000 00 FF00 0000FF 01 FFFF 0000FF"),
      MakeMesh(5, "/VerticesPerRow 2", "0000 FF0000 FF00 0000FF 00FF FF0000 FFFF 0000FF"),
      MakeMesh(6, "", border + corners),
      MakeMesh(7, "", border + "5555 55AA AAAA AA55" + corners),
  };
  // Drops y and turns x into 1 - x, 0, x, the same run from red to blue. It is object 7 and only
  // the shading of type 1 refers to it.
  const std::string function = MakeStream("{pop dup 1 exch sub exch 0 exch}",
                                          "/FunctionType 4/Domain[0 1 0 1]"
                                          "/Range[0 1 0 1 0 1]");
  // Ten separate fills with one pattern must continue a single gradient across the page; one that
  // began anew in each stripe would miss the probes.
  std::string inStripes = "/Pattern cs /P scn";
  for (int x = 0; x < 100; x += 10) inStripes += " " + std::to_string(x) + " 0 10 100 re f";
  for (const std::string& shading : shadings) {
    SCOPED_TRACE(shading);
    for (const std::string& content : {std::string("/S sh"), FillWithP, inStripes}) {
      // A quarter of the way the colour is about 255 * 0.745 = 190 red and 65 blue, taken at the
      // pixel's centre. The tolerance of 5 leaves room for the ways the types are approximated.
      ExpectPainted({{content.c_str(),
                      content,
                      "/Shading<</S 6 0 R>>/Pattern<</P<</PatternType 2/Shading 6 0 R>>>>",
                      {shading, function},
                      {{25, 50, {190, 0, 65}, 5}, {75, 50, {62, 0, 193}, 5}}}});
    }
  }
}

TEST(PaintShading, MeshesThinnerThanAPixelAreSeen) {
  // A sixth of a point high, it rises by half a point and never meets the centre of a pixel.
  const std::string strip = "00 0000 FF0000 00 FF80 FF0000 00 0028 0000FF 01 FFA8 0000FF";
  // The changed Decode squeezes y into 50.6 to 51.6, so the strip begins at 50.6 and ends at
  // 51.26. It passes between the centres 50.5 and 51.5, and a fill that tests centres alone would
  // paint nothing.
  const CPicture page =
      RenderContent("/S sh", "/Shading<</S 6 0 R>>",
                    {Replaced(MakeMesh(4, "", strip), "/Decode[0 100 0 100", "/Decode[0 100 50.6 51.6")});
  // Exactly one pixel in each column: the strip has no gaps, and it is not doubled where it moves
  // from row 50 to row 51.
  for (int x = 0; x < 100; ++x) EXPECT_EQ(page.CountPainted(x, 0, x + 1, 100), 1) << x;
}

TEST(PaintShading, BoxBackgroundAndUnknownType) {
  const std::string shading = MakeAxial("/Coords[40 0 60 0]/Background[0 1 0]/BBox[0 0 100 50]");
  const std::string both = "/Shading<</S 6 0 R>>/Pattern<</P<</PatternType 2/Shading 6 0 R>>>>";
  // A gradient wholly off the page shows only its extension: beyond 200 the page gets the start
  // colour red, and with -2 to -1 the end colour blue. The two patterns are written directly in
  // the resources, without object numbers, and must still be told apart.
  const auto pattern = [](const char* coords) {
    return "<</PatternType 2/Shading" + MakeAxial(std::string("/Extend[true true]/Coords") + coords) + ">>";
  };
  // Background fills what the gradient leaves free only when the shading is used as a pattern, and
  // even then not outside BBox, so 50, 70 stays white. A shading of unknown type is painted in
  // middle grey.
  ExpectPainted({
      {"sh has no background", "/S sh", both, {shading}, {{10, 10, White}, {50, 70, White}, {40, 10, Red, 10}}},
      {"a pattern has", FillWithP, both, {shading}, {{10, 10, Green}, {50, 70, White}}},
      {"unknown type", "/S sh", both, {"<</ShadingType 8>>"}, {{50, 50, {128, 128, 128}}}},
      {"two direct patterns",
       "/Pattern cs /A scn 0 0 50 100 re f /B scn 50 0 50 100 re f",
       "/Pattern<</A" + pattern("[200 0 201 0]") + "/B" + pattern("[-2 0 -1 0]") + ">>",
       {},
       {{25, 50, Red}, {75, 50, Blue}}},
  });
}

TEST(TilingPattern, CellsGapsAndOverlaps) {
  const auto tiling = [](const std::string& entries) { return MakeTiling("1 0 0 rg 0 0 10 10 re f", entries); };
  // With a step of 20, the place 45, 65 has remainders 5 and 5 and lies in a square, while 55 and
  // 75 have remainder 15 and lie in the gaps. Negative steps and boxes larger than the step must
  // give the same picture.
  const std::vector<SPaintCase::SProbe> squares = {{45, 65, Red}, {55, 65, White}, {45, 75, White}};
  // The probes of the turned pattern lie at or near corners of cells, such as 61, 33, ten steps
  // along the first axis, where a seam would show. A missing XStep gives middle grey. In the
  // blending case yellow multiplied by the cyan of the page gives green, so the tile must see what
  // lies beneath it.
  ExpectPainted({
      {"gaps", FillWithP, PatternP, {tiling("/BBox[0 0 10 10]/XStep 20/YStep 20")}, squares},
      {"negative steps", FillWithP, PatternP, {tiling("/BBox[0 0 20 20]/XStep -20/YStep -20")}, squares},
      {"overlapping boxes", FillWithP, PatternP, {tiling("/BBox[-35 -35 50 50]/XStep 20/YStep 20")}, squares},
      {"the box cuts", FillWithP, PatternP, {tiling("/BBox[0 0 5 5]/XStep 20/YStep 20")}, {{2, 2, Red}, {7, 7, White}}},
      {"a single cell",
       FillWithP,
       PatternP,
       {tiling("/BBox[0 0 32767 32767]/XStep 32767/YStep 32767")},
       {{5, 5, Red}, {9, 9, Red}, {10, 10, White}, {50, 50, White}}},
      {"turned and solid has no seams",
       FillWithP,
       PatternP,
       {tiling("/BBox[0 0 10 10]/XStep 10/YStep 10/Matrix[.61 .33 -.33 .61 0 0]")},
       {{6, 3, Red}, {30, 16, Red}, {61, 33, Red}, {27, 94, Red}}},
      {"no step", FillWithP, PatternP, {tiling("/BBox[0 0 10 10]/YStep 20")}, {{55, 55, {128, 128, 128}}}},
      {"uncoloured",
       "/C cs 0 0 1 /P scn 0 0 50 100 re f 0 1 0 /P scn 50 0 50 100 re f",
       PatternP + "/ColorSpace<</C[/Pattern/DeviceRGB]>>",
       {MakeTiling("0 0 10 10 re f", "/BBox[0 0 20 20]/XStep 20/YStep 20", 2)},
       {{5, 5, Blue}, {65, 5, Green}, {15, 5, White}}},
      {"blending with the page",
       "0 1 1 rg 0 0 50 100 re f " + FillWithP,
       PatternP,
       {MakeTiling("/M gs 1 1 0 rg 0 0 10 10 re f",
                   "/BBox[0 0 20 20]/XStep 20/YStep 20/Resources<</ExtGState<</M<</BM/Multiply>>>>>>")},
       {{5, 5, Green}, {65, 5, {255, 255, 0}}, {15, 5, {0, 255, 255}}}},
  });
}

// The form is 100 units wide and scaled to fill the cell, with red in its lower left corner and
// blue in its upper right. Around side, side the first cell ends in blue and the next one begins
// in red, so both the scale of the form and the step are checked.
TEST(TilingPattern, LargeCellsKeepTheirScaledForms) {
  for (const int side : {316, 1000}) {
    const std::string size = std::to_string(side), scale = std::to_string(side / 100.0);
    const CPicture page = RenderPDF(MakePages(1, "0 0 1300 1300", "/Pattern cs /P scn 0 0 1300 1300 re f", PatternP, "",
                                              {MakeTiling(scale + " 0 0 " + scale + " 0 0 cm /F Do",
                                                          "/BBox[0 0 " + size + " " + size + "]/XStep " + size +
                                                              "/YStep " + size + "/Resources<</XObject<</F 7 0 R>>>>"),
                                               MakeForm("1 0 0 rg 0 0 10 10 re f 0 0 1 rg 90 90 10 10 re f")}));
    EXPECT_THAT(page.At(side - 5, side - 5), IsColor(Blue)) << side;
    EXPECT_THAT(page.At(side + 5, side + 5), IsColor(Red)) << side;
    EXPECT_THAT(page.At(side / 2, side / 2), IsColor(White)) << side;
  }
}

// A pattern is anchored to the space of the page or form whose content chose it, and cm does not
// change that. The form is shifted by 10: a pattern inherited from the page keeps red at 25, while
// one chosen inside the form moves along and has red at 35. In the last case one pattern object is
// used in both spaces, so a tile placed for the first must not serve the second.
TEST(TilingPattern, LiesInTheSpaceOfTheContentThatChoseIt) {
  const std::string resources = PatternP + "/XObject<</F 7 0 R>>/ExtGState<</M<</BM/Multiply>>>>";
  const std::string stripes = MakeTiling("1 0 0 rg 0 0 10 20 re f", "/BBox[0 0 20 20]/XStep 20/YStep 20");
  const std::string shifted = "/Matrix[1 0 0 1 10 0]";
  const std::vector<SPaintCase::SProbe> asOnPage = {{25, 5, Red}, {35, 5, White}};
  ExpectPainted({
      {"cm does not move it", "1 0 0 1 10 0 cm " + FillWithP, resources, {stripes}, asOnPage},
      {"inherited by a form",
       "/Pattern cs /P scn /F Do",
       resources,
       {stripes, MakeForm("0 0 100 100 re f", shifted)},
       asOnPage},
      {"inherited and chosen again",
       "/Pattern cs /P scn /F Do",
       resources,
       {stripes, MakeForm(FillWithP, shifted)},
       {{25, 5, White}, {35, 5, Red}}},
      {"inherited by a group",
       "/M gs /Pattern cs /P scn /F Do",
       resources,
       {stripes, MakeForm("0 0 100 100 re f", shifted + "/Group<</S/Transparency>>")},
       asOnPage},
      {"chosen in a form, then again outside",
       "/F Do /Pattern cs /P scn 0 50 100 50 re f",
       resources,
       {stripes, MakeForm("/Pattern cs /P scn 0 0 100 50 re f", shifted)},
       {{25, 5, White}, {35, 5, Red}, {25, 55, Red}, {35, 55, White}}},
  });
}

TEST(TilingPattern, LargeCellsKeepTheirType3Text) {
  const CPicture page = RenderPDF(MakePages(
      1, "0 0 600 600", "/Pattern cs /P scn 0 0 600 600 re f", PatternP, "",
      {MakeTiling("BT /T 1 Tf (a) Tj ET", "/BBox[0 0 600 600]/XStep 600/YStep 600/Resources<</Font<</T 7 0 R>>>>"),
       "<</Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 97/Widths[1]"
       "/Encoding<</Differences[97/a]>>/CharProcs<</a 8 0 R>>>>",
       MakeStream("1 0 d0 0 0 100 100 re f")}));
  // The glyph is a square of 100 x 100 at font size 1, far wider than its stated width of 1, and
  // must arrive whole: 100 * 100 pixels.
  EXPECT_EQ(page.CountPainted(), 10000);
}

TEST(PaintShading, FineLinesOfAFunctionAreNotLost) {
  const std::string common = "/Domain[0 1 0 1]/Range[0 1]";
  for (const std::string& function :
       {MakeStream("{pop 10 mul dup floor sub .02 lt {0} {1} ifelse}", "/FunctionType 4" + common),
        MakeStream(Repeated("00" + Repeated("FF", 49), 10) + ">",
                   "/FunctionType 0/Size[500 1]/BitsPerSample 8/Filter/ASCIIHexDecode" + common)}) {
    const CPicture page = RenderPDF(
        MakePages(1, "0 0 1000 9", "/S sh",
                  "/Shading<</S<</ShadingType 1/ColorSpace/DeviceGray/Matrix[1000 0 0 1000 0 0]/Function 6 0 R>>>>", "",
                  {function}));
    // Looks within 5 pixels of each expected place, so a slight shift passes but a lost line does
    // not. The line at 0 is left out, as its window would reach off the page.
    for (int line = 1; line < 10; ++line) EXPECT_GT(page.CountPainted(100 * line - 5, 4, 100 * line + 5, 5), 0) << line;
  }
}

}  // namespace
