/*
 * Runs the conversions, filters, compression, export and import of images on tiny pictures whose
 * results can be worked out by hand. Images to convert or export come from documents built in
 * memory, with the entries and sample bytes given as text. Describe turns the outcome into one
 * line, so a case compares size, depth, colour space and samples at once. Import is tested the
 * other way round: a picture is written as an image file, read into a new document, and compared
 * there.
 */
#include <gmock/gmock.h>

#include "bse/filters/invert_filter.h"
#include "bse/text/digits.h"
#include "edit/creator/creator.h"
#include "image/codec/codec_test_tools.h"
#include "image/convert/color_filters.h"
#include "image/convert/mask_filters.h"
#include "image/convert/resample_filters.h"
#include "image/convert/tiff_document.h"
#include "image/pdf/error_codes.h"
#include "pdf/document/document_test_tools.h"

namespace PDF {
namespace {

using testing::ElementsAre;

// Object 6 is the image; further ones follow.
struct CImageInFile : CTestDocument {
  // The comma expression puts the image stream in front of the others before the file is made from
  // the list. The first element of the argument is thus object 7.
  CImageInFile(const std::string& entries, const std::string& data, std::vector<std::string> more = {})
      : CTestDocument(MakeFileWith((more.insert(more.begin(), ::MakeStream(data, "/Subtype/Image" + entries)), more))) {
  }

