/*
 * Checks how text passes from one Unicode encoding to another when neither side keeps to whole
 * characters. The bytes leave CDripping in small portions, go through the stream under test and
 * are gathered by ReadAll in steps of a chosen size; Transcode ties the three together. The other
 * tests cover replaced and reported errors, detection, and positions while half a unit is held.
 */
#include <gtest/gtest.h>

#include "bse/error_codes.h"
#include "bse/error_handler.h"
#include "bse/stream/charset_reader.h"
#include "bse/stream/memory_stream.h"

using namespace BSE;

namespace {

// Delivers a few bytes at a time, whatever is asked.
class CDripping : public CBufferStream {
public:
  CDripping(std::string_view text, size_t drop) : CBufferStream(text.data(), text.size()), m_drop(drop) {}
  size_t Read(unsigned char* buffer, size_t count) override {
    // The cap splits characters across reads: with a drop of 1, a character of four bytes arrives
    // in four reads. A drop of 0 would look like the end of the data.
    return CBufferStream::Read(buffer, std::min(count, m_drop));
  }

private:
  size_t m_drop;
};

constexpr TEncoding Encodings[] = {Utf8Encoding,
                                   {eCharsetUtf16, eLittleEndian},
                                   {eCharsetUtf16, eBigEndian},
                                   {eCharsetUtf32, eLittleEndian},
                                   {eCharsetUtf32, eBigEndian}};

std::string ReadAll(IStream* stream, size_t step) {
  std::string result, part(step, 0);
  while (size_t read = stream->Read(reinterpret_cast<unsigned char*>(part.data()), step)) result.append(part, 0, read);
  return result;
}

std::string Transcode(std::string_view text, TEncoding from, TEncoding to, size_t drop, size_t step,
                      IErrorContext* context = nullptr) {
  // The factory takes the target encoding before the source encoding, the reverse of this helper's
  // order. A null stream becomes "none", so a refused pair fails the comparison instead of
  // crashing.
  auto stream = CreateTextDecodeStream(new CDripping(text, drop), to, from, {}, context);
  return stream ? ReadAll(stream, step) : "none";
}

TEST(Charset, EveryEncodingThereAndBackInAnySteps) {
  // Characters of 1, 2, 3, 4 and 1 bytes in UTF-8; the fourth needs a surrogate pair in UTF-16.
  std::string text = "A\xC3\xA9\xE2\x82\xAC\xF0\x9F\x98\x80z";
  for (TEncoding encoding : Encodings)
    for (size_t drop : {1, 2, 3, 5, 100})
      for (size_t step : {1, 2, 3, 4, 100}) {
        std::string there = Transcode(text, Utf8Encoding, encoding, drop, step);
        EXPECT_EQ(Transcode(there, encoding, Utf8Encoding, drop, step), text)
            << GetEncodingName(encoding) << drop << step;
      }
  // A round trip would hide an error made in both directions, so this pins the bytes: U+1F600 less
  // 0x10000 is 0xF600, which splits into D83D and DE00.
  EXPECT_EQ(Transcode("A\xF0\x9F\x98\x80", Utf8Encoding, {eCharsetUtf16, eBigEndian}, 1, 1),
            std::string("\0A\xD8\x3D\xDE\0", 6));
}

TEST(Charset, ReplacesAndReportsWhatIsNotValid) {
  // Explicit lengths keep the zero bytes, at which a plain literal would end. A bad sequence
  // inside the text becomes U+FFFD, while one cut off by the end is dropped but still reported.
  struct {
    std::string_view bytes;
    TEncoding encoding;
    const char* text;
    unsigned code;
  } cases[] = {{"a\xFF"
                "b",
                Utf8Encoding,
                "a\xEF\xBF\xBD"
                "b",
                Code::InvalidUtf8},
               {"a\xE2\x82", Utf8Encoding, "a", Code::InvalidUtf8},
               {{"\xDC\0\0a", 4},
                {eCharsetUtf16, eBigEndian},
                "\xEF\xBF\xBD"
                "a",
                Code::InvalidUtf16},
               {{"\0a\xD8\0", 4}, {eCharsetUtf16, eBigEndian}, "a", Code::InvalidUtf16},
               {{"\0a\0", 3}, {eCharsetUtf16, eBigEndian}, "a", Code::UnexpectedEnd}};
  for (auto& c : cases) {
    CAPIErrorHandler errors;
    TEncoding other = {eCharsetUtf32, eLittleEndian};
    // Only the inner call gets the error context, so the code comes from decoding the broken bytes
    // and not from the way back.
    EXPECT_EQ(Transcode(Transcode(c.bytes, c.encoding, other, 100, 100, &errors), other, Utf8Encoding, 100, 100),
              c.text);
    EXPECT_EQ(errors.GetLastCode(), c.code);
  }
}

TEST(Charset, IsDetected) {
  // FF FE also begins the UTF-32 mark, so the first two cases differ only in what follows it.
  struct {
    std::string_view bytes;
    const char* name;
  } cases[] = {{{"\xFF\xFE\0\0", 4}, "UTF-32 (LE)"},
               {{"\xFF\xFE"
                 "A\0",
                 4},
                "UTF-16 (LE)"},
               {{"\xFE\xFF", 2}, "UTF-16 (BE)"},
               {{"\0A\0B\0C\0D", 8}, "UTF-16 (BE)"},
               {{"A\0\0\0B\0\0\0C\0\0\0D\0\0\0", 16}, "UTF-32 (LE)"},
               {"caf\xC3\xA9 au lait", "UTF-8"},
               {"plain ASCII", "unkown"},
               {"", "unkown"}};
  for (auto& c : cases) EXPECT_STREQ(GetEncodingName(DetectEncoding(MakeObject<CDripping>(c.bytes, 100u))), c.name);
}

TEST(Charset, PositionsHoldInTheMiddleOfAUnit) {
  // Portions of 3 bytes against units of 2: the first read brings "aAb", one unit and a half.
  auto units = CreateByteOrderDecodeReader<WChar>(eBigEndian, new CDripping("aAbBcCdD", 3), nullptr);
  WChar text[2];
  ASSERT_EQ(units->Read(text, 2), 1u);  // half of the next has come with it
  EXPECT_TRUE(units->Skip(0));
  // Must join the held "b" with the "B" still in the source; losing it would shift every later
  // unit by a byte.
  EXPECT_TRUE(units->Skip(1));
  EXPECT_EQ(units->Tell(), 2);

  auto bytes = CreateByteOrderEncodeReader<WChar>(eLittleEndian, units, nullptr);
  unsigned char byte = 0;
  EXPECT_EQ(bytes->Read(&byte, 1), 1u);
  EXPECT_EQ(byte, 'C');
  // Two units passed before make 4 bytes, and the one just read makes 5.
  EXPECT_EQ(bytes->Tell(), 5);
}

}  // namespace
