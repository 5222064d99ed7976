// Files that we don't write ourselves, and the bytes of those that we do.
#include <gmock/gmock.h>

#include "image/codec/codec_test_tools.h"
#include "image/gif/gif.h"

namespace PDF {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

struct SCase {
  Bytes file;
  SPicture picture;  // empty: refused
};

// Reads each file and compares the whole picture; the number in the message is the case's place in
// the list, from 0.
void Check(std::initializer_list<SCase> cases) {
  for (const SCase& c : cases) EXPECT_EQ(ReadFile(c.file), c.picture) << "case " << &c - cases.begin();
}

TEST(PBM, ReadsAllVariants) {
  // P1 digits may touch and 1 is black, so 100 becomes 011, or 60 with padding. P2 with a maximum
  // of 15 gives four bits. P3 scales to 8 bits: 50 of 100 is 80, and 200 is held at FF. The
  // refused ones have an unknown type, a negative width, a maximum of 0 or too large, or far more
  // pixels than data.
  Check({
      {"P1 3 2 100\n0 1 1", {3, 2, CCodec::Gray, 1, 1, FromHex("60 80")}},
      {" #a\nP2 3 #b\n1 15 0 7 15", {3, 1, CCodec::Gray, 1, 4, FromHex("07 F0")}},
      {"P3 1 1 100 0 50 200", {1, 1, CCodec::RGB, 3, 8, FromHex("00 80 FF")}},
      {"P4 16 1\n\x80\x01", {16, 1, CCodec::Gray, 1, 1, FromHex("7F FE")}},
      {"P5 1 1 65535\n\x12\x34", {1, 1, CCodec::Gray, 1, 16, FromHex("1234")}},
      {"P5 2 1 1\n\x01\x01", {2, 1, CCodec::Gray, 1, 1, FromHex("C0")}},
      {"P7 1 1 255\nx", {}},
      {"P5 -1 1 255\nx", {}},
      {"P5 1 1 0\nx", {}},
      {"P5 1 1 2147483647\nx", {}},
      {"P6 30000 30000 255\nx", {}},
  });
}

TEST(PBM, WritesBlackAsOne) {
  // Gray 0 is black but PBM's 1 is, so 7F is written as 80.
  EXPECT_THAT(WriteFile(".pbm", {8, 1, CCodec::Gray, 1, 1, "\x7F"}),
              testing::AllOf(StartsWith("P4\n# "), EndsWith("\n8 1\n\x80")));
}

// Builds the file header of 14 bytes and the info header of 40; the rest is masks, palette and
// pixels in hex. File size and pixel offset are left 0, so the reader has to do without them.
Bytes MakeBitmap(int32_t width, int32_t height, int bits, int storage, int32_t colors, const char* rest) {
  // Planes and bits are two 16-bit fields packed into one number, which relies on a little-endian
  // machine.
  const int32_t fields[] = {0, 0, 0, 40, width, height, 1 | bits << 16, storage, 0, 0, 0, colors, 0};
  return "BM" + Bytes(reinterpret_cast<const char*>(fields), sizeof fields) + FromHex(rest);
}

TEST(BMP, ReadsRunsFieldsAndBothDirections) {
  const Bytes palette = FromHex("030201");
  // A negative height means top row first. In 16 bits, 7C10 has blue 16 of 31, or 16 * 255 / 31 =
  // 131, hex 83. With masks, an empty blue mask gives 0 though its bits are set. Runs start at the
  // bottom row, and pixels jumped over stay 0. In four bits, the run 03 12 alternates: 1 2 1. The
  // smallest height is refused, as it has no positive counterpart.
  Check({
      {MakeBitmap(1, -2, 24, 0, 0, "010203 00 040506 00"), {1, 2, CCodec::RGB, 3, 8, FromHex("030201 060504")}},
      {MakeBitmap(1, 1, 16, 0, 0, "107C 0000"), {1, 1, CCodec::RGB, 3, 8, FromHex("FF0083")}},
      {MakeBitmap(1, 1, 16, 3, 0, "00F80000 E0070000 00000000 FF07 0000"),
       {1, 1, CCodec::RGB, 3, 8, FromHex("00FF00")}},
      // A run beyond the width, a literal with its padding, a move.
      {MakeBitmap(3, 3, 8, 1, 1, "01020300 0507 0000 0003 010203 00 0000 0002 0200 0109 0001"),
       {3, 3, CCodec::Palette, 1, 8, FromHex("000009 010203 070707"), palette}},
      {MakeBitmap(6, 1, 4, 2, 1, "01020300 0312 0003 3450"), {6, 1, CCodec::Palette, 1, 4, FromHex("121345"), palette}},
      {MakeBitmap(1, 1, 8, 1, 1, "01020300 0002 FFFF 0101"), {1, 1, CCodec::Palette, 1, 8, FromHex("00"), palette}},
      {MakeBitmap(8, 1, 1, 0, -1, "01020300 01020300"), {8, 1, CCodec::Palette, 1, 1, "\xFF", palette + palette}},
      {MakeBitmap(1, INT32_MIN, 24, 0, 0, ""), {}},
      {MakeBitmap(30000, 30000, 24, 0, 0, ""), {}},
      {MakeBitmap(1, 1, 24, 1, 0, ""), {}},
      {MakeBitmap(1, 1, 24, 4, 0, ""), {}},
  });
}

TEST(BMP, TheBareFormLacksTheFileHeader) {
  const SPicture picture = MakePicture(CCodec::Palette, 1, 4);
  // The file header is the first 14 bytes.
  EXPECT_EQ(WriteFile(".dib", picture), WriteFile(".bmp", picture).substr(14));
}

TEST(PNG, TurnsTransparentColorsIntoAChannel) {
  // With wrong check sums, which critical chunks may have.
  auto make = [](const char* header, const char* transparency, const char* deflated) {
    // Signature and IHDR for 2 x 1 pixels; the header argument is bit depth and colour type. The
    // tRNS chunk brings its own check sum, while the zeros stand where those of IHDR and IDAT
    // belong.
    return FromHex(Bytes("89504E470D0A1A0A 0000000D 49484452 00000002 00000001") + header + "000000 00000000" +
                   transparency + deflated + "00000000");
  };
  // Two-bit gray 1 is named transparent: it becomes 55 with alpha 00, and gray 2 becomes AA with
  // FF. The second case has 16 bits per sample, of which 8 remain.
  Check({
      {make("0200", "00000002 74524E53 0001 0194FDAE", "0000000A 49444154 789C634800000062 0061"),
       {2, 1, CCodec::GrayAlpha, 2, 8, FromHex("5500 AAFF")}},
      {make("1004", "", "00000011 49444154 789C6360646266616563E700000081 0025"),
       {2, 1, CCodec::GrayAlpha, 2, 8, FromHex("0103 0507")}},
  });
}

TEST(JPEG, TakesOrientationAndResolutionFromItsHeaders) {
  constexpr size_t HeaderSize = 20;  // SOI and the JFIF segment
  // What follows the JFIF segment, so that each case can put its own header in front.
  const Bytes image = WriteFile(".jpg", MakePicture(CCodec::Gray, 1, 8)).substr(HeaderSize);
  const Bytes jfif = "FFE0 0010 4A46494600 0101", exif = "FFE1 0022 457869660000";
  // Unit 2 is dots per centimetre: 118 * 2.54 = 299.72. Without a unit the resolution falls back
  // to 96. Exif comes in both byte orders; a directory that names itself as the next must not
  // loop, and an offset beyond the segment leaves the orientation at 1.
  const struct {
    Bytes header;
    int orientation;
    double resolution;
  } cases[] = {
      {jfif + "02 0076 0076 0000", 1, 299.72},
      {jfif + "00 0001 0001 0000", 1, 96},
      {exif + "49492A00 08000000 0100 1201 0300 01000000 06000000 00000000", 6, 96},
      {exif + "4D4D002A 00000008 0001 0112 0003 00000001 00060000 00000008", 6, 96},  // points to itself
      {exif + "4D4D002A 000000F0 0001 0112 0003 00000001 00060000 00000000", 1, 96},
  };
  for (const auto& c : cases) {
    const std::unique_ptr<CCodec> codec = OpenPage(FromHex("FFD8" + c.header) + image);
    ASSERT_TRUE(codec) << c.header;
    EXPECT_EQ(codec->GetOrientation(), c.orientation) << c.header;
    EXPECT_NEAR(codec->GetResolutionX(), c.resolution, 0.001) << c.header;
  }
}

TEST(GIF, ReadsInterlacedShiftedAndDamagedImages) {
  // A screen with two colours; codes have three bits at first.
  auto make = [](const char* signature, const char* size, const char* blocks) {
    // 80 announces a global table of two colours, which follows the background and aspect bytes.
    return signature + FromHex(Bytes(size) + "800000 010203 040506" + blocks);
  };
  auto picture = [](int width, int height, const char* samples, int transparentIndex = -1) {
    return SPicture{width, height, CCodec::Palette, 1, 8, FromHex(samples), FromHex("010203 040506"), transparentIndex};
  };
  testing::internal::CaptureStderr();
  // Interlacing sends row 0, then 2, then 1, so the pixels 0, 1, 2 land as 0, 2, 1. In the second
  // file the image lies one pixel to the right of a 1 x 1 screen: the picture grows to two pixels,
  // and the uncovered one gets the transparent index 3. JIF holds a zlib stream in place of LZW
  // codes.
  Check({
      // Clear, 0, 1, 2: the rows 0, 2, 1.
      {make("GIF87a", "0100 0300", "2C 0000 0000 0100 0300 40 02 02 4454 00"), picture(1, 3, "00 02 01")},
      {make("GIF89a", "0100 0100", "21F9 04 01 0000 03 00 21FE 01 41 00 2C 0100 0000 0100 0100 00 02 02 4C01 00"),
       picture(2, 1, "03 01", 3)},
      {make("JIF99a", "0100 0100", "2C 0000 0000 0100 0100 00 08 09 789C63040000020002 00"), picture(1, 1, "01")},
      // The next free code straight after a clear code.
      {make("GIF87a", "0100 0100", "2C 0000 0000 0100 0100 00 02 02 7401 00"), picture(1, 1, "00")},
      {make("GIF87a", "0100 0100", "2C FFFF FFFF FFFF FFFF 00 02 02 4C01 00"), {}},
      {make("GIF87a", "0100 0100", "3B"), {}},
  });
  EXPECT_THAT(testing::internal::GetCapturedStderr(), HasSubstr("GIF Error: Error during decoding\n"));
}

TEST(EPS, BreaksItsDigitsIntoLines) {
  // 41 * 25 bytes are 2050 digits: 25 lines of 80 and one of 50, closed by the > that ends
  // ASCIIHexDecode data. At 300 x 150 dpi the picture measures 9.84 x 12 points, hence the box of
  // 10 x 12.
  const Bytes file = WriteFile(".eps", {41, 25, CCodec::Gray, 1, 8, Bytes(41 * 25, '\xAA')});
  EXPECT_THAT(file, StartsWith("%!PS-Adobe-3.0 EPSF-3.0\n%%Creator: "));
  EXPECT_THAT(file,
              HasSubstr("\n%%BoundingBox: 0 0 10 12\n/DeviceGray setcolorspace\n10 12 scale\n<<\n/ImageType 1\n"
                        "/Width 41\n/Height 25\n/BitsPerComponent 8\n/ImageMatrix [41 0 0 -25 0 25]\n/Decode [ 0 1]\n"
                        "/DataSource currentfile /ASCIIHexDecode filter\n>>\nimage\n" +
                        Bytes(80, 'A') + "\n"));
  EXPECT_THAT(file, EndsWith("\n" + Bytes(80, 'A') + "\n" + Bytes(50, 'A') + ">"));
}

TEST(MODCA, ReadsImageSegments) {
  // The size field gives 0BB8, which is 3000 dots per 10 inches, then 8 x 2 pixels.
  const Bytes begin = FromHex("7000 9101FF 9409 00 0BB8 0BB8 0008 0002"), end = FromHex("FE92 0002 F001 9300 7100");
  const Bytes segment = begin + FromHex("9502 0301 9601 01") + end;
  // The length counts itself, the identifier, three more bytes and the data, but not the 5A. It is
  // written into one byte, so data may have at most 247 bytes.
  auto field = [](const char* identifier, const Bytes& data) {
    return FromHex("5A00") + char(8 + data.size()) + FromHex(identifier) + FromHex("000000") + data;
  };
  const SPicture picture{8, 2, CCodec::Gray, 1, 1, FromHex("0F FE")};
  testing::internal::CaptureStderr();
  // Here 1 is black, so F0 01 reads as 0F FE. The third encoding byte in the next case reverses
  // the bits first: 0F 80, inverted F0 7F. The segment split over two fields has to be joined
  // before it is parsed.
  Check({
      {segment, picture},
      {begin + FromHex("9503 030101") + end, {8, 2, CCodec::Gray, 1, 1, FromHex("F0 7F")}},
      // A length that looks like the class code.
      {field("D3A8FB", Bytes(0xD3 - 8, 'x')) + field("D3EEFB", segment.substr(0, 9)) +
           field("D3EEFB", segment.substr(9)),
       picture},
      {begin + FromHex("9502 0801") + end, {}},
      {field("D3A8FB", "no image"), {}},
      {FromHex("5A 0002 D3EEFB 080000 FF"), {}},
      {segment.substr(0, 12), {}},
  });
  EXPECT_THAT(testing::internal::GetCapturedStderr(),
              HasSubstr(" * Compression type 8 not suppported - Page 1 skipped.\n"));
  EXPECT_EQ(OpenPage(segment)->GetResolutionX(), 300);
}

TEST(GIF, WritesInterlacedImagesWithTablesOfTheirOwn) {
  using namespace GIF;
  Bytes file;
  GifHandle gif;
  // Returning the count tells the writer that all bytes were taken.
  GifSetCallbacks(gif, &file, nullptr, [](void* user, const unsigned char* bytes, size_t count) {
    static_cast<Bytes*>(user)->append(bytes, bytes + count);
    return count;
  });
  GifSetWidth(gif, 1);
  GifSetHeight(gif, 5);
  GifSetColorMap(gif, 1, GifAllocColorMap(1));
  GifWriteHeader(gif, false);
  // Set after the header went out with two colours, so these eight have to go into a table of the
  // image's own; pixel 7 needs them.
  GifSetColorMap(gif, 3, GifColorMap(24, 'c'));
  GifSetImage(gif, {0, 1, 2, 3, 7});
  GifSetInterlace(gif, true);
  GifWriteSeparator(gif, GifImage);
  EXPECT_EQ(GifWriteImage(gif), GifSuccess);
  EXPECT_THAT(file, StartsWith("GIF87a"));
  EXPECT_EQ(ReadFile(file), (SPicture{1, 5, CCodec::Palette, 1, 8, FromHex("0001020307"), Bytes(24, 'c')}));
}

TEST(GIF, ReadsTheTextsAndTheLoopCountOfExtensions) {
  // Each starts with the label; sub-blocks follow, lengths in octal. Comment blocks are joined.
  // Plain text has 12 bytes of placement before its text, and without text in that first block the
  // old comment stays. The loop count is little-endian: 2 + 1 * 256 = 258.
  const std::tuple<Bytes, const char*, int> cases[] = {
      {"\xFE\2ab\1c", "abc", 0},
      {"\1\15placement...a\1b", "ab", 0},
      {"\1\14placement...\1b", "old", 0},
      {"\xFF\13NETSCAPE2.0\3\1\2\1", "old", 258},
      {"\xFE", "", 0},
  };
  for (const auto& [blocks, comment, loopCount] : cases) {
    GIF::GifHandle gif;
    // The end of the blocks and an image separator; reading the latter afterwards shows that the
    // extension was consumed exactly.
    gif.stream = BSE::MakeStream(blocks + '\0' + ',');
    GifSetComment(gif, "old");
    EXPECT_EQ(GifReadExtension(gif), GIF::GifSuccess);
    EXPECT_STREQ(GifGetComment(gif), comment);
    EXPECT_EQ(gif.loopCount, loopCount);
    EXPECT_EQ(GifReadSeparator(gif), GIF::GifImage);
  }
}

TEST(GIF, LeavesTransparentBordersOut) {
  // Index 5 is transparent. The others lie at (1, 1) and (2, 2), so the image is 2 x 2 at (1, 1).
  // A wholly transparent picture still needs one pixel.
  for (const auto& [pixels, rect] :
       {std::pair("050505 050105 050502", "0100 0100 0200 0200"), {"050505 050505 050505", "0000 0000 0100 0100"}}) {
    const SPicture picture{3, 3, CCodec::Palette, 1, 8, FromHex(pixels), Bytes(768, 'c'), 5};
    EXPECT_THAT(WriteFile(".gif", picture), HasSubstr("," + FromHex(rect)));
    // Reading fills the omitted border with the transparent index again.
    EXPECT_EQ(ReadFile(WriteFile(".gif", picture)), picture);
  }
}

TEST(CALS, HandsItsFaxDataThroughOrDecodesIt) {
  // Group 4: two 1 bits, each repeating the white line above, then the end-of-block code.
  const Bytes data = FromHex("C004 0040");  // two white rows
  const auto make = [&](const char* size) {
    Bytes header(2048, ' ');
    // The header consists of 128-byte records filled up with spaces, so each text starts at a
    // multiple of 128.
    for (const auto& [at, text] :
         {std::pair(0, "srcdocid:"), {896, "rorient: 090,090"}, {1024, size}, {1152, "rdensty: 0300"}})
      header.replace(at, strlen(text), text);
    return header + data;
  };
  const std::unique_ptr<CCodec> codec = OpenPage(make("rpelcnt: 000016,000002"));
  ASSERT_TRUE(codec);
  EXPECT_EQ(codec->GetOrientation(), 7);
  EXPECT_EQ(codec->GetResolutionY(), 300);
  // The fax bytes come out untouched until decoding is switched on; then each row is 16 white
  // pixels.
  EXPECT_EQ(BSE::ReadAll(*codec->GetSamples()), data);
  codec->SetDecode(true);
  EXPECT_EQ(BSE::ReadAll(*codec->GetSamples()), FromHex("FFFF FFFF"));
  for (const char* size : {"rpelcnt: 999999,999999", "rpelcnt: 16", "rpelcnt: -8,-8"})
    EXPECT_FALSE(OpenPage(make(size)));
}

}  // namespace
}  // namespace PDF
