/*
 * Builds small TIFF and JPEG files in memory and checks what the TIFF reader, writer, page copier,
 * PackBits encoder and JPEG scanner make of them. Describe and MakeTIFF turn tags and raw data
 * into a big-endian file, so a test controls its bytes and can also make files that must be
 * refused. Open reads such bytes as a document, while MakeDocument returns the bytes that a
 * callback writes through one. Round trips chain the two and compare samples, tags or offsets with
 * the source.
 */
#include <gmock/gmock.h>

#include <map>

#include "bse/filters/lzw_filter.h"
#include "bse/text/date.h"
#include "image/codec/codec_test_tools.h"
#include "image/tiff/image.h"
#include "image/tiff/jpeg_copier.h"
#include "image/tiff/jpeg_extractor.h"
#include "image/tiff/pack_bits_filter.h"

namespace TIFF {
namespace {

using BSE::Bytes;
using BSE::FromHex;
using PDF::CCodec;
using PDF::SPicture;
using testing::ElementsAre;
using enum ETag;

using Tags = std::map<ETag, std::vector<uint32_t>>;
// The header takes eight bytes: two for the byte order, two for 42, four for the directory's
// offset. Cases give offsets as plain numbers on this basis: 9 is the second byte of their data.
constexpr uint32_t DataStart = 8;

// The highest wanted byte comes first: 42 in two bytes gives 00 2A. Size must not exceed 4, or the
// shift would reach the width of the value.
Bytes BigEndian(uint32_t value, int size = 4) {
  Bytes bytes;
  while (size-- > 0) bytes += static_cast<char>(value >> 8 * size);
  return bytes;
}

// A big-endian file: the data, the directory, its values. Without other tags the data is one strip.
Bytes MakeTIFF(Tags tags, const Bytes& data) {
  // insert leaves existing keys alone, so a case can give a wrong size or offset of its own and
  // have only the other one filled in.
  if (!tags.contains(TileOffsets))
    tags.insert({{StripOffsets, {DataStart}}, {StripByteCounts, {uint32_t(data.size())}}});
  // A directory is 2 bytes of count, 12 for each entry and 4 for the next link. With one byte of
  // data and 7 tags it starts at 9, and its values at 9 + 6 + 84 = 99.
  const uint32_t directory = DataStart + data.size(), valuesStart = directory + 6 + 12 * tags.size();
  Bytes file = "MM" + BigEndian(42, 2) + BigEndian(directory) + data + BigEndian(tags.size(), 2), outside;
  // The map hands out the tags in ascending order, which TIFF asks of a directory.
  for (const auto& [tag, values] : tags) {
    file += BigEndian(uint16_t(tag), 2) + BigEndian(uint16_t(EType::Long), 2) + BigEndian(values.size());
    // One value stands in the entry itself; several are reached through an offset, which has to be
    // taken before they are appended.
    file += BigEndian(values.size() == 1 ? values[0] : valuesStart + outside.size());
    for (uint32_t value : values) outside += BigEndian(value);
  }
  // The zero link ends the chain, so these files have a single page.
  return file + BigEndian(0) + outside;
}

// Tags in `more` win over the arguments, since insert does not replace a key that is there.
Tags Describe(uint32_t width, uint32_t height, uint32_t photometric, uint32_t samples, uint32_t bits, Tags more = {}) {
  more.insert({{ImageWidth, {width}},
               {ImageLength, {height}},
               {Photometric, {photometric}},
               {SamplesPerPixel, {samples}},
               {BitsPerSample, {bits}}});
  return more;
}

BSE::CObjectPtr<CDocument> Open(const Bytes& file) {
  return new CDocument(BSE::MakeStream(file), nullptr, CDocument::ForReading);
}

// The file that write(document) makes.
template <class Write>
Bytes MakeDocument(Write&& write) {
  const BSE::CObjectPtr<BSE::IStream> file = new BSE::CMemoryStream;
  // The document lives only for this statement, so it is done with the stream before that is
  // rewound and read.
  write(*BSE::MakeObject<CDocument>(file, nullptr, CDocument::ForWriting));
  file->Rewind();
  return BSE::ReadAll(*file);
}

Bytes PackLZW(const char* hex) {
  return BSE::Encode(FromHex(hex), [](BSE::IStream* target) { return new BSE::CLZWEncodeFilter(target, nullptr); });
}

TEST(TIFF, ReadsEveryLayout) {
  // Two tiles of 2 x 2 as differences. The left one decodes to 1, 1+1=2 and 3, 3+1=4, the right
  // one to 5, 5 and 6, 6. The image is 3 wide, so only the first column of the right tile shows: 1
  // 2 5, 3 4 6.
  const Bytes left = PackLZW("0101 0301"), right = PackLZW("0500 0600");
  const uint32_t leftSize = left.size(), rightSize = right.size();
  const struct {
    // Offsets count from the start of the file. In the first case the strip at 9 holds 01 02 and
    // the one at 8 holds 03, which gives 01 02 03; the third byte count has no strip. The planar
    // case takes one nibble from each plane: 14 25 36 becomes 123 456.
    Tags tags;
    // Without a subsampling tag YCbCr data comes in blocks of 2 x 2: four Y, then Cb and Cr. Three
    // pixels in one row thus need two blocks, whose other Y values are padding. In the PackBits
    // case 80 does nothing, FF07 gives two bytes of 07, and the last count lacks its byte, for
    // which FF is expected.
    Bytes data;
    // Samples of 12 bits are scaled to 16 and rounded down: 800 becomes 2048 * 65535 / 4095 =
    // 32775, which is 8007. Those of 24 bits keep their upper 16. With WhiteIsZero the grey is
    // inverted but not the alpha: 18 becomes EE 88. Reversed fill order turns 01 into 80, and
    // inverting that gives 7F.
    SPicture picture;  // empty: refused
  } cases[] = {
      // Strips out of order, without their height.
      {Describe(1, 3, BlackIsZero, 1, 8, {{StripOffsets, {9, 8}}, {StripByteCounts, {2, 1, 1}}}),
       FromHex("030102"),
       {1, 3, CCodec::Gray, 1, 8, FromHex("010203")}},
      // Differences run within each tile.
      {Describe(3, 2, BlackIsZero, 1, 8,
                {{Compression, {LZW}},
                 {Predictor, {2}},
                 {TileWidth, {2}},
                 {TileLength, {2}},
                 {TileOffsets, {8, 8 + leftSize}},
                 {TileByteCounts, {leftSize, rightSize}}}),
       left + right,
       {3, 2, CCodec::Gray, 1, 8, FromHex("010205 030406")}},
      // One tile that is wider than the image, in the tags of strips.
      {Describe(1, 2, BlackIsZero, 1, 8, {{TileWidth, {2}}, {TileLength, {2}}}),
       FromHex("01FF 02FF"),
       {1, 2, CCodec::Gray, 1, 8, FromHex("0102")}},
      {Describe(2, 1, RGB, 3, 4,
                {{PlanarConfiguration, {Planar}}, {StripOffsets, {8, 9, 10}}, {StripByteCounts, {1, 1, 1}}}),
       FromHex("14 25 36"),
       {2, 1, CCodec::RGB, 3, 4, FromHex("123456")}},
      {Describe(2, 1, BlackIsZero, 1, 16, {{Compression, {LZW}}, {Predictor, {2}}}),
       PackLZW("00FF 0002"),
       {2, 1, CCodec::Gray, 1, 16, FromHex("00FF 0101")}},
      {Describe(2, 1, BlackIsZero, 1, 12), FromHex("FFF800"), {2, 1, CCodec::Gray, 1, 16, FromHex("FFFF 8007")}},
      {Describe(1, 1, BlackIsZero, 1, 24), FromHex("123456"), {1, 1, CCodec::Gray, 1, 16, FromHex("1234")}},
      {Describe(1, 1, BlackIsZero, 1, 64), FromHex("406FF000 00000000"), {1, 1, CCodec::Gray, 1, 16, FromHex("7FFF")}},
      {Describe(1, 1, WhiteIsZero, 2, 4, {{ExtraSamples, {2}}}),
       FromHex("18"),
       {1, 1, CCodec::GrayAlpha, 2, 8, FromHex("EE88")}},
      {Describe(8, 1, WhiteIsZero, 1, 1, {{FillOrder, {2}}}), FromHex("01"), {8, 1, CCodec::Gray, 1, 1, FromHex("7F")}},
      {Describe(1, 1, BlackIsZero, 3, 8), "abc", {1, 1, CCodec::RGB, 3, 8, "abc"}},
      {Describe(1, 1, Palette, 1, 16), FromHex("0102"), {1, 1, CCodec::RGB, 3, 16, FromHex("0102 0102 0102")}},
      {Describe(1, 1, Palette, 2, 8, {{ExtraSamples, {2}}, {ColorMap, {0, 0x1234}}}),
       FromHex("0180"),
       {1, 1, CCodec::RGBAlpha, 4, 8, FromHex("12000080")}},
      {Describe(3, 1, YCbCr, 3, 8),
       FromHex("10200000 8080 80000000 80FF"),
       {3, 1, CCodec::RGB, 3, 8, FromHex("101010 202020 FF2580")}},
      {Describe(3, 1, BlackIsZero, 1, 8, {{Compression, {PackBits}}}),
       FromHex("80 FF07 00"),
       {3, 1, CCodec::Gray, 1, 8, FromHex("0707FF")}},

      {Describe(1, 1, YCbCr, 3, 8, {{YCbCrSubSampling, {0, 1}}}), "abc", {}},
      {Describe(1, 1, Palette, 1, 31), "abcd", {}},
      {Describe(1, 1, BlackIsZero, 1, 8, {{Compression, {Group4}}}), "a", {}},
      {Describe(1, 1, 7, 1, 8), "a", {}},
      {Describe(1, 1, RGB, 3, 8, {{PlanarConfiguration, {Planar}}}), "abc", {}},
      {Describe(100000, 100000, BlackIsZero, 1, 8), "a", {}},
      {Describe(1, 1, BlackIsZero, 1, 8, {{TileWidth, {100000}}, {TileLength, {100000}}}), "a", {}},
  };
  // The loop variable must stay a reference: its distance from the start of the array is the case
  // number.
  for (const auto& c : cases) EXPECT_EQ(PDF::ReadFile(MakeTIFF(c.tags, c.data)), c.picture) << "case " << &c - cases;
}

TEST(TIFF, TheChainOfPagesEndsBeforeWhatIsWrong) {
  // Each directory is 18 bytes long, so they lie at 8, 26 and 44. Its one entry is the image
  // width, set to the directory's own offset, so that a page tells which directory it came from.
  auto chain = [](std::initializer_list<uint32_t> links) {
    Bytes file = "MM" + BigEndian(42, 2) + BigEndian(8);
    for (uint32_t link : links) file += FromHex("0001 0100 0004 00000001") + BigEndian(file.size()) + BigEndian(link);
    return Open(file);
  };
  EXPECT_EQ(chain({26, 44, 0})->GetPageCount(), 3u);
  // The last link leads back to the first directory; the chain must end there instead of going
  // round for ever.
  EXPECT_EQ(chain({26, 44, 8})->GetPageCount(), 3u);
  // Offset 1000 lies beyond the 62 bytes of the file, so the second page is the last.
  EXPECT_EQ(chain({26, 1000, 0})->GetPageCount(), 2u);
  // At offset 4 stands the upper half of the header's 00000008, which reads as a count of zero
  // entries.
  EXPECT_EQ(chain({4, 44, 0})->GetPageCount(), 1u);  // no entries there

  // The links lead from 8 to 44, then to 26, then back to 8. Pages follow the links and not their
  // place in the file, and the last one can be asked for first.
  const BSE::CObjectPtr<CDocument> document = chain({44, 8, 26});
  EXPECT_EQ(document->GetPage(3)->GetWidth(), 26u);
  EXPECT_EQ(document->GetPage(2)->GetWidth(), 44u);
  // Pages count from 1; numbers outside the range give null.
  EXPECT_FALSE(document->GetPage(0) || document->GetPage(4));
  // 2B00 is 43 in little-endian order, where the header must have 42.
  EXPECT_FALSE(Open("II" + FromHex("2B00 08000000 0000"))->IsValid());
}

TEST(TIFF, EntriesHoldEveryKindOfValue) {
  // The directory starts at 2 with seven entries, its tags running down from 7 to 1. Its link at
  // 88 is 255, past the end of the 127 bytes, and so is reported as 0. The two fractions lie at 5C
  // (92) and the date at 6C (108).
  const Bytes file = FromHex(
                         "0000 0700"
                         "0700 0300 02000000 0201 0403"
                         "0600 0600 03000000 01FF0300"
                         "0500 0200 03000000 41424344"
                         "0400 0500 02000000 5C000000"
                         "0300 0200 13000000 6C000000"
                         "0200 0400 00000020 5C000000"  // far more than there is
                         "0100 0B00 01000000 0000803F"
                         "FF000000 2C010000 04000000 01000000 00000000") +
                     "2024:03:15 12:30:45";
  BSE::CCodeRecorder errors;
  // There is no header here to name a byte order; the input reads low bytes first from the outset.
  CInput input(BSE::MakeStream(file));
  CDictionary directory(&errors);
  ASSERT_TRUE(directory.Read(input, 2));
  // Find's result is dereferenced at once, so ask only for tags that the bytes above contain.
  auto entry = [&](int tag) { return *directory.Find(static_cast<ETag>(tag)); };
  EXPECT_THAT(errors.codes, ElementsAre(0x8A0D0000));
  EXPECT_EQ(directory.GetNextIFDOffset(), 0);
  EXPECT_THAT(entry(7).GetValues(input), ElementsAre(258, 772));
  // Signed bytes are extended to 32 bits, so FF becomes UINT32_MAX.
  EXPECT_THAT(entry(6).GetValues(input), ElementsAre(1, UINT32_MAX, 3));
  // The count of 3 leaves out the fourth byte, and the text needs no terminating zero.
  EXPECT_EQ(entry(5).GetString(input), "ABC");
  // 300 / 4 is 75, and a zero denominator yields 0. The limit of 9 may exceed what is there.
  EXPECT_THAT(entry(4).GetRationals(input, 9), ElementsAre(75, 0));
  EXPECT_EQ(entry(4).GetRationalValue(input), 75);
  BSE::CDate date;
  EXPECT_TRUE(entry(3).GetDate(input, date));
  // The entry claims 0x20000000 values from 92 on. Only 35 bytes follow, enough for 8 whole ones.
  EXPECT_EQ(entry(2).GetValues(input).size(), 8u);
  // Short integers are not taken for fractions: the list is empty.
  EXPECT_THAT(entry(7).GetRationals(input, 1), ElementsAre());
  EXPECT_EQ(errors.codes.size(), 2u);
}

TEST(TIFF, PackBitsRunsEndWithTheirRows) {
  auto pack = [](const Bytes& rows, size_t rowSize) {
    return BSE::Encode(rows, [&](BSE::IStream* target) { return new CPackBitsEncodeFilter(target, rowSize); });
  };
  // The rows are AA AA AA 01 02 and 01 02 03 03 03. FE stands for 257 - 254 = 3 copies, 01 for two
  // literal bytes. The literals on both sides of the row's end stay apart, though they could be
  // joined.
  EXPECT_EQ(pack(FromHex("AAAAAA0102 0102030303"), 5), FromHex("FEAA 010102 010102 FE03"));
  // A run holds at most 128 bytes: 81 stands for 128 copies and B9 for the other 72.
  EXPECT_EQ(pack(Bytes(200, 'b'), 200), FromHex("8162 B962"));
  EXPECT_EQ(pack("bb", 1), FromHex("0062 0062"));
}

TEST(TIFF, CopiesImagesIntoOtherCompressions) {
  const SPicture rgb = PDF::MakePicture(CCodec::RGB, 3, 8), gray16 = PDF::MakePicture(CCodec::Gray, 1, 16);
  for (const SPicture& picture : {rgb, gray16}) {
    for (ECompression compression : {PackBits, LZW, OldDeflate, JPEG2000}) {
      const Bytes copy = MakeDocument([&](CDocument& document) {
        const BSE::CObjectPtr<CPage> page = document.CreatePage();
        // ASSERT_TRUE leaves only this lambda, which therefore has to return void.
        ASSERT_TRUE(page->CopyFrom(*Open(PDF::WriteFile(".tif", picture))->GetPage(1), false));
        SFields fields = page->GetFields();
        fields.compression = compression;
        fields.predictor = HorizontalDifferencing;
        // The copy is compared exactly below, so JPEG2000 must not lose anything either.
        fields.quality = 100;
        page->SetFields(fields);
        // Saving a second time must succeed too and leave the picture intact.
        EXPECT_TRUE(page->Save() && page->Save());
      });
      EXPECT_EQ(PDF::ReadFile(copy), picture) << compression;
      // The predictor is requested for each compression but expected in the file only for LZW with
      // 8 bits; 0 means that the tag is absent.
      EXPECT_EQ(Open(copy)->GetPage(1)->GetValue(Predictor), compression == LZW && picture.bits == 8 ? 2u : 0u);
    }
  }
}

TEST(TIFF, CopiesWideSamplesWhole) {
  // 70000 is 0x11170 and does not fit into 16 bits, so narrowing on the way would show.
  const Bytes file = MakeTIFF(Describe(2, 1, BlackIsZero, 1, 32), BigEndian(1) + BigEndian(70000));
  const auto copy = [](const Bytes& from) {
    return MakeDocument([&](CDocument& document) {
      const BSE::CObjectPtr<CPage> page = document.CreatePage();
      EXPECT_TRUE(page->CopyFrom(*Open(from)->GetPage(1), true) && page->Save());
    });
  };
  // ReadFile would reduce the samples to 16 bits, hence the look at the raw ones. They come low
  // byte first, although the source is big-endian. The second copy starts from a file written
  // here, not from a made one.
  EXPECT_EQ(BSE::ReadAll(*Open(copy(copy(file)))->GetPage(1)->OpenSamples()), FromHex("01000000 70110100"));
}

// Empty when that is refused.
Bytes CopyUndecoded(const Bytes& file) {
  bool isCopied = false;
  const Bytes copy = MakeDocument([&](CDocument& document) {
    const BSE::CObjectPtr<CDocument> source = Open(file);
    CDictionary directory(nullptr);
    // The directory's offset goes into the document only after the page was copied. The 3 is the
    // page number that the copy gets.
    isCopied = directory.CopyPage(source->GetPage(1)->GetDirectory(), document.GetOutput(), *source->GetInput(), 3) &&
               document.UpdateIFDOffset(directory.GetIFDOffset());
  });
  return isCopied ? copy : Bytes();
}

TEST(TIFF, CopiesPagesUndecodedBetweenByteOrders) {
  const Tags strips = {{StripOffsets, {8, 11}}, {StripByteCounts, {3, 3}}, {SubIFDs, {8}}, {PageNumber, {7, 9}}};
  const Bytes twoStrips = MakeTIFF(Describe(1, 2, RGB, 3, 8, strips), "abcdef");
  for (const Bytes& file : {twoStrips, MakeTIFF(Describe(2, 1, BlackIsZero, 1, 16), "abcd"),
                            PDF::WriteFile(".tif", PDF::MakePicture(CCodec::Palette, 1, 4), CCodec::LZW),
                            PDF::WriteFile(".tif", PDF::MakePicture(CCodec::RGB, 3, 8), CCodec::OldJPEG)})
    EXPECT_EQ(PDF::ReadFile(CopyUndecoded(file)), PDF::ReadFile(file));
  const BSE::CObjectPtr<CPage> page = Open(CopyUndecoded(twoStrips))->GetPage(1);
  // The first strip ends at 11, and the second is moved on to the next even offset.
  EXPECT_THAT(page->GetValues(StripOffsets), ElementsAre(8, 12));
  // The old number 7 of 9 is replaced, and the offsets of sub-images, which would lead nowhere in
  // the new file, are dropped.
  EXPECT_THAT(page->GetValues(PageNumber), ElementsAre(3, 0));
  EXPECT_THAT(page->GetValues(SubIFDs), ElementsAre());
  // The strip claims 999 bytes, far more than the file has.
  EXPECT_EQ(CopyUndecoded(MakeTIFF(Describe(1, 1, BlackIsZero, 1, 8, {{StripByteCounts, {999}}}), "a")), "");
  // Uncompressed 16 bit samples were copied above, as their bytes can be swapped in place; within
  // LZW data that would take decoding.
  EXPECT_EQ(CopyUndecoded(MakeTIFF(Describe(1, 1, BlackIsZero, 1, 16, {{Compression, {LZW}}}), PackLZW("1234"))), "");
}

TEST(TIFF, KeepsCompressedDataSubImagesAndProfiles) {
  const Bytes fax = PDF::WriteFile(".tif", PDF::MakePicture(CCodec::Gray, 1, 1), CCodec::Group4);
  const BSE::CObjectPtr<CPage> source = Open(fax)->GetPage(1);
  const BSE::CObjectPtr<CPage> copy =
      Open(MakeDocument([&](CDocument& document) {
        const auto small = BSE::MakeObject<CImage>(&document);
        const BSE::CObjectPtr<CPage> page = document.CreatePage();
        // The sub-image is saved before the page takes it in.
        EXPECT_TRUE(small->CopyFrom(*source, true) && small->Save() && page->AddSubImage(small));
        EXPECT_TRUE(page->SetICCProfileStream(BSE::MakeStream("a profile")) &&
                    page->SetXMPStream(BSE::MakeStream("<x>")));
        // The profiles were set before this copy, and the source has none to offer: they must
        // survive it.
        EXPECT_TRUE(page->CopyFrom(*source, false) && page->Save());
      }))->GetPage(1);
  // Equal encoded bytes show that the fax data was taken over as it is, not decoded and packed
  // again.
  EXPECT_EQ(BSE::ReadAll(*copy->OpenEncodedStream()), BSE::ReadAll(*source->OpenEncodedStream()));
  EXPECT_EQ(BSE::ReadAll(*copy->GetSubImage(0)->OpenSamples()), BSE::ReadAll(*source->OpenSamples()));
  EXPECT_EQ(BSE::ReadAll(*copy->GetICCProfileStream()), "a profile");
  EXPECT_EQ(BSE::ReadAll(*copy->GetXMPStream()), "<x>");
  EXPECT_EQ(copy->GetBlocks()[0].offset % 2, 0u);
}

TEST(TIFF, TheCopierFindsTablesAndStrips) {
  // The frame is 3 x 2 with one component, number 7, that uses table 1. The length 0043 is 67: two
  // bytes for itself, one for the table's number, 64 for its values.
  const Bytes frame = FromHex("FFC0 000B 08 0002 0003 01 07 21 01"), table = FromHex("FFDB 0043 01") + Bytes(64, 'q');
  // FFDD sets the restart interval to 9. FF00 within the scan is a data byte FF, while FFD0 is a
  // restart marker and separates two strips.
  const Bytes scan = FromHex("FFDD 0004 0009 FFDA 0008 01 07 12 003F00 AAFF00 FFD0 BB");
  const Bytes jpeg =
      FromHex("FFD8 FFFE 0003 41 FFEE 000E") + "Adobe" + FromHex("0064 0000 0000 02") + table + frame + scan;
  CJPEGCopier copier;
  // Nothing is encoded by Encode itself; the copier writes while the output is being set up.
  const Bytes copy = BSE::Encode("", [&](BSE::IStream* target) {
    auto* output = new COutput(target);
    // The extra FF before the end marker and the byte after it must both vanish, as must the
    // comment and the Adobe segment, of which only the colour transform is remembered.
    EXPECT_TRUE(copier.Copy(output, *BSE::MakeStream(jpeg + FromHex("FFFFD9 00"))));
    return output;
  });
  EXPECT_EQ(copy, FromHex("FFD8") + table + frame + scan + FromHex("FFD9"));
  EXPECT_EQ(copier.whole.size, copy.size());
  EXPECT_EQ(copier.colorTransform, 2);
  EXPECT_EQ(copier.restartInterval, 9u);
  // The offset is that of the first table value, past marker, length and table number: 2 + 5 = 7.
  EXPECT_EQ(copier.quantizationTables[1], copy.find('q'));
  ASSERT_EQ(copier.strips.size(), 2u);
  // A strip keeps its stuffed zero byte but not the restart marker that ends it.
  EXPECT_EQ(copy.substr(copier.strips[0].offset, copier.strips[0].size), FromHex("AAFF00"));
  EXPECT_EQ(copy.substr(copier.strips[1].offset, copier.strips[1].size), FromHex("BB"));
  // Copy accepts a null output, and reports failure for data that breaks off after a one-byte
  // table.
  EXPECT_FALSE(copier.Copy(nullptr, *BSE::MakeStream(FromHex("FFD8 FFDB 0003 04"))));
}

TEST(TIFF, OldJPEGDataIsPutTogetherFromTablesAndStrips) {
  // One picture of 16 rows serves as both strips.
  const SPicture half = PDF::ReadFile(PDF::WriteFile(".jpg", PDF::MakePicture(CCodec::RGB, 3, 8, 40, 16)));
  const Bytes written = PDF::WriteFile(".tif", half, CCodec::OldJPEG);
  const BSE::CObjectPtr<CPage> page = Open(written)->GetPage(1);
  const SBlock strip = page->GetBlocks()[0];
  Tags tags = Describe(40, 32, YCbCr, 3, 8,
                       {{Compression, {OldJPEG}},
                        {StripOffsets, {strip.offset, strip.offset}},
                        {StripByteCounts, {strip.size, strip.size}}});
  // MakeTIFF puts its data at 8 again, so the offsets of strips and tables in the written file
  // stay valid in the new one.
  const Bytes data = written.substr(DataStart) + Bytes(strip.size, ' ');
  // The strips hold no tables, and no tag leads to any yet: the file is refused.
  EXPECT_EQ(PDF::ReadFile(MakeTIFF(tags, data)), SPicture());

  for (ETag tag : {JPEGQTables, JPEGDCTables, JPEGACTables}) tags[tag] = page->GetValues(tag);
  const Bytes samples = PDF::ReadFile(MakeTIFF(tags, data)).samples;
  ASSERT_EQ(samples.size(), 2 * half.samples.size());
  // Colours are smoothed over the seam.
  const size_t row = half.GetRowSize();
  // Row 16 is the first of the second strip and touches the seam, so rows 17 to 31 are compared
  // with rows 1 to 15 of the single picture.
  EXPECT_EQ(samples.substr(17 * row), PDF::ReadFile(written).samples.substr(row));
}

TEST(TIFF, TheScanTellsWhatJPEGDataHolds) {
  using Scan = CJPEGExtractor;
  // Data without a start marker yields no findings at all. In the last case FFD9 is the content of
  // the FFE0 segment, whose length of 4 covers it, so no end is expected.
  const std::pair<Bytes, unsigned> cases[] = {
      {PDF::WriteFile(".jpg", PDF::MakePicture(CCodec::Gray, 1, 8)), Scan::Complete | Scan::HasEnd},
      {FromHex("FFD9"), 0},
      {FromHex("FFD8 FFDB 0002"), Scan::HasStart | Scan::HasDamage},
      {FromHex("FFD8 FFFF"), Scan::HasStart | Scan::HasDamage},
      {FromHex("FFD8 FFC9 0000 FFE0 0004 FFD9"), Scan::HasStart | Scan::HasArithmeticFrame},
  };
  for (const auto& [data, expected] : cases) {
    // Left unset on purpose of the check below: ScanJPEG has to fill it in even when it finds
    // nothing.
    unsigned findings;
    // The leading byte makes the data start at 1, so a scan that ignored its offset would fail.
    EXPECT_EQ(Scan::ScanJPEG(BSE::MakeStream("x" + data), 1, data.size(), findings) != 0, expected != 0);
    EXPECT_EQ(findings, expected);
  }
}

}  // namespace
}  // namespace TIFF
