// Pages that are drawn with the builder of content.
#include "page_objects.h"
#include "pdf/content/write/graphics_operators.h"
#include "pdf/document/document_test_tools.h"

namespace {

struct SBuiltPage {
  SBuiltPage() {
    EXPECT_TRUE(document.Create(output));
    page = document.CreatePage();
    page.SetMediaBox({0, 0, 100, 100});
  }
  CPicture Render() {
    EXPECT_TRUE(document.AddPage(page) && document.Close() && output->Rewind());
    return RenderPDF(PDF::ReadAll(output));
  }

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
    EXPECT_FALSE(graphics->Restore());
    graphics->Save();
    fill.Write(*graphics);
    fill.Write(*graphics);
    graphics->Restore();
    graphics->DrawFillStroke(path, nullptr, red, red);
    graphics->DrawStroke(path, nullptr, red, true);
    EXPECT_TRUE(graphics->EndPage(&built.page));
  }
  const std::string line = "1 1 m 9 9 l ";
  EXPECT_EQ(Replaced(PDF::ReadAll(built.page.GetContents()), "\n", " "),
            "q 1 0 0 rg " + line + "h f* " + line + "h f* Q 1 w 0 J 0 j 10 M [] 0 d 1 0 0 RG 1 0 0 rg " + line + "b* " +
                line + "h W* S ");
}

TEST(GraphicsBuilder, InlineImagesKeepWhatDecodesThemAndResourcesReachThePage) {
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
  EXPECT_EQ(picture.CountPainted(0, 0, 100, 50), 40 * 40);
}

}  // namespace
