/*
 * Paints small pages and compares the bytes that CPageRows makes of them with values worked out by
 * hand or by a plain formula. MakePage fills the surface and Extract sets the parameters and
 * collects the rows. The tests go from colour conversion and reduction through gray depths and
 * dithering methods to palettes.
 */
#include "render/output/page_rows.h"

#include <gmock/gmock.h>

#include <bit>

#include "render/page/params.h"
#include "render/raster/test_canvas.h"

namespace PDF {
namespace {

using testing::ElementsAre;
using CBytes = std::vector<int>;
using Params = CImageRendererParams;

class CPageRowsTest : public testing::Test {
protected:
  // A page with the stored sample (x, y, component), y counted from the top. White rows stay blank.
  template <class Sample>
  void MakePage(int width, int height, int components, Sample sample) {
    page = device.MakeCanvas(width, height, {.opaque = true}, components)->GetSurface();
    for (int y = 0; y < height; ++y) {
      for (int i = 0; i < width * components; ++i) {
        const int value = sample(i / components, y, i % components);
        // Surface rows run up the page, so row y from the top is stored at height - 1 - y.
        if (value != 255) page->GetPaintableRow(height - 1 - y)[i] = static_cast<REN::Byte>(value);
      }
    }
  }

  // All rows, one after the other.
  CBytes Extract(CCodec::EColorSpace colorSpace, int bits, int dithering = 0) {
    // Set anew for each extraction, since CPageRows may have corrected them the time before. The
    // filter ratio is not reset here and stays as the test left it.
    params.m_colorSpace = colorSpace;
    params.m_bitsPerPixel = bits;
    params.m_dithering = dithering;
    CPageRows rows(*page, params, 181, device.GetCMS());
    const CRendererImage& layout = rows.GetLayout();
    palette.assign(layout.palette, layout.palette + 3 * layout.paletteSize);
    CBytes bytes;
    for (int y = 0; y < layout.height; ++y) {
      const unsigned char* row = rows.NextRow();
      // Copied at once, because the next call may overwrite the row.
      bytes.insert(bytes.end(), row, row + layout.stride);
    }
    return bytes;
  }

