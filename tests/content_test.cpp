// Content and colour as a caller sees them: engines, layers, faulty and hostile content, and the question for colour.
#include "bse/error_codes.h"
#include "bse/work_limit.h"
#include "doc/cms/lcms_profile.h"
#include "pdf/content/read/content_errors.h"
#include "test_files.h"
#include "test_page.h"

namespace {

// Small generated pages are rendered through the converter's interface, and the tests compare
// pixels, error codes and the answers of VorluxHasColor. Extra objects handed to MakePages or
// RenderContent are numbered from 6, which the resources and the objects themselves rely on when
// they refer to each other. Several tests paint something after the faulty part, so that the
// picture shows whether the page went on. The colour engine and the work limit are set for the
// whole process, so the tests that change them put them back.
const std::string Fill = " 0 0 100 100 re f ";

TEST(ColorEngines, EachGivesItsOwnCyan) {
  const CTestFolder folder;
  // The second line of the ink file is what pure cyan becomes: 0.2, 0.4 and 0.6 of 255 are 51, 102
  // and 153.
  const std::pair<std::string, SRGB> cases[] = {{"none", {0, 255, 255}},
                                                {"neugebauer", {0, 174, 239}},
                                                {folder.Write("inks", "1, 1, 1\n0.2, 0.4, 0.6\n"), {51, 102, 153}}};
  for (const auto& [engine, cyan] : cases) {
    VorluxSetCMSEngineA(engine.c_str());
    EXPECT_THAT(RenderContent("1 0 0 0 k" + Fill).At(50, 50), IsColor(cyan)) << engine;
  }
  // Null goes back to the usual engine, which the remaining checks and the later tests need.
  VorluxSetCMSEngineA(nullptr);
  EXPECT_THAT(RenderContent("0 0 0 0 k" + Fill).At(50, 50), IsColor(White, 0));
  EXPECT_THAT(RenderContent("0 1 1 0 k" + Fill).At(50, 50), IsColor({237, 28, 36}, 3));
}

TEST(Content, ALayerIsSwitchedThroughTheInterface) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", "/OC /L BDC 0 0 10 10 re f EMC 20 0 10 10 re f",
                                       "/Properties<</L 6 0 R>>", "/OCProperties<</OCGs[6 0 R]/D<</Order[6 0 R]>>>>",
                                       {"<</Type/OCG/Name(A)>>"})));
  EXPECT_EQ(converter.Render().CountPainted(), 200);
  // The document stays open, so the second rendering has to notice the switch and not repeat what
  // it found for the first.
  VorluxOcgSetVisible(VorluxGetOcg(converter, 0), 0);
  const CPicture page = converter.Render();
  EXPECT_EQ(page.CountPainted(), 100);
  EXPECT_EQ(page.At(25, 5), Black);
}

TEST(Content, AnXObjectOfAnotherKindCostsOnlyItself) {
  // The filling after Do proves that the page went on.
  EXPECT_EQ(RenderContent("/X Do" + Fill, "/XObject<</X 6 0 R>>", {MakeStream("", "/Subtype/PS")}).At(50, 50), Black);
}

TEST(Content, AFormFindsOnThePageWhatItsResourcesLack) {
  // Both forms have C but not Y. The first therefore has to take its own C, where 1 0 0 is red,
  // and yet find Y on the page. The second sets no colour and fills with the red it inherits.
  const std::string form = "/Subtype/Form/BBox[0 0 100 100]/Resources<</ColorSpace<</C/DeviceRGB>>>>";
  const CPicture page = RenderContent("/X Do", "/XObject<</X 6 0 R/Y 7 0 R>>/ColorSpace<</C/DeviceGray>>",
                                      {MakeStream("/C cs 1 0 0 sc /Y Do", form), MakeStream(Fill, form)});
  EXPECT_EQ(page.At(50, 50), Red);
}

