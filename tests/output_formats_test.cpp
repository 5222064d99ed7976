// Pages in every output format, held against independent tools where those are among our packages.
#include <cerrno>

#include "bse/work_limit.h"
#include "image/codec/codec_test_tools.h"
#include "test_files.h"
#include "test_page.h"
#include "test_tools.h"

namespace {

using BSE::Bytes;
using testing::HasSubstr;
using testing::Not;

// Encodes small generated pages and pictures and checks the results by reading them back with
// PDF::ReadFile, with command-line tools, or with both. Most tests open a document, choose
// colours, depth and compression, and then encode in memory or write into a CTestFolder, where the
// tools find the file. Others check what happens around the encoding: the time limit, a refused
// page and a full disk. The drawing is meant for a page 37 wide, which is no multiple of 8, so
// rows of one bit a pixel end within a byte.
const std::string Drawing = "1 0 0 rg 3 3 20 9 re f 0 0.5 1 rg 10 0 m 37 20 l 0 30 l f 0 g 30 2 5 25 re f";

Bytes EncodeDrawing(int colorSpace, int bits, int compression, int fillOrder = 1) {
  CTestConverter converter;
  converter.Open(MakePages(1, "0 0 37 30", Drawing));
  VorluxSetColorSpace(converter, colorSpace);
  VorluxSetBitsPerPixel(converter, bits);
  VorluxSetCompression(converter, compression);
  // In TIFF, fill order 1 puts the first pixel into the highest bit of a byte and 2 into the
  // lowest.
  VorluxSetFillOrder(converter, fillOrder);
  return converter.Encode(".tif");
}

TEST(OutputFormats, OthersDecodeOurTIFFFilesAsWeDo) {
  const struct {
    int colorSpace, bits, compression, fillOrder;
    const char* scheme;
  } cases[] = {
      {0, 1, 4, 1, "CCITT RLE"},     {0, 1, 5, 1, "CCITT Group 3"}, {0, 1, 5, 2, "CCITT Group 3"},
      {0, 1, 6, 2, "CCITT Group 4"}, {0, 1, 7, 1, "CCITT Group 4"}, {0, 1, 3, 2, "LZW"},
      {0, 4, 2, 1, "AdobeDeflate"},  {0, 8, 1, 1, "JPEG"},          {7, 8, 8, 1, "LZW"},
      {2, 24, 3, 1, "LZW"},          {2, 24, 1, 1, "JPEG"},         {4, 32, 0, 1, "None"},
      {4, 32, 9, 1, "JPEG"},
  };
  const CTestFolder folder;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const Bytes file = EncodeDrawing(c.colorSpace, c.bits, c.compression, c.fillOrder);
    const std::string path = folder.Write("ours.tif", file);
    EXPECT_THAT(RunTool("tiffinfo " + path), HasSubstr(std::string("Compression Scheme: ") + c.scheme));
    // The tool decodes the file and writes it uncompressed in the usual bit order. It must have
    // nothing to say about it.
    EXPECT_EQ(RunTool("tiffcp -c none -f msb2lsb " + path + " " + folder.Path("plain.tif")), "");
    EXPECT_EQ(PDF::ReadFile(folder.Read("plain.tif")), PDF::ReadFile(file));
    // Rows are rounded up to whole bytes: at 1 bit (37 + 7) / 8 = 5 bytes, at 24 bits 111, each
    // times 30 rows. Without this check, two equally wrong or empty pictures would pass.
    EXPECT_EQ(PDF::ReadFile(file).samples.size(), (37 * c.bits + 7) / 8 * 30u);
  }
}

TEST(OutputFormats, LosslessOnesHoldTheSamePixels) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 37 30", Drawing)));
  const CPicture page = converter.Render();
  for (const char* extension : {".tif", ".png", ".bmp"})
    EXPECT_EQ(PDF::ReadFile(converter.Encode(extension)).samples, page.samples) << extension;
}

