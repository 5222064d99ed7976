/*
 * Runs a colour key over a one-row image on surfaces of three and four components, the latter
 * taking the branch that swaps the bounds.
 */
#include "render/raster/span_generator.h"

#include <gmock/gmock.h>

#include "render/raster/test_canvas.h"

namespace REN {
namespace {

TEST(ColorKeySpanGenerator, HidesTheColoursWithinItsBounds) {
  for (const int components : {3, 4}) {
    CTestDevice device;
    const auto canvas = device.MakeCanvas(3, 1, {.opaque = true}, components);
    const ISurface& target = *canvas->GetSurface();
    // The first components are 9, 10 and 11. Against bounds of 0 to 10 the first two pixels are
    // hidden and the third stays opaque.
    const auto image = device.MakeImage(3, 1, components, [](int x, int, int c) { return c == 0 ? 9 + x : 0; });
    const Byte least[MostComponents + RowPadding] = {}, highest[MostComponents + RowPadding] = {10, 10, 10, 10};
    const auto keyed = BSE::MakeObject<CColorKeySpanGenerator>(
        target, device.GetSpace(components), new PDF::CXObjectSpanGenerator(target, image, 0, 0), least, highest);
    SPixels pixels;
    ASSERT_TRUE(keyed->Generate(0, 0, 3, pixels));
    EXPECT_THAT(std::vector(pixels.alpha, pixels.alpha + 3), testing::ElementsAre(0, 0, 255)) << components;
  }
}

}  // namespace
}  // namespace REN
