/*
 * Runs text through the two stream classes in memory and compares the result with what is
 * expected. The input cases give no encoding, so each depends on detection; lines are joined with
 * "|" to make the splits visible. The output cases format one line and read back its bytes, mark
 * included.
 */
#include "bse/stream/text_stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(TextInput, FindsEncodingsAndLineEnds) {
  struct {
    // Cases with zero bytes state their length, since a plain literal would end at the first zero.
    // Literals are split after some escapes because "\xFE" followed by "A" would be read as one
    // longer escape.
    std::string_view bytes;
    std::u16string text;
  } cases[] = {
      {{"\xFF\xFE"
        "A\0\n\0B\0",
        8},
       u"A|B"},
      {{"\xFE\xFF"
        "\0A\0\r\0B",
        8},
       u"A|B"},
      {"\xEF\xBB\xBF"
       "a\r\nb\rc\n\nd",
       u"a|b|c||d"},
      {{"h\0e\0l\0l\0o\0", 10}, u"hello"},
      {"gr\xC3\xBC\xC3\x9F"
       "e \xF0\x9F\x98\x80",
       u"gr\u00FC\u00DFe \U0001F600"},
      {{"ab\0cd", 5}, u"abcd"},
      {"", u""},
  };
  for (auto& c : cases) {
    auto input = MakeObject<CTextInputStream>(Memory(c.bytes).Get());
    std::u16string text;
    bool isFirst = true;
    while (const WChar* line = input->ReadLine()) {
      if (!std::exchange(isFirst, false)) text += u'|';
      text += line;
    }
    EXPECT_EQ(text, c.text);
  }
}

TEST(TextOutput, EncodesAndTranslatesLineFeeds) {
  struct {
    int encoding, lineEnd;
    std::string expected;
  } cases[] = {
      {Utf8Text, CTextOutputStream::LF,
       "\xEF\xBB\xBF"
       "0x80300007 - E \xF0\x9F\x98\x80\n"},
      {Utf8Text, CTextOutputStream::CRLF,
       "\xEF\xBB\xBF"
       "0x80300007 - E \xF0\x9F\x98\x80\r\n"},
  };
  for (auto& c : cases) {
    auto memory = MakeObject<CMemoryStream>();
    auto text = MakeObject<CTextOutputStream>(memory.Get(), c.encoding, true, c.lineEnd);
    text->Printf("0x%08X - %c %S\n", 0x80300007, 'E', u"\U0001F600");
    // Finishing comes before the rewind, so that the comparison covers the whole output.
    EXPECT_TRUE(text->Finish());
    memory->Rewind();
    EXPECT_EQ(ReadAll(memory), c.expected);
  }
}

}  // namespace
}  // namespace BSE
