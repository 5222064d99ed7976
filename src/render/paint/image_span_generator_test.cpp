/*
 * Checks which bytes an image or pattern generator yields for given pixels under a given map.
 * Small images hold values that reveal which sample was read: a row of steps, a ramp, a number per
 * cell, one constant. Most tests read the mask values of a row directly through GetValues; the
 * ramp test instead fills a shape on a canvas and reads the page back, so it covers colours as
 * well. Expected values follow from pixel centres, which lie at half coordinates.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "render/raster/test_canvas.h"

namespace REN {
namespace {

using testing::ElementsAre;
using testing::ElementsAreArray;

// The first values that a mask generator gives for a row.
std::vector<int> GetValues(ISpanGenerator& generator, int x, int y, int count) {
  SPixels pixels;
  // A generator that declines the row counts as all zeros, so a test that expects other values
  // also proves that Generate succeeded.
  if (!generator.Generate(x, y, count, pixels)) return std::vector<int>(count, 0);
  return {pixels.alpha, pixels.alpha + count};
}

// The ratio of the sizes decides along with the mode. From 2 samples to 3 pixels, mode 0 still
// blends: the middle pixel has its centre at 1.5 * 2 / 3 = 1.0, halfway between the sample centres
// 0.5 and 1.5, hence 120. At 2 to 6 it repeats samples, unless ImageInterpolate is set: pixel 2
// then lies a third of the way, hence 80.
TEST(ImageSpans, ScaleAndModeChooseTheFilter) {
  const struct {
    std::vector<int> samples;
    unsigned mode;
    std::vector<int> expected;
  } cases[] = {
      {{0, 90, 30}, ImageInterpolate | ImageReduce, {0, 90, 30}},  // the same size stays as crisp as it is
      {{0, 240}, 0, {0, 120, 240}},                                // slightly enlarged
      {{0, 240}, 0, {0, 0, 0, 240, 240, 240}},
      {{0, 240}, ImageInterpolate, {0, 0, 80, 160, 240, 240}},
      {{0, 0, 0, 0, 0, 0, 250, 0}, 0, {0, 250}},
      {{0, 0, 0, 0, 0, 0, 250, 0}, ImageReduce | ImageBox, {0, 250 / 5}},
      {{0, 0, 0, 0, 0, 0, 250, 0}, ImageReduce, {0, 250 * 256 / 942}},
  };
  CTestDevice device;
  for (const auto& c : cases) {
    const int side = int(c.samples.size()), size = int(c.expected.size());
    const auto image = device.MakeImage(side, side, 1, [&](int x, int, int) { return c.samples[x]; });
    // The matrix maps the unit square, which the image fills, to size by size pixels. Samples do
    // not vary with y, so any row inside would do.
    CImageSpanGenerator across(nullptr, image, CSpanInterpolator(*image, BSE::CMatrix(size, 0, 0, size, 0, 0)), c.mode);
    EXPECT_THAT(GetValues(across, 0, 1, size), ElementsAreArray(c.expected)) << side << " to " << size;
    // Turned, the columns of the image are rows.
    CImageSpanGenerator turned(nullptr, image, CSpanInterpolator(*image, BSE::CMatrix(0, size, size, 0, 0, 0)), c.mode);
    for (int y = 0; y < size; ++y) EXPECT_THAT(GetValues(turned, 0, y, 1), ElementsAre(c.expected[y]));
  }
}

// Interpolating a ramp gives a ramp, whatever the map.
TEST(ImageSpans, BilinearSamplesLieWhereTheMapSays) {
  CTestDevice device;
  // Over the 20 by 20 samples the ramp stays between 20 and 202, so no byte overflows and bends
  // the line.
  auto ramp = [](double x, double y, int c) { return 20 + 10 * c + (c % 2 ? 3 * x + 5 * y : 6 * x + 2 * y); };
  for (int components : {1, 3, 4}) {
    const auto image = device.MakeImage(20, 20, components, ramp);
    for (BSE::CMatrix matrix : {BSE::CMatrix(33, 0, 0, -29, 3.3, 35), BSE::CMatrix(-30, 0, 0, 30, 35, 2),
                                BSE::CMatrix(25, 12, -12, 25, 14, 1)}) {
      const auto page = device.MakeCanvas(40, 40, {.opaque = true}, components);
      const auto paint = page->GetFactory().CreateImage(image, CSpanInterpolator(*image, matrix), 0);
      CPathStream circle = MakeCircle(20, 20, 15);  // its rows begin at ever new columns
      page->Fill(circle, false, paint);
      matrix.Invert();
      // The tested square spans 12 to 27 both ways. It lies inside the circle, and all three maps
      // keep it away from the image's border, where repeated edge samples would break the ramp.
      for (int i = 0; i < 16 * 16 * components; ++i) {
        const int x = 12 + i % 16, y = 12 + i / 16 % 16, c = i / 256, stored = GetPixel(*page->GetSurface(), x, y)[c];
        const BSE::CPoint p = matrix.Transform(x + 0.5, y + 0.5);
        // A canvas of four components stores them inverted. Sample k has its centre at (k + 0.5) /
        // 20, hence the -0.5; the tolerance leaves room for rounding.
        ASSERT_NEAR(components == 4 ? 255 - stored : stored, ramp(20 * p.x - 0.5, 20 * p.y - 0.5, c), 1.1);
      }
    }
  }
}

TEST(ImageSpans, EdgesRepeatUnlessToldOtherwise) {
  CTestDevice device;
  const auto image = device.MakeImage(2, 2, 1, [](int x, int, int) { return 100 + x; });
  const CSpanInterpolator map(*image, BSE::CMatrix(2, 0, 0, 2, 1, 0));
  CImageSpanGenerator clamped(nullptr, image, map, 0), unclamped(nullptr, image, map, ImageNoClamp);
  // The image covers columns 1 and 2 and rows 0 and 1. Row 5 is far outside and still repeats the
  // nearest samples.
  EXPECT_THAT(GetValues(clamped, 0, 5, 4), ElementsAre(100, 100, 101, 101));
  EXPECT_THAT(GetValues(unclamped, 0, 1, 4), ElementsAre(0, 100, 101, 0));
  EXPECT_THAT(GetValues(unclamped, 0, 2, 4), ElementsAre(0, 0, 0, 0));
}

TEST(ImageSpans, PatternCellsRepeatWithGaps) {
  CTestDevice device;
  const auto cell = device.MakeImage(2, 2, 1, [](int x, int y, int) { return 10 * (y + 1) + x; });
  const BSE::CRect box(0, 0, 2, 2);
  CImageSpanGenerator upright(nullptr, cell, SPatternMap({}, BSE::CMatrix(1, 0, 0, 1, 100, 0), box, 3, -4), 0);
  // Column 0 is -100 in the pattern, which is 2 modulo 3 and so in the gap; row 5 is 1 modulo 4,
  // the cell's second row. The negative step gives the same lattice as a positive one.
  EXPECT_THAT(GetValues(upright, 0, 5, 7), ElementsAre(0, 20, 21, 0, 20, 21, 0));
  EXPECT_THAT(GetValues(upright, 0, 6, 3), ElementsAre(0, 0, 0));
  CImageSpanGenerator turned(nullptr, cell, SPatternMap({}, BSE::CMatrix(0, 1, 1, 0, 0, 0), box, 3, 4), 0);
  // The axes are swapped: row 4 selects cell column 4 modulo 3 = 1, and the values run through the
  // cell's rows.
  EXPECT_THAT(GetValues(turned, 0, 4, 7), ElementsAre(11, 21, 0, 0, 11, 21, 0));
}

TEST(ImageSpans, WildMapsShowNothingButTheImage) {
  CTestDevice device;
  const auto image = device.MakeImage(3, 3, 1, [](int, int, int) { return 77; });
  for (double wild : {0.0, 1e-300, 1e-7, 1e12, -1e300, double(INFINITY), std::nan("")}) {
    for (unsigned mode : {0u, ImageInterpolate | ImageReduce}) {
      for (const BSE::CMatrix& matrix : {BSE::CMatrix(wild, 0, 0, 2, wild, 0), BSE::CMatrix(1, wild, 1, 2, 0, wild)}) {
        CImageSpanGenerator generator(nullptr, image, CSpanInterpolator(*image, matrix), mode);
        // With a constant image, any value but 77 would come from outside its samples. The pattern
        // below may also give 0, for its gaps.
        EXPECT_THAT(GetValues(generator, 30000, 30000, 40), testing::Each(77)) << wild;
        CImageSpanGenerator pattern(nullptr, image, SPatternMap({}, matrix, BSE::CRect(0, 0, 3, 3), wild, 1), mode);
        EXPECT_THAT(GetValues(pattern, 0, 0, 40), testing::Each(testing::AnyOf(0, 77))) << wild;
      }
    }
  }
}

}  // namespace
}  // namespace REN
