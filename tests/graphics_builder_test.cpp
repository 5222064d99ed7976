// Pages that are drawn with the builder of content.
#include "page_objects.h"
#include "pdf/content/write/graphics_operators.h"
#include "pdf/document/document_test_tools.h"
#include "pdf/object/make.h"

namespace {

// Tests draw on the page through a graphics object and call Render last, since the page joins the
// document and the document is closed there. The media box of 100 by 100 units lets the checks
// name points of the picture in page units.
struct SBuiltPage {
  SBuiltPage() {
    EXPECT_TRUE(document.Create(output));
    page = document.CreatePage();
    page.SetMediaBox({0, 0, 100, 100});
  }
  // Writing leaves the stream at its end, so it is rewound before its bytes are read back and
  // rendered as a PDF. Close has to come first, because it completes the file.
  CPicture Render() {
    EXPECT_TRUE(document.AddPage(page) && document.Close() && output->Rewind());
    return RenderPDF(PDF::ReadAll(output));
  }

  // Declared before the document, so it is destroyed after the document that writes to it.
  PDF::CStreamPtr output = new BSE::CMemoryStream;
  PDF::CDocument document;
  PDF::CPage page;
};

TEST(GraphicsBuilder, WritesWhatChangesAndDeliversOnce) {
  SBuiltPage built;
  {
    const auto graphics = built.page.CreateGraphics(&built.document);
    PDF::CPath* path = graphics->CreatePath();
    path->MoveTo(1, 1);
    path->LineTo(9, 9);
    path->ClosePath();
    path->SetFillRule(PDF::CPath::EvenOdd);
    PDF::CPaint* red = graphics->CreateRGBPaint(nullptr, 1, 0, 0);
    PDF::CFillOperator fill(path, red);
    // Nothing was saved yet, so this must fail and write nothing: the expected text begins with
    // the q of the Save below.
    EXPECT_FALSE(graphics->Restore());
    graphics->Save();
    fill.Write(*graphics);
    // The colour is already set, so this adds the path and f* but no second rg.
    fill.Write(*graphics);
    graphics->Restore();
    // Q has brought back the state before q, so the colour is written anew together with the line
    // state. The path is closed and its rule is even-odd, which lets b* close, fill and stroke in
    // one operator.
    graphics->DrawFillStroke(path, nullptr, red, red);
    // Colour and line state still hold, so just the path follows. The last argument adds W*, which
    // makes the path the clip as well.
    graphics->DrawStroke(path, nullptr, red, true);
    // The block ends after this, so the graphics object is gone before the contents are compared.
    // A second delivery from its destructor would show there as repeated text.
    EXPECT_TRUE(graphics->EndPage(&built.page));
  }
  const std::string line = "1 1 m 9 9 l ";
  EXPECT_EQ(Replaced(PDF::ReadAll(built.page.GetContents()), "\n", " "),
            "q 1 0 0 rg " + line + "h f* " + line + "h f* Q 1 w 0 J 0 j 10 M [] 0 d 1 0 0 RG 1 0 0 rg " + line + "b* " +
                line + "h W* S ");
}

TEST(GraphicsBuilder, InlineImagesKeepWhatDecodesThemAndResourcesReachThePage) {
  // The null in DecodeParms keeps the place of the first filter, so that K and Columns reach the
  // fax filter.
  PDF::CTestDocument source(PDF::MakeFileWith(
      {MakeStream("36C0040040>",
                  "/Width 8/Height 1/ImageMask true/Decode[1 0]/Filter[/ASCIIHexDecode/CCITTFaxDecode]"
                  "/DecodeParms[null<</K -1/Columns 8>>]")}));
  SBuiltPage built;
  PDF::CGraphics graphics(&built.document);
  const BSE::WChar text[] = {'H', 0};
  graphics.DrawText(text, built.document.GetDefaultFont(), nullptr, nullptr, nullptr, 10, 60, 30);
  graphics.Transform({80, 0, 0, 40, 0, 0});
  EXPECT_TRUE(graphics.DrawInlineImage(source[6], graphics.CreateRGBPaint(nullptr, 0, 0, 1)));
  EXPECT_TRUE(graphics.EndPage(&built.page));
  EXPECT_EQ(built.page["Resources"]["Font"]->GetSize(), 1);

  const CPicture picture = built.Render();
  EXPECT_GT(picture.CountPainted(0, 50, 100, 100), 50);
  // Eight samples over 80 units make columns of 10 by 40, so 40 * 40 pixels are four painted
  // columns.
  EXPECT_EQ(picture.CountPainted(0, 0, 100, 50), 40 * 40);
}

TEST(GraphicsBuilder, AFormHoldsShapesTextAndImages) {
  SBuiltPage built;
  PDF::CFile& file = *built.document.GetFile();
  const PDF::CObjectPtr one = PDF::MakeInteger(1);
  const PDF::CObjectPtr mask = PDF::AddEntries(
      file.CreateObject(),
      {{"Subtype", PDF::MakeName("Image")}, {"Width", one}, {"Height", one}, {"ImageMask", PDF::MakeBoolean(true)}});
  // In an image mask a sample of 0 paints, so this single byte gives one painted sample.
  ASSERT_TRUE(mask->Encode(PDF::MakeInput(std::string(1, 0)), "FlateDecode", nullptr));

  PDF::CGraphics inner(&built.document);
  PDF::CPath* oval = inner.CreatePath();
  oval->Ellipse(0, 0, 40, 20);
  PDF::CFillOperator(oval, inner.CreateRGBPaint(nullptr, 1, 0, 0)).Write(inner);
  const BSE::WChar text[] = {'I', 'I', 0};
  PDF::CFont* font = built.document.GetDefaultFont();
  EXPECT_TRUE(
      inner.DrawText({.text = text, .y = 70, .size = 30, .charSpacing = 60}, font, nullptr, nullptr, nullptr, 0));
  inner.Transform({30, 0, 0, 30, 50, 0});
  EXPECT_TRUE(inner.DrawImage(mask, inner.CreateRGBPaint(nullptr, 0, 0, 1)));
  // This adds to the scaling by 30 before it: 1.2 * 30 = 36, so the label starts at (50, 36).
  inner.Transform({1, 0, 0, 1, 0, 1.2});
  EXPECT_TRUE(inner.DrawLabel(text, font, nullptr));
  PDF::CForm form(built.document.CreateFormXObject({0, 0, 100, 100}));
  ASSERT_TRUE(inner.EndForm(form));
  // There is no EndPage here: the temporary graphics object ends with the statement, and the form
  // must reach the page by then.
  EXPECT_TRUE(built.page.CreateGraphics(&built.document)->DrawForm(form, nullptr, nullptr, nullptr));

  const CPicture picture = built.Render();
  // The half axes are 20 and 10, so the area is about 628 pixels, with some room for the edge.
  EXPECT_NEAR(picture.CountPainted(0, 0, 45, 30), 20 * 10 * 3.14, 70);
  EXPECT_EQ(picture.At(38, 10), Red);
  EXPECT_EQ(picture.At(65, 15), Blue);
  EXPECT_EQ(picture.At(4, 80), Black);
  EXPECT_EQ(picture.At(72, 80), Black) << "the spacing";
  EXPECT_EQ(picture.At(54, 45), Black);
  // The second letter follows the first by its own width. Had the spacing of 60 from the earlier
  // text stayed in force, this point would be empty.
  EXPECT_EQ(picture.At(62, 45), Black) << "a label has none";
}

}  // namespace
