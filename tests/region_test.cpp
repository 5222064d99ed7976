// Regions of a page against the whole of it.
#include <gmock/gmock.h>

#include <climits>

#include "bse/filters/filter_test_tools.h"
#include "bse/path.h"
#include "pdf/document/document_test_tools.h"
#include "render/page/measures.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {
namespace {

using SRegion = CImageRendererDocument::SRegion;

// The renderer is built from params, which must therefore be declared before it. The tests change
// params later and expect the renderer to follow.
struct CRegionTest : testing::Test {
  CRegionTest() {
    renderer.Attach(&document);
    buffer.width = buffer.height = 100;
    buffer.stride = 400;
    // Points into the string, so a test may overwrite pixels in place but must not let it
    // reallocate. Its 40000 bytes are 100 rows of 400, and a '-' marks a byte that was not
    // written.
    buffer.samples = reinterpret_cast<unsigned char*>(pixels.data());
  }

  // The four bytes of a pixel, with row 0 at the top of the page. In the usual order they are
  // alpha, blue, green and red, so opaque red reads FF 00 00 FF.
  std::string At(int x, int y) const { return pixels.substr(400 * y + 4 * x, 4); }

  CTestDocument document{
      MakePages(2, "0 0 100 100",
                "1 0 0 rg 0 50 50 50 re f q 0 0 m 90 20 l 30 90 l W n /C cs 1 sc /G gs 10 10 70 70 re f Q "
                "BT /F 30 Tf 20 40 Td (Ab) Tj (cd) Tj ET",
                "/ExtGState<</G<</ca 0.5/BM/Multiply>>>>/Font<</F<</Subtype/Type1/BaseFont/Helvetica>>>>"
                "/ColorSpace<</C[/Indexed/DeviceRGB 1<0000000080FF>]>>")};
  CImageRendererParams params;
  CImageRendererDocument renderer{params};
  std::string pixels = std::string(40000, '-');
  CRendererImage buffer;
};

TEST_F(CRegionTest, HasThePixelsOfTheWholePage) {
  params.m_bitmapWidth = 100;
  CRendererImage whole;
  ASSERT_TRUE(renderer.RenderPageToImage(whole, 1));
  for (const bool inSlices : {false, true}) {
    // The array gives the places of alpha, blue, green and red within a pixel; 3 0 1 2 puts alpha
    // last. The region counts rows from the top, the rectangle below from the bottom: the page's
    // 80 is row 100 - 80 = 20.
    const SRegion region{10, 20, 60, 50, buffer, inSlices ? std::array{3, 0, 1, 2} : std::array{0, 1, 2, 3}};
    const BSE::CRect rect(10, 30, 70, 80);
    ASSERT_TRUE(inSlices ? renderer.BeginRenderRegion(1, 0, rect, region) : renderer.RenderRegion(1, 0, rect, region));
    int slices = 0;
    // With a budget of 0 the work comes back in small steps. After RenderRegion there is nothing
    // to continue, so the loop does not run and slices stays 0.
    for (CRendererImage other; renderer.ContinueRenderRegion(0); ++slices) {
      params.m_options2 ^= VORLUX_OPTION_OPEN_NOTES;  // new options make a page drop what is kept
      // Draws pages 1 and 2 in turn between the steps, the page in progress among them, which must
      // not disturb the open region.
      ASSERT_TRUE(renderer.RenderPageToImage(other, 1 + slices % 2));
    }
    EXPECT_EQ(slices > 20, inSlices);
    // True just for a region that was begun and is still open.
    EXPECT_EQ(renderer.EndRenderRegion(), inSlices);
    int wrong = 0;
    for (int y = 0; y < 100; ++y) {
      for (int x = 0; x < 100; ++x) {
        const char* rgb = reinterpret_cast<const char*>(whole.samples) + y * whole.stride + 3 * x;
        // The whole page has three bytes per pixel with red first, the buffer has blue first.
        const std::string color{rgb[2], rgb[1], rgb[0]};
        const bool isInside = x >= 10 && x < 70 && y >= 20 && y < 70;
        const std::string expected = !isInside ? "----" : inSlices ? color + '\xFF' : '\xFF' + color;
        // Compares as unsigned bytes, since a signed char would make 127 and 128 look far apart. A
        // difference of 1 is allowed for rounding.
        wrong += !std::ranges::equal(At(x, y), expected,
                                     [](unsigned char a, unsigned char b) { return std::abs(a - b) <= 1; });
      }
    }
    EXPECT_EQ(wrong, 0);
  }
}

TEST_F(CRegionTest, AFittedLineIsInOneOfTwoNeighbours) {
  std::string lines;
  // Twenty pieces of 5 units fill the height, moving from x = 49 to 50.9 in steps of .1, across
  // the seam at 50.
  for (int i = 0; i < 20; ++i) {
    const std::string x = std::to_string(49 + 0.1 * i) + ' ';
    lines += x + std::to_string(5 * i) + " m " + x + std::to_string(5 * i + 5) + " l S ";
  }
  CTestDocument page(MakePages(1, "0 0 100 100", lines));
  renderer.Attach(&page);
  params.m_options2 = VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_FIT_LINES;
  for (const int x : {0, 50})
    ASSERT_TRUE(renderer.RenderRegion(1, 0, BSE::CRect(x, 0, x + 50, 100), {x, 0, 50, 100, buffer}));
  for (int y = 0; y < 100; ++y) {
    int black = 0;
    // The length is given because the colour contains zero bytes. A count of 0 would mean that
    // neither half drew the piece, 2 that both did.
    for (int x = 0; x < 100; ++x) black += At(x, y) == std::string("\xFF\0\0\0", 4);
    EXPECT_EQ(black, 1) << y;
  }
  // The renderer belongs to the fixture and outlives this local document, so it has to let go of
  // it first.
  renderer.Detach();
}

TEST_F(CRegionTest, StaysWithinTheBuffer) {
  const BSE::CRect rect(0, 0, 100, 100);
  // A start of -5 moves to column 0 and keeps its width of 20, and 150 moves to the last column,
  // where one fits. From 95 five columns remain, and a negative width paints nothing. The row is
  // 99 throughout, so the huge height is cut to one row.
  const struct { int x, width, columns; } cases[] = {{-5, 20, 20}, {150, 10, 1}, {95, INT_MAX, 5}, {0, -1, 0}};
  params.m_filterRatio = 2;
  for (const auto [x, width, columns] : cases) {
    std::ranges::fill(pixels, '-');
    EXPECT_TRUE(renderer.RenderRegion(1, 0, rect, {x, 99, width, INT_MAX, buffer}));
    int painted = 0;
    for (int column = 0; column < 100; ++column) painted += At(column, 99) != "----";
    EXPECT_EQ(painted, columns);
  }
  // These must be refused: a byte place beyond the four of a pixel, an image without samples, and
  // page 3 of a document with two.
  EXPECT_FALSE(renderer.RenderRegion(1, 0, rect, {0, 0, 9, 9, buffer, {0, 1, 2, 4}}));
  EXPECT_FALSE(renderer.RenderRegion(1, 0, rect, {0, 0, 9, 9, CRendererImage()}));
  EXPECT_FALSE(renderer.RenderRegion(3, 0, rect, {0, 0, 9, 9, buffer}));
}

TEST_F(CRegionTest, MayBeEndedOrDroppedAtAnyOperator) {
  for (int slices = 0; slices < 25; ++slices) {
    ASSERT_TRUE(renderer.BeginRenderRegion(1, 0, {0, 0, 100, 100}, {0, 0, 100, 100, buffer}));
    for (int i = 0; i < slices; ++i) renderer.ContinueRenderRegion(0);
    // The remainder picks how the region ends: 0 ends it properly, 1 attaches the document again,
    // which drops it, and 2 leaves it open for the next Begin to deal with.
    if (slices % 3 == 1) renderer.Attach(&document);
    if (slices % 3 == 2) continue;
    EXPECT_EQ(renderer.EndRenderRegion(), slices % 3 == 0);
    // The pixel lies in the red square at the upper left. With fewer than three steps it is still
    // white paper.
    EXPECT_EQ(At(1, 1), slices < 3 ? "\xFF\xFF\xFF\xFF" : std::string("\xFF\0\0\xFF", 4));
  }
}

TEST_F(CRegionTest, InSlicesAnnotationsAreTranslucentButLeaveThePageGroupOut) {
  CTestDocument annotated(Replaced(
      MakePages(1, "0 0 100 100", "0 0 1 rg 0 0 100 100 re f", "", "",
                {MakeStream("/G gs 1 g 0 0 9 9 re f", "/BBox[0 0 9 9]/Resources<</ExtGState<</G<</ca 0.5>>>>>>")}),
      "/Contents 3 0 R",
      "/Contents 3 0 R/Group<</S/Transparency/CS/DeviceGray>>/Annots[<</Subtype/Stamp/Rect[0 0 50 50]/AP<</N 6 0 "
      "R>>>>]"));
  renderer.Attach(&annotated);
  const SRegion region{0, 0, 100, 100, buffer};
  // In one go the page's group counts: its gray space turns the blue fill gray, so the bytes for
  // blue and red agree.
  ASSERT_TRUE(renderer.RenderRegion(1, 0, {0, 0, 100, 100}, region));
  EXPECT_EQ(At(70, 20)[1], At(70, 20)[3]);  // gray
  ASSERT_TRUE(renderer.BeginRenderRegion(1, 0, {0, 0, 100, 100}, region));
  while (renderer.ContinueRenderRegion()) continue;
  ASSERT_TRUE(renderer.EndRenderRegion());
  EXPECT_EQ(At(70, 20), std::string("\xFF\xFF\0\0", 4));
  // Row 70 is 30 units above the bottom, inside the stamp, which is scaled from 9 by 9 to 50 by
  // 50. White at half opacity over blue gives a red of 128.
  EXPECT_NEAR(uint8_t(At(20, 70)[3]), 128, 1);
  renderer.Detach();
}

TEST_F(CRegionTest, AnnotationsShowWhereTheyAreDrawn) {
  // A line outside its rectangle, and a note whose rectangle is a point.
  CTestDocument annotated(
      Replaced(MakePages(1, "0 0 100 100", ""), "/Contents 3 0 R",
               "/Contents 3 0 R/Annots[<</Subtype/Line/Rect[70 5 95 20]/L[5 50 95 50]/BS<</W 6>>/C[1 0 0]"
               ">><</Subtype/Text/Rect[40 90 40 90]/C[1 0 0]>>]"));
  renderer.Attach(&annotated);
  // The first region spans 40 to 60 and meets the line at 50, though the line's rectangle ends at
  // 20. The second spans 75 to 95 around the note at 90. Both fill the same pixels, so red from
  // the first cannot pass for the second.
  for (const int top : {60, 95}) {
    ASSERT_TRUE(renderer.RenderRegion(1, 0, BSE::CRect(30, top - 20, 70, top), {0, 0, 40, 20, buffer}));
    EXPECT_NE(pixels.find(std::string("\xFF\0\0\xFF", 4)), std::string::npos) << top;
  }
  renderer.Detach();
}

TEST_F(CRegionTest, WithoutAlphaPaintIsOpaque) {
  params.m_bitmapWidth = 100;
  const CScopedPage page = document.GetPage(1);
  const auto paintWhite = [&](CImageRenderer::ECompositingMode mode) {
    const BSE::CObjectPtr<CImageRenderer> painter = renderer.RenderPage(page);
    painter->SetCompositingMode(mode);
    // G multiplies at half opacity, which leaves red unchanged under white. Without alpha both are
    // ignored and the white covers it. The result -1 for a failure matches neither expectation.
    painter->Interpret(BSE::MakeStream("/G gs 1 g 0 0 100 100 re f"), page.GetResources());
    CRendererImage image;
    return painter->GetImage(image) ? image.samples[1] : -1;  // the green of a red pixel
  };
  EXPECT_EQ(paintWhite(CImageRenderer::WithAlpha), 0);
  EXPECT_EQ(paintWhite(CImageRenderer::WithoutAlpha), 255);
}

TEST_F(CRegionTest, StripesOfAShadingJoin) {
  // The axis is 390 long and the function flips 60 times along it, so a stripe is 6.5 units wide
  // and its edges often fall within a pixel.
  CTestDocument striped(
      MakePages(1, "0 0 100 100", "/S sh",
                "/Shading<</S<</ShadingType 2/ColorSpace/DeviceGray/Coords[-150 0 240 0]/Function 6 0 R>>>>", "",
                {MakeStream("{60 mul cvi 2 mod}", "/FunctionType 4/Domain[0 1]/Range[0 1]")}));
  renderer.Attach(&striped);
  ASSERT_TRUE(renderer.RenderRegion(1, 0, {0, 0, 100, 1}, {0, 0, 100, 1, buffer}));
  // Row 0 holds the strip drawn at once, row 1 the same strip from two halves. A half that
  // measured the axis from its own edge would shift the stripes.
  for (int x : {0, 50}) ASSERT_TRUE(renderer.RenderRegion(1, 0, BSE::CRect(x, 0, x + 50, 1), {x, 1, 50, 1, buffer}));
  EXPECT_NE(At(0, 0), At(7, 0));
  EXPECT_EQ(pixels.substr(0, 400), pixels.substr(400, 400));
  renderer.Detach();
}

TEST_F(CRegionTest, PagesComeWithTheirOwnPalette) {
  params.SetBitsPerPixel(8);
  CRendererImage image;
  ASSERT_TRUE(renderer.RenderPageToImage(image, 1));
  renderer.Detach();
  // The first sample is the palette index of the upper left pixel, and an entry has three bytes,
  // red first. It is looked up after Detach, so the image must still be readable then.
  EXPECT_THAT(std::vector(image.palette + 3 * image.samples[0], image.palette + 3 * image.samples[0] + 3),
              testing::ElementsAre(testing::Gt(245), testing::Lt(10), testing::Lt(10)));
}

TEST(Measures, KnowBoxNamesAndPathWidths) {
  int type = -1, first, second;
  EXPECT_FALSE(GetPageBoxTypeFromName(type, "Media"));
  EXPECT_TRUE(GetPageBoxTypeFromName(type, "media") && type == VORLUX_BOX_MEDIA);
  BSE::CPath path;
  EXPECT_EQ(GetPathWidth(path, first, second), INT_MIN);
  path.MoveTo(3.6, 0);
  path.LineTo(1, 9);
  // From 1 to 3.6 is 2.6 wide, which comes out as the whole number 3. An empty path has no extent
  // and gives INT_MIN.
  EXPECT_EQ(GetPathWidth(path, first, second), 3);
}

}  // namespace
}  // namespace PDF
