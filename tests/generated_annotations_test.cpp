// Annotations and form fields that bring no appearance.
#include "test_page.h"

namespace {

// A page of 100 x 100 points with one annotation at 20 40 80 60. Further objects have the numbers from 6 on.
std::string MakeBare(const std::string& annotation, const std::string& content = "", const std::string& catalog = "",
                     const std::vector<std::string>& more = {}) {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                      "<</Type/Pages/Count 1/Kids[3 0 R]/MediaBox[0 0 100 100]>>",
                                      "<</Type/Page/Parent 2 0 R/Annots[4 0 R]/Contents 5 0 R>>",
                                      "<</Rect[20 40 80 60]" + annotation + ">>", MakeStream(content)};
  objects.insert(objects.end(), more.begin(), more.end());
  return MakePDF(objects);
}

TEST(GeneratedAnnotations, AHighlightLeavesTheTextBlack) {
  const CPicture page = RenderPDF(MakeBare("/Subtype/Highlight", "0 0 50 100 re f"));
  EXPECT_THAT(page.At(30, 50), IsColor(Black));
  EXPECT_THAT(page.At(70, 50), IsColor({255, 255, 0}));
}

TEST(GeneratedAnnotations, MarkedTextAndInkAreFoundAlsoOutsideTheirRectangle) {
  EXPECT_EQ(RenderPDF(MakeBare("/Subtype/Ink/InkList[[1 4 9 4]]/BS<</W 2>>")).CountPainted(), 16);
  EXPECT_EQ(RenderPDF(MakeBare("/Subtype/Highlight/QuadPoints[0 9 9 9 0 0 9 0]")).CountPainted(), 81);
}

TEST(GeneratedAnnotations, ARectangleThatIsAMereAnchorCutsNothingOff) {
  for (const std::string entries : {"Highlight/QuadPoints[10 20 90 20 10 10 90 10]/Rect[9 14 11 16]",
                                    "PolyLine/Vertices[10 15 90 15]/BS<</W 4>>/Rect[50 50 50 50]"})
    EXPECT_THAT(RenderPDF(MakeBare("/C[1 0 0]/Subtype/" + entries)).At(70, 15), IsColor(Red)) << entries;
}

TEST(GeneratedAnnotations, AreAsTransparentAsTheySay) {
  const std::string quad = "/QuadPoints[0 100 100 100 0 10 100 10]";
  for (const std::string& entries :
       {std::string("Square/IC[1 0 0]"), std::string("Polygon/Vertices[0 0 99 0 50 99]/IC[1 0 0]"),
        std::string("Line/L[0 50 99 50]/BS<</W 8>>"), std::string("Ink/InkList[[0 50 99 50][50 0 50 99]]/BS<</W 8>>"),
        "StrikeOut" + quad, std::string("FreeText")})
    EXPECT_THAT(RenderPDF(MakeBare("/C[1 0 0]/CA 0.5/Subtype/" + entries, "0 0 1 rg 0 0 100 100 re f")).At(50, 50),
                IsColor({128, 0, 128}, 2))
        << entries;
}

TEST(GeneratedAnnotations, IconsAndStampsAreThere) {
  for (const char* entries : {"Text", "Text/Name/Comment/CA 0.5", "FileAttachment", "FileAttachment/Name/Tag",
                              "Stamp/Name/Approved", "Squiggly/C[0]/QuadPoints[20 60 80 60 20 40 80 40]"}) {
    const CPicture page = RenderPDF(MakeBare(std::string("/Subtype/") + entries));
    EXPECT_GT(page.CountPainted(20, 40, 80, 60), 100) << entries;
    EXPECT_EQ(page.CountPainted(20, 40, 80, 60), page.CountPainted()) << entries;
  }
}

TEST(GeneratedAnnotations, AFormMayAskForItsTextsToBeDrawnAnew) {
  const auto render = [](const std::string& type, const std::string& need) {
    // An unknown format action makes the result doubtful, not unwanted.
    return RenderPDF(MakeBare("/Subtype/Widget/FT/" + type + "/V(x)/MK<</BG[0 0 1]>>/AP<</N 6 0 R>>" +
                                  "/AA<</F<</S/JavaScript/JS(other())>>>>",
                              "", "/AcroForm<</NeedAppearances " + need + ">>",
                              {MakeStream("1 0 0 rg 0 0 1 1 re f", "/BBox[0 0 1 1]")}))
        .At(70, 50);
  };
  EXPECT_EQ(render("Tx", "true"), Blue);
  EXPECT_EQ(render("Tx", "false"), Red);
  EXPECT_EQ(render("Btn", "true"), Red);
}

TEST(GeneratedAnnotations, TextOutsideLatinGetsAFontThatHasIt) {
  const auto render = [](const std::string& unit) {
    return RenderPDF(MakeBare("/Subtype/Widget/FT/Tx/DA(/Helv 12 Tf)/V<FEFF" + unit + ">"));
  };
  // The Cyrillic letter that looks like an M.
  EXPECT_NEAR(render("041C").CountPainted(), render("004D").CountPainted(), 15);
  // The ligature "ffi" and the bullet that stands for missing characters.
  EXPECT_GT(render("FB03").CountPainted(), render("2022").CountPainted());
}

TEST(GeneratedAnnotations, SlowHostileOnesLeaveThePage) {
  std::string bomb = "<!DOCTYPE p[<!ENTITY e0 'aaaaaaaa'>";
  for (int i = 1; i < 10; ++i)
    bomb += "<!ENTITY e" + std::to_string(i) + " '" + Repeated("&e" + std::to_string(i - 1) + ";", 10) + "'>";
  const std::string quads = "/QuadPoints[" + Repeated("20 60 80 60 20 40 80 40 ", 100000) + "]";
  for (const std::string& entries : {"Square/C[" + Repeated("1 ", 1000) + "]/IC[" + Repeated("1 ", 1000) + "]",
                                     "Underline" + quads, "Squiggly" + quads, "FreeText/RC(" + bomb + "]><p>&e9;</p>)",
                                     "FreeText/RC(" + Repeated("<b>", 100000) + Repeated("</b>", 100000) + ")",
                                     "Widget/FT/Tx/Ff 4096/V(" + Repeated("many words ", 500000) + ")"})
    EXPECT_THAT(RenderPDF(MakeBare("/Subtype/" + entries, "0 0 9 9 re f")).At(5, 5), IsColor(Black))
        << entries.substr(0, 30);
}

}  // namespace
