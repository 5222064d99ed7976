// Colours of DeviceN spaces on their way to the surface.
#include "test_page.h"

namespace {

// The same three pixels as an image in a space of two colorants, whose tint function gives yellow and magenta.
CPicture RenderColorants(const std::string& names) {
  return RenderContent("q 90 0 0 50 0 0 cm /I Do Q 1 0 0 0 k 0 50 30 50 re f 0 0 1 0 k 30 50 30 50 re f",
                       "/XObject<</I 6 0 R>>",
                       {MakeStream(std::string("\xFF\0\0\0\xFF\0", 6),
                                   "/Subtype/Image/Width 3/Height 1/BitsPerComponent 8/ColorSpace[/DeviceN[" + names +
                                       "]/DeviceCMYK 7 0 R]"),
                        MakeStream("{exch 0 3 1 roll 0}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1 0 1]")});
}

TEST(SpotColors, OnlyProcessColorantsSkipTheTintFunction) {
  for (auto [names, sample] : {std::pair("/Cyan/Black", 15), std::pair("/Cyan/None", 15), std::pair("/Cyan/Gold", 45),
                               std::pair("/Cyan/Cyan", 45)}) {
    const CPicture page = RenderColorants(names);
    for (int x : {15, 75}) EXPECT_THAT(page.At(x, 25), IsColor(page.At(sample, 75))) << names;
    EXPECT_THAT(page.At(45, 25), IsColor(White));
  }
}

}  // namespace
