/*
 * Checks CopyFrom from end to end: a small picture is written as TIFF, opened as a source, copied
 * into a second TIFF and read back. The tables pair parameters with the expected size, resolution
 * or samples. Other tests cover what travels beside the samples, and the two ways to fail: missing
 * rows and an unusable compression.
 */
#include <gtest/gtest.h>

#include "doc/cms/cms.h"
#include "image/codec/codec_test_tools.h"
#include "image/codec/copy_parameters.h"

namespace PDF {
namespace {

// The source has 300 x 150 dots per inch.
Bytes Copy(const SPicture& picture, const CCodecCopyParameters& parameters) {
  // The source has to outlive MakeFile, whose callback reads from it.
  const std::unique_ptr<CCodec> source = OpenPage(WriteFile(".tif", picture));
  return MakeFile(".tif", [&](CCodec& target) { return target.CopyFrom(source.get(), parameters); });
}

TEST(CodecCopy, FitsSizeAndResolution) {
  // The unequal source resolutions show that the first case alone keeps both; any request that
  // changes something makes them equal.
  const struct {
    CCodecCopyParameters parameters;
    int width, height;
    double resolutionX, resolutionY;
  } cases[] = {
      {{}, 600, 300, 300, 150},
      {{.resolution = 100}, 600, 300, 100, 100},
      {{.resolution = 100, .keepResolution = true}, 200, 100, 100, 100},
      {{.width = 150}, 150, 75, 75, 75},
      {{.resolution = 72, .height = 600}, 1200, 600, 72, 72},
      {{.widthInMillimetres = 127}, 600, 300, 120, 120},
      {{.resolution = 101, .widthInMillimetres = 100}, 397, 198, 101, 101},
      {{.heightInMillimetres = 10, .keepResolution = true}, 236, 118, 300, 300},
      {{.width = 1000, .heightInMillimetres = 127}, 1000, 500, 100, 100},
  };
  for (const auto& c : cases) {
    const std::unique_ptr<CCodec> copy = OpenPage(Copy(MakePicture(CCodec::Gray, 1, 8, 600, 300), c.parameters));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->GetWidth(), c.width);
    EXPECT_EQ(copy->GetHeight(), c.height);
    EXPECT_NEAR(copy->GetResolutionX(), c.resolutionX, 0.01);
    EXPECT_NEAR(copy->GetResolutionY(), c.resolutionY, 0.01);
  }
}

// Takes inks for blue, green and red.
class CNoConversion : public DOC::CColorTransform {
  bool IsValid() const override { return true; }
  // Writes nothing. As CopyFrom converts in place, the row keeps its inks, and 01 02 03 04 is read
  // as BGRA and becomes 03 02 01.
  bool Transform(const unsigned char*, unsigned char*, int) const override { return true; }
};

TEST(CodecCopy, ScalesAndConvertsTheSamples) {
  const CNoConversion converter;
  // The indexes are 0 2 over 2 0. Expanded and scaled to one pixel, two black and two 102030
  // average to 081018; unexpanded, the top left index is taken.
  const SPicture indexed{2, 2, CCodec::Palette, 1, 4, FromHex("02 20"), FromHex("000000 FFFFFF 102030")};
  // In the first case the boxes are 2 x 2: 00 03 00 00 sum to 3, which is cut to 00, and 10 10 20
  // 20 give 18.
  const struct {
    SPicture picture;
    CCodecCopyParameters parameters;
    const char* samples;
  } cases[] = {
      {{4, 2, CCodec::Gray, 1, 8, FromHex("00 03 10 10 00 00 20 20")}, {.width = 2}, "00 18"},
      {{4, 2, CCodec::Gray, 1, 1, FromHex("E0 00")}, {.width = 2}, "80"},
      {{2, 1, CCodec::Gray, 1, 4, FromHex("1F")}, {.width = 4}, "11FF 11FF"},
      {indexed, {.width = 1}, "00"},  // indexes have no mean
      {indexed, {.width = 1, .expandPalette = true}, "081018"},
      {{1, 1, CCodec::CMYK, 4, 8, FromHex("01020304")}, {.convertCMYK = true, .colorConverter = &converter}, "030201"},
      {{1, 1, CCodec::CMYK, 4, 8, FromHex("01020304")}, {.convertCMYK = true}, "01020304"},
  };
  for (const auto& c : cases)
    EXPECT_EQ(ReadFile(Copy(c.picture, c.parameters)).samples, FromHex(c.samples)) << c.picture;
}

TEST(CodecCopy, KeepsTheOrientation) {
  Bytes turned = WriteFile(".tif", MakePicture(CCodec::Gray, 1, 8));
  // The little-endian TIFF entry for orientation: tag 0112, type short, one value, 1. Its last
  // byte is replaced by 6 below.
  const Bytes upright = FromHex("1201 0300 01000000 01");
  ASSERT_NE(turned.find(upright), Bytes::npos);
  turned[turned.find(upright) + upright.size() - 1] = 6;
  const std::unique_ptr<CCodec> source = OpenPage(turned);
  const auto copy = OpenPage(MakeFile(".tif", [&](CCodec& target) { return target.CopyFrom(source.get(), {}); }));
  ASSERT_TRUE(copy);
  EXPECT_EQ(copy->GetOrientation(), 6);
}

TEST(CodecCopy, FailsWhenRowsOfTheSourceAreMissing) {
  const std::unique_ptr<CCodec> source = OpenPage(WriteFile(".tif", MakePicture(CCodec::RGB, 3, 8, 40, 20)));
  // Claims 40 rows where 20 were written. The callback negates the result, so the expected failure
  // counts as success and the finished file can be checked for its full height.
  source->SetHeight(40);
  EXPECT_EQ(ReadFile(MakeFile(".tif", [&](CCodec& target) { return !target.CopyFrom(source.get(), {}); })).height, 40);
}

TEST(CodecCopy, ReportsACompressionThatCannotServeAll) {
  BSE::CCodeRecorder errors;
  const std::unique_ptr<CCodec> target = CCodec::CreateForOutput(&errors, ".tif");
  // The null source isn't reached, because the parameters are checked first.
  EXPECT_FALSE(target->CopyFrom(nullptr, {.compression = CCodec::Group4}));
  EXPECT_EQ(errors.GetLastCode(), 0x0A178004u);
}

}  // namespace
}  // namespace PDF
