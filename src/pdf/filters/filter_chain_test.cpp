/*
 * Checks the filters through whole documents: each test builds a small file in memory, opens it
 * and reads or replaces the data of its object 3. Decoded bytes, changed dictionary entries and
 * recorded error codes are compared with what is expected. Test data for JPX and JBIG2 comes from
 * the encoders, and some of it is then cut or patched to make the cases that an encoder would not
 * write.
 */
#include "pdf/object/filter_chain.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"
#include "bse/filters/jbig2_filter.h"
#include "bse/filters/jpx_filter.h"
#include "pdf/document/document.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"

namespace PDF {
namespace {

using BSE::Bytes;
using BSE::FromHex;
using testing::Contains;
using testing::IsEmpty;

// A document whose object 3 is a stream. Its cross references are left to the repair.
class CStreamInFile {
public:
  // The entries go into the dictionary of object 3, ahead of its length. Further objects must be
  // complete, as MakeObject writes them.
  CStreamInFile(const std::string& entries, const Bytes& data, const std::string& moreObjects = "")
      : m_document(&m_errors) {
    m_errors.SetThreshold(0);
    const std::string file =
        "%PDF-1.7\n1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj\n"
        "2 0 obj <</Type/Pages/Kids[9 0 R]/Count 1>> endobj\n"
        "9 0 obj <</Type/Page/Parent 2 0 R>> endobj\n" +
        MakeObject(3, entries, data) + moreObjects + "trailer <</Root 1 0 R>>\n%%EOF";
    EXPECT_TRUE(m_document.Open(BSE::MakeStream(file), CTextString()));
    // Opening a file without cross references may leave codes of its own. They are dropped, so
    // that the tests see only those of the stream.
    m_errors.codes.clear();
    object = m_document.GetFile()->GetObject(3);
  }

  // Static, because its result is needed as an argument before there is an instance.
  static std::string MakeObject(int number, const std::string& entries, const Bytes& data) {
    return std::to_string(number) + " 0 obj <<" + entries + "/Length " + std::to_string(data.size()) + ">> stream\n" +
           data + "\nendstream endobj\n";
  }

