/*
 * Checks the fax filters in three ways: images are encoded and decoded again under many parameter
 * sets, short handwritten data with gaps or damage is compared with the expected rows and error
 * codes, and noise is decoded just to see that reading comes to an end.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "bse/error_codes.h"
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/filter_test_tools.h"

namespace BSE {
namespace {

using testing::ElementsAre;

// Rows with long and short runs, most of them close to the row above.
Bytes MakeImage(int columns, int rows, unsigned seed) {
  const size_t rowSize = (static_cast<size_t>(columns) + 7) / 8;
  Bytes image;
  std::vector<bool> row(static_cast<size_t>(columns), true);
  unsigned state = seed;
  // The unsigned arithmetic wraps around, so a seed gives the same image on each run.
  auto random = [&state](unsigned limit) { return (state = state * 1103515245 + 12345, state >> 16) % limit; };
  for (int y = 0; y < rows; ++y) {
    // About one row in five gets new runs. Of the others, two in three differ from the row above
    // in one pixel and the rest repeat it, which exercises the two-dimensional codes.
    if (random(5) == 0) {
      bool color = random(2);
      for (size_t x = 0; x < row.size(); color = !color)
        for (unsigned run = random(4) ? random(9) : random(3000); run-- && x < row.size();) row[x++] = color;
    } else if (random(3)) {
      size_t x = random(static_cast<unsigned>(columns));
      row[x] = !row[x];
    }
    Bytes packed(rowSize, 0);
    // The leftmost pixel is the highest bit: column 10 is 0x80 >> 2 = 0x20 in byte 1.
    for (size_t x = 0; x < row.size(); ++x)
      if (row[x]) packed[x / 8] = static_cast<char>(packed[x / 8] | 0x80 >> x % 8);
    image += packed;
  }
  return image;
}

TEST(CCITTFax, CodesBothWays) {
  std::vector<SCCITTFaxParameters> cases;
  for (int k : {-1, 0, 2, 4, 1100})
    for (int flags = 0; flags < 32; ++flags) {
      SCCITTFaxParameters p;
      p.k = k;
      p.endOfLine = flags & 1;
      p.encodedByteAlign = flags & 2;
      p.endOfBlock = flags & 4;
      p.blackIs1 = flags & 8;
      p.lowBitFirst = flags & 16;
      cases.push_back(p);
    }
  constexpr int Rows = 60;
  for (SCCITTFaxParameters p : cases) {
    for (int columns : {1, 8, 31, 1728, 5300}) {
      p.columns = columns;
      // Without end-of-block codes, the row count is what keeps the decoder from reading on into
      // the bytes appended below.
      p.rows = Rows;
      SCOPED_TRACE(testing::Message() << "K " << p.k << " columns " << columns << " line ends " << p.endOfLine
                                      << " aligned " << p.encodedByteAlign << " end of block " << p.endOfBlock);
      const Bytes image = MakeImage(columns, Rows, static_cast<unsigned>(columns));
      const Bytes encoded =
          Encode(image, [&](IStream* target) { return new CCCITTFaxEncodeFilter(target, &p, nullptr); });
      CCodeRecorder errors;
      CObjectPtr<IStream> decoder(new CCCITTFaxDecodeFilter(MakeStream(encoded + "\nEI"), &p, &errors));
      // Reads of 500 bytes don't match the rows, which have 216 bytes at 1728 columns and 663 at
      // 5300, so rows are split between reads.
      ASSERT_EQ(ReadAll(*decoder, 500), image);
      EXPECT_THAT(errors.codes, ElementsAre());
      decoder->Rewind();
      ASSERT_EQ(ReadAll(*decoder, image.size()), image);
      if (p.endOfBlock) {
        // The end codes have to be counted as used, but not the appended bytes.
        EXPECT_EQ(FinishEncodedData(decoder), encoded.size());
      }
    }
  }
}

TEST(CCITTFax, AcceptsDamage) {
  struct {
    const char* what;
    SCCITTFaxParameters parameters;
    const char* data;
    const char* rows;
    std::vector<unsigned> errors;
  } const cases[] = {
      // 10011 white 8, then six end-of-line codes
      {"one white row", {0, 8, 0, 0, false, false, false, true}, "98 00 80 08 00 80 08 00 80", "FF", {}},
      {"a white run of 10", {0, 8, 0, 0}, "38 00 80 08 00 80", "FF", {Code::FaxLineTooLong}},
      {"aligned line ends, unannounced", {0, 8, 0, 0, false, true}, "00 01 73 1C 00 01 98", "C1 FF", {}},
      {"short last row", {4, 8, 0, 0, false, true, false, true}, "00 01 CC 00 01 40", "FF FF", {}},
      {"too many columns", {-1, 1 << 30, 0, 0}, "80 01 00 10", "", {}},
      {"no columns", {0, 0, 0, 0}, "98 01", "", {}},
      {"width from the data", {1100, 0, 0, 0}, "00 1C C0 06 00 30", "FF", {}},
      {"tags on two rows only", {1100, 8, 0, 0}, "CD F0", "FF FF FF FF FF FF", {}},
      {"no data", {-1, 8, 0, 0}, "", "", {}},
  };
  // In the case with tags on two rows, CD F0 is 1 10011, 0 1 and then 1111: a tagged white row of
  // 8, a tagged copy of it and four copies without tags. Read that way it gives six sound rows,
  // against two when a tag is expected on each row.
  for (auto& c : cases) {
    SCOPED_TRACE(c.what);
    CCodeRecorder errors;
    CObjectPtr<IStream> decoder(new CCCITTFaxDecodeFilter(MakeStream(FromHex(c.data)), &c.parameters, &errors));
    EXPECT_EQ(ReadAll(*decoder, 100), FromHex(c.rows));
    EXPECT_EQ(errors.codes, c.errors);
  }
}

TEST(CCITTFax, SurvivesNoise) {
  for (unsigned seed = 1; seed < 400; ++seed) {
    SCCITTFaxParameters p;
    // K runs from -1 to 2 and the width from 7 to 2793; with no usable row count, the data itself
    // has to bring the end.
    p.k = static_cast<int>(seed % 4) - 1;
    p.columns = static_cast<int>(seed * 7);
    p.endOfLine = seed & 8;
    CObjectPtr<IStream> decoder(new CCCITTFaxDecodeFilter(MakeStream(MakeSample(3000, seed)), &p, nullptr));
    ReadAll(*decoder, 5000);
  }
}

}  // namespace
}  // namespace BSE
