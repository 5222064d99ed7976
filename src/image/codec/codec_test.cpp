// What holds for all formats.
#include <gmock/gmock.h>

#include <random>

#include "image/codec/codec_test_tools.h"
#include "test_memory.h"

namespace PDF {
namespace {

// These are copied into EveryKind while static objects are set up, so they have to stay above it.
// With 40 pixels to a row, the rows take 5, 40, 120 and 40 bytes.
const SPicture Bilevel = MakePicture(CCodec::Gray, 1, 1), Gray = MakePicture(CCodec::Gray, 1, 8),
               RGB = MakePicture(CCodec::RGB, 3, 8), Indexed = MakePicture(CCodec::Palette, 1, 8);

struct SFile {
  const char* name;
  SPicture picture;
  int compression = CCodec::None;
};

const SFile EveryKind[] = {
    {".tif", RGB},
    {".tif", Indexed, CCodec::LZW},
    {".tif", RGB, CCodec::Flate},
    {".tif", RGB, CCodec::JPEG},
    {".tif", RGB, CCodec::OldJPEG},
    {".tif", Bilevel, CCodec::Group3TwoDimensional},
    {".png", RGB},
    {".jpg", RGB},
    {".gif", Indexed},
    {".bmp", Indexed},
    {".bmp", MakePicture(CCodec::RGBAlpha, 4, 8)},
    {".ppm", RGB},
    {".eps", Gray},
};

// The last part that names a format decides: "a.png.tif.part" is a TIFF because "part" is passed
// over. A folder's name doesn't count. A null name, or one without a known part, gives no codec,
// which the loop turns into an empty string.
TEST(Codec, IsChosenByTheLastPartOfTheName) {
  const std::pair<const char*, std::string> cases[] = {
      {"a.JPEG", "JPEG"},         {"a.tiff", "TIFF"},   {"a.tif.png", "PNG"},       {"doc.pdf.gif", "GIF"},
      {"a.png.tif.part", "TIFF"}, {"a.tif.bmp", "BMP"}, {"scans.tif/a.png", "PNG"}, {"a.dib", "DIB"},
      {"a.jif", "GIF"},           {"a.pnm", "PBM"},     {"a.eps", "EPS"},           {"a.txt", ""},
      {"scans.tif/a", ""},        {nullptr, ""},
  };
  for (const auto& [name, format] : cases) {
    const std::unique_ptr<CCodec> codec = CCodec::CreateForOutput(nullptr, name);
    EXPECT_EQ(codec ? codec->GetFormatName() : "", format);
  }
}

// Equality covers size, color space, depth, palette, transparent index and samples. No case ends
// up stored as JPEG, whose samples would not come back exactly.
TEST(Codec, ReadsWhatItWrote) {
  const SPicture gray16 = MakePicture(CCodec::Gray, 1, 16), rgba = MakePicture(CCodec::RGBAlpha, 4, 8);
  const SPicture indexed4 = MakePicture(CCodec::Palette, 1, 4);
  const SFile cases[] = {
      {".tif", RGB},
      {".tif", rgba, CCodec::Flate},
      {".tif", gray16, CCodec::LZW},
      {".tif", MakePicture(CCodec::Gray, 1, 3), CCodec::JPEG},  // gives way to LZW
      {".tif", MakePicture(CCodec::CMYK, 4, 8), CCodec::Group4},
      {".tif", indexed4},
      {".tif", Bilevel, CCodec::Group3},
      {".tif", Bilevel, CCodec::Group3TwoDimensional},
      {".tif", Bilevel, CCodec::Group4},
      {".png", Bilevel},
      {".png", gray16},
      {".png", rgba},
      {".png", indexed4},
      {".gif", MakePicture(CCodec::Palette, 1, 8, 1, 1)},
      {".gif", MakePicture(CCodec::Palette, 1, 8, 1001, 700)},  // fills the table of strings several times
      {".bmp", MakePicture(CCodec::RGB, 3, 8, 1001, 200)},      // several bands
      {".bmp", indexed4},
      {".pbm", Bilevel},
      {".pbm", Gray},
      {".pbm", RGB},
  };
  for (const SFile& c : cases) EXPECT_EQ(ReadFile(WriteFile(c.name, c.picture, c.compression)), c.picture) << c.name;
}

// The two directions differ so that a swap would show. The tolerance is for formats that store
// whole pixels per meter: 150 per inch is 5905.5 per meter, and 5906 reads back as 150.012.
TEST(Codec, KeepsTheResolution) {
  for (const char* name : {".tif", ".png", ".jpg", ".bmp"}) {
    const std::unique_ptr<CCodec> codec = OpenPage(WriteFile(name, RGB));
    EXPECT_NEAR(codec->GetResolutionX(), 300, 0.02) << name;
    EXPECT_NEAR(codec->GetResolutionY(), 150, 0.02) << name;
  }
}

TEST(Codec, ConvertsWhatTheFormatCannotHold) {
  const Bytes red = FromHex("FF0000"), white = FromHex("FFFFFF");
  // Just the samples are compared, as color space and depth may change on the way. For gray and
  // alpha of one bit, B4 is the pairs 10 11 01 00, which come back with a byte per sample as FF00
  // FFFF 00FF 0000. In the last case colors are multiplied by the opacity: 80 times 80/FF gives
  // 40.
  const struct {
    const char* name;
    int compression;
    SPicture written;
    Bytes read;
  } cases[] = {
      {".jpg", 0, {1, 1, CCodec::Gray, 1, 1, FromHex("80")}, FromHex("FF")},
      {".jpg", 0, {1, 1, CCodec::Palette, 1, 8, FromHex("09"), red + white}, white},  // an index beyond the palette
      {".jpg", 0, {1, 1, CCodec::RGBAlpha, 4, 8, FromHex("10203000")}, white},
      {".jpg", 0, {1, 1, CCodec::BlackInk, 4, 8, FromHex("000000FF")}, FromHex("000000FF")},
      {".tif", CCodec::JPEG, {1, 1, CCodec::GrayAlpha, 2, 8, FromHex("0080")}, FromHex("7F")},
      {".tif", 0, {2, 1, CCodec::Palette, 1, 2, FromHex("10"), red + white, 1}, FromHex("FF0000FF FFFFFF00")},
      {".tif", CCodec::Group4, {8, 1, CCodec::Palette, 1, 1, FromHex("F0"), white + FromHex("000000")}, FromHex("0F")},
      {".tif", CCodec::Group4, {4, 1, CCodec::GrayAlpha, 2, 1, FromHex("B4")}, FromHex("FF00 FFFF 00FF 0000")},
      {".tif", CCodec::JPEG, {1, 1, CCodec::CMYKAlpha, 5, 8, FromHex("0102030405")}, FromHex("0102030405")},
      {".png", 0, {2, 1, CCodec::Palette, 1, 8, FromHex("0002"), red + white, 2}, FromHex("FF0000FF 00000000")},
      {".bmp", 0, {4, 1, CCodec::Gray, 1, 2, FromHex("1B")}, FromHex("0123")},
      {".bmp", 0, {1, 1, CCodec::RGB, 3, 16, FromHex("1122 3344 5566")}, FromHex("113355")},
      {".bmp", 0, {1, 1, CCodec::RGBAlpha, 4, 8, FromHex("FF800080")}, FromHex("80400080")},
  };
  for (const auto& c : cases)
    EXPECT_EQ(ReadFile(WriteFile(c.name, c.written, c.compression)).samples, c.read) << c.name << " " << c.written;
}

// A refusal shows as an empty file. The width 65536 is one more than the 16 bits for it in GIF and
// JPEG can hold. Of the TIFF cases, the first has a sample but an empty palette, the second has no
// width.
TEST(Codec, RefusesWhatItCannotWrite) {
  const SPicture inks = MakePicture(CCodec::CMYK, 4, 8);
  const SFile cases[] = {
      {".png", inks},
      {".png", MakePicture(CCodec::Gray, 1, 3)},
      {".ppm", inks},
      {".ppm", MakePicture(CCodec::Gray, 1, 4)},
      {".gif", RGB},
      {".gif", MakePicture(CCodec::Gray, 1, 8, 65536, 1)},
      {".jpg", MakePicture(CCodec::Gray, 1, 8, 65536, 1)},
      {".eps", Indexed},
      {".bmp", MakePicture(CCodec::Lab, 3, 8)},
      {".tif", {1, 1, CCodec::Palette, 1, 8, "x"}},
      {".tif", {0, 1}},
  };
  for (const SFile& c : cases) EXPECT_EQ(WriteFile(c.name, c.picture), "") << c.name << " " << c.picture;
}

TEST(Codec, OnlyTIFFTakesASecondPage) {
  for (const SFile& c : EveryKind) {
    const Bytes file = MakeFile(c.name, [&](CCodec& codec) {
      // The second page has to succeed for TIFF and fail for the others. Either way the function
      // then returns true, and closing has to succeed too, so a refused page must not spoil the
      // first.
      return WritePage(codec, c.picture, c.compression) && WritePage(codec, Gray) == (c.name == std::string(".tif"));
    });
    EXPECT_NE(file, "") << c.name;
    EXPECT_EQ(ReadFile(file, 2), c.name == std::string(".tif") ? Gray : SPicture()) << c.name;
  }
}

TEST(Codec, APageWithMissingRowsSpoilsTheFile) {
  const unsigned char row[1] = {};
  for (bool endsPage : {false, true}) {
    const Bytes file = MakeFile(".pgm", [&](CCodec& codec) {
      codec.SetWidth(1);
      codec.SetHeight(2);
      codec.SetComponents(1);
      codec.SetBitsPerComponent(8);
      EXPECT_TRUE(codec.BeginPage());
      // Row 1 is refused while row 0 is due, and that must not keep row 0 from being accepted
      // afterwards.
      EXPECT_FALSE(codec.WriteLine(1, row));
      EXPECT_TRUE(codec.WriteLine(0, row));
      EXPECT_FALSE(endsPage && codec.EndPage());
      return true;
    });
    EXPECT_EQ(file, "");
  }
}

// Takes only so many bytes, and may be unable to seek.
class CSmallDisk : public BSE::CMemoryStream {
public:
  CSmallDisk(int64_t room, bool isSeekable) : m_room(room), m_isSeekable(isSeekable) {}