TEST(Content, APageFindsAboveItWhatItsResourcesLack) {
  const std::string pdf =
      MakePages(1, "0 0 10 10", "/C cs 0 sc 0 0 10 10 re f", "/ColorSpace<</C[/Indexed/DeviceRGB 0<FF0000>]>>");
  // The page gets a ColorSpace dictionary of its own that is present but empty. The search must go
  // on for the single name and not stop at the first dictionary of that kind.
  EXPECT_THAT(RenderPDF(Replaced(pdf, "/Contents", "/Resources<</ColorSpace<<>>>>/Contents")).At(5, 5), IsColor(Red));
}

TEST(Content, APageIsAsLargeAsItsUnitSays) {
  const std::string pdf = MakePages(1, "0 0 10 20", "1 0 0 rg 0 0 5 5 re f");
  const CPicture page = RenderPDF(Replaced(pdf, "/Contents", "/UserUnit 4/Contents"));
  // With a unit of 4 the 10 x 20 page and its square of 5 must equal a 40 x 80 page with a square
  // of 20.
  EXPECT_EQ(page, RenderPDF(MakePages(1, "0 0 40 80", "1 0 0 rg 0 0 20 20 re f")));
  // A negative unit is ignored, as if there were none.
  EXPECT_EQ(RenderPDF(Replaced(pdf, "/Contents", "/UserUnit -4/Contents")), RenderPDF(pdf));
}

TEST(Content, DefaultColorSpacesStandForThoseOfTheDevice) {
  // The function turns a b c into a c b by exch and into c b a by the roll, so 1 0 0 arrives as 0
  // 0 1.
  const std::string swapping = "[/DeviceN[/A/B/C]/DeviceRGB 6 0 R]";  // red for blue
  const auto show = [](const std::string& content, const std::string& space) {
    const std::string image =
        "/Subtype/Image/Width 1/Height 1/BitsPerComponent 8/Filter/ASCIIHexDecode/ColorSpace/DeviceRGB";
    return RenderContent(
               content,
               "/ColorSpace<</DefaultRGB" + space +
                   ">>/XObject<</I 7 0 R/F 8 0 R>>/Shading<</S<</ShadingType 2"
                   "/ColorSpace/DeviceRGB/Coords[0 0 100 0]/Function<</FunctionType 2/Domain[0 1]/N 1/C0[1 0 0]/C1[1 0 "
                   "0]>>>>>>",
               {MakeStream("{exch 3 -1 roll}", "/FunctionType 4/Domain[0 1 0 1 0 1]/Range[0 1 0 1 0 1]"),
                MakeStream("FF0000>", image),
                MakeStream("/I Do", "/Subtype/Form/BBox[0 0 1 1]/Resources<</ColorSpace<</DefaultRGB/DeviceRGB>>>>")})
        .At(50, 50);
  };
  const std::string fill = "1 0 0 rg 0 0 100 100 re f", whole = "100 0 0 100 0 0 cm ";
  // The last of these draws the same image first in the form, where it is red, and then on the
  // page, where it must be blue. A picture kept from the first drawing would give the wrong
  // colour.
  for (const std::string& content : {fill, whole + "/I Do", std::string("/S sh"), whole + "/F Do /I Do"})
    EXPECT_THAT(show(content, swapping), IsColor(Blue)) << content;
  EXPECT_THAT(show(whole + "/I Do /F Do", swapping), IsColor(Red));
  // DeviceGray has one component where RGB needs three, so it cannot stand for it and is passed
  // over.
  EXPECT_THAT(show(fill, "/DeviceGray"), IsColor(Red));
}

TEST(Content, AnUnknownXObjectEndsThePageAndIsTheLastError) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", "0 0 10 10 re f /X Do" + Fill)));
  // What was painted before the error stays, 10 x 10, and the filling behind it is never reached.
  EXPECT_EQ(converter.Render().CountPainted(), 100);
  EXPECT_EQ(converter.GetRenderError(), PDF::UnknownXObject);
}

// Each form draws the next one so many times.
std::vector<std::string> MakeFormChain(int length, const std::string& content) {
  std::vector<std::string> forms;
  // Form i is object 6 + i and calls object 7 + i X. The last one has no content, so the object it
  // names, which does not exist, is never asked for.
  for (int i = 0; i < length; ++i)
    forms.push_back(MakeStream(i + 1 < length ? content : "", "/Subtype/Form/BBox[0 0 9 9]/Resources<</XObject<</X " +
                                                                  std::to_string(7 + i) + " 0 R>>>>"));
  return forms;
}

