/*
 * Writes pages of one row with eight pixels through the JBIG2 and JPEG 2000 codecs, opens the
 * resulting bytes again and compares what comes back. WritePages makes a file and ExpectPage
 * checks one page of it. Two tests also alter the bytes of a written file, to get variants such as
 * another colour space, a cut end, or JBIG2 headers gathered before the data.
 */
#include <gtest/gtest.h>
#include <algorithm>

#include "image/codec/codec_test_tools.h"

namespace PDF {
namespace {

using CStream = BSE::CObjectPtr<BSE::IStream>;

struct SPage {
  CCodec::EColorSpace colorSpace;
  int components, bits;
  Bytes row;  // the only one, of 8 pixels
};

// Empty when a page is refused.
Bytes WritePages(const char* name, const std::vector<SPage>& pages) {
  return MakeFile(name, [&](CCodec& codec) {
    return std::ranges::all_of(pages, [&](const SPage& page) {
      SPicture picture = MakePicture(page.colorSpace, page.components, page.bits, 8, 1);
      picture.samples = page.row;
      // Indexes and bilevel images must not suffer from a low quality.
      return WritePage(codec, picture, CCodec::None, page.bits == 1 || page.colorSpace == CCodec::Palette ? 10 : 100);
    });
  });
}

void ExpectPage(CCodec& codec, int number, const SPage& page) {
  ASSERT_TRUE(codec.ReadPage(number));
  EXPECT_EQ(codec.GetColorSpace(), page.colorSpace);
  EXPECT_EQ(codec.GetBitsPerComponent(), page.bits);
  EXPECT_NEAR(codec.GetResolutionX(), 300, 0.02);
  EXPECT_NEAR(codec.GetResolutionY(), 150, 0.02);
  Bytes row(codec.GetBytesPerRow(), 0);
  ASSERT_TRUE(codec.ReadLine(0, reinterpret_cast<unsigned char*>(row.data())));
  EXPECT_EQ(row, page.row);
}

TEST(CodecJBIG2, HoldsManyBilevelPages) {
  std::vector<SPage> pages;
  // Since 7 is odd, the 8-bit patterns repeat only after 256 pages, so a mix-up with a near page
  // shows. Page 300 holds 299 * 7 = 2093, cut to 0x2D.
  for (int i = 0; i < 300; ++i) pages.push_back({CCodec::Gray, 1, 1, Bytes(1, static_cast<char>(i * 7))});
  const auto codec = OpenFile(WritePages("a.jb2", pages));
  ASSERT_TRUE(codec);
  EXPECT_EQ(codec->GetPageCount(), 300);
  for (int number : {300, 2, 1}) ExpectPage(*codec, number, pages[number - 1]);
  EXPECT_EQ(WritePages("a.jb2", {{CCodec::Gray, 1, 8, "12345678"}}), "");
}

TEST(CodecJPEG2000, HoldsOnePageOfAnyKind) {
  for (SPage page : {SPage{CCodec::Gray, 1, 1, ""},
                     {CCodec::Gray, 1, 16, ""},
                     {CCodec::GrayAlpha, 2, 8, ""},
                     {CCodec::RGB, 3, 8, ""},
                     {CCodec::RGBAlpha, 4, 8, ""},
                     {CCodec::CMYK, 4, 8, ""},
                     {CCodec::Palette, 1, 4, ""}}) {
    // Eight pixels take components * bits bytes: 1 for bilevel, 24 for RGB, 32 for CMYK.
    page.row = BSE::FromHex("35C10F 9A2B7E 04E8D3 5C61F7 83AE19 B2466D CA970B 38E4F1 5D7C20 A98612 3F4B")
                   .substr(0, page.components * page.bits);
    for (const char* name : {"a.jp2", "a.jpx"}) {
      SCOPED_TRACE(testing::Message() << name << " " << page.colorSpace << " " << page.bits);
      const Bytes file = WritePages(name, {page});
      const auto codec = OpenFile(file);
      ASSERT_TRUE(codec);
      // The brand follows the 12-byte signature box and the 8-byte header of the next box.
      EXPECT_EQ(file.substr(20, 3), name + 2);
      ExpectPage(*codec, 1, page);
      EXPECT_EQ(WritePages(name, {page, page}), "");
    }
  }
}

TEST(CodecJPEG2000, HandsOnlySoundFilesThrough) {
  const Bytes file = WritePages("a.jp2", {{CCodec::RGB, 3, 8, BSE::MakeSample(24)}});
  // Offset 10 is the lowest byte of the enumerated colour space: 4 bytes of name, 3 of method,
  // precedence and approximation, then 4 of number. 0x12 is sYCC.
  const Bytes ycc = Bytes(file).replace(file.find("colr") + 10, 1, "\x12");
  const Bytes unknown = Bytes(file).replace(file.find("colr") + 10, 1, "\x63");
  for (const Bytes& data : {file, ycc, unknown, file.substr(0, file.size() - 4)}) {
    const auto codec = OpenFile(data);
    codec->SetDecode(false);
    ASSERT_TRUE(codec->ReadPage(1));
    const CStream encoded = codec->GetEncodedStream();
    EXPECT_EQ(encoded ? BSE::ReadAll(*encoded) : "", data == file ? file : "");
    // Asked after GetEncodedStream, which falls back to None when it hands nothing out.
    EXPECT_EQ(codec->GetCompression(), encoded ? CCodec::JPEG2000 : CCodec::None);
  }
}

TEST(CodecJBIG2, ReadsAFileWhoseHeadersAllComeFirst) {
  const SPage page{CCodec::Gray, 1, 1, "\x5A"};
  const Bytes file = WritePages("a.jb2", {page});
  constexpr size_t FlagsAt = 8, HeaderSize = 11;  // of segments that refer to none
  // Bit 1 says that the page count is unknown, and then its 4 bytes are left out.
  size_t at = file[FlagsAt] & 2 ? 9 : 13;
  Bytes headers = file.substr(0, at), data;
  // Bit 0 marks a sequential file; without it all segment headers stand ahead of the data.
  headers[FlagsAt] &= ~1;
  for (size_t length; at < file.size(); at += HeaderSize + length) {
    // Takes just the lowest byte of the 4-byte length, so each segment must hold fewer than 256
    // bytes of data.
    length = static_cast<unsigned char>(file[at + HeaderSize - 1]);
    headers += file.substr(at, HeaderSize);
    data += file.substr(at + HeaderSize, length);
  }
  const auto codec = OpenFile(headers + data);
  ASSERT_TRUE(codec);
  ExpectPage(*codec, 1, page);
}

}  // namespace
}  // namespace PDF
