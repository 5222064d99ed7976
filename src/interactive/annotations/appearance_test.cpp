// What the subtypes draw, operator by operator.
#include "interactive/annotations/annotation_test_tools.h"
#include "interactive/annotations/stamp_annotation.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

struct SDrawingCase {
  std::string entries;
  std::string content;  // a part of it; empty: there is no appearance
  std::string page = "";
};

void ExpectDrawings(const std::string& common, std::initializer_list<SDrawingCase> cases) {
  // The annotation is object 6 and the stream "long" is object 7, which some cases name as their
  // value.
  for (const SDrawingCase& c : cases) {
    CTestDocument document(MakeAnnotatedFile({"<<" + common + c.entries + ">>", MakeStream("long")}, 1, c.page));
    const CObjectPtr form = document.GetPage(1).GetAnnotation(0)->GetAppearanceToPaint(false);
    // This needs a test of its own, because every string contains the empty one.
    if (c.content.empty())
      EXPECT_FALSE(form) << c.entries;
    else
      EXPECT_THAT(ReadContent(form), HasSubstr(c.content)) << c.entries;
  }
}

// RD [10 5 20 0] is left, top, right and bottom: 70 by 45 remain, and half the width of 2 on each
// side gives 11 1 68 43. The control points of the circle lie about 0.5523 of the radius from its
// axes: 25 - 13.8071 = 11.1929.
TEST(Appearance, Shapes) {
  ExpectDrawings(
      "/Rect[0 0 100 50]",
      {{"/Subtype/Square/RD[10 5 20 0]/BS<</W 2/S/D/D[3 2]>>", "2 w [3 2 ] 0 d 0 0 0 RG 11 1 m 11 1 68 43 re S"},
       {"/Subtype/Square/Border[0 0 0]", ""},
       {"/Subtype/Square/C[1 0]", ""},
       {"/Subtype/Circle/Border[0 0 0]/IC[0.5]", "0.5 g 0 25 m 0 11.1929 22.3858 0 50 0 c"},
       {"/Subtype/Polygon/Vertices[0 0 100 0 50 80 7]/IC[1 0 0]", "1 1 m 101 1 l 51 81 l b"},
       {"/Subtype/Polygon/Vertices[0 0 1]", ""},
       {"/Subtype/PolyLine/Vertices[0 0 100 0]/LE[/None/OpenArrow]",
        "110 10 l S 101.206 5.5 m 109 10 l 101.206 14.5 l S"},
       {"/Subtype/Line/L[10 10 110 10]/LE[/OpenArrow/OpenArrow]",
        "11 10 m 109 10 l S 19.7942 14.5 m 12 10 l 19.7942 5.5 l S"},
       {"/Subtype/Line/L[10 10 110 10]/LL 20/LLE 5/LLO 3", "1 4 m 1 29 l S 101 29 m 101 4 l S 1 24 m 101 24 l S"},
       {"/Subtype/Line/L[10 10 110 10]/LL -20/LLE 5/LLO 3", "1 6 m 101 6 l S"},
       {"/Subtype/Line/L[10 10 110 10]/LE[/Diamond/ClosedArrow]/C[]/IC[1]", "1 g 11 7 m 14 10 l 11 13 l 8 10 l h f"},
       {"/Subtype/Ink/InkList[[1 1 2 1 3 1 4 1 5 1][9 9 9]]", "1 1 m 2.5 1 4 1 v 4.5 1 5 1 v S"},
       {"/Subtype/Ink/InkList[[10 10 11 10 12 10 14 10]]", "10 10 m 14 10 l S"}});
}