TEST(Content, NamesOfAnyLengthAreToldApart) {
  // The names differ only in their last character. The second is written with #42 in the
  // resources, which is a B, and must still match the plain spelling in the content.
  const std::string name(100000, 'N'), form = "/Subtype/Form/BBox[0 0 100 100]";
  const CPicture page =
      RenderContent("/" + name + "A Do /" + name + "B Do", "/XObject<</" + name + "A 6 0 R/" + name + "#42 7 0 R>>",
                    {MakeStream("0 0 9 9 re f", form), MakeStream("20 0 9 9 re f", form)});
  EXPECT_EQ(page.CountPainted(), 2 * 81);
}

TEST(Content, UnknownOperatorsArePassedOverOnlyBetweenBXAndEX) {
  // The inner BX EX must not end the outer section, so rl is still passed over. The second new
  // stands outside, ends the page and keeps the third square from being painted.
  const CPicture page = RenderContent("BX 1 (a) new 0 0 9 9 re f BX EX [2] rl 20 0 9 9 re f EX new 40 0 9 9 re f");
  EXPECT_EQ(page.CountPainted(), 2 * 81);
}

TEST(Content, WhatIsNestedTooDeeplyMakesThePageFail) {
  // The chain of 56 forms goes beyond the depth allowed, but the square after it is still painted.
  const std::string pdf = MakePages(1, "0 0 100 100", "/X Do 0 0 9 9 re f /Unknown Do", "/XObject<</X 6 0 R>>", "",
                                    MakeFormChain(56, "/X Do"));
  const CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(pdf));
  EXPECT_EQ(converter.Render().CountPainted(), 81);
  // The unknown name comes later and would otherwise be the last error. A failed task must not be
  // hidden by it.
  EXPECT_EQ(converter.GetRenderError(), BSE::Code::TaskFailed);
  // Nothing here sets a colour. When the search cannot finish, the answer is yes, and the error
  // code tells it from a real one.
  EXPECT_TRUE(VorluxHasColor(converter, 1));
  EXPECT_EQ(VorluxGetErrorCode(converter), BSE::Code::TaskFailed);
  // The conversion reports failure but still writes the picture, with everything that could be
  // painted.
  EXPECT_FALSE(VorluxConvertFileA(converter, folder.Write("in.pdf", pdf).c_str(), folder.Path("out.ppm").c_str(), ""));
  EXPECT_EQ(VorluxGetErrorCode(converter), BSE::Code::TaskFailed);
  EXPECT_EQ(CPicture::FromPPM(folder.Read("out.ppm")).CountPainted(), 81);
}

TEST(Content, HostileContentCostsOnlyItself) {
  // The trailing fill in inSpot makes the renderer use the colour space, and with it the function
  // in object 6.
  const std::string spot = "/ColorSpace<</C[/Separation/S/DeviceGray 6 0 R]>>", inSpot = "/C cs 0 0 9 9 re f";
  const struct {
    std::string content, resources;
    std::vector<std::string> objects;
  } cases[] = {
      {"/X Do", "/XObject<</X 6 0 R>>", MakeFormChain(2000, "/X Do")},
      {"/X Do", "/XObject<</X 6 0 R>>", MakeFormChain(45, "/X Do /X Do")},
      {inSpot, spot, {"<</FunctionType 3/Domain[0 1]/Functions[6 0 R 6 0 R]/Bounds[0.5]/Encode[0 1 0 1]>>"}},
      {inSpot, spot, {MakeStream("{{dup true exch if} dup true exch if}", "/FunctionType 4/Domain[0 1]/Range[0 1]")}},
      {inSpot,
       spot,
       {MakeStream("ab", "/FunctionType 0/Size[60000 60000]/BitsPerSample 8/Domain[0 1 0 1]/Range[0 1]")}},
      {inSpot,
       "/ColorSpace<</C 6 0 R>>",
       {"[/ICCBased 7 0 R]", MakeStream("", "/N 1/Alternate[/ICCBased 8 0 R]"),
        MakeStream("", "/N 1/Alternate 6 0 R")}},
      {"BI /W 100000/H 100000/BPC 8/CS/RGB ID abc EI", "", {}},
      {"BI /W 100000/H 100000/BPC 8/CS/RGB/F/AHx ID 61> EI", "", {}},
  };
  for (const auto& c : cases) {
    CTestConverter converter;
    ASSERT_TRUE(
        converter.Open(MakePages(1, "0 0 100 100", c.content + " 0 g 50 50 10 10 re f", c.resources, "", c.objects)));
    // The black square comes after the faulty part and must be there in every case.
    EXPECT_EQ(converter.Render().At(55, 55), Black) << c.content << c.objects.size();
    // The answer may be either one here. What counts is that the call comes back.
    VorluxHasColor(converter, 1);
  }
}