TEST(OutputFormats, AFaxHasAllPagesOfTheDocument) {
  const CTestFolder folder;
  CTestConverter converter;
  const std::string input = folder.Write("in.pdf", MakePages(3, "0 0 842 595", Drawing)),
                    output = folder.Path("fax.tif");
  VorluxFaxSSetting(converter);
  ASSERT_TRUE(VorluxConvertFileA(converter, input.c_str(), output.c_str(), nullptr));
  const std::string listing = RunTool("tiffinfo -D " + output);
  // The wide page is turned so that its short side spans the 1728 pixels. Its length is then 1728
  // / 204 * 98 * 842 / 595, about 1175. Pages count from 0, so the last of three is number 2.
  for (const char* line : {"Image Width: 1728 Image Length: 1175", "Resolution: 204, 98 pixels/inch", "Bits/Sample: 1",
                           "min-is-white", "Page Number: 0-", "Page Number: 2-"})
    EXPECT_THAT(listing, HasSubstr(line));
  EXPECT_THAT(listing, Not(HasSubstr("Warning")));
}

// Its rows are black and white by turns.
TEST(OutputFormats, OthersReadTheFaxOfAGrayPage) {
  const CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 612 792", "0.5 g 0 0 612 792 re f")));
  VorluxFaxHSetting(converter);
  const std::string path = folder.Write("gray.tif", converter.Encode(".tif"));
  EXPECT_EQ(RunTool("tiffcp -c none " + path + " " + folder.Path("plain.tif")), "");
}

// Encoding a large page in JPEG 2000 takes minutes. Here its colours are also converted while it is written.
TEST(OutputFormats, TheTimeForEncodingIsNoWorkOfTheDocument) {
  std::string samples;
  // Each round adds the two hexadecimal digits of one byte, so 3600 bytes fill 30 x 30 pixels of
  // four inks. The values vary but are the same in every run.
  for (int i = 0; i < 30 * 30 * 4; ++i) samples += "0123456789ABCDEF"[i * i % 1009 % 16], samples += '8';
  // The slash behind /Type/Page keeps the replacement away from /Type/Pages, so the group goes to
  // the page and not to the tree.
  const std::string pdf = Replaced(
      MakePages(1, "0 0 99 99", "/G gs 99 0 0 99 0 0 cm /I Do", "/ExtGState<</G<</ca .5>>>>/XObject<</I 6 0 R>>", "",
                {MakeStream(samples + ">",
                            "/Subtype/Image/Filter/ASCIIHexDecode/Width 30/Height 30/BitsPerComponent 8"
                            "/ColorSpace/DeviceCMYK/Interpolate true")}),
      "/Type/Page/", "/Type/Page/Group<</S/Transparency/CS/DeviceCMYK>>/");
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(pdf));
  VorluxSetBitmapDimensions(converter, 2000, 2000);
  // Set after the ASSERT, which could return and leave the limit behind. A tenth of a second must
  // do for the document's own work, while encoding four million pixels may take longer without an
  // error.
  BSE::CWorkLimit::SetSeconds(0.1);
  EXPECT_NE(converter.Encode(".jp2"), "");
  EXPECT_EQ(converter.GetRenderError(), 0u);
  BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds);
}

TEST(OutputFormats, OthersFindOurPixelsInOurPDFFiles) {
  using enum PDF::CCodec::ECompression;
  using PDF::CCodec;
  const PDF::SPicture bilevel = PDF::MakePicture(CCodec::Gray, 1, 1), gray = PDF::MakePicture(CCodec::Gray, 1, 8),
                      rgb = PDF::MakePicture(CCodec::RGB, 3, 8), cmyk = PDF::MakePicture(CCodec::CMYK, 4, 8);
  // A compression that does not suit the picture gives way to Flate, as JPEG does for one bit and
  // Group 4 for gray. In /K, 0 means one-dimensional rows, a positive number mixed ones and a
  // negative one Group 4.
  const struct {
    const PDF::SPicture& picture;
    int compression;
    const char* entry;
  } cases[] = {
      {bilevel, Group3, "/K 0"},      {bilevel, Group3TwoDimensional, "/K 2"},
      {bilevel, Group4, "/K -1"},     {bilevel, CCodec::JBIG2, "/JBIG2Decode"},
      {bilevel, JPEG, "/Flate"},      {bilevel, JPEG2000, "/Flate"},
      {gray, Group4, "/Flate"},       {gray, LZW, "/LZWDecode"},
      {rgb, CCodec::JBIG2, "/Flate"}, {rgb, None, "/DeviceRGB"},
      {rgb, JPEG2000, "/JPXDecode"},  {cmyk, Flate, "/DeviceCMYK"},
  };
  const CTestFolder folder;
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    const Bytes file = PDF::WriteFile(".pdf", c.picture, c.compression);
    const std::string path = folder.Write("ours.pdf", file);
    EXPECT_TRUE(file.starts_with("%PDF-1.5") && file.find(c.entry) != file.npos);
    RunTool("qpdf --check " + path);
    EXPECT_EQ(RunTool("pdfimages -tiff " + path + " " + folder.Path("image")), "");
    // The whole picture is compared, not only its samples, so its format must survive as well.
    EXPECT_EQ(PDF::ReadFile(folder.Read("image-000.tif")), c.picture);
  }
}

