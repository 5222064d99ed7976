// The filters that turn bytes into bytes: ASCII, run lengths, LZW, Flate, prediction.
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <zlib.h>

#include "bse/error_codes.h"
#include "bse/filters/ascii_filters.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/filter_test_tools.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/filters/prediction_filter.h"
#include "bse/filters/run_length_filter.h"

namespace BSE {
namespace {

using testing::ElementsAre;

// One input with the bytes and the error codes it must yield; errors are compared in order, so an
// empty list means that nothing may be reported.
struct SDecodeCase {
  const char* encoded;
  Bytes decoded;
  std::vector<unsigned> errors;
};

template <class Filter>
void CheckDecoding(const std::vector<SDecodeCase>& cases) {
  for (const SDecodeCase& c : cases) {
    SCOPED_TRACE(c.encoded);
    // Steps of 1 and 3 make a decoder stop inside a group and carry the remainder over to the next
    // call; 4096 takes each of these inputs at once.
    for (size_t step : {1, 3, 4096}) {
      CCodeRecorder errors;
      CObjectPtr<Filter> filter(new Filter(MakeStream(c.encoded), &errors));
      EXPECT_EQ(ReadAll(*filter, step), c.decoded);
      EXPECT_EQ(errors.codes, c.errors);
    }
  }
}

// Five digits give four bytes and a shorter last group gives one byte less than its digits, so DZ
// stands for the o of Hello. A single digit left over can't give a byte: it is reported and Hell
// remains. The other damaged inputs also keep what was decoded before or around the fault.
TEST(ASCII85, Decodes) {
  CheckDecoding<CASCII85DecodeFilter>({
      {"87cURDZ~>", "Hello", {}},
      {"87c\nUR DZ~> more", "Hello", {}},
      {"z~>", Bytes(4, '\0'), {}},
      {"!!~>", Bytes(1, '\0'), {}},
      {"87cURD~>", "Hell", {Code::ASCII85LoneDigit}},
      {"87zcUR~>", "Hell", {Code::ASCII85ZeroGroupInside}},
      {"87c{UR~>", "Hell", {Code::ASCII85InvalidCharacter}},
      {"87cUR87", "Hell", {Code::ASCII85MissingEnd}},
  });
}

// An odd digit before the end mark is completed with 0, so 6 becomes 60, the backquote. Without an
// end mark the odd digit is dropped and nothing is reported. An invalid character ends the data,
// and the 4 waiting before G is lost with it.
TEST(ASCIIHex, Decodes) {
  CheckDecoding<CASCIIHexDecodeFilter>({
      {"4F 6b>", "Ok", {}},
      {"4F6>", "O`", {}},
      {"4F4G41", "O", {Code::InvalidHexCharacter}},
      {"4F6b4", "Ok", {}},
  });
}

// A group of four zero bytes shrinks to z only when more data follow; the last group is expected
// written out as five digits.
TEST(ASCIIFilters, Encode) {
  auto base85 = [](IStream* target) { return new CASCII85EncodeFilter(target); };
  EXPECT_EQ(Encode("Hello", base85), "87cURDZ~>");
  EXPECT_EQ(Encode(Bytes(4, '\0'), base85), "!!!!!~>");
  EXPECT_EQ(Encode(Bytes(8, '\0'), base85), "z!!!!!~>");
  EXPECT_EQ(Encode("", base85), "~>");
  EXPECT_EQ(Encode(Bytes(100, 'A'), [](IStream* target) { return new CASCIIHexEncodeFilter(target); }), [] {
    Bytes hex;
    // Lines break after 80 bytes, which is 160 digits, and the end mark follows without a break.
    for (int i = 0; i < 100; ++i) hex += i == 80 ? "\n41" : "41";
    return hex + ">";
  }());
}

// A length byte above 80 hex repeats the next byte 257 minus length times: FF gives 2 and 81 gives
// 128, the longest run. Below 80 hex, length plus one bytes follow as they are, so the 129th x
// needs a literal of its own, 00 78. The byte 80 ends the data, even when there are none.
TEST(RunLength, CodesBothWays) {
  auto encoder = [](IStream* target) { return new CRunLengthEncodeFilter(target); };
  const std::pair<Bytes, Bytes> cases[] = {
      {"AAB", FromHex("FF41 0042 80")},
      {"ABCC", FromHex("01 4142 FF43 80")},
      {Bytes(128, 'x'), FromHex("81 78 80")},
      {Bytes(129, 'x'), FromHex("81 78 00 78 80")},
      {"", FromHex("80")},
  };
  for (auto& [plain, encoded] : cases) {
    EXPECT_EQ(Encode(plain, encoder), encoded);
    CObjectPtr<IStream> decoder(new CRunLengthDecodeFilter(MakeStream(encoded), nullptr));
    EXPECT_EQ(ReadAll(*decoder, 2), plain);
  }
}

// Only the reported codes are compared, not the decoded bytes. Codes start out nine bits wide: 80
// 0B holds the clear code 256 and seven bits more, too few for another code, hence the missing
// end. In 80 40 40 the second code is 257, the end mark.
TEST(LZW, SurvivesCodesThatWereNeverDefined) {
  struct {
    const char* data;
    std::vector<unsigned> errors;
  } const cases[] = {
      {"80 40 A0 50 28 14 04", {Code::LZWInvalidCode}},  // the next free code straight after a clear code
      {"80 0B 60 50 22 0C 0C 85 01", {}},                // the example of the PDF specification
      {"80 40 40", {}},                                  // clear, end
      {"80 0B", {Code::LZWMissingEnd}},
  };
  for (auto& c : cases) {
    CCodeRecorder errors;
    CObjectPtr<IStream> decoder(new CLZWDecodeFilter(MakeStream(FromHex(c.data)), nullptr, &errors));
    ReadAll(*decoder);
    EXPECT_EQ(errors.codes, c.errors) << c.data;
  }
}

// New table entries start at 258, so nine bits suffice for about 254 of them, and the lengths
// around 250 lie near that change of width. Encoder and decoder must widen their codes at the same
// place, which earlyChange shifts by one code. The longest input goes on well after the table of
// 4096 codes is full.
TEST(LZW, FillsTheTableAndGoesOn) {
  for (int earlyChange : {0, 1}) {
    // Every length makes another code the last one before the end mark.
    for (size_t size : {0, 1, 2, 250, 251, 252, 253, 254, 255, 256, 257, 700, 4000, 5000, 100000}) {
      SLZWParameters parameters;
      parameters.earlyChange = earlyChange;
      Bytes plain;
      for (size_t i = 0; plain.size() < size; ++i) plain += static_cast<char>(i * i / 3);
      Bytes encoded = Encode(plain, [&](IStream* target) { return new CLZWEncodeFilter(target, &parameters); });
      CCodeRecorder errors;
      CObjectPtr<IStream> decoder(new CLZWDecodeFilter(MakeStream(encoded), &parameters, &errors));
      EXPECT_EQ(ReadAll(*decoder, 1000), plain);
      EXPECT_THAT(errors.codes, ElementsAre()) << size;
      // Rewinding has to forget the table and the code width as well as the position, or the
      // second pass would decode differently.
      decoder->Rewind();
      EXPECT_EQ(ReadAll(*decoder), plain);
    }
  }
}

Bytes Deflate(const Bytes& plain) {
  return Encode(plain, [](IStream* target) { return new CFlateEncodeFilter(target, nullptr); });
}

// With input used up, the library may still hold output that didn't fit the caller's buffer. Small
// steps bring this about, and many seeds vary where the data end.
TEST(Flate, DeliversEverythingOfCutData) {
  for (unsigned seed = 1; seed < 60; ++seed) {
    const Bytes plain = MakeSample(20000 + seed * 37, seed);
    Bytes encoded = Deflate(plain);
    // Takes off just the four bytes of the check value, so all the data are still there and no
    // error is due.
    encoded.resize(encoded.size() - 4);
    for (size_t step : {100, 1000, 8192}) {
      CCodeRecorder errors;
      CObjectPtr<IStream> decoder(new CFlateDecodeFilter(MakeStream(encoded), &errors));
      ASSERT_EQ(ReadAll(*decoder, step).size(), plain.size());
      EXPECT_THAT(errors.codes, ElementsAre());
    }
  }
}

TEST(Flate, ReportsDataThatBreakOff) {
  const Bytes plain = MakeSample(20000), encoded = Deflate(plain);
  // Lengths up to 2 cut within or right after the header, and the last one lacks only the check
  // value: none of these loses data. Those between end inside the compressed data and must give
  // one error.
  for (size_t length : {0, 1, 2, 3, 100, 5000, int(encoded.size()) - 5, int(encoded.size()) - 4}) {
    CCodeRecorder errors;
    CObjectPtr<IStream> decoder(new CFlateDecodeFilter(MakeStream(encoded.substr(0, length)), &errors));
    // The second pass shows that Rewind clears the end state, so the same cut is reported anew.
    for (int pass = 0; pass < 2; ++pass, decoder->Rewind()) {
      errors.codes.clear();
      EXPECT_TRUE(plain.starts_with(ReadAll(*decoder))) << length;
      const bool isNothingLost = length <= 2 || length + 4 >= encoded.size();  // but a header or the check value
      // The vector holds the code once when data are lost and is empty otherwise, as its count is
      // a bool.
      EXPECT_THAT(errors.codes, testing::ElementsAreArray(std::vector<unsigned>(!isNothingLost, 0x8A117FFB))) << length;
    }
  }
}

TEST(Flate, ReportsDamageAfterWhatCouldBeDecoded) {
  const Bytes plain = MakeSample(50000);
  Bytes encoded = Deflate(plain);
  // A zlib header read as a 16-bit number must be a multiple of 31. Adding 1 to its first byte
  // adds 256, which leaves a remainder of 8, so the header is refused.
  encoded[0] = 'x' + 1;
  CCodeRecorder errors;
  CObjectPtr<IStream> noHeader(new CFlateDecodeFilter(MakeStream(encoded), &errors));
  EXPECT_EQ(ReadAll(*noHeader), "");
  EXPECT_FALSE(noHeader->IsValid());
  ASSERT_FALSE(errors.codes.empty());
  // Only the first code is checked, since further reading after a failed search for a place to
  // resume may report more.
  EXPECT_EQ(errors.codes[0], 0x8A117FFD);

  encoded = Deflate(plain);
  // Changes the stored check value alone: every byte is still delivered, with one error at the
  // end.
  encoded.back() = static_cast<char>(encoded.back() + 1);
  errors.codes.clear();
  CObjectPtr<IStream> wrongCheck(new CFlateDecodeFilter(MakeStream(encoded), &errors));
  EXPECT_EQ(ReadAll(*wrongCheck), plain);
  EXPECT_THAT(errors.codes, ElementsAre(0x8A117FFD));
}

// Four bytes don't fill the encoder's buffer, so the target is first written to when the temporary
// encoder is destroyed. The exception must end there as a reported error, since one that left a
// destructor would end the program.
TEST(Flate, ReportsATargetThatThrowsWhileTheEncoderIsReleased) {
  struct CThrowingStream : CMemoryStream {
    size_t Write(const unsigned char*, size_t) override { throw std::bad_alloc(); }
  };
  CCodeRecorder errors;
  Write(*MakeObject<CFlateEncodeFilter>(MakeObject<CThrowingStream>(), &errors), "text");
  EXPECT_THAT(errors.codes, ElementsAre(0x8A117FFE));
}

// One code comes from the write, the other from the destructor, which reports that there was no
// target.
TEST(Flate, ReportsEachWriteAndTheEndWithoutATarget) {
  CCodeRecorder errors;
  EXPECT_EQ(Write(*MakeObject<CFlateEncodeFilter>(nullptr, &errors), "text"), 0u);
  EXPECT_THAT(errors.codes, ElementsAre(0x8A117FFE, 0x8A117FFE));
}

// What follows the data in the same stream must stay readable, however much was read ahead.
TEST(EncodedData, EndsWhereItsFilterSays) {
  const Bytes plain = MakeSample(3000);
  const Bytes rest = "\nEI Q (text behind the image)";
  auto check = [&](const Bytes& encoded, auto make) {
    // Finishing starts once before any decoding, once in the middle and once with all plain bytes
    // delivered but perhaps the end mark still unread.
    for (size_t read : {0, 10, 3000}) {
      CObjectPtr<IStream> decoder(make(MakeStream(encoded + rest)));
      Bytes buffer(read + 1, 0);
      decoder->Read(reinterpret_cast<unsigned char*>(buffer.data()), read);
      // The expected count leaves out rest, although the decoder may have read it into its buffer.
      EXPECT_EQ(FinishEncodedData(decoder), encoded.size()) << read;
    }
  };
  check(Deflate(plain), [](IStream* source) { return new CFlateDecodeFilter(source, nullptr); });
  check(Deflate(plain), [](IStream* source) {  // the outer filter reads ahead in the inner one
    // Rows of 30 bytes, one colour of 8 bits. FinishEncodedData must pass through this filter to
    // the Flate filter below, whose count is the one that refers to the source.
    SPredictionParameters parameters{2, 1, 30, 8};
    return new CPredictionDecodeFilter(new CFlateDecodeFilter(source, nullptr), &parameters);
  });
  check(Encode(plain, [](IStream* target) { return new CLZWEncodeFilter(target, nullptr); }),
        [](IStream* source) { return new CLZWDecodeFilter(source, nullptr, nullptr); });
  check(Encode(plain, [](IStream* target) { return new CRunLengthEncodeFilter(target); }),
        [](IStream* source) { return new CRunLengthDecodeFilter(source, nullptr); });
  check(Encode(plain, [](IStream* target) { return new CASCII85EncodeFilter(target); }),
        [](IStream* source) { return new CASCII85DecodeFilter(source, nullptr); });
  check(Encode(plain, [](IStream* target) { return new CASCIIHexEncodeFilter(target); }),
        [](IStream* source) { return new CASCIIHexDecodeFilter(source, nullptr); });
}

// Predicts rows the slow way round, each with the next tag.
Bytes Predict(const Bytes& plain, size_t rowSize, size_t pixelSize) {
  Bytes result;
  // The first row has nothing above it and is predicted from zeros.
  Bytes above(rowSize, 0);
  for (size_t y = 0; y * rowSize < plain.size(); ++y) {
    const Bytes row = plain.substr(y * rowSize, rowSize);
    // Tags run from 0 to 4 and start again, so consecutive rows use no prediction, left, above,
    // average and Paeth.
    const int tag = static_cast<int>(y % 5);
    result += static_cast<char>(tag);
    for (size_t i = 0; i < rowSize; ++i) {
      // Gives the byte one whole pixel to the left or the one at i itself, unsigned. Left of the
      // first pixel counts as 0.
      auto at = [&](const Bytes& bytes, bool left) {
        return left ? (i < pixelSize ? 0 : static_cast<unsigned char>(bytes[i - pixelSize]))
                    : static_cast<unsigned char>(bytes[i]);
      };
      const int a = at(row, true), b = at(above, false), c = at(above, true), p = a + b - c;
      // Picks whichever neighbour is nearest to p; ties go to a, then b. With a = 10, b = 20 and c
      // = 10, p is 20 and b is chosen.
      const int nearest = abs(p - a) <= abs(p - b) && abs(p - a) <= abs(p - c) ? a : abs(p - b) <= abs(p - c) ? b : c;
      const int guesses[] = {0, a, b, (a + b) / 2, nearest};
      // Differences wrap at 256: 5 less a guess of 10 is stored as 251.
      result += static_cast<char>(row[i] - guesses[tag]);
    }
    above = row;
  }
  return result;
}

TEST(Prediction, UndoesEveryRowFilter) {
  for (unsigned colors : {1, 2, 3, 4, 5}) {
    for (unsigned bits : {1, 8, 16}) {
      SPredictionParameters parameters{15, colors, 37, bits};
      // Rows are padded to whole bytes: 37 pixels of one bit take 5. The pixel distance is rounded
      // up as well, so it is never below 1 byte.
      const size_t rowSize = (colors * 37 * bits + 7) / 8;
      const Bytes plain = MakeSample(rowSize * 23, colors);
      const Bytes predicted = Predict(plain, rowSize, (colors * bits + 7) / 8);
      // Reads that end inside a row, exactly at its end, and some rows further on plus 3 bytes.
      for (size_t step : {size_t(7), rowSize, rowSize * 5 + 3}) {
        CObjectPtr<IStream> decoder(new CPredictionDecodeFilter(MakeStream(predicted), &parameters));
        EXPECT_EQ(ReadAll(*decoder, step), plain) << colors << " colours, " << bits << " bits, steps of " << step;
        decoder->Rewind();
        EXPECT_EQ(ReadAll(*decoder, step), plain);
      }
    }
  }
}

// Each sample is added to the one of the same colour to its left and wraps at its own width: FF
// after 02 gives 01, and 01FF plus 0001 gives 0200 in 16 bits. With single bits adding is
// exclusive or, so 1001 becomes 1110. The last three parameter sets must yield no data; in the
// very last, colours times columns times bits is 2 to the power of 66, beyond 64 bits.
TEST(Prediction, AddsUpDifferences) {
  struct {
    SPredictionParameters parameters;
    const char* data;
    const char* decoded;
  } const cases[] = {
      {{2, 3, 3, 8}, "01 02 03 01 01 01 FF FF FF", "01 02 03 02 03 04 01 02 03"},
      {{2, 1, 3, 16}, "01 FF 00 01 00 01", "01 FF 02 00 02 01"},
      {{2, 1, 8, 1}, "90", "E0"},
      {{2, 2, 4, 1}, "B1", "94"},
      {{2, 1, 4, 4}, "12 34", ""},
      {{3, 1, 4, 8}, "12 34", ""},
      {{15, 0x80000000, 0x80000000, 16}, "00 12 34", ""},
  };
  for (auto& c : cases) {
    CObjectPtr<IStream> decoder(new CPredictionDecodeFilter(MakeStream(FromHex(c.data)), &c.parameters));
    EXPECT_EQ(ReadAll(*decoder), FromHex(c.decoded)) << c.data;
  }
}

}  // namespace
}  // namespace BSE