TEST(HasColor, AnswersFromTheContent) {
  // Gray and colour are told apart by the samples and not by the colour space: "aaabbb" makes two
  // gray RGB pixels, while the last of "aaabbc" has a blue that differs.
  const std::string image = "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace";
  const std::string resources =
      "/XObject<</Gray 6 0 R/Colored 7 0 R/Form 8 0 R/Self 9 0 R/Palette 12 0 R>>"
      "/Pattern<</Tiles 10 0 R/Shaded<</PatternType 2>>>>"
      "/ColorSpace<</Lab[/Lab<<>>]/Icc[/ICCBased 11 0 R]/Index[/Indexed[/ICCBased 11 0 R]1<808080FF0000>]"
      "/Spot[/Separation/S/DeviceCMYK<</FunctionType 2/Domain[0 1]/C0[0 0 0 0]/C1[0 1 0 0]/N 1>>]>>"
      "/Font<</Glyphs 13 0 R>>/ExtGState<</Glyphs<</Font[13 0 R 9]>>/Tint<</TR[14 0 R/Identity/Identity/Identity]>>"
      "/Same<</TR[14 0 R 14 0 R 14 0 R/Identity]>>>>";
  // The objects are numbered from 6. The form in 8 finds Colored only on the page, 9 draws itself,
  // and the image in 12 uses only the gray entry of a palette that also has red. Of the glyphs in
  // 15 to 17, a sets a colour of its own, b begins with d1, so that its colour operators do not
  // count, and c shows itself again.
  const std::vector<std::string> objects = {
      MakeStream("aaabbb", image + "/DeviceRGB"),
      MakeStream("aaabbc", image + "/DeviceRGB"),
      MakeStream("/Colored Do", "/Subtype/Form"),
      MakeStream("/Self Do", "/Subtype/Form"),
      MakeStream("0 1 0 rg", "/PatternType 1/PaintType 1"),
      MakeStream("", "/N 3"),
      MakeStream("\1\1", image + "[/Indexed/DeviceRGB 1<FF0000111111>]"),
      "<</Subtype/Type3/FontBBox[0 0 9 9]/CharProcs<</a 15 0 R/b 16 0 R/c 17 0 R>>"
      "/Encoding<</Differences[97/a/b/c]>>/FirstChar 97/LastChar 99/Widths[9 9 9]>>",
      "<</FunctionType 2/Domain[0 1]/N 2>>",
      MakeStream("9 0 d0 0 1 0 rg 0 0 9 9 re f"),
      MakeStream("9 0 0 0 9 9 d1 0 1 0 rg 0 0 9 9 re f"),
      MakeStream("9 0 d0 BI /W 8/H 1/IM true ID a EI BT /Glyphs 9 Tf (c) Tj ET")};
  // Equal parts of cyan, magenta and yellow count as gray. Transfer functions matter only if those
  // of the first three components differ. In the Lab image 80 decodes to 128 / 255 x 200 - 100,
  // about 0.4, and must still pass as gray, while 90 gives about 13 and is a colour.
  const std::pair<const char*, int> cases[] = {{"0 g BT /F 9 Tf (a) Tj ET", 0},
                                               {"1 0 0 rg", 1},
                                               {"0.2 0.2 0.2 0 k", 0},
                                               {"0 0 0.1 0 K", 1},
                                               {"/S sh", 1},
                                               {"/Lab cs 50 0 0 sc", 0},
                                               {"/Lab cs 50 0 1 sc", 1},
                                               {"/Icc cs 0.3 0.3 0.3 scn", 0},
                                               {"/Icc cs 0.3 0.3 0 scn", 1},
                                               {"/Index cs 0 sc", 0},
                                               {"/Index cs 1 sc", 1},
                                               {"/Spot cs 0 scn", 0},
                                               {"/Spot cs 1 scn", 1},
                                               {"/Gray Do /Gray Do /Palette Do /Self Do", 0},
                                               {"/Form Do", 1},
                                               {"/Self Do /Colored Do", 1},
                                               {"/Pattern cs /Tiles scn", 1},
                                               {"/Pattern CS /Shaded SCN", 1},
                                               {"BT /Glyphs 9 Tf (bc) Tj ET", 0},
                                               {"BT /Glyphs 9 Tf [(b) 9 (a)] TJ ET", 1},
                                               {"/Glyphs gs BT (a) Tj ET", 1},
                                               {"/Same gs", 0},
                                               {"/Tint gs", 1},
                                               {"BI /W 1/H 1/BPC 8/CS/Icc ID aaa EI", 0},
                                               {"BI /W 1/H 1/BPC 8/CS/Icc/F/AHx ID 010203> EI", 1},
                                               {"BI /W 1/H 1/BPC 8/CS/Lab/F/AHx ID 208080> EI", 0},
                                               {"BI /W 1/H 1/BPC 8/CS/Lab/F/AHx ID 208090> EI", 1},
                                               {"BI /W 1/H 1/BPC 1/CS/G ID a EI", 1}};
  for (const auto& [content, hasColor] : cases) {
    CTestConverter converter;
    ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", content, resources, "", objects)));
    // The second question must get the same answer as the first, whatever that one left behind.
    for (int asked = 0; asked < 2; ++asked) EXPECT_EQ(VorluxHasColor(converter, 1), hasColor) << content;
  }
}

