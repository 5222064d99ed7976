// Annotations are changed, saved and read again.
#include "edit/creator/creator.h"
#include "interactive/annotations/annotation_test_tools.h"
#include "interactive/annotations/free_text_annotation.h"
#include "interactive/annotations/icon_annotations.h"
#include "interactive/annotations/ink_annotation.h"
#include "interactive/annotations/line_annotation.h"
#include "interactive/annotations/link_annotation.h"
#include "interactive/annotations/polygon_annotations.h"
#include "interactive/annotations/stamp_annotation.h"
#include "interactive/annotations/widget_annotation.h"
#include "pdf/object/make.h"
#include "pdf/write/write_test_tools.h"
#include "test_page.h"

namespace PDF {
namespace {

using testing::ElementsAre;

// The file after `edit` has worked on its first page, which is unloaded before the document is saved.
std::string Edited(const std::string& file, const std::function<void(CDocument&, CPage&)>& edit) {
  const CStreamPtr stream = MakeInput(file);
  CDocument document;
  EXPECT_TRUE(document.Open(stream, CTextString(), true));
  {
    CScopedPage page = document.GetPage(1);
    edit(document, page);
  }
  // Close writes the changes to the stream that the document was opened on, so it has to be
  // rewound before it is read.
  EXPECT_TRUE(document.Close() && stream->Rewind());
  return ReadAll(stream);
}

template <class T = CAnnotation>
T& Get(const CPage& page, int index) {
  // A wrong class throws here, since a cast to a reference cannot give null.
  return dynamic_cast<T&>(*page.GetAnnotation(index));
}

template <class T = CAnnotation>
T& Add(CPage& page, const char* subtype) {
  const auto annotation = CAnnotation::CreateBySubtype(subtype);
  annotation->SetRect({100, 600, 200, 700});
  annotation->SetColor({1, 0, 0});
  annotation->GetBorder()->SetWidth(2);
  EXPECT_TRUE(page.AddAnnotation(annotation));
  // The reference outlives the local pointer, so it relies on the annotation being kept by the
  // page that it was added to.
  return dynamic_cast<T&>(*annotation);
}

TEST(AnnotationEditing, EverySubtypeKeepsTheCommonEntries) {
  // The order is that of the subtype ids, from 0 for an unknown name to 25 for 3D. As the names
  // are added in turn, an id is also an index on the page, on which the loop and the last two
  // checks rest.
  static constexpr const char* Names[] = {
      "Unheard", "Text",        "Link",      "FreeText",       "Line",     "Square",    "Circle",
      "Polygon", "PolyLine",    "Highlight", "Underline",      "Squiggly", "StrikeOut", "Stamp",
      "Caret",   "Ink",         "Popup",     "FileAttachment", "Sound",    "Movie",     "Widget",
      "Screen",  "PrinterMark", "TrapNet",   "Watermark",      "3D"};
  CTestDocument saved(Edited(MakeAnnotatedFile({}, 0), [](CDocument&, CPage& page) {
    for (const char* name : Names) {
      CAnnotation& annotation = Add(page, name);
      annotation.SetContents(CTextString("Ж"));
      annotation.SetStructParent(0);
      annotation.GetBorder()->SetDashes(std::array{2.0, 1.0});
    }
  }));
  const CPage page = saved.GetPage(1);
  ASSERT_EQ(page.GetAnnotationCount(), std::ssize(Names));
  for (int i = 0; i < page.GetAnnotationCount(); ++i) {
    SCOPED_TRACE(Names[i]);
    const CAnnotation& annotation = Get(page, i);
    EXPECT_EQ(annotation.GetSubtypeId(), i);
    EXPECT_STREQ(annotation.GetSubtype(), Names[i]);
    EXPECT_EQ(annotation.GetRect(), BSE::CRect(100, 600, 200, 700));
    EXPECT_TRUE(annotation.GetColor() == DOC::CColor({1, 0, 0}) && annotation.GetContents() == "Ж");
    EXPECT_TRUE(annotation.GetFlags() & CAnnotation::Print && annotation.GetStructParent() == 0);
    EXPECT_TRUE(annotation.GetBorder()->GetWidth() == 2 && annotation.GetBorder()->IsDashed());
    // Markup annotations have a date after saving, and the others have none.
    EXPECT_EQ(annotation.GetModDate().IsSet(), annotation.IsMarkup());
    EXPECT_EQ(annotation.GetObject()["P"], saved[5]);
  }
  // The note was given no name above, yet has one of 36 characters; the link has none.
  EXPECT_EQ(Get(page, CAnnotation::Text).GetName().GetLength(), 36);
  EXPECT_TRUE(Get(page, CAnnotation::Link).GetName().IsEmpty());
}

TEST(AnnotationEditing, ShapesFollowTheirRectangle) {
  CTestDocument saved(Edited(MakeAnnotatedFile({}, 0), [](CDocument&, CPage& page) {
    auto& line = Add<CLineAnnotation>(page, "Line");
    line.SetLine(10, 10, 110, 10);
    line.SetLeaderLineLength(20);
    // The line refuses this rectangle, which is 106 wide where its own, from 8 to 112, is 104. The
    // move by 5 5 is accepted and takes the rectangle along.
    EXPECT_FALSE(line.Resize({8, 8, 114, 32}));
    EXPECT_TRUE(line.Transform({1, 0, 0, 1, 5, 5}));
    auto& polygon = Add<CPolygonAnnotation>(page, "Polygon");
    polygon.AddVertex(100, 600);
    polygon.AddVertex(150, 700);
    polygon.SetInteriorColor({0.5});
    // From [100 600 200 700] this doubles x and keeps y, so the vertex 150 700 goes to 100 100.
    EXPECT_TRUE(polygon.Resize({0, 0, 200, 100}));
    auto& ink = Add<CInkAnnotation>(page, "Ink");
    ink.AddInkPath(std::array{150.0, 650.0, 200.0, 700.0});
    // Neither a rectangle without width nor a matrix that slants is accepted, and the path must
    // come through both attempts unchanged.
    EXPECT_FALSE(ink.Resize({0, 0, 0, 50}) || ink.Transform({1, 0.5, 0, 1, 0, 0}));
    // This is twice the width and half the height: 150 650 lies 50 50 from the corner and goes to
    // 100 25.
    EXPECT_TRUE(ink.Resize({0, 0, 200, 50}));
    CAnnotation& underline = Add(page, "Underline");
    underline.SetQuadRect({100, 600, 150, 650});
    // At a fifth of the size the quad of 50 by 50 becomes 10 by 10.
    EXPECT_TRUE(underline.Resize({0, 0, 20, 20}));
  }));
  const CPage page = saved.GetPage(1);
  EXPECT_EQ(Get<CLineAnnotation>(page, 0).GetEndPoint(), BSE::CPoint(115, 15));
  EXPECT_EQ(Get(page, 0).GetRect(), BSE::CRect(13, 13, 117, 37));
  EXPECT_THAT(Get<CPolygonAnnotation>(page, 1).GetVertices(), ElementsAre(0, 0, 100, 100));
  EXPECT_TRUE(Get<CPolygonAnnotation>(page, 1).GetInteriorColor() == DOC::CColor{0.5});
  EXPECT_THAT(Get<CInkAnnotation>(page, 2).GetInkList(), ElementsAre(ElementsAre(100, 25, 200, 50)));
  EXPECT_THAT(Get(page, 3).GetQuadPoints(), ElementsAre(0, 10, 10, 10, 0, 0, 10, 0));
  // No form was asked for above, yet each of the four must have one after saving.
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(Get(page, i).GetAppearance(CAnnotation::Normal, nullptr)) << i;
}

TEST(AnnotationEditing, NamesAndTexts) {
  const std::string file = MakeAnnotatedFile({"<</Subtype/Stamp/Name/Mine/Rotate 90/Rect[0 0 50 200]>>",
                                              "<</Subtype/FreeText/DA(/TiBo 9 Tf 0 0 1 rg)/DS(color:#ff0000)>>"},
                                             2);
  CTestDocument saved(Edited(file, [](CDocument&, CPage& page) {
    Get<CStampAnnotation>(page, 0).SetStampName("Draft");
    // 360 counts as 0. The stamp stood turned by 90 in 50 by 200, so its rectangle becomes 200 by
    // 50 about the same centre 25 100, which gives -75 75 125 125.
    Get<CStampAnnotation>(page, 0).SetRotation(360);
    // A new size must keep the font and the blue of DA, although the string is written anew.
    Get<CFreeTextAnnotation>(page, 1).SetFontSize(10);
    // The plain contents follow the rich text and become "ab". The style from DS appears on the
    // body of the styled text.
    Get<CFreeTextAnnotation>(page, 1).SetRichContents(CTextString("<body>a<b>b</b></body>"));
    Add<CFileAttachmentAnnotation>(page, "FileAttachment").SetIconName("Tag");
    auto& note = Add<CTextAnnotation>(page, "Text");
    note.SetIconName("Comment");
    note.SetState("Accepted");
    // The icon keeps its size of 20 by 18 and takes only the upper left corner from the new
    // rectangle, so its lower edge lies at 300 - 18 = 282.
    note.Resize({100, 100, 300, 300});
  }));
  const CPage page = saved.GetPage(1);
  EXPECT_STREQ(saved[6]["Name"]->GetName(), "SBDraft");
  EXPECT_EQ(Get<CStampAnnotation>(page, 0).GetRotation(), 0);
  EXPECT_EQ(Get(page, 0).GetRect(), BSE::CRect(-75, 75, 125, 125));
  const auto& text = Get<CFreeTextAnnotation>(page, 1);
  EXPECT_EQ(text.GetDA().GetView(), "0.000000 0.000000 1.000000 rg /Times-Bold 10.000000 Tf");
  EXPECT_EQ(text.GetContents().GetView(), "ab");
  EXPECT_EQ(text.GetStyledRichContents().GetView(), "<body style=\"color:#ff0000\">a<b>b</b></body>");
  EXPECT_STREQ(Get<CFileAttachmentAnnotation>(page, 2).GetIconName(), "Tag");
  EXPECT_EQ(Get<CTextAnnotation>(page, 3).GetState().GetView(), "Accepted");
  EXPECT_EQ(Get(page, 3).GetRect(), BSE::CRect(100, 282, 120, 300));
}

TEST(AnnotationEditing, PopupsAndReplies) {
  const std::string file =
      MakeAnnotatedFile({"<</Subtype/Text/Rect[0 680 20 700]/T(first)>>", "null",
                         "<</Subtype/Text/Popup 9 0 R/T(own)>>", "<</Subtype/Popup/Parent 8 0 R>>"},
                        4);
  CTestDocument saved(Edited(file, [](CDocument&, CPage& page) {
    // The null object 7 is skipped, so index 1 is object 8, whose popup is object 9.
    auto &first = Get<CMarkupAnnotation>(page, 0), &second = Get<CMarkupAnnotation>(page, 1);
    const auto created = first.GetOrCreatePopup(true);
    EXPECT_EQ(created, first.GetPopup());
    second.RemovePopup();
    second.SetInReplyTo(&first);
    // As part of the group of the first note, the second gives up its own title and reports that
    // of the first.
    second.SetReplyTypeName("Group");
  }));
  const CPage page = saved.GetPage(1);
  // What remains are the two notes and the new popup; the removed one has left the page too.
  ASSERT_EQ(page.GetAnnotationCount(), 3);
  const auto& popup = Get<CPopupAnnotation>(page, 2);
  // The popup is 180 by 120 and ends 10 before the right edge of the page at 612.
  EXPECT_EQ(popup.GetRect(), BSE::CRect(422, 600, 602, 720));
  EXPECT_TRUE(popup.IsOpen() && popup.GetParent() == page.GetAnnotation(0) && saved[6]["Popup"] == popup.GetObject());
  EXPECT_FALSE(saved[8]["Popup"] || saved[8]["T"]);
  EXPECT_EQ(Get<CMarkupAnnotation>(page, 1).GetTitle().GetView(), "first");
}

TEST(AnnotationEditing, ALinkHasADestinationOrAnAction) {
  const std::string file =
      MakeAnnotatedFile({"<</Subtype/Link/A<</S/URI>>/Dest/Here/H/X>>",
                         "<</Subtype/Link/A<</S/GoTo/D(x)>>/Dest[5 0 R/FitH 500]/H/O>>", "<</Subtype/Link/Dest/Here>>"},
                        3, "", "/Dests<</Here<</D[5 0 R/XYZ 72 720 null]>>>>");
  CTestDocument saved(Edited(file, [](CDocument&, CPage& page) {
    // The flags serve to make the two links count as changed, so that they are written anew.
    for (int i : {0, 1}) Get(page, i).SetFlags(0);
    Get(page, 2).SetAction(MakeDictionary({{"S", MakeName("Named")}}));
  }));
  const CPage page = saved.GetPage(1);
  // The first link keeps its Dest and loses its action and the unknown mode X. The other two are
  // left without a Dest.
  EXPECT_FALSE(saved[6]["A"] || saved[6]["H"] || saved[7]["Dest"] || saved[8]["Dest"]);
  // The name Here is looked up in the Dests of the catalog, and the null in its array reads as no
  // zoom.
  const CDestination named = Get<CLinkAnnotation>(page, 0).GetDestination(saved);
  EXPECT_TRUE(named.GetPageNumber(saved) == 1 && named.GetTop()->GetRealValue() == 720 && !named.GetZoom());
  // The target of the dropped Dest is not lost: the link still leads to 500 and not to the x of
  // its old action.
  EXPECT_EQ(Get<CLinkAnnotation>(page, 1).GetDestination(saved).GetTop()->GetRealValue(), 500);
  EXPECT_EQ(Get(page, 1).GetHighlightMode(), CAnnotation::Outline);
}

TEST(AnnotationEditing, AWidgetLeavesTheEntriesOfItsFieldAlone) {
  const std::string file =
      MakeAnnotatedFile({"<</Subtype/Widget/FT/Btn/V/Off/Rect[0 0 9 9]/MK<</BG[1]>>/AP<</N<</On 8 0 R>>/D 8 0 R>>>>",
                         "<</Subtype/Widget/MK<</BG[1]/RC(kept)>>>>", MakeStream("", "/BBox[0 0 1 1]")},
                        2, "", "/AcroForm<</Fields[]>>");
  CTestDocument saved(Edited(file, [](CDocument&, CPage& page) {
    auto& box = Get<CWidgetAnnotation>(page, 0);
    // This goes past the widget, straight into the dictionary that it shares with its field.
    // Saving the widget must not put Off back.
    box.GetObject()->AddEntry("V", MakeName("On"));
    box.SetAppearanceState("On");
    box.SetAdditionalAction("K", MakeDictionary());
    EXPECT_TRUE(box.GenerateStateAppearance(CAnnotation::Normal, "Off"));
    Get<CWidgetAnnotation>(page, 1).GetAppearanceCharacteristics()->SetBackground({0.5});
  }));
  const auto& box = Get<CWidgetAnnotation>(saved.GetPage(1), 0);
  EXPECT_TRUE(EqualsName(saved[6]["V"], "On") && EqualsName(saved[6]["AS"], "On") && box.GetAdditionalActions()["K"]);
  // On comes from the file and stands first; Off was generated.
  EXPECT_THAT(box.GetAppearanceStates(), ElementsAre(testing::StrEq("On"), testing::StrEq("Off")));
  // D held one form for all states, and it must still do so after AP has changed under N.
  EXPECT_EQ(box.GetAppearance(CAnnotation::Down, nullptr), saved[8]);
  // Only the colour was set, so RC must survive beside it.
  EXPECT_TRUE(saved[7]["MK"]["BG"][0]->GetRealValue() == 0.5 && saved[7]["MK"]["RC"]);
  // AcroForm began with nothing but Fields, so the font was added to it during the editing.
  EXPECT_TRUE(saved.GetCatalog()["AcroForm"]["DR"]["Font"]["Helv"]["BaseFont"]);
}

TEST(AnnotationEditing, ChangesOutliveTheUnloadingOfTheirPage) {
  // Puts another link in front as a dictionary within the array itself. Index 0 thus has no object
  // number of its own, while index 1 is object 6.
  const std::string file = Replaced(MakeAnnotatedFile({"<</Subtype/Link>>"}), "/Annots[", "/Annots[<</Subtype/Link>>");
  CTestDocument saved(Edited(file, [](CDocument& document, CPage& page) {
    for (int i : {1, 0}) {
      Get(page, i).SetFlags(64 + i);
      page.Unload();
      // The page is fetched anew and must show the change, though nothing has been saved yet.
      EXPECT_EQ(Get(document.GetPage(1), i).GetFlags(), 64 + i);
    }
    EXPECT_TRUE(document.AddHighlightAnnotation(1, {1, 2, 3, 4}, {1, 1, 0}, 4, {}, {}));
  }));
  for (int i : {0, 1}) EXPECT_EQ(Get(saved.GetPage(1), i).GetFlags(), 64 + i);
  EXPECT_THAT(ReadContent(Get(saved.GetPage(1), 2).GetAppearance(CAnnotation::Normal, nullptr)),
              testing::HasSubstr("1 1 0 rg"));
}

TEST(AnnotationEditing, InANewPdfADocumentFontsAreEmbeddedAndColoursCalibrated) {
  const CStreamPtr stream = new BSE::CMemoryStream;
  CCreator creator;
  creator.SetVersion(CConformance::FromKey("pdfa-1b"));
  ASSERT_TRUE(creator.Create(stream));
  CPage page = creator.CreatePage();
  const auto text = creator.CreateAnnotation("FreeText", {0, 0, 100, 50}, nullptr);
  text->SetContents(CTextString("Жук"));
  text->SetColor({1, 1, 0});
  ASSERT_TRUE(page.AddAnnotation(text));
  EXPECT_TRUE(text->GenerateAppearance(CAnnotation::Normal, nullptr, false));
  // The annotation comes first, then its page, then the file, and a failure stops the chain.
  ASSERT_TRUE(text->Serialize(&creator) && creator.AddPage(page) && creator.Close() && stream->Rewind());

  CTestDocument saved(ReadAll(stream));
  const CObjectPtr dictionary = saved.GetPage(1)["Annots"][0], resources = dictionary["AP"]["N"]["Resources"];
  // No C entry is left, and the form has a colour space among its resources instead.
  EXPECT_TRUE(!dictionary["C"] && resources["ColorSpace"]);
  // The Cyrillic text is set in a composite font, so the descriptor lies below DescendantFonts.
  const CObjectPtr descriptor = resources["Font"]->GetValue(0)["DescendantFonts"][0]["FontDescriptor"];
  EXPECT_TRUE(descriptor["FontFile2"] || descriptor["FontFile3"]);
}

TEST(AnnotationEditing, StoredFormsEmbedWhatTheStandardFontsLack) {
  const std::string text = "<</Subtype/FreeText/Rect[0 0 100 50]/Contents", field = "<</Subtype/Widget/FT/Tx/V";
  const std::string mixed = "<FEFF0416002065E50035>>>";  // no one face has all of it
  CTestDocument saved(
      Edited(MakeAnnotatedFile({text + mixed, field + mixed, text + "(Gr\374n)>>"}, 3), [](CDocument&, CPage& page) {
        for (int i = 0; i < 3; ++i) EXPECT_TRUE(Get(page, i).GenerateAppearance(CAnnotation::Normal, nullptr, true));
      }));
  const CObjectPtr annotations = saved.GetPage(1)["Annots"];
  const auto getFonts = [&](int i) { return annotations[i]["AP"]["N"]["Resources"]["Font"]; };
  for (int i : {0, 1}) {
    // Two fonts share the text, and both must be composite and embedded.
    ASSERT_EQ(getFonts(i)->GetSize(), 2);
    for (int font : {0, 1})
      EXPECT_TRUE(getFonts(i)->GetValue(font)["DescendantFonts"][0]["FontDescriptor"]["FontFile2"]);
  }
  // A standard font has all the characters of the third text, so one simple font is enough.
  EXPECT_TRUE(getFonts(2)->GetSize() == 1 && !getFonts(2)->GetValue(0)["DescendantFonts"]);
}

TEST(AnnotationEditing, ResizedOnesAreDrawnAnewAndSaved) {
  // Object 9 is an image of a single green pixel. The count of 3 keeps it out of the annotations,
  // and the stamp takes it by its number.
  CWrittenDocument document(MakeAnnotatedFile(
      {"<</Subtype/Circle/Rect[0 0 9 9]/IC[1 0 0]>>",
       "<</Subtype/FreeText/Rect[0 0 9 9]/Contents(MMM)/DA(/Helv 40 Tf)>>", "<</Subtype/Stamp/Rect[200 0 240 40]>>",
       "<</Subtype/Image/Width 1/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB"
       "/Filter/ASCIIHexDecode/Length 7>>stream\n00FF00>\nendstream"},
      3));
  {
    CPage page = document.GetPage(1);
    EXPECT_TRUE(page.GetAnnotation(0)->Resize({100, 0, 160, 60}));
    page.GetAnnotation(0)->SetName("round");
    auto& text = dynamic_cast<CFreeTextAnnotation&>(*page.GetAnnotation(1));
    EXPECT_TRUE(text.SetFontByName(u"Courier-Bold"));
    text.SetTextColor({0, 0, 1});
    EXPECT_TRUE(text.Resize({0, 100, 200, 160}));
    auto& stamp = dynamic_cast<CStampAnnotation&>(*page.GetAnnotation(2));
    stamp.SetImage(9);
    EXPECT_TRUE(stamp.GenerateAppearance(CAnnotation::Normal, nullptr, true));
  }
  const std::string file = document.Save();
  const CPicture picture = RenderPDF(file);
  // This is the centre of the circle in its new place, 100 to 160 by 0 to 60.
  EXPECT_EQ(picture.At(130, 30), Red);
  EXPECT_EQ(picture.At(220, 20), Green);
  // The circle and the text began in this corner, and nothing of them may be left there.
  EXPECT_EQ(picture.CountPainted(0, 0, 90, 90), 0);
  CTestDocument saved(file);
  EXPECT_EQ(saved[6]["NM"]->GetStringValue(), "round");
  const auto text = LoadAnnotation<CFreeTextAnnotation>(saved[7]);
  EXPECT_TRUE(text->GetFont() == CourierBold && text->GetTextColor() == DOC::CColor({0, 0, 1}));
  // The colour has to be set before the letters are shown.
  EXPECT_THAT(ReadContent(saved[7]["AP"]["N"]), testing::ContainsRegex("0 0 1 rg.*MMM"));
}

}  // namespace
}  // namespace PDF
