#include "bse/text/convert.h"

#include <gtest/gtest.h>

#include "bse/text/string.h"

namespace BSE {
namespace {

TEST(Convert, CountsAndRefusesBadText) {
  WChar wide[4];
  EXPECT_EQ(3u, Utf8ToUtf16("A\xC3\xA9", SIZE_MAX, wide, 3));
  EXPECT_EQ(0x00E9, wide[1]);
  EXPECT_EQ(0u, Utf8ToUtf16("A\xC3\xA9", SIZE_MAX, wide, 2));  // no room for the terminator
  EXPECT_EQ(2u, Utf8ToUtf16("A\xC3\xA9", 3, wide, 2));
  EXPECT_EQ(2u, Utf8ToUtf16("\xF0\x9F\x98\x80", 4, wide, 4));
  EXPECT_EQ(0xD83D, wide[0]);
  EXPECT_EQ(0xDE00, wide[1]);
  for (const char* bad : {"\xC3\x41", "\x80", "\xE2\x82"}) EXPECT_EQ(0u, Utf8ToUtf16(bad, strlen(bad), wide, 4)) << bad;
  const WChar lone[] = {0xDC00, 0};
  EXPECT_EQ(0u, Utf16ToUtf8(lone, SIZE_MAX, nullptr, 0));
  // Hosts that never call setlocale have names beyond ASCII, too.
  EXPECT_STREQ("\xC3\xA9.pdf", ToNarrow(u"\u00E9.pdf"));
}

TEST(Convert, FailsWhenTheLastCharacterDoesNotFit) {
  WChar units[2];
  char bytes[4];
  EXPECT_EQ(Utf8ToUtf16("A\xF0\x9F\x98\x80", 5, units, 2), 0u);
  EXPECT_EQ(Utf16ToUtf8(u"ab\u20AC", 3, bytes, 4), 0u);
  EXPECT_EQ(Utf8ToUtf16("A\xF0\x9F", SIZE_MAX, nullptr, 0), 0u);
}

}  // namespace
}  // namespace BSE
