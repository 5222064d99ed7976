/*
 * Checks how CImageRendererParams turns a page box in points into a bitmap size and a placement,
 * and how its setters adjust one another. The size tests fill in the public request fields, call
 * ComputeBitmapSize and compare the results. The last two tests carry one object through all their
 * steps, so the order of those steps is part of what they check.
 */
#include "render/page/params.h"

#include <gtest/gtest.h>

namespace PDF {
namespace {

struct SSize {
  const char* what;
  double xDPI, yDPI;
  double pageWidth, pageHeight;
  int bitmapWidth, bitmapHeight;
  int width, height;
};

TEST(ImageRendererParams, ComputesTheBitmapSizeOfAnA4Page) {
  // At 150 dpi, 150 * 595 / 72 = 1239.6 and 150 * 842 / 72 = 1754.2 are rounded up to 1240 and
  // 1755. In the fax row the two resolutions weigh the proportions: 1728 * (842 * 98) / (595 *
  // 204) = 1174.7, so 1175.
  const SSize cases[] = {
      {"nothing given: 150 dpi, rounded up", 0, 0, 0, 0, 0, 0, 1240, 1755},
      {"resolution", 300, 300, 0, 0, 0, 0, 2480, 3509},
      {"resolution and page width", 72, 72, 1190, 0, 0, 0, 1190, 1684},
      {"bitmap width", 0, 0, 0, 0, 595, 0, 595, 842},
      {"bitmap height", 0, 0, 0, 0, 0, 842, 595, 842},
      {"both sides, cut to the page's proportions", 0, 0, 0, 0, 595, 2000, 595, 842},
      {"fax: coarse rows", 204, 98, 0, 0, 1728, 0, 1728, 1175},
  };
  for (const SSize& c : cases) {
    CImageRendererParams params;
    params.m_xDPI = c.xDPI;
    params.m_yDPI = c.yDPI;
    params.m_pageWidth = c.pageWidth;
    params.m_pageHeight = c.pageHeight;
    params.m_bitmapWidth = c.bitmapWidth;
    params.m_bitmapHeight = c.bitmapHeight;
    int width = 0, height = 0;
    ASSERT_TRUE(params.ComputeBitmapSize(BSE::CRect(0, 0, 595, 842), width, height)) << c.what;
    EXPECT_EQ(width, c.width) << c.what;
    EXPECT_EQ(height, c.height) << c.what;
  }
}

// The two sides are divided in a different order, so their rounding errors can differ. ToPixels
// takes off 0.001 before rounding up, or an error just above a whole number would add a pixel.
TEST(ImageRendererParams, AScanKeepsItsSize) {
  for (const int dpi : {100, 150, 200, 300, 400, 600}) {
    for (int pixels = 1; pixels < 5000; ++pixels) {
      CImageRendererParams params;
      params.m_xDPI = params.m_yDPI = dpi;
      int width = 0, height = 0;
      ASSERT_TRUE(
          params.ComputeBitmapSize(BSE::CRect(0, 0, 72.0 * pixels / dpi, 72 * (pixels / double(dpi))), width, height));
      ASSERT_EQ(std::pair(width, height), std::pair(pixels, pixels)) << dpi;
    }
  }
}

// 612 by 792 is 36 times 17 by 22, so the shrinking to the box's proportions must leave both sides
// alone.
TEST(ImageRendererParams, ARequestInThePagesProportionsIsMetExactly) {
  CImageRendererParams params;
  for (int factor = 1; factor < 1500; ++factor) {
    params.m_bitmapWidth = 17 * factor;
    params.m_bitmapHeight = 22 * factor;
    int width, height;
    ASSERT_TRUE(params.ComputeBitmapSize(BSE::CRect(0, 0, 612, 792), width, height));
    ASSERT_EQ(std::pair(width, height), std::pair(17 * factor, 22 * factor));
  }
}

TEST(ImageRendererParams, RefusesPagesThatNoBitmapCanShow) {
  CImageRendererParams params;
  int width = 0, height = 0;
  EXPECT_FALSE(params.ComputeBitmapSize(BSE::CRect(), width, height));
  // 1e300 is finite and passes the check of the box, but its pixels exceed INT_MAX, for which
  // ToPixels gives 0.
  EXPECT_FALSE(params.ComputeBitmapSize(BSE::CRect(0, 0, 1e300, 1), width, height));
  EXPECT_FALSE(params.ComputeBitmapSize(BSE::CRect(0, 0, NAN, 1), width, height));
}

// The ratio is LargestRaster divided by the longer side in whole numbers. 4 * 8192 = 32768 still
// fits, 8193 allows only 3, and at 100000 the quotient 0 is raised to 1.
TEST(ImageRendererParams, AFilterRatioGivesWayToTheSizeOfTheImage) {
  const struct {
    double width;
    int ratio, used;
  } cases[] = {{1000, 4, 4}, {8192, 4, 4}, {8193, 4, 3}, {20000, 4, 1}, {100000, 4, 1}, {100, INT_MAX, 327}};
  for (const auto& c : cases) {
    CImageRendererParams params;
    params.m_xDPI = params.m_yDPI = 72;
    params.m_filterRatio = c.ratio;
    int width = 0, height = 0;
    ASSERT_TRUE(params.ComputeBitmapSize(BSE::CRect(0, 0, c.width, 50), width, height));
    EXPECT_EQ(params.m_usedFilterRatio, c.used) << c.width;
    EXPECT_EQ(width, c.width * c.used);
    EXPECT_EQ(height, 50 * c.used);
  }
}

TEST(ImageRendererParams, PlacesThePageInTheBitmap) {
  CImageRendererParams params;
  params.m_pageWidth = 200;
  params.m_pageHeight = 100;
  params.m_pageXOffset = 10;
  params.m_fitPage = false;
  int width, height;
  BSE::CRect target;
  ASSERT_TRUE(params.ComputePagePlacement(BSE::CRect(0, 0, 100, 100), width, height, target));
  EXPECT_EQ(target, BSE::CRect(10, 0, 210, 100));
  // Centring replaces the offset instead of adding to it: (100 - 200) / 2 = -50.
  params.m_center = true;
  ASSERT_TRUE(params.ComputePagePlacement(BSE::CRect(0, 0, 100, 100), width, height, target));
  EXPECT_EQ(target, BSE::CRect(-50, 0, 150, 100));
  // The offsets of an earlier page size must not move a page without one.
  params.m_center = false;
  params.m_pageWidth = params.m_pageHeight = 0;
  ASSERT_TRUE(params.ComputePagePlacement(BSE::CRect(0, 0, 100, 100), width, height, target));
  EXPECT_EQ(target, BSE::CRect(0, 0, 100, 100));
}

TEST(ImageRendererParams, KeepsColorSpaceDepthAndCompressionConsistent) {
  CImageRendererParams params;
  params.SetCompression(4);  // fax
  EXPECT_EQ(params.m_bitsPerPixel, 1);
  EXPECT_EQ(params.m_colorSpace, CCodec::Gray);
  params.SetBitsPerPixel(24);  // not in gray
  EXPECT_EQ(params.m_bitsPerPixel, 1);
  params.SetBitsPerPixel(8);
  EXPECT_EQ(params.m_compression, 3);
  params.SetColorSpace(CCodec::RGB);
  params.SetBitsPerPixel(4);
  EXPECT_EQ(params.m_colorSpace, CCodec::Palette);
  params.SetColorSpace(5);
  EXPECT_EQ(params.m_colorSpace, CCodec::RGB);
  EXPECT_EQ(params.m_bitsPerPixel, 24);
  // 0x80 clears its inverted counterpart in the second word, while the absent 0x100 sets the other
  // one, 0x2.
  params.SetOptions(0x80);
  EXPECT_EQ(params.m_options2, 0x2);
  params.SetOptions2(0x3);
  EXPECT_EQ(params.m_options & 0x180, 0);
}

}  // namespace
}  // namespace PDF
