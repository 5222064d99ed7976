// What vorlux.h promises of the settings, the layers and the functions for UTF-16 text.
#include "test_files.h"
#include "test_page.h"
#include "test_tools.h"

namespace {

using testing::HasSubstr;

// Twice as wide as high, with a red square in the lower left corner.
const std::string Wide = MakePages(2, "0 0 144 72", "1 0 0 rg 0 0 36 36 re f");

// The pointer is good just as long as the string. A temporary argument lasts until the end of the
// full call, but the result must not be stored.
const VorluxChar* Units(const std::u16string& text) { return reinterpret_cast<const VorluxChar*>(text.c_str()); }
std::u16string Widened(const std::string& text) { return std::filesystem::path(text).u16string(); }

TEST(Settings, BeginAsTheHeaderSaysAndKeepWhatIsSet) {
  const struct {
    const char* name;
    void (*set)(VorluxHandle, int);
    // The wide return type takes getters of differing integer types into one table.
    std::function<int64_t(VorluxHandle)> get;
    // The value before anything is set, and another to set. They differ in each row, so a setter
    // without effect is noticed.
    int first, other;
  } settings[] = {
      {"aspect", VorluxSetPreserveAspectratio, VorluxGetPreserveAspectratio, 1, 0},
      {"fit", VorluxSetFitPage, VorluxGetFitPage, 1, 0},
      {"center", VorluxSetCenter, VorluxGetCenter, 0, 1},
      {"box", VorluxSetPageBoxType, VorluxGetPageBoxType, VORLUX_BOX_CROP, VORLUX_BOX_TRIM},
      {"rotation", VorluxSetRotateMode, VorluxGetRotateMode, VORLUX_ROTATE_AS_PAGE, VORLUX_ROTATE_LANDSCAPE},
      {"ratio", VorluxSetFilterRatio, VorluxGetFilterRatio, 1, 3},
      {"bits", VorluxSetBitsPerPixel, VorluxGetBitsPerPixel, 24, 4},
      {"colors", VorluxSetColorSpace, VorluxGetColorSpace, VORLUX_COLOR_PALETTE /* by the bits */, VORLUX_COLOR_CMYK},
      {"compression", VorluxSetCompression, VorluxGetCompression, VORLUX_COMPRESSION_LZW, VORLUX_COMPRESSION_FLATE},
      {"quality", VorluxSetImageQuality, VorluxGetImageQuality, 80, 17},
      {"dithering", VorluxSetDithering, VorluxGetDithering, VORLUX_DITHER_FLOYD_STEINBERG, VORLUX_DITHER_ATKINSON},
      {"threshold", VorluxSetBilevelThreshold, VorluxGetBilevelThreshold, 181, 99},
      {"fill order", VorluxSetFillOrder, VorluxGetFillOrder, 1, 2},
      {"hinting", VorluxSetMinHintingSize, VorluxGetMinHintingSize, 0, 12},
      {"options", VorluxSetOptions, VorluxGetOptions, 0x1C0, 0x900},
      {"options 2", VorluxSetOptions2, VorluxGetOptions2, VORLUX_OPTION_NO_ANTI_ALIASING | VORLUX_OPTION_NO_HINTING, 0},
  };
  // Shared by the rows on purpose to the result: a setter that disturbs a setting further down
  // makes the check of its first value fail.
  CTestConverter converter;
  for (const auto& setting : settings) {
    EXPECT_EQ(setting.get(converter), setting.first) << setting.name;
    setting.set(converter, setting.other);
    EXPECT_EQ(setting.get(converter), setting.other) << setting.name;
  }
}

TEST(Settings, ResultsTellWhatThePageGets) {
  using Results = std::array<float, 8>;  // pixels, resolution, paper, offsets
  // Offsets left out of a row are zero. The red square has 36 units, so at 150 dpi it has 75
  // pixels and ends at 74. A bitmap of 40 by 40 keeps the aspect and becomes 40 by 20, with a
  // square of 10. The filter ratio doubles the bitmap but not the picture. A paper of 72 by 72
  // halves the width alone, giving 18 by 36. Offsets of 6 and 16 cut the square to 30 by 20.
  const struct {
    void (*set)(VorluxHandle);
    Results results;
    int redX, redY;  // the last red pixel
  } cases[] = {
      {[](VorluxHandle h) { VorluxSetYDPI(h, 144); }, {144, 144, 72, 144, 144, 72}, 35, 71},
      {[](VorluxHandle h) { VorluxSetXDPI(h, 0); }, {300, 150, 150, 150, 144, 72}, 74, 74},
      {[](VorluxHandle h) { VorluxSetBitmapDimensions(h, 40, 40); }, {40, 20, 72, 72, 40, 20}, 9, 9},
      {[](VorluxHandle h) { VorluxSetFilterRatio(h, 2); }, {288, 144, 72, 72, 144, 72}, 35, 35},
      {[](VorluxHandle h) { VorluxSetPageSize(h, 72, 72); }, {72, 72, 72, 72, 72, 72}, 17, 35},
      {[](VorluxHandle h) { VorluxSetPageSize(h, 50, 60), VorluxSetFitPage(h, 0), VorluxSetPageOffs(h, 6, 16); },
       {50, 60, 72, 72, 50, 60, 6, 16},
       29,
       19},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    CTestConverter h;
    test.set(h);
    ASSERT_TRUE(h.Open(Wide) && VorluxSetPage(h, 1));
    EXPECT_EQ(test.results, (Results{float(VorluxGetBitmapWidth(h)), float(VorluxGetBitmapHeight(h)), VorluxGetXDPI(h),
                                     VorluxGetYDPI(h), VorluxGetPageWidth(h), VorluxGetPageHeight(h),
                                     VorluxGetPageXOffs(h), VorluxGetPageYOffs(h)}));
    // The single resolution is the geometric mean of both: 72 and 144 give 101.8.
    EXPECT_FLOAT_EQ(VorluxGetDPI(h), std::sqrt(test.results[2] * test.results[3]));
    const CPicture page = h.Render();
    EXPECT_EQ(page.At(test.redX, test.redY), Red);
    // Together with the red corner pixel, the count shows that nothing is painted beyond the
    // rectangle.
    EXPECT_EQ(page.CountPainted(), (test.redX + 1) * (test.redY + 1));
  }
}

TEST(Settings, AProfileHoldsForDocumentsThatAreOpenedLater) {
  const CTestFolder folder;
  const std::string cyan = MakePages(1, "0 0 9 9", "1 0 0 0 k 0 0 9 9 re f"),
                    path = folder.Write("none.icc", "nothing");
  CTestConverter before;
  ASSERT_TRUE(before.Open(cyan));
  // The plain conversion turns full cyan ink into 0 255 255; the profiles must give something
  // else, or the test could not tell them apart.
  const SRGB printed = before.Render().At(4, 4), simple{0, 255, 255};
  EXPECT_NE(printed, simple);
  // Each setting is made useless in turn, by a file that is no profile or by an engine name, and
  // documents opened then fall back on the plain conversion.
  for (auto [set, value] : {std::pair(&VorluxSetCMYKProfileW, path), std::pair(&VorluxSetsRGBProfileW, path),
                            std::pair(&VorluxSetCMSEngineW, std::string("none"))}) {
    EXPECT_TRUE(set(Units(Widened(value))));
    EXPECT_EQ(RenderPDF(cyan).At(4, 4), simple) << value;
    // This document was opened before the change and keeps its colours.
    EXPECT_EQ(before.Render().At(4, 4), printed);
    // These functions take no converter, so the setting would carry over into the next pass and
    // into other tests. A null pointer brings the usual one back.
    EXPECT_TRUE(set(nullptr));
    EXPECT_EQ(RenderPDF(cyan).At(4, 4), printed);
  }
}

TEST(Settings, LayersAreListedWithTheirLabels) {
  CTestConverter converter;
  // The text in the inner array is a label that heads the layer after it, so the list has two
  // entries with the layer one level down. The layer's name is UTF-16 with a byte order mark,
  // U+0416.
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 9 9", "", "", "/OCProperties<</OCGs[6 0 R]/D<</Order[[(Inks)6 0 R]]>>>>",
                                       {"<</Type/OCG/Name<FEFF0416>>>"})));
  ASSERT_EQ(VorluxGetOcgCount(converter), 2);
  const VorluxOcgHandle entry = VorluxGetOcg(converter, 0);
  EXPECT_TRUE(VorluxOcgGetLabel(entry));
  EXPECT_STREQ(VorluxOcgGetNameA(entry), "Inks");
  // The handle is the same for both entries, and the second call fills it anew. What is wanted of
  // the label has to be read before this line.
  ASSERT_EQ(VorluxGetOcg(converter, 1), entry);
  EXPECT_FALSE(VorluxOcgGetLabel(entry));
  EXPECT_EQ(VorluxOcgGetLevel(entry), 1u);
  EXPECT_EQ(VorluxOcgGetNameW(entry)[0], u'Ж');
}