  // The base class is built before this member, so the document can already look up its object.
  CImage image{(*this)[6]};
};

std::string Size(int width, int height, int bits) {
  return "/Width " + std::to_string(width) + "/Height " + std::to_string(height) + "/BitsPerComponent " +
         std::to_string(bits);
}

// "2x1 8 DeviceGray 00ff", from a new view of the object, read in pieces smaller than a row.
std::string Describe(const CObjectPtr& object) {
  CImage image(object);
  const std::string text = std::to_string(image.GetWidth()) + "x" + std::to_string(image.GetHeight()) + " " +
                           std::to_string(image.GetBitsPerComponent()) + " " + image.GetColorSpace()->GetName() + " ";
  const Bytes samples = BSE::ReadAll(*image.GetSampleStream(), 1);
  return text +
         BSE::ToHex({reinterpret_cast<const unsigned char*>(samples.data()), samples.size()}, BSE::SmallHexDigits);
}

const std::string Gray = "/ColorSpace/DeviceGray", RGB = "/ColorSpace/DeviceRGB";
std::string Indexed(const std::string& rest) { return "/ColorSpace[/Indexed" + rest + "]"; }

TEST(ImageConversion, GivesTheSamplesOrLeavesTheImage) {
  using I = CImage&;
  // Bits come from the highest on, and each row starts a new byte: BF 40 at 3 pixels a row is 101
  // and 010, so ff00ff and 00ff00. With 16 bits the high byte is kept, so 1234 gives 12.
  const auto gray = [](I i) { return i.ConvertToGray(); };
  // The Decode array counts: with [0 0.5] a sample of FF means half, which is 80 in each channel.
  // Indexes past the palette take its last entry, so the 2-bit index 3 gives 040506.
  const auto rgb = [](I i) { return i.ConvertToRGB(); };
  // A palette of white and black turns into plain gray bits by inversion, which takes in the
  // padding: 40 becomes bf. A palette of other grays gives bytes of DeviceGray, and index 09 of 2
  // entries counts as 1.
  const auto base = [](I i) { return i.ConvertIndexedToBase(); };
  // An image of one colour shrinks to a single pixel, black and white go to 1 bit, and equal
  // components go to gray. The pixel 050605 has unequal ones, so that image is refused.
  const auto simplify = [](I i) { return i.Simplify(); };
  // Half of 3 columns is 2, of which the first takes one column and the second takes two; rows go
  // the same way. In the 8-bit case 10 stands alone, 28 is the mean of 20 and 30, 58 that of 40
  // and 70, and 70 that of 50, 60, 80 and 90.
  const auto half = [](I i) { return i.Resample(0, 0.5, 0.5); };
  const struct {
    std::string entries, hex;
    std::function<bool(I)> change;
    std::string expected;  // empty: refused
  } cases[] = {
      {Size(3, 2, 1) + Gray, "BF 40", gray, "3x2 8 DeviceGray ff00ff00ff00"},
      {Size(2, 1, 4) + Gray + "/Decode[1 0]", "3F", gray, "2x1 8 DeviceGray cc00"},
      {Size(1, 1, 16) + Gray, "1234", gray, "1x1 8 DeviceGray 12"},
      {Size(1, 1, 16) + RGB, "1234 ABCD FF00", gray, ""},
      {Size(2, 1, 8) + Gray + "/Decode[0 0.5]", "00 FF", rgb, "2x1 8 DeviceRGB 000000808080"},
      {Size(2, 1, 2) + Indexed("/DeviceRGB 1<010203040506>"), "30", rgb, "2x1 8 DeviceRGB 010203040506"},
      {Size(1, 1, 8) + Gray, "40", [](I i) { return i.ConvertToCMYK(); }, "1x1 8 DeviceCMYK 000000bf"},
      {Size(4, 1, 8) + Gray, "7F 80 00 FF", [](I i) { return i.ConvertToBitonal(0); }, "4x1 1 DeviceGray 50"},
      {Size(2, 1, 1) + Indexed("/DeviceRGB 1<FFFFFF000000>"), "40", base, "2x1 1 DeviceGray bf"},
      {Size(2, 1, 8) + Indexed("/DeviceRGB 1<0A0A0AC8C8C8>"), "00 09", base, "2x1 8 DeviceGray 0ac8"},
      {Size(1, 1, 8) + Indexed("/DeviceCMYK 0<14141414>"), "00", base, "1x1 8 DeviceGray eb"},
      {Size(2, 1, 4) + Indexed("/DeviceRGB 1<010203040506>"), "F0", base, "2x1 8 DeviceRGB 040506010203"},
      {Size(1, 1, 8) + Indexed("[/CalGray<</WhitePoint[1 1 1]>>]0<00>"), "00", base, ""},
      {Size(1, 1, 8) + Indexed("/DeviceGray 0<40>"), "00",
       [](I i) { return i.ConvertPaletteToCMYK() && i.ConvertIndexedToBase(); }, "1x1 8 DeviceCMYK 000000bf"},
      {Size(2, 1, 8) + RGB, "C86400 C86400", simplify, "1x1 8 DeviceRGB c86400"},
      {Size(3, 1, 1) + Gray, "E7", simplify, "1x1 1 DeviceGray ff"},
      {Size(2, 1, 8) + RGB, "FFFFFF 000000", simplify, "2x1 1 DeviceGray 80"},
      {Size(3, 1, 8) + RGB, "000000 FFFFFF 808080", simplify, "3x1 8 DeviceGray 00ff80"},
      {Size(3, 1, 8) + RGB, "010101 090909 050605", simplify, ""},
      {Size(2, 2, 8) + Gray, "01 01", simplify, ""},  // cut short
      {Size(3, 3, 1) + Gray, "E0 E0 E0", [](I i) { return i.Antialias(2); }, "2x2 8 DeviceGray ff7f7f3f"},
      {Size(2, 2, 1) + Indexed("/DeviceGray 1<FF00>"), "80 00", [](I i) { return i.Antialias(2); },
       "1x1 8 DeviceGray bf"},
      {Size(2, 2, 8) + Gray, "00000000", [](I i) { return i.Antialias(2); }, ""},
      {Size(3, 3, 8) + Gray, "102030 405060 708090", half, "2x2 8 DeviceGray 10285870"},
      {Size(3, 3, 16) + Gray, "0100 0200 0300 0000 0000 0000 0002 0004 0004", half,
       "2x2 16 DeviceGray 0100028000010002"},
      {Size(4, 4, 1) + Gray, "C0 80 30 70", half, "2x2 1 DeviceGray 8040"},
      {Size(2, 4, 8) + Gray, "0000000000000000", half, ""},
      {Size(4, 4, 1) + Indexed("/DeviceGray 1<00FF>"), "00000000", half, ""},
      {Size(3, 3, 8) + Gray + "/Decode[1 0]", "102030 405060 708090", [](I i) { return i.Crop(1, 2, 1, 3); },
       "2x1 8 DeviceGray af9f"},
      {Size(2, 2, 8) + Gray, "00000000", [](I i) { return i.Crop(1, 2, 0, 3); }, ""},
      {Size(2, 1, 8) + Gray + "/Decode[0 0.5]", "00 FF", [](I i) { return i.Invert() && i.ConvertToRGB(); },
       "2x1 8 DeviceRGB ffffff808080"},
      {Size(2, 1, 2) + Indexed("/DeviceRGB 1<010203040506>"), "10", [](I i) { return i.Invert() && i.ConvertToRGB(); },
       "2x1 8 DeviceRGB fefdfcfbfaf9"},
      {Size(2, 1, 8) + Gray + "/Decode[0 0.5]", "00 FF", [](I i) { return i.Compress() && i.ConvertToRGB(); },
       "2x1 8 DeviceRGB 000000808080"},
      {"/Width 2000000000/Height 2000000000/BitsPerComponent 8" + Gray, "00", rgb, ""},
  };
  for (const auto& [entries, hex, change, expected] : cases) {
    CImageInFile file(entries, FromHex(hex));
    // Taken before the change, so that a refused conversion can be shown to have left the image as
    // it was.
    const std::string before = Describe(file.image);
    EXPECT_EQ(change(file.image), !expected.empty()) << entries;
    EXPECT_EQ(Describe(file.image), expected.empty() ? before : expected) << entries;
  }
}

TEST(ImageConversion, KeepsTransparencyThatHangsOnTheSamples) {
  // The key is compared with stored samples, despite the reversed Decode array. 05 DC 11 lies
  // within 0..10, 200..255 and 0..255, so its mask bit is 1 and hides the pixel. 0B is 11, outside
  // the first range, and gives 0.
  CImageInFile keyed(Size(2, 1, 8) + RGB + "/Decode[1 0 1 0 1 0]/Mask[0 10 200 255 0 255]", FromHex("05DC11 0BDC11"));
  ASSERT_TRUE(keyed.image.ConvertToGray());
  EXPECT_EQ(Describe(keyed.image.GetMask()), "2x1 1 DeviceGray 80");

  CImageInFile blended(Size(1, 1, 8) + Gray + "/SMask 7 0 R", "a",
                       {::MakeStream("b", Size(1, 1, 8) + Gray + "/Matte[1]")});
  DOC::CColor matte;
  ASSERT_TRUE(blended.image.ConvertToRGB() && blended.image.GetSMask().GetMatte(matte));
  EXPECT_EQ(matte, DOC::CColor({1, 1, 1}));
  // 62 is the letter b: the opacity keeps its samples, and only the matte follows the colours.
  EXPECT_EQ(Describe(blended.image.GetSMask()), "1x1 8 DeviceGray 62");
  // The mask that came with the file still has its matte of one component, since the image was
  // given a copy.
  EXPECT_EQ(blended[7]["Matte"]->GetSize(), 1);
  // Inverting the colours has to invert the matte with them, from 1 to 0.
  ASSERT_TRUE(blended.image.Invert() && blended.image.GetSMask().GetMatte(matte));
  EXPECT_EQ(matte, DOC::CColor({0, 0, 0}));
}

TEST(ImageFilters, DitherEveryRowOnceAndAgainAfterRewind) {
  CImageInFile file(Size(1, 1, 8) + Gray, "");
  // One byte for each of the 5 rows, with its 4 pixels in the high half. The position in the list
  // is the number of the algorithm. The first one sets all pixels of 80 to white, which gives F0.
  const char* const expected[] = {"F0F0F0F0F0", "A050A050A0", "A050A050A0", "A050A050A0", "C0E0E000C0", "C0E0E000C0"};
  // The last two have no rows to compare with; for them only the count and the repetition are
  // checked.
  for (int algorithm : {0, 1, 2, 3, 4, 5, 6, 9}) {
    const auto dither = [&](int rows) {
      // The parameters ask for 5 rows of 4 bytes, whatever the input holds. Given 7 rows, the
      // filter must stop at 5, and given 3, it must end after those.
      return BSE::MakeObject<CConvertToBitonalFilter>(MakeInput(Bytes(4 * rows, '\x80')),
                                                      CImageParams{file.image.GetColorSpace(), 8, 4, 5}, algorithm);
    };
    const auto filter = dither(7);
    const Bytes rows = BSE::ReadAll(*filter);
    EXPECT_EQ(rows.size(), 5u) << algorithm;
    if (algorithm < 6) {
      EXPECT_EQ(rows, FromHex(expected[algorithm])) << algorithm;
    }
    // Reading again byte by byte must give the same rows, so no error carried over from the first
    // pass may remain after Rewind.
    EXPECT_TRUE(filter->Rewind() && BSE::ReadAll(*filter, 1) == rows) << algorithm;
    EXPECT_EQ(BSE::ReadAll(*dither(3)).size(), 3u) << algorithm;
  }
}

TEST(ImageFilters, EnlargeUnmatteAndTurn) {
  CImageInFile file(Size(1, 1, 8) + Gray, "");
  const CImageParams square{file.image.GetColorSpace(), 8, 2, 2};
  for (const bool interpolate : {false, true}) {
    CScaleParams params{square, 2, 2, interpolate};
    // Without interpolation each pixel becomes a block of 2x2. With it, 32 is the mean of 00 and
    // 64, and 8A that of 64 and B1, while the first column and row repeat the edge.
    EXPECT_EQ(ReadAll(new CUpsampleFilter(MakeInput(FromHex("0064 C8FF")), params)),
              FromHex(interpolate ? "00003264 00003264 64648AB1 C8C8E3FF" : "00006464 00006464 C8C8FFFF C8C8FFFF"));
  }
  // With a matte of 0, the colour is divided by its opacity: 40 under 80 is 64 * 255 / 128 = 127,
  // or 7F. Under FF it stays 40. No opacity at all gives FF, and a result above 255 is held at FF.
  EXPECT_EQ(
      ReadAll(new CUnmatteFilter(MakeInput(FromHex("404040FF")), {square, MakeInput(FromHex("80FF0001")), 8, {0}})),
      FromHex("7F40FFFF"));

  const unsigned char pixels[] = {'a', 'b', 'c', 'd', 'e', 'f'};
  int orientation = 0;
  // The results for orientations 1 to 8 in turn, from the rows abc and def. The first four keep
  // the shape: as is, mirrored, turned by half, and upside down. The others exchange rows and
  // columns, and the sixth is a quarter turn clockwise: da, eb, fc.
  for (const char* expected : {"abcdef", "cbafed", "fedcba", "defabc", "adbecf", "daebfc", "fcebda", "cfbead"}) {
    // Set anew for each round, because ApplyOrientation changes both when the image is turned on
    // its side.
    int width = 3, height = 2;
    EXPECT_EQ(ReadAll(ApplyOrientation(pixels, width, height, 8, 1, ++orientation)), expected);
    EXPECT_EQ(width, orientation < 5 ? 3 : 2);
  }
}

TEST(ImageCompression, IsToldAndChosen) {
  // The text encoding ASCII85 is looked through, but Flate around JPEG data makes the whole count
  // as another compression. Abbreviated filter names are understood like the full ones.
  const std::pair<const char*, int> told[] = {{"", CCodec::None},
                                              {"/Filter[/ASCII85Decode/DCT]", CCodec::JPEG},
                                              {"/Filter[/ASCII85Decode/Fl/DCT]", CCodec::OtherCompression},
                                              {"/Filter/CCF", CCodec::Group3},
                                              {"/Filter[/CCF]/DecodeParms[<</K 2>>]", CCodec::Group3TwoDimensional},
                                              {"/Filter/CCF/DecodeParms<</K 0.5>>", CCodec::Group4},
                                              {"/Filter/RL", CCodec::OtherCompression}};
  for (const auto& [entries, code] : told)
    EXPECT_EQ(CImageInFile(entries, "").image.GetCompressionType(), code) << entries;
  // Bits go to Group 4 and colours to JPEG, but not when a side is as short as 15 pixels. A colour
  // key rules JPEG out as well, since lossy samples would no longer match its ranges.
  const std::pair<std::string, int> chosen[] = {{Size(16, 16, 1) + Gray, CCodec::Group4},
                                                {Size(16, 16, 8) + RGB, CCodec::JPEG},
                                                {Size(15, 200, 8) + RGB, CCodec::Flate},
                                                {Size(16, 16, 8) + Gray + "/Mask[0 0]", CCodec::Flate}};
  for (const auto& [entries, code] : chosen) {
    CImageInFile file(entries, "x");
    EXPECT_TRUE(file.image.Compress());
    EXPECT_EQ(file.image.GetCompressionType(), code) << entries;
  }
}

TEST(ImageCompression, FailsForAnImageOrAMaskWithoutSamples) {
  EXPECT_FALSE(CImageInFile(Size(0, 1, 8) + Gray, "x").image.Compress());
  // The mask has a height of 0, and its failure has to make the compression of the whole image
  // fail.
  CImageInFile masked(Size(1, 1, 8) + Gray + "/SMask 7 0 R", "x", {::MakeStream("x", Size(1, 0, 8) + Gray)});
  EXPECT_FALSE(masked.image.Compress());
  EXPECT_TRUE(CImageInFile(Size(1, 1, 8) + Gray + "/Filter/AHx", "00>").image.Compress());
}

// The name decides the format by its ending. A failure returns a text that is no image file, so
// that comparisons with real data fail too.
Bytes Export(CImage& image, const char* name) {
  const CStreamPtr file = new BSE::CMemoryStream;
  return image.Export(file, name, CCodec::DefaultCompression) && file->Rewind() ? ReadAll(file) : "failed";
}

TEST(ImageExport, CopiesJPEGDataOnlyWhenItShowsTheImage) {
  const Bytes jpeg = WriteFile(".jpg", MakePicture(CCodec::Gray, 1, 8));
  // With a Decode array or a colour key, the bare JPEG file would show something else than the
  // image does. The data is then written anew, and must still be a picture of the same width.
  for (const std::string more : {"", "/Decode[1 0]", "/Mask[0 0]"}) {
    CImageInFile file(Size(40, 9, 8) + Gray + "/Filter/DCTDecode" + more, jpeg);
    const Bytes exported = Export(file.image, "a.jpg");
    EXPECT_EQ(exported == jpeg, more.empty());
    EXPECT_EQ(ReadFile(exported).width, 40);
  }
}

TEST(ImageExport, KeepsTheColoursOfAPaletteUnderASoftMask) {
  // The byte 80 begins with the bits 1 and 0, so the second palette entry comes first. The opacity
  // 1F holds the 4-bit samples 1 and F, which stretch to 11 and FF.
  CImageInFile file(Size(2, 1, 1) + Indexed("/DeviceRGB 1<010203040506>") + "/SMask 7 0 R", "\x80",
                    {::MakeStream("\x1F", Size(2, 1, 4) + Gray)});
  EXPECT_EQ(ReadFile(Export(file.image, "a.png")),
            (SPicture{2, 1, CCodec::RGBAlpha, 4, 8, FromHex("04050611 010203FF")}));
}

TEST(ImageExport, RefusesASizeOutOfAllProportion) {
  // A million pixels squared would take 10^12 bytes of samples, and the file has one. Export as
  // well as the conversions have to refuse that.
  CImageInFile file(Size(1000000, 1000000, 8) + Gray, "x");
  const CStreamPtr output = new BSE::CMemoryStream;
  EXPECT_FALSE(file.image.Export(output, "a.png", CCodec::DefaultCompression));
  EXPECT_FALSE(file.image.ConvertToRGB() || file.image.Invert());
}

TEST(ImageExport, AsATIFFPageIsDecodedFirst) {
  // All cases share the data 1234ABCD and take from it what their size needs: two samples of 16
  // bits, three bytes for one RGB pixel, or a single byte for 4 pixels of 1 bit.
  const std::pair<std::string, SPicture> cases[] = {
      {Size(2, 1, 16) + Gray, {2, 1, CCodec::Gray, 1, 16, FromHex("1234ABCD")}},
      {Size(1, 1, 8) + "/ColorSpace[/ICCBased 7 0 R]", {1, 1, CCodec::RGB, 3, 8, FromHex("1234AB")}},
      {Size(4, 1, 1) + Indexed("/DeviceRGB 1<010203040506>"),
       {4, 1, CCodec::Palette, 1, 1, FromHex("12"), FromHex("010203040506")}},
  };
  for (const auto& [entries, picture] : cases) {
    // Object 7 is an empty profile with 3 components, which is used by the ICC-based case alone.
    CImageInFile file(entries + "/Filter/ASCIIHexDecode", "1234ABCD>", {::MakeStream("", "/N 3")});
    const CStreamPtr tiff = new BSE::CMemoryStream;
    const auto page = BSE::MakeObject<TIFF::CDocument>(tiff, nullptr, TIFF::CDocument::ForWriting)->CreatePage();
    ASSERT_TRUE(page->CopyFrom(*BSE::MakeObject<CTiffDocument>(file.image)->GetPage(5), false) && page->Save() &&
                tiff->Rewind());
    EXPECT_EQ(ReadFile(ReadAll(tiff)), picture);
  }
  // A document around no image has no page to give.
  EXPECT_FALSE(BSE::MakeObject<CTiffDocument>(CImage())->GetPage(1));
}

struct CImportingDocument : CTestErrors, CCreator {
  // The error collector is the first base, so it exists by the time it is handed to CCreator.
  explicit CImportingDocument(int version = CConformance::Pdf15) : CCreator(this) {
    // The version has to be set before Create begins the document.
    SetVersion(version);
    Create(new BSE::CMemoryStream, {});
  }
  CImage Import(const Bytes& file) { return CreateImage(MakeInput(file)); }
};

TEST(ImageImport, KeepsCompressedDataAndReportsMissingRows) {
  CImportingDocument document;
  // Three kinds of files whose data can be stored unchanged. CMYK has to come with a Decode array,
  // and JPEG 2000 with opacity has to come with SMaskInData.
  for (const auto& [name, picture] : {std::pair(".jpg", MakePicture(CCodec::RGB, 3, 8)),
                                      {".jpg", MakePicture(CCodec::CMYK, 4, 8)},
                                      {".jp2", MakePicture(CCodec::RGBAlpha, 4, 8)}}) {
    const Bytes file = WriteFile(name, picture);
    const CImage image = document.Import(file);
    EXPECT_EQ(ReadAll(image->GetStream()), file) << name;
    EXPECT_EQ(bool(image.GetDecode()), picture.colorSpace == CCodec::CMYK);
    EXPECT_EQ(bool(image["SMaskInData"]), picture.colorSpace == CCodec::RGBAlpha);
  }
  EXPECT_FALSE(document.Import("no image"));
  // A file that is no image makes the import fail, but is not reported as an error.
  EXPECT_THAT(document.codes, ElementsAre());
  const Bytes jpeg = WriteFile(".jpg", MakePicture(CCodec::Gray, 1, 8, 40, 80));
  // Half of the file is missing, so the rows have to be decoded instead of stored as JPEG, and no
  // Filter entry is expected.
  CImage cut = document.Import(jpeg.substr(0, jpeg.size() / 2));
  ASSERT_TRUE(cut && !cut["Filter"]);
  // 40 x 80 gray pixels are 3200 bytes whatever was lost, and at least the last 400 of them, or 10
  // rows, have been filled with white.
  EXPECT_THAT(ReadAll(cut.GetSampleStream()), AllOf(testing::SizeIs(3200), testing::EndsWith(Bytes(400, '\xFF'))));
  EXPECT_THAT(document.codes, testing::Contains(Code::ShortImageData).Times(1));
}

TEST(ImageImport, MakesStencils) {
  CConformance version;
  // PDF/A-1 forbids soft masks, so opacity has to end up as a stencil of 1 bit.
  version.SetPdfA(1, CConformance::LevelB);
  CImportingDocument document(version.GetCode());
  const CImage image = document.Import(WriteFile(".png", {2, 1, CCodec::GrayAlpha, 2, 8, FromHex("1000 20FF")}));
  EXPECT_FALSE(image.GetSMask());
  // The first pixel has opacity 00 and the second FF. A 1 in a stencil hides the pixel, which
  // gives the bits 10, or 80.
  EXPECT_EQ(Describe(image.GetMask()), "2x1 1 DeviceGray 80");
  EXPECT_EQ(Describe(image), "2x1 8 CalGray 1020");

  // The palette starts with white, so the indexes 00001111 mean four white pixels and four black
  // ones. As a mask the white ones are 1, which gives f0.
  const SPicture whiteFirst{8, 1, CCodec::Palette, 1, 1, "\x0F", FromHex("FFFFFF 000000")};
  EXPECT_EQ(Describe(document.CreateImageMask(MakeInput(WriteFile(".png", whiteFirst)))), "8x1 1 DeviceGray f0");
  // A gray file with 8 bits for each sample can't serve as a stencil.
  EXPECT_FALSE(document.CreateImageMask(MakeInput("P5 1 1 255 a")));
  EXPECT_TRUE(document.Close());
}

}  // namespace
}  // namespace PDF