TEST(Appearance, LinksAndMarkedText) {
  // Both name the corners of the same box of 50 by 12, one row after row and the other around its
  // edge, and the highlight must come out the same.
  const std::string zigzag = "/QuadPoints[10 32 60 32 10 20 60 20]", round = "/QuadPoints[10 20 60 20 60 32 10 32]";
  // An underline lies 7/48 of the box from the foot of the text: 1.75 of 12 on an upright page, 12
  // - 1.75 = 10.25 at 180, 7.29167 of 50 at -90, and 50 - 7.29167 = 42.7083 at 450, which counts
  // as 90.
  ExpectDrawings("/Rect[10 20 60 32]",
                 {{"/Subtype/Link", "0 0 0 RG 0.5 0.5 49 11 re S"},
                  {"/Subtype/Link" + zigzag, "0.5 0.5 49 11 re S"},
                  {"/Subtype/Link/BS<</S/U>>" + zigzag, "0.5 0.5 m 49.5 0.5 l S"},
                  {"/Subtype/Link/Border[0 0 0.5]", ""},
                  {"/Subtype/Highlight" + zigzag, "1 1 0 rg 0 12 m 50 12 l 50 0 l 0 0 l h f"},
                  {"/Subtype/Highlight" + round, "0 12 m 50 12 l 50 0 l 0 0 l h f"},
                  {"/Subtype/StrikeOut" + zigzag, "0 5.33333 m 50 5.33333 l S"},
                  {"/Subtype/Underline" + zigzag, " 1.75 m 50 1.75 l S"},
                  {"/Subtype/Underline" + zigzag, "50 10.25 m", "/Rotate 180"},
                  {"/Subtype/Underline" + zigzag, "7.29167 12 m 7.29167 0 l S", "/Rotate -90"},
                  // Listed along the text of a turned page.
                  {"/Subtype/Underline/QuadPoints[10 20 10 32 60 20 60 32]", "42.7083 12 l S", "/Rotate 450"},
                  {"/Subtype/Squiggly" + zigzag, "q 0.403846 0 0 0.230769 0 0 cm 0 0 123.81 12 re f Q"}});
}

// Hello in Helvetica at 12 is 27.336 wide. In the box of 100 it starts at 2, at (100 - 27.336) / 2
// = 36.332 when centred and at 100 - 2 - 27.336 = 70.664 on the right. In Courier at 10 a
// character takes 6, so the 96 between the margins hold 16, and a longer word is broken there.
TEST(Appearance, TextFields) {
  const std::string helvetica = "/DA(/Helv 12 Tf 0 g)", courier = "/DA(/Cour 10 Tf)";
  // The number format is a script of the field. With the arguments used below it must turn a
  // negative value red.
  const auto format = [](const std::string& call) {
    return "/AA<</F<</S/JavaScript/JS(AFNumber_Format(" + call + ");)>>>>";
  };
  // MaxLen 5 divides the 100 into cells of 20, and a letter 8.4 wide is centred in the first at
  // 5.8. Q 1 and Q 2 move the two letters on by one cell to 25.8 and by three to 65.8. With R 90
  // the sides are exchanged, and the content fills 20 by 100.
  ExpectDrawings("/Subtype/Widget/FT/Tx/Rect[100 700 200 720]",
                 {{helvetica + "/V(Hello)", "2 5.68 Td (Hello) Tj"},
                  {helvetica + "/V(Hello)/Q 1", "36.332 5.68 Td"},
                  {helvetica + "/V(Hello)/Q 2", "70.664 5.68 Td"},
                  {"/V(Hello)", " 14.0838 Tf"},
                  {courier + "/V(aaaaaaa bbbbbbb ccccccccccccccccccc\r\nd)/Ff 4096", "(aaaaaaa bbbbbbb) Tj"},
                  {courier + "/V(ccccccccccccccccccc)/Ff 4096", "(cccccccccccccccc) Tj"},
                  {courier + "/V<FEFF00610062>/Ff 8192", "(**) Tj"},
                  {courier + "/V<FEFF0031202F003220090033>", "(1 2 3) Tj"},
                  {courier + "/V<FEFF200E0061200B20110062>/Q 2", "80.05 6.4 Td (a-b) Tj"},
                  {courier + "/V<FEFF006120280062>", "(a b) Tj"},
                  {courier + "/V 7 0 R", "(long) Tj"},
                  {"/DA(/Cour 0 Tf)/V(ab)/Ff 16777216/MaxLen 5", "5.8 4.75 Td (a) Tj 20 0 Td (b) Tj"},
                  {"/DA(/Cour 0 Tf)/V(ab)/Ff 16777216/MaxLen 5/Q 1", "25.8 4.75 Td"},
                  {"/DA(/Cour 0 Tf)/V(ab)/Ff 16777216/MaxLen 5/Q 2", "65.8 4.75 Td"},
                  {"/DA(/Cour 0 Tf)/V(ab)/Ff 16777216/MaxLen 2", " 16.15 Tf"},  // by the height
                  {courier + "/V(ab)/Ff 16777216/MaxLen 0", "(ab) Tj"},
                  {courier + "/V(-1234.5)" + format("2, 0, 3, 0, \"$\", true"), "1 0 0 rg"},
                  {courier + "/V(x)/Ff 16781312", ""},
                  {courier + "/V 7 0 R/Ff 16781312", ""},
                  {courier + "/V(x)/F 32", ""},
                  {"/MK<</R 90/BG[1]/BC[1 0 0]>>", "0 0 20 100 re W n 1 0 0 RG 1 g 0 0 20 100 re B"}});
}