TEST(Settings, AConversionTakesNamesAndPasswordInUTF16) {
  const CTestFolder folder;
  CTestConverter converter;
  const std::u16string input = Widened(ProjectFile("tests/encrypted/r6.pdf")),
                       output = Widened(folder.Path("")) + u"ж.png";
  // The password differs by one letter outside ASCII, so this must fail, and the same converter
  // must succeed afterwards.
  EXPECT_FALSE(VorluxConvertFileW(converter, Units(input), Units(output), Units(u"user")));
  // Making a string of the expected text compares the characters rather than the addresses.
  EXPECT_EQ(reinterpret_cast<const char16_t*>(VorluxGetErrorMessageW(converter)),
            std::u16string(u"The authentication failed due to a wrong password."));
  EXPECT_TRUE(VorluxConvertFileW(converter, Units(input), Units(output), Units(u"üser")));
  // Reads the written file with another program: 20 pixels wide and red at (9, 9). The name is
  // given here in the narrow encoding, which shows that the UTF-16 name led to the same file.
  EXPECT_THAT(RunTool("identify -format '%w %[hex:p{9,9}]' " + folder.Path("ж.png")), HasSubstr("20 FF0000"));
  EXPECT_TRUE(VorluxClose(converter)) << "with nothing open";
}

}  // namespace
