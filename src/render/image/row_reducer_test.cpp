/*
 * Checks CRowReducer against a slow reference that sums, for each target sample, the whole image
 * weighted by area.
 */
#include "render/image/row_reducer.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace PDF {
namespace {

// The share of sample `from` in pixel `to`, where `samples` become `pixels`.
double GetShare(int from, int samples, int to, int pixels) {
  // For 8 samples in 3 pixels a pixel spans 2.667 samples, so sample 2 has 0.667 / 2.667 = 0.25 of
  // pixel 0.
  const double size = double(samples) / pixels;
  return std::max(0.0, std::min(from + 1.0, (to + 1) * size) - std::max<double>(from, to * size)) / size;
}

TEST(RowReducer, EachPixelIsTheMeanOfItsArea) {
  constexpr int Columns = 11, Rows = 3, Height = 8;
  std::mt19937 random(1);
  for (int components : {1, 2, 3, 4, 7}) {
    // Width 11 reduces the height alone; 22 and 33 divide evenly, while 15 and 27 cut samples.
    for (int width : {11, 15, 22, 27, 33, 70, 150}) {
      std::vector<unsigned char> image(width * Height * components);
      std::ranges::generate(image, std::ref(random));
      auto target = BSE::MakeObject<REN::CSurface>(nullptr, nullptr, Columns, Rows, components);
      CRowReducer reducer(width, Height, *target);
      for (int y = 0; y < Height; ++y) reducer.AddRow(&image[y * width * components]);
      reducer.Finish(0);

      for (int row = 0; row < Rows; ++row) {
        for (int i = 0; i < Columns * components; ++i) {
          double mean = 0;
          for (int at = 0; at < width * Height; ++at)
            mean += image[at * components + i % components] * GetShare(at % width, width, i / components, Columns) *
                    GetShare(at / width, Height, row, Rows);
          // The raster is upside down. The tolerance covers truncation to bytes and borders
          // rounded to 1/256 row.
          ASSERT_NEAR(target->GetRow(Rows - 1 - row)[i], mean, 1.5) << components << " components, width " << width;
        }
      }
    }
  }
}

}  // namespace
}  // namespace PDF