TEST(Appearance, Choices) {
  // The fourth entry is stored as d but shown as D.
  const std::string list = "/DA(/Helv 10 Tf)/Opt[(a)(b)(c)[(d)(D)](e)(f)(g)(h)]";
  // Rows of 11.56 hang from the upper edge at 39. With TI 2 the list starts at c, so entry 3 is
  // the second row, at 39 - 2 * 11.56 = 15.88. In the case that has both V and I, V decides: a and
  // d lie at 27.44 and 39 - 4 * 11.56 = -7.24. The lowest integer as TI must start the list at its
  // top.
  ExpectDrawings("/Subtype/Widget/FT/Ch/Rect[0 0 100 40]",
                 {{"/Ff 131072/V[(b)(c)]/Opt[[(a)(Apple)][(b)(Banana)]]", "(Banana) Tj"},
                  {list + "/TI 2/I[3]", "1 15.88 98 11.56 re f"},
                  {list + "/TI 2/I[3]", "2 29.51 Td (c) Tj"},
                  {list + "/I[1(x)]/V[(a)(d)]", "1 27.44 98 11.56 re 1 -7.24 98 11.56 re f"},
                  {list + "/TI -2147483648", "(D) Tj ET"},
                  {"/DA(/Helv 0.000000001 Tf)/Opt[(a)]", "(a) Tj ET"}});
}

TEST(Appearance, Buttons) {
  // The box is 20 by 10, so the round mark is drawn about 10 5. The icon 5 0 R names the page,
  // which is no form, and there is no appearance.
  ExpectDrawings("/Subtype/Widget/FT/Btn/Rect[0 0 20 10]",
                 {{"/AS/Yes", "1 g 0 0 20 10 re f 0.5 0.5 19 9 re S 1 1 18 8 re W n"},
                  {"/AS/Yes", "(4) Tj"},
                  {"/AS/Yes/MK<</CA<FEFF0038>>>", "(8) Tj"},
                  {"/AS/Yes/Ff 1", ""},
                  {"/Ff 32768/AS/1/MK<<>>", "W n 1 0 0 1 10 5 cm 0 g 1.5 0 m"},
                  {"/Ff 32768", ""},
                  {"/Ff 65536/MK<</CA(OK)>>", "(OK) Tj"},
                  {"/Ff 65536/MK<</I 5 0 R>>", ""}});
}

TEST(Appearance, FreeTexts) {
  // In Courier at 10pt each character is 6 wide, on which the positions below rest.
  const auto rich = [](const std::string& body) { return "/DS(font: 10pt Courier)/RC(<body>" + body + "</body>)"; };
  // A line holds 16 characters, so "aaaaaaaaaa well-" just fits and breaks after the hyphen. A
  // space at the end of a line does not count: "ab " starts at 100 - 2 - 12 = 86. When justified,
  // the 18 that 13 characters leave over widen the one gap, and the second word starts 36 + 6 + 18
  // = 60 further on.
  ExpectDrawings("/Subtype/FreeText/Rect[10 10 110 60]/Border[0 0 0]",
                 {{"/DA(/Cour 10 Tf 1 0 0 rg)/C[0.5]/Contents(Hi)/Q 7", "0.5 g"},
                  {"/DA(/Cour 10 Tf 1 0 0 rg)/Contents(Hi)/Q 7", "84.05 35.5 Td (Hi) Tj"},
                  {"/RC(<p>x</p>)", "2 38.304 Td (x) Tj"},
                  {rich("aaaaaaaaaa well-known"), "(well-) Tj 0 -10.66 TD (known) Tj"},
                  {rich("<p style='text-align:right'>ab </p>"), "86 40.91 Td"},
                  {rich("<p style='text-align:justify'>aaaaaa bbbbbb cccccc</p>"), "(aaaaaa ) Tj 60 0 Td (bbbbbb ) Tj"},
                  {rich("<p style='text-decoration:underline'>a <span style='color:#ff0000'>b </span></p>"),
                   "2 40.26 m 14 40.26 l s 1 0 0 RG 14 40.26 m 20 40.26 l s"},
                  {"/RC(<p>a&nbsp;b</p>)/Contents(plain)", "(plain) Tj"}});
  // As wide as its text, and not high enough for another line.
  ExpectDrawings(
      "/Subtype/FreeText/DA(/Cour 10 Tf)/Contents(Hello World)/Border[0 0 0]",
      {{"/Rect[0 0 66 20]", "0 6.25 Td (Hello World) Tj"},
       {"/Rect[0 0 70 20]", "2 6.25 Td (Hello World) Tj"},
       {"/Rect[0 0 65 20]", "(Hello) Tj"},
       {"/Rect[0 0 68 18]/DS(font: 10pt Courier)/RC(<p>Hello World</p>)", "1 8.91 Td (Hello ) Tj (World) Tj"}});
}

