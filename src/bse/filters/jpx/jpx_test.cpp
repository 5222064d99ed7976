/*
 * Sends samples through the encoding filter and back through the decoding one, and compares what
 * comes out. Compress makes a file, which many tests then alter: Rewrap puts other boxes before
 * its codestream, and some replace bytes at fixed places in the marker segments. SOpened decodes
 * the result and keeps the parameters found and the errors reported. The fixed places hold only as
 * long as the encoder writes its marker segments in the same order and with the same lengths.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"
#include "bse/filters/jpx/boxes.h"
#include "bse/filters/jpx_filter.h"

namespace BSE {
namespace {

using testing::ElementsAre;
using P = CJPXParameters;

// What is not set here keeps its default; tests change single fields afterwards.
P Describe(unsigned width, unsigned height, unsigned components, unsigned bits = 8) {
  P image;
  image.width = width;
  image.height = height;
  image.components = components;
  image.bitsPerComponent = bits;
  image.colorSpace = P::GuessColorSpace(components);
  return image;
}

Bytes Compress(const Bytes& samples, const P& image) {
  return Encode(samples, [&](IStream* target) { return new CJPXEncodeFilter(target, &image, nullptr); });
}

// Everything behind the type of the box. Without such a box, npos + 4 wraps around to 3 and just
// three bytes would be cut off.
Bytes GetCodestream(const Bytes& file) { return file.substr(file.find("jp2c") + 4); }

// The length counts itself and the type, hence the 8. Only its lowest byte is filled in, so the
// content can have 247 bytes at most.
Bytes Box(const char* type, const Bytes& content) {
  return FromHex("000000") + static_cast<char>(8 + content.size()) + type + content;
}

// The codestream of a file under other boxes.
Bytes Rewrap(const Bytes& file, const Bytes& header) {
  // The length 0 lets the last box run to the end of the file, so it need not be known.
  return file.substr(0, JPX::FileSignature.size()) + Box("jp2h", header) + FromHex("00000000") + "jp2c" +
         GetCodestream(file);
}

// Opens data with all checks asked for. The filter goes on reporting to `errors` while it reads,
// so it is declared last and destroyed first.
struct SOpened {
  explicit SOpened(const Bytes& data) {
    // Has to be set before the filter is made: its constructor reads the checks, then overwrites
    // all of `found`.
    found.checks = P::CheckAll;
    filter = new CJPXDecodeFilter(MakeStream(data), &found, &errors);
  }
  Bytes Read() { return ReadAll(*filter, 1000); }

  CCodeRecorder errors;
  P found;
  CObjectPtr<CJPXDecodeFilter> filter;
};

// A diagonal ramp without sharp edges, so that averaged pixels stay close to the original ones.
// For 2 x 2 pixels it gives 0, 63, 63, 127.
Bytes MakeSlope(unsigned width, unsigned height) {
  Bytes samples;
  for (unsigned y = 0; y < height; ++y)
    for (unsigned x = 0; x < width; ++x) samples += static_cast<char>((x + y) * 255 / (width + height));
  return samples;
}

TEST(JPX, CodesBothWaysWithoutLoss) {
  for (auto [components, bits] : {std::pair(1u, 1u), {1, 2}, {3, 4}, {1, 8}, {2, 8}, {3, 8}, {4, 8}, {2, 16}}) {
    SCOPED_TRACE(testing::Message() << components << " x " << bits);
    P image = Describe(1048, 9, components, bits);  // two tiles
    image.resolutionX = 300.7;
    image.resolutionY = 72;
    // 1048 pixels are 131 * 8, so a row fills whole bytes at each of these depths and has no
    // unused bits that could differ.
    const Bytes samples = MakeSample(131 * components * bits * 9);
    SOpened opened(Compress(samples, image));
    EXPECT_EQ(opened.found.components, components);
    EXPECT_EQ(opened.found.bitsPerComponent, bits);
    EXPECT_EQ(opened.found.colorSpace, image.colorSpace);
    // The fraction of 300.7 is dropped.
    EXPECT_EQ(opened.found.resolutionX, 300);
    EXPECT_EQ(opened.found.resolutionY, 72);
    EXPECT_EQ(opened.found.checks, P::CheckAll);
    // The second round shows that a filter can be rewound and gives the same again.
    for (int i = 0; i < 2; ++i, opened.filter->Rewind()) EXPECT_EQ(opened.Read(), samples);
  }
}

TEST(JPX, LowerQualityGivesSmallerFiles) {
  P image = Describe(100, 100, 1);
  const Bytes samples = MakeSample(100 * 100);
  // Starts at the largest value, so that the first file passes; after that each file is compared
  // with the one before.
  size_t size = SIZE_MAX;
  for (int quality : {100, 60, 10}) {
    image.quality = quality;
    const Bytes file = Compress(samples, image);
    EXPECT_LT(file.size(), std::exchange(size, file.size()));
    EXPECT_THAT(SOpened(file).Read(), testing::SizeIs(samples.size()));
  }
  // One byte too few for the image.
  EXPECT_EQ(Compress(samples.substr(1), image), "failed");
}

TEST(JPX, WritesTheRangesOfLab) {
  P image = Describe(1, 1, 3);
  image.colorSpace = P::Lab;
  EXPECT_THAT(Compress("abc", image),
              testing::HasSubstr(FromHex("0000000E 00000064 00000000 000000C8 00000080 000000C8 00000080 00443635")));
}

// All cases share one pixel with the components 50 80 FF; only the boxes around it differ. The
// expected checks start from 0x3F: a check that fails loses its bit, as 0x20 for opacity and 0x01
// for colour specifications, and an unspecified channel adds 0x80.
TEST(JPX, BoxesTellWhatSamplesMean) {
  const Bytes three = Compress(FromHex("50 80 FF"), Describe(1, 1, 3));
  const Bytes rgb = Box("colr", FromHex("010000 00000010"));
  // A count comes first, then for each definition the channel, its type and its association, with
  // 16 bits each. In "blue first", channel 0 gets association 3 and channel 2 association 1, so
  // the pixel is delivered in reverse.
  auto defined = [&](const char* definitions) { return Rewrap(three, rgb + Box("cdef", FromHex(definitions))); };
  struct {
    const char* what;
    Bytes data;
    const char* samples;
    int opacityChannel;
    unsigned checks;
  } const cases[] = {
      {"bare codestream", GetCodestream(three), "50 80 FF", -1, 0x3F},
      {"YCC", Rewrap(three, Box("colr", FromHex("010000 00000012"))), "FF 00 50", -1, 0x3F},
      {"blue first", defined("0002 0000 0000 0003  0002 0000 0001"), "FF 80 50", -1, 0x3F},
      {"opacity first", defined("0001 0000 0001 0000"), "80 FF 50", 2, 0x3F},
      {"two opacities", defined("0002 0001 0001 0000  0002 0002 0000"), "50 80 FF", 1, 0x1F},
      {"unspecified channel", defined("0001 0002 FFFF FFFF"), "50 80 FF", -1, 0xBF},
      {"channel that is not there", defined("0001 0007 0001 0000"), "50 80 FF", -1, 0x3F},
      {"two specifications", Rewrap(three, rgb + rgb), "50 80 FF", -1, 0x3E},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.what);
    SOpened opened(c.data);
    EXPECT_EQ(opened.found.colorSpace, P::RGB);
    EXPECT_EQ(opened.found.opacityChannel, c.opacityChannel);
    EXPECT_EQ(opened.found.checks, c.checks);
    EXPECT_EQ(opened.Read(), FromHex(c.samples));
  }
}

// The palette has two entries of three 16-bit columns, which arrive as one byte each. The pixels
// are 0, 1 and 15; the last lies beyond the palette and gets the colour of entry 1.
TEST(JPX, DeliversIndexesOrTheColorsOfThePalette) {
  const Bytes palette = Box("pclr", FromHex("0002 03 0F0F0F  FFFF 8080 0000  0101 0202 0303"));
  const Bytes file = Rewrap(Compress(FromHex("01 F0"), Describe(3, 1, 1, 4)), palette);
  SOpened indexes(file), wider(file), colors(file);
  EXPECT_THAT(indexes.found.palette, ElementsAre(255, 128, 0, 1, 2, 3));
  // Indexes cannot be averaged, so a smaller size is refused.
  EXPECT_FALSE(indexes.filter->SetReduction(2));
  EXPECT_EQ(indexes.Read(), FromHex("01 F0"));
  wider.filter->SetBitsPerComponent(8);
  // Indexes keep their value in wider samples: F becomes 0F, not FF.
  EXPECT_EQ(wider.Read(), FromHex("00 01 0F"));
  colors.filter->ApplyPalette();
  EXPECT_EQ(colors.Read(), FromHex("FF8000 010203 010203"));
}

// Samples of 12 bits go in with two bytes each and come out stretched to 16 bits: 0x800 is 2048 *
// 65535 / 4095, rounded to 0x8008. With 8 bits and one channel, only 0xFFF and 0x800 are left, as
// FF and 80.
TEST(JPX, ScalesSamplesAndLeavesOutChannels) {
  const Bytes file = Compress(FromHex("0FFF 0123 0800 0456"), Describe(2, 1, 2, 12));
  EXPECT_EQ(SOpened(file).Read(), FromHex("FFFF 1231 8008 4564"));
  SOpened opened(file);
  opened.filter->SetBitsPerComponent(8);
  opened.filter->SetChannels(1);
  EXPECT_EQ(opened.Read(), FromHex("FF 80"));
}

TEST(JPX, RepeatsTheSamplesOfCoarserComponents) {
  // An image of 2 x 1 pixels is declared to have 4 x 2, with one sample for each 2 x 2.
  Bytes codestream = GetCodestream(Compress("ab", Describe(2, 1, 1)));
  // Width and height are at byte 8 of the codestream, the steps of the first component at byte 43.
  codestream.replace(8, 8, FromHex("00000004 00000002")).replace(43, 2, FromHex("02 02"));
  EXPECT_EQ(SOpened(codestream).Read(), "aabbaabb");
}

TEST(JPX, DecodesAtReducedSize) {
  SOpened opened(Compress(MakeSlope(1101, 50), Describe(1101, 50, 1)));
  // 64 means six halvings, more than the encoder's files allow.
  EXPECT_FALSE(opened.filter->SetReduction(64));
  ASSERT_TRUE(opened.filter->SetReduction(4));
  // Sizes are rounded up: 1101 / 4 gives 276 and 50 / 4 gives 13.
  ASSERT_EQ(opened.filter->GetWidth(), 276);
  const Bytes samples = opened.Read(), full = MakeSlope(1101, 50);
  ASSERT_EQ(samples.size(), 276 * 13);
  // Pixel i of the small image is compared with the one at four times its column and row. The last
  // ones, column 1100 and row 48, are still inside the full image.
  for (size_t i = 0; i < samples.size(); ++i)
    ASSERT_NEAR(uint8_t(samples[i]), uint8_t(full[i / 276 * 4 * 1101 + i % 276 * 4]), 2) << i;
}

TEST(JPX, GivesWhatComesBeforeACut) {
  const Bytes samples = MakeSample(16 * 2000), file = Compress(samples, Describe(16, 2000, 1));
  SOpened opened(file.substr(0, file.size() * 3 / 4));
  // The first row of tiles has 1024 rows and lies wholly before the cut. What follows it is left
  // open.
  EXPECT_TRUE(opened.Read().starts_with(samples.substr(0, 16 * 1024)));
  // The low bits are EStatus::CutOff: -50 & 0x7FFF is 0x7FCE. It is reported once.
  EXPECT_THAT(opened.errors.codes, ElementsAre(0x8A057FCE));
}

TEST(JPX, GivesTheTilesBeforeOneOfAWrongLength) {
  const Bytes samples = MakeSample(16 * 2000);
  Bytes file = Compress(samples, Describe(16, 2000, 1));
  // Finds the header of the second tile, whose number is 1. Its length is 6 bytes further on and
  // becomes far too short.
  file.replace(file.find(FromHex("FF90 000A 0001")) + 6, 4, FromHex("00000001"));
  EXPECT_TRUE(SOpened(file).Read().starts_with(samples.substr(0, 16 * 1024)));
}

// Wherever the cut falls, the full number of samples must come out; their values are not looked
// at.
TEST(JPX, ReducesDataThatIsCutOff) {
  const Bytes file = Compress(MakeSample(64 * 64), Describe(64, 64, 1));
  for (size_t size = file.size() / 3; size < file.size(); size += 97) {
    SOpened opened(file.substr(0, size));
    ASSERT_TRUE(opened.filter->SetReduction(8));
    EXPECT_EQ(opened.Read().size(), 8 * 8);
  }
}

TEST(JPX, RefusesHeadersOutOfProportion) {
  const Bytes codestream = GetCodestream(Compress("a", Describe(1, 1, 1)));
  // Byte 8 holds width and height, byte 24 those of a tile, and byte 51 the coding style from the
  // number of layers on. An empty style changes nothing.
  auto changed = [&](const char* size, const char* tileSize, const char* style = "") {
    Bytes bytes = codestream;
    bytes.replace(8, 8, FromHex(size)).replace(24, 8, FromHex(tileSize));
    return bytes.replace(51, FromHex(style).size(), FromHex(style));
  };
  // An FF52 segment inside the content of one with another marker. The case that inserts it
  // expects to be refused like the one before.
  const Bytes unknown = FromHex("FF70 0010 FF52 000C 0000 0001 0000 0000 0001");
  // The errors are 0x8A050000 with the low 15 bits of an EStatus, so TooLarge, which is -1, ends
  // in 7FFF.
  struct {
    const char* what;
    Bytes data;
    unsigned error;
  } const cases[] = {
      {"no data", "", 0x8A057FB9},
      {"no width", changed("00000000 00000001", "00000001 00000001"), 0x8A057FF6},
      {"no tile size", changed("00000001 00000001", "00000000 00000000"), 0x8A057FF3},
      {"samples", changed("00010000 00010000", "00010000 00010000"), 0x8A057FFF},
      {"tiles", changed("000000FF 000000FF", "00000001 00000001"), 0x8A057FFF},
      {"blocks", changed("00002000 00002000", "00002000 00002000", "0001 00 05 00 00"), 0x8A057FFF},
      {"blocks behind an unknown marker", changed("00002000 00002000", "00002000 00002000").insert(59, unknown),
       0x8A057FFF},
      {"layers", changed("00002000 00002000", "00000200 00000200", "FFFF"), 0x8A057FFF},
  };
  for (const auto& c : cases) {
    SOpened opened(c.data);
    EXPECT_FALSE(opened.filter->IsValid()) << c.what;
    EXPECT_THAT(opened.errors.codes, ElementsAre(c.error)) << c.what;
  }
}

TEST(JPX, SlowDecodesLargeImagesInBands) {
  // Several rows of tiles; then the same size in one tile, whose packets are all missing.
  const Bytes samples = MakeSlope(4200, 4200), file = Compress(samples, Describe(4200, 4200, 1));
  // Compared outside the matcher, so that a failure does not print more than 17 million bytes.
  EXPECT_TRUE(SOpened(file).Read() == samples);
  Bytes oneTile = GetCodestream(Compress("\x80", Describe(1, 1, 1)));
  // 0x1068 is 4200. Without any packets the samples stay in the middle of their range, at 0x80.
  oneTile.replace(8, 8, FromHex("00001068 00001068")).replace(24, 8, FromHex("00001068 00001068"));
  EXPECT_TRUE(SOpened(oneTile).Read() == Bytes(samples.size(), '\x80'));
}

}  // namespace
}  // namespace BSE