  REN::CTestDevice device;
  BSE::CObjectPtr<REN::CTransparentSurface> page;
  CImageRendererParams params;
  CBytes palette;
};

TEST_F(CPageRowsTest, ColorsAreConvertedToTheOutput) {
  const struct {
    CBytes stored;
    CCodec::EColorSpace colorSpace;
    int bits;
    CBytes expected, white;
  } cases[] = {
      {{255, 0, 0}, CCodec::Gray, 8, {76}, {255}},
      {{1, 2, 3}, CCodec::RGBAlpha, 32, {1, 2, 3}, {255, 255, 255}},
      {{90}, CCodec::RGB, 24, {90, 90, 90}, {255, 255, 255}},
      {{90}, CCodec::CMYK, 32, {0, 0, 0, 165}, {0, 0, 0, 0}},
      {{0, 255, 200, 250}, CCodec::CMYK, 32, {255, 0, 55, 5}, {0, 0, 0, 0}},
      {{0, 255, 255, 255}, CCodec::BlackInk, 32, {0, 0, 0, 76}, {0, 0, 0, 0}},
      {{0, 255, 255, 255}, CCodec::Gray, 8, {179}, {255}},
      {{255, 255, 255, 0}, CCodec::RGB, 24, {0, 0, 0}, {255, 255, 255}},
  };
  for (const auto& c : cases) {
    // Only the second of four rows is painted. The blank row above it is worked out, and the two
    // below must come from the kept copy, unharmed by the painted row between.
    MakePage(1, 4, int(c.stored.size()), [&](int, int y, int i) { return y == 1 ? c.stored[i] : 255; });
    CBytes expected;
    for (int y = 0; y < 4; ++y) std::ranges::copy(y == 1 ? c.expected : c.white, std::back_inserter(expected));
    EXPECT_EQ(Extract(c.colorSpace, c.bits), expected) << c.colorSpace;
  }
}

TEST_F(CPageRowsTest, TransparentPagesLieOnWhite) {
  const auto canvas = device.MakeCanvas(2, 2, {}, 1);
  canvas->SetAlpha(0.2);
  canvas->FillRect(BSE::CRect(0, 0, 1, 1), device.MakeSolid(*canvas, {0}));
  page = canvas->GetSurface();
  // Black with an alpha of 0.2 on white leaves 0.8 * 255 = 204. The square at the origin is the
  // lower left pixel, hence third in the output.
  EXPECT_THAT(Extract(CCodec::Gray, 8), ElementsAre(255, 255, 204, 255));
}

TEST_F(CPageRowsTest, FilterRatioAveragesBlocksFromTheBottomLeft) {
  // The block takes the lower three rows and drops the top one and the seventh column. For the
  // first sample the rows add up to 33, 36 and 765; 834 / 9 is 92.67, cut to 92.
  MakePage(7, 4, 3, [](int x, int y, int c) { return y == 3 ? 255 : 10 * x + y + c; });
  params.m_usedFilterRatio = 3;
  EXPECT_THAT(Extract(CCodec::RGB, 24), ElementsAre(92, 93, 94, 112, 113, 114));
  // Four rows hold no block of five, so the height becomes 0.
  params.m_usedFilterRatio = 5;
  EXPECT_FALSE(CPageRows(*page, params, 0, device.GetCMS()).IsValid());
}

TEST_F(CPageRowsTest, GrayIsPackedToEveryDepth) {
  // Not a multiple of eight, so that the last group of pixels is incomplete.
  constexpr int Width = 11;
  auto gray = [](int x, int, int) { return 255 - 25 * x; };
  MakePage(Width, 1, 1, gray);
  for (int bits = 2; bits <= 8; ++bits) {
    CBytes expected((Width * bits + 7) / 8);
    // Bit i belongs to pixel i / bits, highest bit first. At 2 bits, gray 230 gives 230 * 3 / 255
    // = 2, stored as 10.
    for (int i = 0; i < Width * bits; ++i)
      expected[i / 8] |= (gray(i / bits, 0, 0) * ((1 << bits) - 1) / 255 >> (bits - 1 - i % bits) & 1) << (7 - i % 8);
    EXPECT_EQ(Extract(CCodec::Gray, bits), expected) << bits;
  }
}

TEST_F(CPageRowsTest, ScreensHaveTheirPatterns) {
  // With the threshold of 181 from Extract, 181 is light and 180 dark, so the bits repeat 011:
  // 0x6D, 0xB6, 0xC0. The unknown method 99 must act like 0.
  MakePage(18, 1, 1, [](int x, int, int) { return x % 3 ? 181 : 180; });
  for (int dithering : {0, 99}) EXPECT_THAT(Extract(CCodec::Gray, 1, dithering), ElementsAre(0x6D, 0xB6, 0xC0));
  MakePage(6, 4, 1, [](int, int, int) { return 128; });
  for (int dithering : {2, 3}) EXPECT_THAT(Extract(CCodec::Gray, 1, dithering), ElementsAre(0xA8, 0x54, 0xA8, 0x54));
  for (int dithering : {4, 5}) EXPECT_THAT(Extract(CCodec::Gray, 1, dithering), ElementsAre(0xCC, 0xEC, 0xEC, 0));
  // Cells see only the mean.
  MakePage(4, 4, 1, [](int x, int, int) { return x < 2 ? 0 : 255; });
  // Half black and half white average to 127.5, which gives the checkerboard of gray 128 above,
  // cut to four columns.
  EXPECT_THAT(Extract(CCodec::Gray, 1, 2), ElementsAre(0xA0, 0x50, 0xA0, 0x50));
}

TEST_F(CPageRowsTest, DiffusionPassesErrorsToItsNeighbours) {
  MakePage(3, 3, 1, [](int, int, int) { return 100; });
  // The first 100 turns dark and passes 43 to the right; 143 turns light and passes -49, and the
  // remaining 51 turns dark. That is 010, or 0x40.
  EXPECT_THAT(Extract(CCodec::Gray, 1, 1), ElementsAre(0x40, 0x40, 0x40));
  EXPECT_THAT(Extract(CCodec::Gray, 1, 6), ElementsAre(0x00, 0x60, 0x00));
}

TEST_F(CPageRowsTest, EveryMethodKeepsBlackWhiteAndTheMeanGray) {
  constexpr int Side = 60;
  for (int dithering = 1; dithering <= 6; ++dithering) {
    for (int gray : {0, 112, 144, 255}) {
      MakePage(Side, Side, 3, [=](int, int, int) { return gray; });
      int light = 0;
      // The four padding bits of each 60-pixel row are zero, so counting set bits counts light
      // pixels only.
      for (unsigned byte : Extract(CCodec::Gray, 1, dithering)) light += std::popcount(byte);
      // Black and white must come out exactly; the grays between may be off by 8.
      EXPECT_NEAR(255.0 * light / (Side * Side), gray, gray % 255 ? 8 : 0) << dithering;
    }
  }
}

TEST_F(CPageRowsTest, PalettesAreExactOrDithered) {
  // Two colours fit into the four entries of a 2-bit palette, so the mapping must be exact. Unused
  // entries are zero, and each index takes a whole byte.
  MakePage(30, 1, 3, [](int x, int, int c) { return x == 13 ? 10 * c : 255; });
  CBytes expected(30, 1);
  expected[13] = 0;
  EXPECT_EQ(Extract(CCodec::Palette, 2), expected);
  EXPECT_THAT(palette, ElementsAre(0, 10, 20, 255, 255, 255, 0, 0, 0, 0, 0, 0));

  MakePage(8, 8, 3, [](int, int, int c) { return c == 2 ? 204 : 255; });
  EXPECT_THAT(Extract(CCodec::Palette, 4, 1), testing::Contains(testing::Ne(15)));  // not all white

  MakePage(64, 64, 3, [](int x, int, int c) { return 40 + 50 * c + x; });
  const CBytes indexes = Extract(CCodec::Palette, 3, 1);
  for (int c = 0; c < 3; ++c) {
    double sum = 0;
    for (int index : indexes) sum += palette[3 * index + c];
    // x runs from 0 to 63 with a mean of 31.5. Eight entries cannot hold the 64 colours, but
    // dithering must keep the mean of each component within 5.
    EXPECT_NEAR(sum / indexes.size(), 40 + 50 * c + 31.5, 5);
  }
}

}  // namespace
}  // namespace PDF
