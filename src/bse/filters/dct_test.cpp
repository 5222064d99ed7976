/*
 * Checks the two JPEG filters against each other: small synthetic pictures are compressed, the
 * data is cut, padded or patched, and the decoded rows are compared with the picture. Since the
 * compression loses detail, pictures are compared by their mean difference, while sizes and error
 * codes have to match exactly.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "bse/filters/dct_filter.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/filter_test_tools.h"

namespace BSE {
namespace {

// Neither is a multiple of 4, 8 or 16, so the blocks at the right and lower edges are only partly
// filled.
constexpr int Width = 61, Height = 45;

// Soft changes, which the compression keeps nearly exactly.
Bytes MakePhoto(int components) {
  Bytes photo;
  // The values stay within a byte: x * 4 reaches 240, y * 5 reaches 220, and 255 - x - y goes down
  // to 151.
  for (int y = 0; y < Height; ++y)
    for (int x = 0; x < Width; ++x)
      for (int c = 0; c < components; ++c) photo += static_cast<char>(c == 0 ? x * 4 : c == 1 ? y * 5 : 255 - x - y);
  return photo;
}

SDCTParameters Describe(int components, int colorSpace, int transform) {
  SDCTParameters p;
  p.width = Width;
  p.height = Height;
  p.components = components;
  p.colorSpace = colorSpace;
  p.colorTransform = transform;
  p.quality = 95;
  p.resolutionX = p.resolutionY = 300;
  return p;
}

Bytes Compress(const Bytes& photo, const SDCTParameters& p) {
  return Encode(photo, [&](IStream* target) { return new CDCTEncodeFilter(target, &p, nullptr); });
}

double MeanDifference(const Bytes& a, const Bytes& b) {
  // The largest possible difference, so that a wrong size fails any limit used here.
  if (a.size() != b.size() || a.empty()) return 255;
  double sum = 0;
  for (size_t i = 0; i < a.size(); ++i)
    sum += std::abs(static_cast<unsigned char>(a[i]) - static_cast<unsigned char>(b[i]));
  return sum / static_cast<double>(a.size());
}

TEST(DCT, CodesBothWays) {
  for (auto [components, space, transform] : {std::tuple(1, SDCTParameters::Gray, 0),
                                              {3, SDCTParameters::RGB, 1},
                                              {4, SDCTParameters::CMYK, 0},
                                              {4, SDCTParameters::CMYK, 2}}) {
    const Bytes photo = MakePhoto(components);
    const Bytes encoded = Compress(photo, Describe(components, space, transform));
    SDCTParameters found;
    // The decoder has to pass over the four bytes in front and leave alone what follows the image.
    CObjectPtr<CDCTDecodeFilter> decoder(new CDCTDecodeFilter(MakeStream("junk" + encoded + "\nEI"), &found, nullptr));
    EXPECT_EQ(found.width, Width);
    EXPECT_EQ(found.height, Height);
    EXPECT_EQ(found.components, components);
    EXPECT_EQ(found.colorSpace, space);
    EXPECT_EQ(found.resolutionX, 300);
    // Pieces of 100 bytes do not match the rows of 61, 183 or 244 bytes, so reads end in the
    // middle of rows.
    EXPECT_LT(MeanDifference(ReadAll(*decoder, 100), photo), 2);
    EXPECT_TRUE(decoder->Rewind());
    // Now one read asks for more than the whole image, at most 61 * 45 * 4 = 10980 bytes.
    EXPECT_LT(MeanDifference(ReadAll(*decoder, 100000), photo), 2);
    // The four bytes in front count as used, the three behind the image do not.
    EXPECT_EQ(FinishEncodedData(decoder), encoded.size() + 4);
    EXPECT_EQ(decoder->Read(nullptr, 0), 0);
  }
}

TEST(DCT, DecodesAtReducedSize) {
  const Bytes encoded = Compress(MakePhoto(3), Describe(3, SDCTParameters::RGB, 1));
  CObjectPtr<CDCTDecodeFilter> decoder(new CDCTDecodeFilter(MakeStream(encoded), nullptr, nullptr));
  ASSERT_TRUE(decoder->SetReduction(4));
  EXPECT_EQ(decoder->GetWidth(), (Width + 3) / 4);
  // The second round shows that the reduction outlasts Rewind(). The size is 16 * 12 * 3 = 576
  // bytes both times.
  for (int i = 0; i < 2; ++i, decoder->Rewind())
    EXPECT_EQ(ReadAll(*decoder).size(), size_t((Width + 3) / 4 * ((Height + 3) / 4) * 3));
}

TEST(DCT, LeavesComponentsAloneWhenToldSo) {
  // Stored without a transform and without any marker that tells.
  SDCTParameters p = Describe(3, SDCTParameters::Unknown, -1);
  // One missing resolution is enough for the encoder to leave out the JFIF header.
  p.resolutionX = 0;
  const Bytes photo = MakePhoto(3);
  const Bytes encoded = Compress(photo, p);
  for (int transform : {0, 1}) {
    SDCTParameters wanted;
    wanted.colorTransform = transform;
    CObjectPtr<IStream> decoder(new CDCTDecodeFilter(MakeStream(encoded), &wanted, nullptr));
    // With 1 the decoder converts samples that were never transformed, so the picture must come
    // out different.
    EXPECT_EQ(MeanDifference(ReadAll(*decoder), photo) < 2, transform == 0);
  }
}

TEST(DCT, GivesTheRowsBeforeACut) {
  const Bytes photo = MakePhoto(3);
  const Bytes encoded = Compress(photo, Describe(3, SDCTParameters::RGB, 1));
  CCodeRecorder errors;
  CObjectPtr<IStream> decoder(
      new CDCTDecodeFilter(MakeStream(encoded.substr(0, encoded.size() - 20)), nullptr, &errors));
  Bytes rows = ReadAll(*decoder, 100000);
  // The colour data is stored in MCUs of 16 lines. The cut falls into the third row of them, which
  // leaves 2 * 16 = 32 rows.
  EXPECT_EQ(rows.size(), size_t(32 * Width * 3));
  EXPECT_LT(MeanDifference(rows, photo.substr(0, rows.size())), 3);
  EXPECT_THAT(errors.codes, testing::ElementsAre(0x8A040078)) << "the loss is told once";

  errors.codes.clear();
  // A start and an end marker with nothing between: the header cannot be read, so the filter is
  // invalid from the beginning.
  CObjectPtr<IStream> noImage(new CDCTDecodeFilter(MakeStream("\xFF\xD8\xFF\xD9"), nullptr, &errors));
  EXPECT_FALSE(noImage->IsValid());
  EXPECT_THAT(errors.codes, testing::ElementsAre(0x8A040035));
}

TEST(DCT, NeedsNoEndMarker) {
  const Bytes photo = MakePhoto(3), encoded = Compress(photo, Describe(3, SDCTParameters::RGB, 1));
  // Only the two bytes of the end marker are missing. The decoder supplies them, and as no warning
  // follows, it keeps the last rows.
  CObjectPtr<IStream> decoder(
      new CDCTDecodeFilter(MakeStream(encoded.substr(0, encoded.size() - 2)), nullptr, nullptr));
  EXPECT_LT(MeanDifference(ReadAll(*decoder), photo), 2);
}

TEST(DCT, TakesTablesThatLackTheirEndMarker) {
  const Bytes photo = MakePhoto(1), encoded = Compress(photo, Describe(1, SDCTParameters::Gray, 0));
  // The quantization tables stand before the frame header, so the data alone cannot be decoded.
  const size_t frame = encoded.find("\xFF\xC0");
  const Bytes tables = encoded.substr(0, frame), data = "\xFF\xD8" + encoded.substr(frame);
  // Without its marker the table stream gets an invented end, which must not carry over to the
  // image data.
  for (const char* end : {"\xFF\xD9", ""}) {
    CObjectPtr<IStream> decoder(new CDCTDecodeFilter(MakeStream(data), nullptr, nullptr, MakeStream(tables + end)));
    EXPECT_LT(MeanDifference(ReadAll(*decoder), photo), 2);
  }
}

TEST(DCT, StillReportsWhenCutDataIsRewound) {
  Bytes encoded = Compress(MakePhoto(1), Describe(1, SDCTParameters::Gray, 0));
  encoded.resize(encoded.size() - 20);
  // The major version follows the name and its closing zero. It causes a warning when the header
  // is read.
  encoded[encoded.find("JFIF") + 5] = 9;  // a version that does not exist
  CCodeRecorder errors;
  CObjectPtr<IStream> decoder(new CDCTDecodeFilter(MakeStream(encoded), nullptr, &errors));
  const Bytes rows = ReadAll(*decoder);
  ASSERT_TRUE(decoder->Rewind());
  EXPECT_EQ(ReadAll(*decoder), rows);
  // Each pass gives the warning about the version first and then the one about the lost data.
  EXPECT_THAT(errors.codes, testing::ElementsAre(0x8A04007A, 0x8A040078, 0x8A04007A, 0x8A040078));
}

TEST(DCT, FindsItsEndBehindRowsThatWereNotRead) {
  const Bytes encoded = Compress(MakePhoto(1), Describe(1, SDCTParameters::Gray, 0));
  CObjectPtr<IStream> decoder(new CDCTDecodeFilter(MakeStream(encoded + "\nEI"), nullptr, nullptr));
  // No row was read before, so the filter has to decode the image itself to find its end.
  EXPECT_EQ(FinishEncodedData(decoder), encoded.size());
}

TEST(DCT, TakesAHeightThatIsLeftOpenFromTheCaller) {
  const Bytes photo = MakePhoto(1), encoded = Compress(photo, Describe(1, SDCTParameters::Gray, 0));
  auto open = [&](const char* size, int height) {
    SDCTParameters known;
    known.height = height;
    // In the frame header two bytes of marker, two of length and one of precision come before the
    // height; the width follows it.
    const Bytes changed = Bytes(encoded).replace(encoded.find("\xFF\xC0") + 5, FromHex(size).size(), FromHex(size));
    return MakeObject<CDCTDecodeFilter>(MakeStream(changed), &known, nullptr);
  };
  // 0 and 65535 are both outside what the library accepts, whose limit is 65500, so the caller's
  // height takes their place.
  for (const char* height : {"0000", "FFFF"}) EXPECT_LT(MeanDifference(ReadAll(*open(height, Height)), photo), 2);
  EXPECT_FALSE(open("0000", 0)->IsValid());
  // Replaces height and width by 61440 each. The library would accept that, but ReadHeader()
  // refuses about 3.8 billion pixels for so little data.
  EXPECT_FALSE(open("F000 F000", Height)->IsValid());  // far more than the data can hold
}

}  // namespace
}  // namespace BSE
