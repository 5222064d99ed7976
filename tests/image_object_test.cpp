// What the dictionary of an image makes of its samples.
#include "bse/filters/filter_test_tools.h"
#include "bse/filters/jpx_filter.h"
#include "image/pdf/image.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "test_page.h"

namespace {

using BSE::Bytes;
using BSE::FromHex;

// Load wraps one image stream in a PDF of one page and finds it again through the catalog, so the
// image is read as from a real file. Each Load opens its PDF in the same m_document, and the tests
// replace their image along with it.
class ImageObject : public testing::Test {
protected:
  PDF::CImage Load(const std::string& entries, const Bytes& data) {
    // With one page the added stream becomes object 6, which the catalog entry refers to.
    const std::string pdf = MakePages(1, "0 0 9 9", "", "", "/Image 6 0 R", {MakeStream(data, entries)});
    EXPECT_TRUE(m_document.Open(BSE::MakeStream(pdf), PDF::CTextString()));
    return PDF::CImage(m_document.GetCatalog()["Image"]);
  }

  PDF::CDocument m_document;
};

TEST_F(ImageObject, ShortKeysCountWhereTheFullOnesAreMissing) {
  // Height 2 wins over H 9. A row has 3 * 3 samples of 4 bits, 36 bits in all, which round up to 5
  // bytes.
  PDF::CImage image = Load("/W 3/H 9/Height 2/BPC 4/CS/RGB", "");
  EXPECT_EQ(image.GetBytesPerRow(), 5);
  EXPECT_EQ(image.GetDataSize(), 10);

  image = Load("/W 9/IM true/CS/RGB", "");
  EXPECT_EQ(image.GetColorSpace()->GetFamily(), DOC::DeviceGray);
  EXPECT_TRUE(image.IsBitonal());

  // The size would be about 2^65 bytes, more than 64 bits can hold, and must become 0 instead of a
  // wrapped number.
  image = Load("/Width 2147483647/Height 2147483647/BitsPerComponent 16/ColorSpace/DeviceCMYK", "");
  EXPECT_EQ(image.GetDataSize(), 0);
}

TEST_F(ImageObject, OnlyAnExactReversalInvertsTheSamples) {
  // "left" is what the caller must still apply after the samples were delivered. A full reversal
  // is done on the samples and leaves nothing, a default or too short array counts as none, and a
  // missing pair is filled up with 0 1. For indexed colours of 4 bits the default is 0 15, so 15 0
  // is the reversal and 1 0 is not.
  const struct {
    const char* entries;
    bool isInverted;
    std::vector<double> left;
  } cases[] = {
      {"/ImageMask true/Decode[1 0]", true, {}},
      {"/ColorSpace/DeviceGray/D[0 1]", false, {}},
      {"/ColorSpace/DeviceGray/Decode[1]", false, {}},
      {"/ColorSpace/DeviceGray/Decode[0.5 0]", false, {0.5, 0}},
      {"/ColorSpace/DeviceRGB/Decode[1 0 1 0 1 0]", true, {}},
      {"/ColorSpace/DeviceRGB/Decode[1 0 0 1]", false, {1, 0, 0, 1, 0, 1}},
      {"/BitsPerComponent 4/ColorSpace[/Indexed/DeviceGray 1(ab)]/Decode[15 0]", true, {}},
      {"/BitsPerComponent 4/ColorSpace[/Indexed/DeviceGray 1(ab)]/Decode[1 0]", false, {1, 0}},
  };
  for (const auto& c : cases) {
    PDF::CImage image = Load(c.entries, "\x0F");
    EXPECT_EQ(BSE::ReadAll(*image.GetSampleStream()), c.isInverted ? "\xF0" : "\x0F") << c.entries;
    std::vector<double> pairs;
    EXPECT_EQ(image.GetDecodeToApply(pairs) ? pairs : std::vector<double>(), c.left) << c.entries;
  }
}

TEST_F(ImageObject, NewDataReplacesSamplesAndDecodeArray) {
  PDF::CImage image = Load("/Width 8/Height 1/BitsPerComponent 1/ColorSpace/DeviceGray/Decode[1 0]", "\x0F");
  // Through the Decode array the samples read as 0xF0, and inverting makes them 0x0F. If the array
  // stayed, the read below would give 0xF0 again.
  EXPECT_TRUE(image.Invert());
  EXPECT_FALSE(image.GetDecode());
  EXPECT_EQ(BSE::ReadAll(*image.GetSampleStream()), "\x0F");
}

TEST_F(ImageObject, TheOpacityOfJPEG2000DataIsSplitOffOrDropped) {
  BSE::CJPXParameters parameters;
  parameters.width = 2;
  parameters.height = 1;
  parameters.bitsPerComponent = 8;
  parameters.components = 4;
  // One number serves twice: components 0 to 2 are the colours, and component 3 is the opacity.
  parameters.colorChannels = parameters.opacityChannel = 3;
  parameters.colorSpace = BSE::CJPXParameters::RGB;
  const Bytes data = BSE::Encode(
      "rgbaRGBA", [&](BSE::IStream* target) { return new BSE::CJPXEncodeFilter(target, &parameters, nullptr); });
  const std::string entries = "/Width 2/Height 1/Filter/JPXDecode";
  PDF::CStreamPtr color, alpha;

  PDF::CImage image = Load(entries, data);
  EXPECT_FALSE(image.GetSMaskInData(color, alpha));
  // Two pixels of three colours: the opacity no longer counts.
  EXPECT_EQ(image.GetBytesPerRow(), 6);
  EXPECT_EQ(BSE::ReadAll(*image.GetSampleStream()), "rgbRGB");

  image = Load(entries + "/SMaskInData 1/Decode[1 0 1 0 1 0]", data);
  ASSERT_TRUE(image.GetSMaskInData(color, alpha));
  // The Decode array inverts the colours, as in 0xFF - 0x72 ('r') = 0x8D, but must leave the
  // opacity as it is.
  EXPECT_EQ(BSE::ReadAll(*color), FromHex("8D989D ADB8BD"));
  EXPECT_TRUE(alpha->Rewind());
  EXPECT_EQ(BSE::ReadAll(*alpha), "aA");
}

}  // namespace
