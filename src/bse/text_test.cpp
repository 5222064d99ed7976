// Strings, number formats and conversions.
#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "bse/convert.h"
#include "bse/string.h"

namespace {

using BSE::CString;
using BSE::CWString;
using BSE::W;

TEST(FormatReal, WritesPlainDecimals) {
  // With `decimals` -1 the fraction isn't cut to a fixed count; 2 rounds 2.345 to 2.35, and 0.9999
  // to 1 without trailing zeros. A `digits` of 3 still leaves the whole part complete: 1234.5
  // gives 1235. Infinity is expected as a large finite number, NAN as 0.
  const struct {
    double value;
    int digits, decimals;
    const char* text;
  } cases[] = {
      {1.5, 0, -1, "1.5"},
      {2.0, 0, -1, "2"},
      {0.00123, 0, -1, "0.00123"},
      {1.0 / 3, 0, -1, "0.333333333333"},
      {123456789.123456, 0, -1, "123456789.123"},
      {1234567890123456, 0, -1, "1234567890123460"},
      {0.004, 0, 2, "0"},
      {2.345, 0, 2, "2.35"},
      {0.9999, 0, 2, "1"},
      {99.999, 0, 1, "100"},
      {-0.25, 0, -1, "-0.25"},
      {-DBL_MIN, 0, -1, "0"},
      {NAN, 0, -1, "0"},
      {100, 0, -1, "100"},
      {1234.5, 3, -1, "1235"},
      {-INFINITY, 0, -1, "-340300000000000000000000000000000000000"},
  };
  for (const auto& c : cases) {
    char buffer[64];
    EXPECT_STREQ(c.text, BSE::FormatReal(buffer, sizeof buffer, c.digits, c.decimals, c.value)) << c.value;
  }
  // Room for three characters and the terminator, so the number is cut.
  char small[4];
  EXPECT_STREQ("123", BSE::FormatReal(small, sizeof small, 0, -1, 12345.6));
}

TEST(String, TakesPartsOfItself) {
  CString text("abcdef");
  text.Append(text.GetData() + 3);
  EXPECT_STREQ("abcdefdef", text);
  text.Insert(1, text);
  EXPECT_STREQ("aabcdefdefbcdefdef", text);
  text.Replace(0, 10, text.GetData() + 16);
  EXPECT_STREQ("efbcdefdef", text);
  text = "a long text that needs a heap block";
  // The source begins at unit 7 of the buffer that is being overwritten.
  text = text.GetData() + 7;
  EXPECT_STREQ("text that needs a heap block", text);
  CString moved(std::move(text));
  text += 'x';
  EXPECT_STREQ("x", text);
}

TEST(String, OrdersByUnsignedUnits) {
  EXPECT_TRUE(CString("ab") < "abc");
  EXPECT_FALSE(CString("b") < "ab");
  // As signed chars 0x80 would be -128 and come before 0x7F.
  EXPECT_TRUE(CString("\x7F") < "\x80");
  EXPECT_EQ(0, CString("abc").Compare("abc"));
}

TEST(Convert, CountsAndRefusesBadText) {
  BSE::WChar wide[4];
  // With SIZE_MAX the text is read up to its terminator, which is counted: 'A', U+00E9 and 0 make
  // 3.
  EXPECT_EQ(3u, BSE::Utf8ToUtf16("A\xC3\xA9", SIZE_MAX, wide, 3));
  EXPECT_EQ(0x00E9, wide[1]);
  EXPECT_EQ(0u, BSE::Utf8ToUtf16("A\xC3\xA9", SIZE_MAX, wide, 2));  // no room for the terminator
  // With a length given no terminator is counted, so two units are enough.
  EXPECT_EQ(2u, BSE::Utf8ToUtf16("A\xC3\xA9", 3, wide, 2));
  // Four bytes become the surrogate pair of U+1F600.
  EXPECT_EQ(2u, BSE::Utf8ToUtf16("\xF0\x9F\x98\x80", 4, wide, 4));
  EXPECT_EQ(0xD83D, wide[0]);
  EXPECT_EQ(0xDE00, wide[1]);
  // A lead byte without its continuation, a continuation on its own, and a sequence that ends too
  // early.
  for (const char* bad : {"\xC3\x41", "\x80", "\xE2\x82"})
    EXPECT_EQ(0u, BSE::Utf8ToUtf16(bad, strlen(bad), wide, 4)) << bad;
  // The second half of a pair without the first; it must be refused even when just the size is
  // asked for.
  const BSE::WChar lone[] = {0xDC00, 0};
  EXPECT_EQ(0u, BSE::Utf16ToUtf8(lone, SIZE_MAX, nullptr, 0));
  // Hosts that never call setlocale have names beyond ASCII, too.
  EXPECT_STREQ("\xC3\xA9.pdf", BSE::ToNarrow(W(u"\u00E9.pdf")));
}

TEST(Format, UnitsAndWidths) {
  BSE::WChar buffer[32];
  // The width also cuts: %5d keeps the last five digits of 1234567. %x writes capitals, %S takes
  // narrow text, and a backslash followed by n in the format becomes a line end.
  BSE::SNPrintF(buffer, 32, W(u"%5d|%05d|%x|%S|%s\\n"), 1234567, 42, 255, "ab", W(u"cd"));
  EXPECT_STREQ("34567|00042|FF|ab|cd\n", BSE::ToNarrow(buffer));
  EXPECT_EQ(4u, BSE::SNPrintF(buffer, 4, W(u"abcdef")));
  int number = 0;
  char word[4];
  // %S takes the buffer's size as a further argument: 4 leaves room for "lon" and the terminator.
  EXPECT_EQ(2, BSE::SScanF(W(u"i: -42 long"), W(u"i:%i %S"), &number, word, 4));
  EXPECT_EQ(-42, number);
  EXPECT_STREQ("lon", word);
}

}  // namespace
