/*
 * Checks the pixels that conversions between device spaces give, and how long a cache holds on to
 * a space. Both tests ask the cache of a test device, so they also cover the choice of a
 * converter.
 */
#include <gmock/gmock.h>

#include "render/raster/test_canvas.h"

namespace REN {
namespace {

TEST(ColorTransform, DeviceColorsBecomeWhatSurfacesStore) {
  using CBytes = std::vector<Byte>;
  // The lengths of source and expected select the two spaces. The two cases that give 179 are the
  // same colour, once as inks and once as light.
  const struct {
    CBytes source;
    bool additive;
    CBytes expected;
  } cases[] = {
      {{128}, false, {128, 128, 128}},
      {{128}, false, {255, 255, 255, 128}},
      {{255, 0, 0}, false, {76}},
      {{255, 255, 255}, false, {255}},
      {{0, 10, 0, 255}, false, {255, 245, 255, 0}},
      {{0, 10, 0, 255}, true, {0, 10, 0, 255}},
      {{255, 0, 0, 0}, false, {179}},
      {{0, 255, 255, 255}, true, {179}},
      {{255, 255, 255, 255}, true, {255, 255, 255}},
  };
  // This is also 75 blocks of 16 and one pixel more, so the ends of rows are covered.
  constexpr int Count = 1201;  // more than go through a buffer at a time
  auto repeat = [](const CBytes& pixel) {
    CBytes row;
    for (int i = 0; i < Count; ++i) row.insert(row.end(), pixel.begin(), pixel.end());
    return row;
  };
  CTestDevice device;
  for (const auto& c : cases) {
    CBytes row(Count * c.expected.size());
    device.GetTransforms()
        .GetTransform(device.GetSpace(int(c.source.size())), device.GetSpace(int(c.expected.size())), c.additive)
        ->Convert(repeat(c.source).data(), row.data(), Count);
    EXPECT_EQ(row, repeat(c.expected));
  }
}

TEST(ColorTransform, KeepsItsSpacesUntilTheCacheIsCleared) {
  CTestDevice device;
  const BSE::CObjectPtr<DOC::CColorSpace> space = new DOC::CDeviceGrayColorSpace(&device.GetCMS());
  const CColorTransform* transform = device.GetTransforms().GetTransform(space, device.GetSpace(3));
  EXPECT_EQ(device.GetTransforms().GetTransform(space, device.GetSpace(3)), transform);
  // One reference is held here and one by the transform; the repeated lookup added none.
  EXPECT_EQ(space->GetRefCount(), 2);
  device.GetTransforms().Clear();
  EXPECT_EQ(space->GetRefCount(), 1);
}

}  // namespace
}  // namespace REN
