// Annotations that bring their own appearance.
#include "test_page.h"

namespace {

// Each test puts one annotation on a small generated page, renders it and reads pixels to learn
// whether, where and in what colour the annotation's own appearance was drawn. MakeAnnotated
// builds the page around the entries a test hands in. IsDrawn adds the red form as appearance and
// sets the converter's options before opening. The rectangle's centre, 40 50, is the pixel that
// tells drawn from not drawn.
constexpr int ForPrinting = 0x10, WithoutAnnotations = 0x100;

std::string MakeForm(const std::string& content, const std::string& entries = "") {
  return MakeStream(content, "/BBox[0 0 10 10]" + entries);
}

// A page of 100 x 100 points with one annotation at 20 40 60 60. The objects 5 and 6 are a red and a blue form, 7 is a
// layer that is off, and further ones follow.
std::string MakeAnnotated(const std::string& annotation, const std::vector<std::string>& more = {},
                          const std::string& page = "") {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[7 0 R]/D<</OFF[7 0 R]>>>>>>",
                                      "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 100 100]>>",
                                      "<</Type/Page/Parent 2 0 R/Annots[4 0 R]" + page + ">>",
                                      "<</Rect[20 40 60 60]" + annotation + ">>",
                                      MakeForm("1 0 0 rg -99 -99 999 999 re f"),
                                      MakeForm("0 0 1 rg 0 0 10 10 re f"),
                                      "<</Type/OCG>>"};
  // Extra objects follow the seven fixed ones, so the first is object 8 and the second 9. The
  // tests write these numbers into their references.
  objects.insert(objects.end(), more.begin(), more.end());
  return MakePDF(objects);
}

// The red form is all there is to see on the page, so the question for colour must give the same
// answer as the pixel.
bool IsDrawn(const std::string& annotation, int options) {
  CTestConverter converter;
  VorluxSetOptions2(converter, options);
  EXPECT_TRUE(converter.Open(MakeAnnotated(annotation + "/AP<</N 5 0 R>>")));
  const bool isDrawn = converter.Render().At(40, 50) == Red;
  EXPECT_EQ(VorluxHasColor(converter, 1), isDrawn) << annotation;
  return isDrawn;
}

TEST(Annotations, FlagsAndLayersDecideWhetherTheyAreDrawn) {
  constexpr int Hidden = 2, Print = 4, NoView = 32, ToggleNoView = 256;
  const struct {
    int flags;
    bool onScreen;
  } cases[] = {{0, true}, {NoView, false}, {ToggleNoView, true}, {NoView | ToggleNoView, true}};
  for (const auto& c : cases)
    for (int more : {0, Print, Hidden, Print | Hidden}) {
      const std::string annotation = "/Subtype/Stamp/F " + std::to_string(c.flags | more);
      EXPECT_EQ(IsDrawn(annotation, 0), c.onScreen && !(more & Hidden)) << annotation;
      // On paper only Print and Hidden count: flags 32 + 4 are not drawn on the screen but are
      // printed, while 4 + 2 appear nowhere.
      EXPECT_EQ(IsDrawn(annotation, ForPrinting), more == Print) << annotation;
    }
  // Flag 1 hides only annotations of a type the renderer does not know, so Movie is still drawn
  // and Unheard is not.
  EXPECT_TRUE(IsDrawn("/Subtype/Movie/F 1", 0));
  EXPECT_TRUE(IsDrawn("/Subtype/Unheard", 0));
  EXPECT_FALSE(IsDrawn("/Subtype/Unheard/F 1", 0));
  EXPECT_FALSE(IsDrawn("/Subtype/Stamp/OC 7 0 R", 0));
  EXPECT_FALSE(IsDrawn("/Subtype/Stamp", WithoutAnnotations));
}

TEST(Annotations, ButtonsShowTheirState) {
  // The dictionary in radio is left open, and each case that uses it closes it with its own ">>".
  const std::string states = "/AP<</N<</Yes 5 0 R/Off 6 0 R>>/D 6 0 R>>", radio = "/Parent<</FT/Btn/Ff 32768";
  // AS wins if it names a state that N has, otherwise V is tried. If neither fits, nothing is
  // drawn, except that a radio button falls back to Off, the blue form. A push button, flag 65536,
  // takes no state from V.
  const std::pair<std::string, SRGB> cases[] = {
      {"/FT/Btn/AS/Yes/V/Off", Red},    {"/FT/Btn/V/Yes", Red},       {"/FT/Btn/AS/On/V/Yes", Red},
      {"/FT/Btn/AS/On/V/Maybe", White}, {"/FT/Btn", White},           {"/FT/Btn/Ff 65536/V/Yes", White},
      {radio + "/V/Yes>>", Red},        {radio + "/V/Other>>", Blue}, {radio + "/V/Yes>>/AS/Off", Blue}};
  for (const auto& [entries, color] : cases)
    EXPECT_THAT(RenderPDF(MakeAnnotated("/Subtype/Widget" + states + entries)).At(40, 50), IsColor(color)) << entries;
}