TEST(OutputFormats, APDFFileKeepsItsPagesWhenOneIsRefused) {
  const CTestFolder folder;
  CTestConverter converter;
  const std::string output = folder.Path("scan.tif.pdf");
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 144 72", Drawing)) && VorluxCreateImageA(converter, output.c_str()));
  // The page of 144 x 72 points becomes 200 x 100 pixels. The file must record this resolution for
  // pdfinfo to come back to 144 x 72 points.
  VorluxSetDPI(converter, 100);
  EXPECT_TRUE(VorluxRenderPage(converter, 1) && VorluxRenderPage(converter, 1));
  VorluxSetColorSpace(converter, PDF::CCodec::Palette);
  VorluxSetBitsPerPixel(converter, 8);
  EXPECT_FALSE(VorluxRenderPage(converter, 1));
  // Closing must still succeed after the refusal and leave a readable file with the two pages
  // rendered before.
  EXPECT_TRUE(VorluxCloseImage(converter));
  EXPECT_THAT(RunTool("pdfinfo " + output), testing::ContainsRegex("Pages: +2\n.*Page size: +144 x 72 pts"));
}

TEST(OutputFormats, AFullDiskIsAnErrorInEveryOne) {
  const CTestFolder folder;
  const std::string input = folder.Write("in.pdf", MakePages(1, "0 0 37 30", Drawing));
  for (const char* name :
       {"a.tif", "a.png", "a.jpg", "a.gif", "a.bmp", "a.dib", "a.ppm", "a.eps", "a.jp2", "a.jb2", "a.pdf"}) {
    CTestConverter converter;
    // The link's name selects the format, while each write ends in /dev/full, which always reports
    // a full disk.
    std::filesystem::create_symlink("/dev/full", folder.Path(name));
    EXPECT_FALSE(VorluxConvertFileA(converter, input.c_str(), folder.Path(name).c_str(), nullptr)) << name;
    // The code is the system's own error number, unlike the codes for faults in a document.
    EXPECT_EQ(VorluxGetErrorCode(converter), unsigned(ENOSPC)) << name;
  }
}

TEST(OutputFormats, APageIsPaintedForTheFormatFromTheFirstOn) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 99 99", "0 1 0 rg 0 0 99 99 re f")));
  VorluxSetColorSpace(converter, VORLUX_COLOR_CMYK);
  const std::string first = converter.Encode(".jb2");
  EXPECT_FALSE(first.empty());
  // JBIG2 holds only black and white, though CMYK was asked for. If the first page were still
  // painted in CMYK and only later ones for the format, the two results could differ.
  EXPECT_EQ(converter.Encode(".jb2"), first);
}

TEST(OutputFormats, BMPShowsInksInRGB) {
  const CTestFolder folder;
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 9 9", "0 1 1 0 k 0 0 5 9 re f")));
  // Rendered before the switch to CMYK, so it holds the colours that the ink version must come
  // back to.
  const CPicture expected = converter.Render();
  VorluxSetColorSpace(converter, VORLUX_COLOR_CMYK);
  const CPicture shown =
      CPicture::FromPPM(RunTool("convert " + folder.Write("a.bmp", converter.Encode(".bmp")) + " ppm:-"));
  // The red part ends at 5, so one probe lies in it and the other on bare paper.
  for (int x : {2, 7}) EXPECT_THAT(shown.At(x, 4), IsColor(expected.At(x, 4), 3));
}

}  // namespace