  bool IsSeekable() override { return m_isSeekable; }
  // Cuts the count to the room left after the current position: with room for 10 bytes and 8
  // written, a write of 5 stores 2. The lower bound of 0 covers a position beyond the limit.
  size_t Write(const unsigned char* buffer, size_t count) override {
    return CMemoryStream::Write(buffer, std::clamp<int64_t>(m_room - Tell(), 0, count));
  }

private:
  int64_t m_room;
  bool m_isSeekable;
};

TEST(Codec, NoticesTheLastByteThatDoesNotArrive) {
  for (const SFile& c : EveryKind) {
    const int64_t size = WriteFile(c.name, c.picture, c.compression).size();
    // One byte too few is the hardest case, as the loss may not show before the end of the file is
    // written. So the result of WritePage is ignored, and Close has to tell whether everything
    // arrived.
    for (int64_t room : {int64_t(0), size / 2, size - 1, size}) {
      const std::unique_ptr<CCodec> codec = CCodec::CreateForOutput(nullptr, c.name);
      ASSERT_TRUE(codec->Create(new CSmallDisk(room, true)));
      WritePage(*codec, c.picture, c.compression);
      EXPECT_EQ(codec->Close(), room == size) << c.name << " " << c.compression << " " << room;
    }
  }
}

// Where the stream can't seek, a header can't be corrected later and has to be right when it is
// written. With 200 rows of 3003 bytes the picture takes several bands.
TEST(Codec, WritesBitmapsIntoAPipe) {
  const SPicture picture = MakePicture(CCodec::RGB, 3, 8, 1001, 200);
  const auto pipe = BSE::MakeObject<CSmallDisk>(INT64_MAX, false);
  const std::unique_ptr<CCodec> codec = CCodec::CreateForOutput(nullptr, ".bmp");
  ASSERT_TRUE(codec->Create(pipe) && WritePage(*codec, picture) && codec->Close() && pipe->Rewind());
  EXPECT_EQ(ReadFile(BSE::ReadAll(*pipe)), picture);
}

TEST(Codec, KeepsOpacityApartFromTheSamples) {
  std::unique_ptr<CCodec> codec =
      OpenPage(WriteFile(".png", {2, 1, CCodec::RGBAlpha, 4, 8, FromHex("010203FF 04050680")}));
  EXPECT_EQ(BSE::ReadAll(*codec->GetSamples()), FromHex("010203 040506"));
  EXPECT_EQ(BSE::ReadAll(*codec->GetAlpha()), FromHex("FF80"));

  codec = OpenPage(WriteFile(".png", {1, 1, CCodec::GrayAlpha, 2, 8, FromHex("01FF")}));
  EXPECT_EQ(codec->GetAlpha(), nullptr);

  // The 12 bytes are 4 palette entries, and index 3 is transparent. The pixels 3, 0, 3 give the
  // bits 101, filled up to A0: a set bit marks a transparent pixel.
  codec = OpenPage(WriteFile(".gif", {3, 1, CCodec::Palette, 1, 8, FromHex("030003"), Bytes(12, 'x'), 3}));
  EXPECT_EQ(BSE::ReadAll(*codec->GetMask()), FromHex("A0"));
}

TEST(Codec, RowsThatCannotBeReadAreWhite) {
  // Half the file holds the header and some rows, but not the last one. The samples must keep
  // their full size all the same, with white from byte 64 * 255 on.
  const Bytes file = WriteFile(".jpg", MakePicture(CCodec::Gray, 1, 8, 64, 256));
  const Bytes samples = BSE::ReadAll(*OpenPage(file.substr(0, file.size() / 2))->GetSamples());
  ASSERT_EQ(samples.size(), 64u * 256);
  EXPECT_EQ(samples.substr(64 * 255), Bytes(64, '\xFF'));
}

TEST(Codec, HandsOutOnlySoundJPEGDataAsItIs) {
  // Gives the compression if the samples come out as JPEG data, which begins with FF D8, and -1 if
  // they were decoded in spite of SetDecode(false).
  auto getCompression = [](const Bytes& file) {
    const std::unique_ptr<CCodec> codec = OpenPage(file);
    codec->SetDecode(false);
    return BSE::ReadAll(*codec->GetSamples()).starts_with("\xFF\xD8") ? codec->GetCompression() : -1;
  };
  const Bytes jpeg = WriteFile(".jpg", RGB);
  EXPECT_EQ(getCompression(jpeg), CCodec::JPEG);
  EXPECT_EQ(getCompression(jpeg.substr(0, jpeg.size() - 2)), CCodec::JPEG);  // the end mark is added
  EXPECT_EQ(getCompression(jpeg.substr(0, jpeg.size() - 40)), -1);
  EXPECT_EQ(getCompression(WriteFile(".tif", RGB, CCodec::JPEG)), CCodec::JPEG);
  EXPECT_EQ(getCompression(WriteFile(".tif", RGB, CCodec::OldJPEG)), CCodec::JPEG);
  // CCodecTIFF turns decoding on for gray fax pages, whatever the caller asked for, so this gives
  // rows.
  EXPECT_EQ(getCompression(WriteFile(".tif", Bilevel, CCodec::Group4)), -1);
}

TEST(Codec, TestsTheLevelsOfGrayPagesOnly) {
  // Both codecs have to agree. The TIFF is written without compression, since a JPEG page would be
  // turned down there before its levels are looked at.
  auto passes = [](const SPicture& picture) {
    const bool result = OpenPage(WriteFile(".png", picture))->AdjustLevels();
    EXPECT_EQ(OpenPage(WriteFile(".tif", picture))->AdjustLevels(), result);
    return result;
  };
  EXPECT_TRUE(passes({2, 1, CCodec::Gray, 1, 8, FromHex("00 00")}));
  EXPECT_TRUE(passes({1, 1, CCodec::RGB, 3, 8, FromHex("00 03 01")}));
  EXPECT_FALSE(passes({1, 1, CCodec::RGB, 3, 8, FromHex("00 04 01")}));
  EXPECT_FALSE(passes({3, 1, CCodec::Gray, 1, 8, FromHex("64 65 66")}));
  EXPECT_TRUE(passes({3, 1, CCodec::Gray, 1, 8, FromHex("20 65 90")})) << "stretched, a third is black";
}

// The fixed seed makes a failure repeatable. The 13 kinds give 3900 damaged files, and more than
// 1000 of them must still open, so that the damage also reaches the code that reads rows.
TEST(Codec, SlowSurvivesDamagedFiles) {
  std::mt19937 random(1);
  int readable = 0;
  testing::internal::CaptureStderr();
  for (const SFile& c : EveryKind) {
    const Bytes good = WriteFile(c.name, c.picture, c.compression);
    for (int round = 0; round < 300; ++round) {
      Bytes file = good;
      for (int damages = 0; damages < 2; ++damages) {
        const size_t fromEdge = random() % std::min<size_t>(file.size(), 250);  // where the headers are
        // Half of the new values are random, the others FF, 00 or 01, which make extreme counts
        // and sizes in a header.
        file[random() % 2 ? fromEdge : file.size() - 1 - fromEdge] = random() % 2 ? random() : random() % 3 - 1;
      }
      const SPicture picture = ReadFile(file);
      // A damaged header may claim a huge image. What is accepted has to stay within 128 MiB of
      // samples.
      EXPECT_LE(picture.GetRowSize() * picture.height, 128u << 20) << c.name << " " << round;
      readable += picture.width > 0;
    }
  }
  testing::internal::GetCapturedStderr();
  EXPECT_GT(readable, 1000);
  EXPECT_LT(GetPeakKilobytes(), IsSanitized ? 4'000'000 : 1'000'000);
}

}  // namespace
}  // namespace PDF