TEST(Appearance, TheBoxOfAFreeTextStaysWithinItsRectangle) {
  CTestDocument document(MakeAnnotatedFile({"<</Subtype/FreeText/Rect[0 0 100 50]/RD[5 2 1 3]>>"}, 1, "/Rotate 90"));
  const CObjectPtr form = document.GetPage(1).GetAnnotation(0)->GetAppearanceToPaint(false);
  // On the turned page the box is 50 - 2 - 3 = 45 wide and 100 - 5 - 1 = 94 high, and its line of
  // width 1 runs half a unit inside.
  EXPECT_THAT(ReadContent(form), HasSubstr("0.5 0.5 44 93 re S"));
  BSE::CRect box = GetRect(form["BBox"]);
  GetMatrix(form["Matrix"]).TransformRect(box);
  // This is the whole of Rect, 100 by 50, counted from the corner of the inner box, which lies 5
  // and 3 inside it.
  EXPECT_EQ(box, BSE::CRect(-5, -3, 95, 47));
}

TEST(Appearance, PaintingLeavesNothingInTheDocument) {
  CTestDocument document(
      MakeAnnotatedFile({"<</Subtype/Squiggly/QuadPoints[0 9 9 9 0 0 9 0]>>", "<</Subtype/Text/CA 0.5>>",
                         "<</Subtype/Stamp/Name/Draft>>", "<</Subtype/Widget/FT/Tx/V(x)>>"},
                        4, "", "/AcroForm<<>>"));
  const auto paint = [&] {
    const CScopedPage page = document.GetPage(1);
    for (int i = 0; i < page.GetAnnotationCount(); ++i) EXPECT_TRUE(page.GetAnnotation(i)->GetAppearanceToPaint(false));
    return document.GetFile()->GetObjectCount();
  };
  // The first painting may add fonts to the objects of the file; the second must add nothing.
  const int withFonts = paint();
  EXPECT_EQ(paint(), withFonts);
  EXPECT_FALSE(document.IsModified() || document.GetCatalog()["AcroForm"]["DA"]);
}

TEST(Appearance, EqualStampsShareAFormButNotTheirOpacity) {
  const std::string stamp = "<</Subtype/Stamp/Name/MyNotApproved/CA 0.5/Rect[0 0 200 50]/Rotate 180>>";
  CTestDocument document(MakeFileWith({stamp, stamp}));
  const auto first = LoadAnnotation<CStampAnnotation>(document[6]),
             second = LoadAnnotation<CStampAnnotation>(document[7]);
  const auto generate = [](CAnnotation& annotation) {
    EXPECT_TRUE(annotation.GenerateAppearance(CAnnotation::Normal, nullptr, true));
    return annotation.GetAppearance(CAnnotation::Normal, nullptr);
  };
  const CObjectPtr shared = generate(*first);
  EXPECT_EQ(generate(*second), shared);
  EXPECT_THAT(ReadContent(GetWrappedAppearance(shared)), HasSubstr("(NOT APPROVED) Tj"));
  // The opacity belongs to the outer form and the drawing to the wrapped one. A new opacity
  // therefore needs another outer form, and the shared one must stay at 0.5.
  second->SetOpacity(0.25);
  const CObjectPtr own = generate(*second);
  EXPECT_EQ(own["Resources"]["ExtGState"]["R0"]["ca"]->GetRealValue(), 0.25);
  EXPECT_EQ(shared["Resources"]["ExtGState"]["R0"]["ca"]->GetRealValue(), 0.5);
  EXPECT_EQ(GetWrappedAppearance(own), GetWrappedAppearance(shared));
  EXPECT_EQ(GetMatrix(own["Matrix"]), BSE::CMatrix(-1, 0, 0, -1, 200, 50));
}

