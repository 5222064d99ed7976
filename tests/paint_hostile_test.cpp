// Pages that are made to exhaust the painter: each must end soon, and what follows the trap must still be painted.
#include "page_objects.h"

namespace {

// Renders pages with endless recursion, exploding repetition or extreme numbers, and probes a mark
// that is painted afterwards. Trap encloses the content in q and Q, so its matrix, clip and masks
// are undone, and then fills the corner at 90, 90 in green; a painter that gives up on the page
// misses the probe at 95, 95. Chain and MakeType3 build what the traps need, and ExpectPainted
// renders them. The objects are numbered from 6 in list order, and the references in the strings
// depend on that.
SPaintCase Trap(const char* name, const std::string& content, const std::string& resources = "",
                const std::vector<std::string>& objects = {}) {
  return {name, "q " + content + " Q 0 1 0 rg 90 90 10 10 re f", resources, objects, {{95, 95, Green}}};
}

std::string MakeType3(const std::string& procedure) {
  // Code 97 is the letter a. Its width of 10 times the matrix's .1 advances by one font size. The
  // font has no resources of its own, so a glyph finds /T in those of the page and can show
  // itself.
  return "<</Type/Font/Subtype/Type3/FontMatrix[.1 0 0 .1 0 0]/FirstChar 97/LastChar 97/Widths[10]"
         "/Encoding<</Differences[97/a]>>/CharProcs<</a " +
         procedure + ">>>>";
}

// Forms that each show the next one.
SPaintCase Chain(const char* name, int length, const std::string& content) {
  std::vector<std::string> forms;
  // Form i is object 6 + i, and its own resources bind /F to 7 + i. The same content "/F Do"
  // therefore leads one form further each time.
  for (int i = 0; i < length; ++i)
    forms.push_back(MakeForm(content, "/Resources<</XObject<</F " + std::to_string(7 + i) + " 0 R>>>>"));
  forms.push_back(MakeForm("0 0 1 1 re f"));
  return Trap(name, "/F Do", "/XObject<</F 6 0 R>>", forms);
}

TEST(HostilePage, ThingsInsideThemselves) {
  // Four letters, each of which shows four more when the glyph calls this again: without a stop
  // the work grows as 4, 16, 64 as well as going ever deeper.
  const std::string show = " BT /T 10 Tf (aaaa) Tj ET", font = "/Font<</T 6 0 R>>";
  ExpectPainted({
      Trap("soft mask", "/M gs 0 0 50 50 re f", "/ExtGState<</M<</SMask<</S/Alpha/G 6 0 R>>>>>>",
           {MakeForm("/M gs 0 0 50 50 re f 9 9 50 50 re f", "/Group<</S/Transparency>>")}),
      Trap("glyph shape", show, font, {MakeType3("7 0 R"), MakeStream("10 0 0 0 9 9 d1 0 0 5 5 re f" + show)}),
      Trap("coloured glyph", show, font, {MakeType3("7 0 R"), MakeStream("10 0 d0 1 0 0 rg 0 0 5 5 re f" + show)}),
      Trap("pattern", FillWithP, PatternP,
           {MakeTiling(FillWithP + " " + FillWithP, "/BBox[0 0 20 20]/XStep 20/YStep 20/Resources 4 0 R")}),
      Chain("long chain of forms", 3000, "/F Do"),
  });
}

// Drawn in full, the last form would be painted 2^50 times, about 10^15.
TEST(HostilePage, FormsThatMultiply) { ExpectPainted({Chain("each shows the next twice", 50, "/F Do /F Do")}); }

TEST(HostilePage, WildNumbers) {
  const std::string everything = " 0 0 1 1 re B BT /F 1 Tf (a) Tj /T 1 Tf (a) Tj ET /I Do /G Do /S sh " + FillWithP;
  const std::string resources =
      PatternP +
      "/XObject<</I 7 0 R/G 8 0 R>>/Font<</T 9 0 R/F<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>"
      "/ExtGState<</M<</ca .5/SMask<</S/Alpha/G 8 0 R>>>>>>/Shading<</S<</ShadingType 3/ColorSpace/DeviceGray"
      "/Coords[0 0 0 1 1 1]/Function<</FunctionType 2/Domain[0 1]/N 1>>>>>>";
  // These become objects 6 to 10, and the resources above refer to them by number, so their order
  // matters.
  const std::vector<std::string> objects = {MakeTiling("0 0 1 1 re f", "/BBox[0 0 2 2]/XStep 2/YStep 2"),
                                            MakeImage(2, 1, "/ColorSpace/DeviceGray/BitsPerComponent 8", "00FF"),
                                            MakeForm(FillWithP, "/Group<</S/Transparency/K true>>"),
                                            MakeType3("10 0 R"), MakeStream("10 0 0 0 9 9 d1 0 0 5 5 re B")};
  const std::string scale = Huge + " 0 0 " + Huge + " 0 0 cm ";
  // Huge is 10^300, which a double still holds, but applied twice it gives 10^600 and overflows to
  // infinity. The matrices of zeros and of ones have determinant 0 and cannot be inverted. The
  // last one is extremely wide and flat.
  for (const std::string& matrix :
       {scale, scale + scale, Huge + " 1 -1 " + Huge + " 5 5 cm ", "1 0 0 1 " + Huge + " -" + Huge + " cm ",
        std::string("0 0 0 0 0 0 cm "), std::string("1 1 1 1 0 0 cm "), std::string("2000000000 0 0 .00001 0 9 cm ")}) {
    SCOPED_TRACE(matrix);
    ExpectPainted({Trap("plain", matrix + everything, resources, objects),
                   Trap("masked", matrix + "/M gs" + everything, resources, objects)});
  }
}

TEST(HostilePage, SizesOutOfProportion) {
  const auto tiling = [](const char* name, const std::string& entries) {
    return Trap(name, FillWithP, PatternP, {MakeTiling("0 0 1000 1000 re f", entries)});
  };
  const auto image = [](const char* name, int width, int height) {
    return Trap(name, "900000 0 0 900000 0 0 cm /I Do", "/XObject<</I 6 0 R>>",
                {MakeImage(width, height, "/ImageMask true", "0000")});
  };
  // Steps of .000001 would put 10^8 cells along each side of the page. 65536 * 65536 is 2^32,
  // which becomes 0 in 32 bits, and the images bring only two bytes of data. The dashed line has
  // two billion dashes, of which the page shows about fifty.
  ExpectPainted({
      tiling("tiny steps", "/BBox[0 0 1000 1000]/XStep .000001/YStep .000001"),
      tiling("huge steps", "/BBox[0 0 " + Huge + " 1]/XStep " + Huge + "/YStep 1"),
      tiling("flat cells", "/BBox[0 0 1000 1000]/XStep 1000/YStep 1000/Matrix[9999 0 0 .0000001 0 0]"),
      image("wide image", 2147483647, 2),
      image("large image", 65536, 65536),
      image("negative image", -5, -2147483647),
      Trap("dash phase", "[1 1] -" + Huge + " d 0 0 m 50 50 l S"),
      Trap("long dashed line", "[1 1] 0 d -2000000000 5 m 2000000000 5 l S"),
      Trap("many saves", Repeated("q ", 5000) + "0 0 5 5 re f " + Repeated("Q ", 5000)),
  });
}

TEST(HostilePage, GroupsInEightColorants) {
  const std::string group = "/Group<</S/Transparency/I true/CS[/DeviceN[/A/B/C/D/E/F/G/H]/DeviceGray 6 0 R]>>";
  const CPicture page = RenderPDF(MakePDF({
      "<</Type/Catalog/Pages 2 0 R>>",
      "<</Type/Pages/Count 1/Kids[3 0 R]>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Contents 4 0 R/Resources<</XObject<</F 5 0 R>>"
      "/ExtGState<</G<</ca .5>>>>>>" +
          group + ">>",
      MakeStream("/G gs /F Do"),
      MakeForm("1 0 0 rg 0 0 100 100 re f", group),
      MakeStream("{pop pop pop pop pop pop pop}", "/FunctionType 4/Range[0 1]/Domain[" + Repeated("0 1 ", 8) + "]"),
  }));
  // Red at half opacity over white. Had the colours passed through the group's gray alternate
  // space, no red could be left.
  EXPECT_THAT(page.At(50, 50), IsColor({255, 127, 127}));
}

}  // namespace
