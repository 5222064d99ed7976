/*
 * Builds small PDF files in memory from dictionary strings and checks what the annotation classes
 * read from them. The dictionaries passed to MakeFileWith become objects 6, 7, 8 and so on, which
 * is how the strings refer to each other and how the tests pick them with document[6]. Most tests
 * load an annotation straight from its dictionary, while the first goes through the page. Each
 * test makes its own document, so they share no state and can run in any order.
 */
#include "interactive/annotations/annotation_test_tools.h"
#include "interactive/annotations/markup_annotation.h"
#include "interactive/annotations/widget_annotation.h"

namespace PDF {
namespace {

TEST(Annotation, ThereIsOneForEachDictionaryWithASubtype) {
  // The page lists objects 6, null, 8, 7 and 6 again. Null and object 8, whose subtype is a
  // string, are left out, which leaves three entries.
  CTestDocument document(Replaced(MakeFileWith({"<</Subtype/Caret>>", "<</Subtype/widget>>", "<</Subtype(Text)>>"}),
                                  "/Contents", "/Annots[6 0 R null 8 0 R 7 0 R 6 0 R]/Contents"));
  CPage page = document.GetPage(1);
  ASSERT_EQ(page.GetAnnotationCount(), 3);
  BSE::CObjectPtr<CAnnotation> caret = page.GetAnnotation(0);
  EXPECT_TRUE(caret->IsMarkup() && caret->GetSubtypeId() == CAnnotation::Caret);
  // Names are compared with case, so "widget" is not a Widget.
  EXPECT_EQ(page.GetAnnotation(1)->GetSubtypeId(), CAnnotation::Other);
  EXPECT_EQ(page.GetAnnotation(2), caret);
  EXPECT_EQ(caret->GetPage(), page.GetSemanticPage());
  EXPECT_EQ(document.FindSemanticObject(6), caret.Get());
  // The pointer keeps the annotation alive beyond this, but its links to the document and the page
  // must be gone.
  document.Close();
  EXPECT_FALSE(caret->GetDocument() || caret->GetPage());
}

TEST(Annotation, ReadsBothFormsOfBorders) {
  // A zero width comes from the dashes [3 0] in Border, whereas BS keeps [2 0] as read. Of 17
  // dashes only the first 16 are taken, so the final 0 does not count. BS goes before Border,
  // hence width 1 and not 9, and its style D without dashes gives {3}. The unknown style X is
  // taken as solid.
  const struct {
    const char* entries;
    double width;
    CBaseAnnotBorder::EStyle style;
    std::vector<double> dashes;
  } cases[] = {
      {"", 1, CBaseAnnotBorder::Solid, {}},
      {"/Border[5 5 2[3 1]]", 2, CBaseAnnotBorder::Dashed, {3, 1}},
      {"/Border[0 0 1[3 0]]", 0, CBaseAnnotBorder::Solid, {}},
      {"/Border[0 0 1[1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 1 0]]", 1, CBaseAnnotBorder::Dashed, std::vector<double>(16, 1)},
      {"/Border[0 0 9]/BS<</S/D>>", 1, CBaseAnnotBorder::Dashed, {3}},
      {"/BS<</S/U/W 0.5>>", 0.5, CBaseAnnotBorder::Underline, {}},
      {"/BS<</S/X/D[2 0]>>", 1, CBaseAnnotBorder::Solid, {2, 0}}};
  for (const auto& c : cases) {
    CTestDocument document(MakeFileWith({"<</Subtype/Link" + std::string(c.entries) + ">>"}));
    const BSE::CObjectPtr<CBaseAnnotBorder> border = LoadAnnotation(document[6])->GetBorder();
    EXPECT_EQ(border->GetWidth(), c.width) << c.entries;
    EXPECT_EQ(border->GetStyle(), c.style) << c.entries;
    EXPECT_TRUE(std::ranges::equal(border->GetDashes(), c.dashes)) << c.entries;
  }
}

TEST(Annotation, MembersOfAGroupShowTheTextsOfItsFirstOne) {
  // Objects 6 and 7 name each other in IRT, so following the replies must end despite the ring.
  // Object 7 has RT/Group and takes title and rich text from 6, but keeps its own opacity of 1.
  // Object 8 is a plain reply and shows its own title.
  CTestDocument document(
      MakeFileWith({"<</Subtype/Text/T(first)/RC 9 0 R/Popup 10 0 R/CA 0.5/IRT 7 0 R>>",
                    "<</Subtype/Ink/T(member)/IRT 6 0 R/RT/Group>>", "<</Subtype/Text/T(reply)/IRT 6 0 R>>",
                    MakeStream("<p/>"), "<</Subtype/Popup/Parent 6 0 R>>"}));
  auto member = LoadAnnotation<CMarkupAnnotation>(document[7]), reply = LoadAnnotation<CMarkupAnnotation>(document[8]);
  EXPECT_EQ(member->GetTitle().GetView(), "first");
  EXPECT_EQ(member->GetRichContents().GetView(), "<p/>");
  EXPECT_EQ(member->GetOpacity(), 1);
  EXPECT_EQ(member->GetPopup()->GetParent()->GetOpacity(), 0.5);
  EXPECT_EQ(reply->GetTitle().GetView(), "reply");
  EXPECT_EQ(reply->GetInReplyTo()->GetObject(), document[6]);
}

TEST(Annotation, AnAppearanceThatWasMadeGoesBeforeThatOfTheFile) {
  CTestDocument document(MakeFileWith({"<</Subtype/Widget/AP<</N<</On 7 0 R>>>>>>", MakeStream("", "/BBox[0 0 1 1]")}));
  auto widget = LoadAnnotation(document[6]);
  CObjectPtr made = document.CreateFormXObject({0, 0, 1, 1});
  widget->SetAppearance(CAnnotation::Normal, "Off", made);
  EXPECT_EQ(widget->GetAppearance(CAnnotation::Normal, "Off"), made);
  EXPECT_EQ(widget->GetAppearance(CAnnotation::Normal, "On"), document[7]);
  // The state was made for Normal only, and Down does not fall back to it.
  EXPECT_FALSE(widget->GetAppearance(CAnnotation::Down, "Off"));
  // Without a state the form stands for all of them, so it now hides even the "On" form of the
  // file.
  widget->SetAppearance(CAnnotation::Normal, nullptr, made);
  EXPECT_EQ(widget->GetAppearance(CAnnotation::Normal, "On"), made);
}

TEST(Annotation, WidgetsInheritFromFieldsAndTheForm) {
  // The parents run from 7 to 8 and back to 7. FT is found in 8, but Ff is in none of them, so the
  // search has to leave the ring and take the 2 from AcroForm.
  CTestDocument document(MakeFileWith({"<</Subtype/Widget/Parent 7 0 R/MK<</R -90/BG[1 0]/BC[0]>>>>",
                                       "<</Parent 8 0 R/Kids[6 0 R]/Opt[]>>", "<</FT/Ch/V 1/Parent 7 0 R>>"},
                                      "/AcroForm<</Ff 2>>"));
  auto widget = LoadAnnotation<CWidgetAnnotation>(document[6]);
  EXPECT_EQ(widget->GetFieldType(), CWidgetAnnotation::Choice);
  EXPECT_EQ(widget->GetFieldFlags(), 2) << "behind a ring of parents";
  // Opt in the direct parent is found even though it is empty, while V, one level higher, is not.
  EXPECT_TRUE(widget->GetFieldEntry("Opt") && !widget->GetFieldEntry("V"));
  const CAppearanceCharacts& looks = *widget->GetAppearanceCharacteristics();
  // The angle -90 is normalized to 270.
  EXPECT_EQ(looks.GetRotation(), 270);
  // Two numbers match no color space and leave the background unset; one number is a gray.
  EXPECT_TRUE(!looks.GetBackground().IsSet() && looks.GetBorderColor().IsSet());
}

}  // namespace
}  // namespace PDF
