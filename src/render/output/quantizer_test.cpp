/*
 * Checks the two ways to a palette that depend on the counted colours: taking them over as they
 * are, and median cut.
 */
#include "render/output/quantizer.h"

#include <cstdlib>
#include <vector>

#include <gtest/gtest.h>

namespace PDF {
namespace {

TEST(Heckbert, KeepsFewColorsExactly) {
  const unsigned char row[] = {255, 255, 255, 10, 20, 30, 200, 0, 0, 255, 255, 255};
  CHeckbert quantizer;
  quantizer.AddRow(row, 4);
  // With 256 entries asked for, the dithering flag does not bring in a fixed palette; the three
  // distinct colours become the entries.
  quantizer.CreatePalette(256, true);
  for (int x = 0; x < 4; ++x) {
    const unsigned char* entry =
        quantizer.GetPalette() + 3 * quantizer.GetIndex(row[3 * x], row[3 * x + 1], row[3 * x + 2]);
    EXPECT_TRUE(std::equal(entry, entry + 3, row + 3 * x)) << x;
  }
}

TEST(Heckbert, SpreadsThePaletteOverManyColors) {
  // These are 52 x 52 x 18 distinct colours, 48672 in all, far more than 256, so they force median
  // cut.
  std::vector<unsigned char> row;
  for (int r = 0; r < 256; r += 5)
    for (int g = 0; g < 256; g += 5)
      for (int b = 0; b < 256; b += 15) row.insert(row.end(), {(unsigned char)r, (unsigned char)g, (unsigned char)b});
  CHeckbert quantizer;
  quantizer.AddRow(row.data(), static_cast<int>(row.size() / 3));
  quantizer.CreatePalette(256, false);
  int farthest = 0;
  for (size_t i = 0; i < row.size(); i += 3) {
    const unsigned char* entry = quantizer.GetPalette() + 3 * quantizer.GetIndex(row[i], row[i + 1], row[i + 2]);
    for (int c = 0; c < 3; ++c) farthest = std::max(farthest, std::abs(entry[c] - row[i + c]));
  }
  EXPECT_LT(farthest, 48);
}

}  // namespace
}  // namespace PDF