TEST(Appearance, TheRectangleOfInkHasRoomForItsWidth) {
  CTestDocument document(
      MakeAnnotatedFile({"<</Subtype/Ink/Rect[10 10 110 60]/BS<</W 8>>/InkList[[10 10 60 60 110 10]]>>"}));
  CAnnotation& ink = *document.GetPage(1).GetAnnotation(0);
  EXPECT_EQ(GetRect(ink.GetAppearanceToPaint(false)["BBox"]), BSE::CRect(0, 0, 108, 58));
  // The path spans 10 to 110 and 10 to 60, and half the width of 8 is added on each side. That
  // makes the box 108 by 58.
  EXPECT_EQ(ink.GetRect(), BSE::CRect(6, 6, 114, 64));
}

TEST(Appearance, ANewColourReachesWhatIsPaintedWithinOtherForms) {
  for (const std::string subtype : {"Square", "Squiggly", "Underline"}) {
    CTestDocument document(
        MakeFileWith({"<</Subtype/" + subtype + "/C[1 1 0]/CA 0.5/Rect[0 0 99 9]/QuadPoints[0 9 99 9 0 0 99 0]>>"}));
    const auto annotation = LoadAnnotation(document[6]);
    EXPECT_TRUE(annotation->GenerateAppearance(CAnnotation::Normal, nullptr, true));
    const CObjectPtr before = annotation->GetAppearance(CAnnotation::Normal, nullptr);
    annotation->SetColor({1, 0, 0});
    const CObjectPtr form = annotation->GetAppearance(CAnnotation::Normal, nullptr);
    // The drawing may lie in a wrapped form; where there is none, the form itself is examined.
    const CObjectPtr wrapped = GetWrappedAppearance(form), inner = wrapped ? wrapped : form;
    EXPECT_THAT(ReadContent(inner), AllOf(HasSubstr("1 0 0 "), Not(HasSubstr("1 1 0 ")))) << subtype;
    // The colour must come with another form, not by changing the one handed out before.
    EXPECT_NE(form, before);
  }
}

TEST(Appearance, ANewColourReplacesWholeOperators) {
  // The 0 gs must not be read as 0 g, and only the first black is replaced, so the 0 g after 0 G
  // stays. In the last case 253 spaces and 3 characters put the end of the operator at byte 256,
  // and it is left alone.
  const std::pair<std::string, std::string> cases[] = {{"1.0 g 0 gs 0 G 0 g", "1.0 g 0 gs 1 0 0 RG 0 g"},
                                                       {"1 1 0 sc 0 0 0 rg f", "1 1 0 sc 1 0 0 rg f"},
                                                       {std::string(253, ' ') + "0 g", std::string(253, ' ') + "0 g"}};
  for (const auto& [before, after] : cases) {
    CTestDocument document(MakeFileWith({"<</Subtype/Ink/AP<</N 7 0 R>>>>", MakeStream(before, "/BBox[0 0 1 1]")}));
    const auto ink = LoadAnnotation(document[6]);
    ink->SetColor({1, 0, 0});
    EXPECT_EQ(ReadContent(ink->GetAppearance(CAnnotation::Normal, nullptr)), after);
  }
}

TEST(Appearance, ANewColourIsNotLookedForInCircles) {
  // The form lists itself as its own XObject F, so a search through nested forms must come to an
  // end by itself.
  CTestDocument document(MakeFileWith(
      {"<</Subtype/Ink/AP<</N 7 0 R>>>>", MakeStream("/F Do", "/BBox[0 0 1 1]/Resources<</XObject<</F 7 0 R>>>>")}));
  const auto ink = LoadAnnotation(document[6]);
  ink->SetColor({1, 0, 0});
  EXPECT_EQ(ReadContent(ink->GetAppearance(CAnnotation::Normal, nullptr)), "/F Do");
}

}  // namespace
}  // namespace PDF