TEST(HasColor, MayStopWithinAText) {
  CTestConverter converter;
  // The search can end at rg, while the text object is still open. This must not be taken for
  // faulty content.
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", "BT 1 0 0 rg ET")));
  EXPECT_TRUE(VorluxHasColor(converter, 1));
  EXPECT_EQ(VorluxGetErrorCode(converter), 0);
}

// Each is searched for its end, through all of the others.
TEST(HasColor, GivesUpOnVeryManyInlineImagesWithoutAnEnd) {
  // The limit is static and outlasts the converter, hence the usual value is set again at the end.
  BSE::CWorkLimit::SetSeconds(0.5);
  CTestConverter converter;
  ASSERT_TRUE(VorluxOpenA(converter, ProjectFile("tests/endless_inline_images.pdf").c_str(), nullptr));
  // As with forms nested too deeply, a search that is given up answers yes and leaves the error.
  EXPECT_TRUE(VorluxHasColor(converter, 1));
  EXPECT_EQ(VorluxGetErrorCode(converter), BSE::Code::TaskFailed);
  BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds);
}

TEST(Content, AProfileIsJudgedByItsColoursAndNotByItsName) {
  const std::string standard = DOC::ClcmsProfile::CreateSRGB().GetBytes();
  std::string swapped = standard;
  // Swapping the first letters of the two tags exchanges the primaries of red and green. The
  // description in the profile stays as it was, so whoever goes by the name would show red where
  // green is right.
  std::swap(swapped[standard.find("rXYZ")], swapped[standard.find("gXYZ")]);
  for (const auto& [profile, color] : {std::pair{standard, Red}, {swapped, Green}}) {
    const CPicture page = RenderContent("/C cs 1 0 0 scn 0 0 9 9 re f", "/ColorSpace<</C[/ICCBased 6 0 R]>>",
                                        {MakeStream(profile, "/N 3")});
    EXPECT_THAT(page.At(5, 5), IsColor(color, 3));
  }
}

}  // namespace