TEST(Annotations, TheBoxOfTheFormFillsTheRectangle) {
  CPicture page = RenderPDF(MakeAnnotated("/Subtype/Stamp/AP<</N 5 0 R>>"));
  // Form 5 paints far beyond its box, so the count also shows that the box clips.
  EXPECT_EQ(page.CountPainted(), 40 * 20);
  EXPECT_EQ(page.CountPainted(20, 40, 60, 60), 40 * 20);

  // Turned to the left, the lower half of the form becomes the right one.
  page =
      RenderPDF(MakeAnnotated("/Subtype/Stamp/AP<</N 8 0 R>>", {MakeForm("0 0 10 5 re f", "/Matrix[0 3 -3 0 70 -7]")}));
  // The matrix takes the box to x 40 to 70 and y -7 to 23, and y 0 to 5 of the form to x 55 to 70.
  // Fitting those 30 x 30 units into 40 x 20 leaves the right half, x 40 to 60.
  EXPECT_EQ(page.CountPainted(), 20 * 20);
  EXPECT_EQ(page.CountPainted(40, 40, 60, 60), 20 * 20);
}

TEST(Annotations, SomeStayUprightOnATurnedPage) {
  // Only the upper left quarter of the form is painted. The corner of the rectangle is turned with the page.
  const struct {
    const char* angle;
    // At 90 degrees the corner 20 60 moves to 60, 100 - 20 = 80. The angle 2147483610 is 90 beyond
    // whole turns, and 100, no multiple of 90, counts as 0.
    int left, top;
  } cases[] = {{"0", 20, 60},   {"90", 60, 80},         {"180", 80, 40},
               {"-90", 40, 20}, {"2147483610", 60, 80}, {"100", 20, 60}};
  for (const auto& c : cases) {
    CPicture page = RenderPDF(MakeAnnotated("/Subtype/Text/F 16/AP<</N 8 0 R>>", {MakeForm("0 5 5 5 re f")},
                                            "/Rotate " + std::string(c.angle)));
    EXPECT_EQ(page.CountPainted(), 20 * 10) << c.angle;
    EXPECT_EQ(page.CountPainted(c.left, c.top - 10, c.left + 20, c.top), 20 * 10) << c.angle;
  }
}

TEST(Annotations, BlendWithThePageWhateverStateItsContentLeft) {
  // The page ends with two open q, a scale of 9 and a tiny clip. If any of it lasted, the
  // annotation would miss both pixels. Yellow multiplied with cyan gives green, and with white
  // stays yellow.
  CPicture page = RenderPDF(
      MakeAnnotated("/Subtype/Highlight/AP<</N 8 0 R>>",
                    {MakeForm("/M gs 1 1 0 rg 0 0 10 10 re f", "/Resources<</ExtGState<</M<</BM/Multiply>>>>>>"),
                     MakeStream("0 1 1 rg 0 0 40 100 re f q q 9 0 0 9 0 0 cm 0 0 1 1 re W n")},
                    "/Contents 9 0 R"));
  EXPECT_THAT(page.At(30, 50), IsColor(Green));
  EXPECT_THAT(page.At(50, 50), IsColor({255, 255, 0}));
}

TEST(Annotations, SlowHostileOnesAreDrawnAllTheSame) {
  std::vector<std::string> replies;
  // The replies are objects 8 to 100007, each answering the next, and the last points back to the
  // annotation, which closes the circle.
  for (int i = 0; i < 100000; ++i)
    replies.push_back("<</Subtype/Text/RT/Group/IRT" + Reference(i < 99999 ? 9 + i : 4) + ">>");
  const std::string appearance = "/AP<</N 5 0 R>>";
  for (const std::string& file :
       {MakeAnnotated("/Subtype/Text/IRT 8 0 R" + appearance, replies),
        MakeAnnotated("/Subtype/Square/C[" + Repeated("1 ", 1000) + "]" + appearance),
        MakeAnnotated("/Subtype/Widget/Parent 8 0 R/MaxLen 0/TI -2147483648" + appearance,
                      {"<</Parent 4 0 R/Kids[8 0 R 4 0 R]>>"}),
        MakeAnnotated("/Subtype/Highlight/F 16/QuadPoints[" + Repeated("1 2 3 4 5 6 7 8 ", 100000) + "]" + appearance,
                      {}, "/Rotate 2147483520")})
    EXPECT_THAT(RenderPDF(file).At(40, 50), IsColor(Red));
}

}  // namespace