  Bytes Decode() {
    const CStreamPtr decoded = object->OnGetDecodedStream();
    // The word "none" stands for a missing decoder and differs from the empty text of a stream
    // without data.
    return decoded ? BSE::ReadAll(*decoded) : "none";
  }
  // Replaces the data; false without an encoder.
  bool Encode(const char* filter, const Bytes& plain) {
    const CStreamPtr encoder = object->OnGetEncodeFilter(filter, object["Wanted"]);
    // The Filter entry is tested first, as without an encoder it is missing and the pointer must
    // not be used. Finish writes what the encoder still holds.
    return object["Filter"] && BSE::Write(*encoder, plain) == plain.size() && encoder->Finish();
  }
  void RequirePdfA() { m_document.GetFile()->GetConformance().SetPdfA(2, 1); }
  const std::vector<unsigned>& GetErrors() const { return m_errors.codes; }

private:
  // The document holds a pointer to the recorder, so the recorder is declared first and destroyed
  // after it.
  BSE::CCodeRecorder m_errors;
  CDocument m_document;

public:
  // Declared last, so that it is released before the document it comes from.
  CObjectPtr object;
};

// Two pixels.
Bytes MakeJPX(const char* samples, unsigned components, unsigned bits, const Bytes& palette = "") {
  BSE::CJPXParameters image;
  image.width = 2;
  image.height = 1;
  image.components = components;
  image.bitsPerComponent = bits;
  image.palette.assign(palette.begin(), palette.end());
  image.paletteChannels = 3;
  // Three bytes make an entry: "abcdef" gives two, "abc" and "def".
  image.paletteEntries = static_cast<unsigned>(palette.size() / 3);
  image.colorSpace = image.GuessColorSpace(palette.empty() ? components : 3);
  return BSE::Encode(FromHex(samples),
                     [&](auto* target) { return new BSE::CJPXEncodeFilter(target, &image, nullptr); });
}

Bytes MakeWhiteJBIG2(unsigned width, unsigned height) {
  const BSE::SJBIG2Parameters page{nullptr, width, height};
  // Rows are padded to whole bytes, so a width of 8 takes one byte and a width of 9 would take
  // two.
  const Bytes rows((width + 7) / 8 * height, '\xFF');
  return BSE::Encode(rows, [&](auto* target) { return new BSE::CJBIG2EncodeFilter(target, &page, nullptr); });
}

// In the first case FE repeats the next byte 257 - 254 = 3 times and 80 ends the data. With
// predictor 2 each byte is added to the one before it in a row of 5: 2D, 2D + 2D = 5A, then 87, B4
// and E1. The second row starts afresh with 41.
TEST(FilterChain, FollowsNamesAndParameters) {
  struct {
    const char* entries;
    Bytes data, decoded;
  } const cases[] = {
      {"/Filter[/AHx/RunLengthDecode]", "FE 41 80>", "AAA"},
      {"/Filter/LZWDecode", FromHex("800B6050220C0C8501"), "-----A---B"},
      {"/Filter[/AHx/LZW]/DecodeParms[null<</Predictor 2/Columns 5>>]", "800B6050220C0C8501>",
       FromHex("2D5A87B4E1 416E9BC80A")},
      {"/Filter/LZW/DecodeParms<</Predictor 0>>", FromHex("800B6050220C0C8501"), "-----A---B"},
      {"/Filter/CCF/DecodeParms<</K -1/Columns 8/BlackIs1 true/EndOfBlock false>>/Height 2", "\xFF", Bytes(2, 0)},
      {"/Filter/Crypt/DecodeParms<</Name/Identity>>", "plain", "plain"},
      {"/Filter/Crypt/DecodeParms<</Name/StdCF>>", "plain", "none"},
      {"/Filter/JPX", "plain", "none"},
      {"/Filter[/]", "plain", "none"},
  };
  for (const auto& c : cases) EXPECT_EQ(CStreamInFile(c.entries, c.data).Decode(), c.decoded) << c.entries;
}

TEST(FilterChain, ReadsWhatItsEncodersWrite) {
  const char* bilevel = "/Width 24/Height 2/BitsPerComponent 1/ColorSpace/DeviceGray/Wanted<</K -1/Columns 24>>";
  // Two rows of 24 pixels at one bit each, which is 3 bytes a row.
  const Bytes plain = FromHex("00FF12 F000FF");
  for (auto [filter, keepsParameters] : {std::pair("ASCIIHexDecode", false),
                                         {"ASCII85Decode", false},
                                         {"RunLengthDecode", false},
                                         {"LZWDecode", false},
                                         {"FlateDecode", false},
                                         {"CCITTFaxDecode", true},
                                         {"JBIG2Decode", false},
                                         {"JPXDecode", true}}) {
    CStreamInFile stream(bilevel, "");
    ASSERT_TRUE(stream.Encode(filter, plain)) << filter;
    EXPECT_EQ(stream.Decode(), plain) << filter;
    EXPECT_EQ(bool(stream.object["DecodeParms"]), keepsParameters) << filter;
  }
  // Both are refused for their depth: one bit for DCT, eight for JBIG2.
  EXPECT_FALSE(CStreamInFile(bilevel, "").Encode("DCTDecode", plain));
  EXPECT_FALSE(CStreamInFile("/Width 6/Height 1/BitsPerComponent 8", "").Encode("JBIG2Decode", plain));
}

TEST(FilterChain, ReportsSegmentsThatPdfAMissesInJPEGData) {
  const std::string image = "/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceRGB";
  // Two pixels of three equal components. An even area comes back exactly although the compression
  // is lossy.
  const Bytes gray(6, '\x80');
  CStreamInFile written(image, "");
  ASSERT_TRUE(written.Encode("DCTDecode", gray));
  const CStreamPtr stored = written.object->GetStream();
  stored->Rewind();
  const Bytes jpeg = BSE::ReadAll(*stored);
  // Cutting two bytes removes the end marker. The samples still decode, and 2 / 2 = 1 report is
  // expected, against none for the full data.
  for (size_t missing : {0, 2}) {
    CStreamInFile stream(image + "/Filter/DCTDecode", jpeg.substr(0, jpeg.size() - missing));
    stream.RequirePdfA();
    EXPECT_EQ(stream.Decode(), gray);
    EXPECT_EQ(stream.GetErrors(), std::vector<unsigned>(missing / 2, Code::MissingJPEGSegment));
  }
}

// The dictionary has the last word on the format of the samples: FFFF becomes FF at 8 bits, and
// 0FFF of 12 bits is stretched to FFFF. Indexes are not stretched: the 4-bit pixels 1 and 0 become
// 01 and 00. If the dictionary asks for RGB, the palette in the data is applied, giving "def" and
// then "abc".
TEST(FilterChain, JPXDataAndItsDictionaryAgree) {
  const Bytes rgb = MakeJPX("102030 405060", 3, 8), indexed = MakeJPX("10", 1, 4, "abcdef");
  struct {
    const char* entries;
    Bytes data, samples;
    const char* space;
    int bits;
  } const cases[] = {
      {"", rgb, FromHex("102030 405060"), "DeviceRGB", 8},
      {"", rgb.substr(rgb.find("jp2c") + 4), FromHex("102030 405060"), "DeviceRGB", 8},
      {"/BitsPerComponent 8", MakeJPX("FFFF 8080", 1, 16), FromHex("FF 80"), "DeviceGray", 8},
      {"/BitsPerComponent 12", MakeJPX("0FFF 0000", 1, 12), FromHex("FFFF 0000"), "DeviceGray", 16},
      {"", indexed, FromHex("10"), "Indexed", 4},
      {"/ColorSpace/DeviceRGB", indexed, "defabc", "DeviceRGB", 8},
      {"/ColorSpace[/Indexed/DeviceGray 1(ab)]/BitsPerComponent 8", MakeJPX("10", 1, 4), FromHex("01 00"), "Indexed",
       8},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.entries);
    CStreamInFile image(std::string("/Filter/JPXDecode/Width 2/Height 1") + c.entries, c.data);
    // Decoding enters the color space and depth in the dictionary. The second round starts from
    // those entries and must give the same samples.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(image.Decode(), c.samples);
    const CObjectPtr space = image.object["ColorSpace"];
    EXPECT_STREQ((space->IsArray() ? space[0] : space)->GetName(), c.space);
    EXPECT_EQ(image.object["BitsPerComponent"]->GetIntegerValue(), c.bits);
    EXPECT_THAT(image.GetErrors(), IsEmpty());
  }
}

TEST(FilterChain, TakesJBIG2GlobalsUnlessTheyAreImageData) {
  constexpr size_t PageSegment = 30;
  const Bytes data = MakeWhiteJBIG2(8, 2);
  const std::string entries = "/Filter/JBIG2Decode/DecodeParms<</JBIG2Globals 4 0 R>>";
  // The first 30 bytes, which describe the page, move to object 4. The image cannot be decoded
  // without them.
  CStreamInFile split(entries, data.substr(PageSegment), CStreamInFile::MakeObject(4, "", data.substr(0, PageSegment)));
  // The second round can take the segments from the cache of the document.
  for (int i = 0; i < 2; ++i) EXPECT_EQ(split.Decode(), "\xFF\xFF");

  // Object 4 names itself as its globals. They are refused with one report, and the image still
  // decodes because its own data is complete.
  CStreamInFile circular(entries, data, CStreamInFile::MakeObject(4, entries, data));
  EXPECT_EQ(circular.Decode(), "\xFF\xFF");
  EXPECT_THAT(circular.GetErrors(), testing::ElementsAre(Code::ProhibitedValue));
}

TEST(FilterChain, RefusesAHugeJBIG2PageThatNoDictionaryAnnounces) {
  // Bytes 11 to 18 hold the width and height of the page. Both become C000, which is 49152, while
  // the dictionary has no size at all.
  const Bytes data = MakeWhiteJBIG2(8, 1).replace(11, 8, FromHex("0000C000 0000C000"));
  CStreamInFile stream("/Filter/JBIG2Decode", data);
  EXPECT_EQ(stream.Decode(), "none");
  EXPECT_THAT(stream.GetErrors(), Contains(BSE::CJBIG2Error::Error));
}

}  // namespace
}  // namespace PDF
