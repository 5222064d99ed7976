/*
 * Checks PackByFloydSteinberg against a simple version that goes pixel by pixel. Both get copies
 * of the same random rows, and both the packed bits and the changed row below must agree.
 */
#include "render/output/dithering.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>
#include <vector>

namespace PDF {
namespace {

using CBytes = std::vector<unsigned char>;

constexpr int Margin = 16;

CBytes DiffusePlainly(unsigned char* gray, unsigned char* below, int width) {
  auto add = [](unsigned char& sample, int error) { sample = std::clamp(sample + error, 0, 255); };
  CBytes packed((width + 7) / 8);
  for (int x = 0; x < width; ++x) {
    const int isLight = gray[x] >= 128, error = gray[x] - 255 * isLight;
    // The last neighbour gets what rounding leaves over, so no error is lost: 100 splits into 43,
    // 18, 31 and 8. The first pixel has no left share, and its 18 goes there too.
    const int right = 7 * error / 16, left = x == 0 ? 0 : 3 * error / 16, down = 5 * error / 16;
    packed[x / 8] |= isLight << (7 - x % 8);
    add(gray[x + 1], right);
    add(below[x - 1], left);
    add(below[x], down);
    add(below[x + 1], error - right - left - down);
  }
  return packed;
}

TEST(Dithering, FloydSteinbergAgreesWithThePlainWay) {
  std::mt19937 random(1);
  for (int width = 1; width < 300; ++width) {
    CBytes gray(width + 2 * Margin), below = gray;
    // Stretches of white, of nearly white and of anything.
    for (CBytes* row : {&gray, &below})
      for (size_t x = 0; x < row->size(); ++x)
        (*row)[x] = 255 - random() % std::array{1, 3, 4, 256}[(x + width) / 20 % 4];
    CBytes plainGray = gray, plainBelow = below, packed((width + 7) / 8);
    PackByFloydSteinberg(&gray[Margin], &below[Margin], width, packed.data());
    ASSERT_EQ(packed, DiffusePlainly(&plainGray[Margin], &plainBelow[Margin], width)) << width;
    ASSERT_EQ(below, plainBelow) << width;
  }
}

}  // namespace
}  // namespace PDF
