/*
 * Checks edits whose source lies in the string's own buffer, which Splice has to copy before it
 * moves units, and the order of units above 0x7F.
 */
#include "bse/text/string.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(String, TakesPartsOfItself) {
  CString text("abcdef");
  text.Append(text.GetData() + 3);
  EXPECT_STREQ("abcdefdef", text);
  text.Insert(1, text);
  EXPECT_STREQ("aabcdefdefbcdefdef", text);
  // Unit 16 starts the last "ef", which replaces the ten units "aabcdefdef".
  text.Replace(0, 10, text.GetData() + 16);
  EXPECT_STREQ("efbcdefdef", text);
  text = "a long text that needs a heap block";
  text = text.GetData() + 7;
  EXPECT_STREQ("text that needs a heap block", text);
  CString moved(std::move(text));
  // The move left the source empty but usable.
  text += 'x';
  EXPECT_STREQ("x", text);
}

TEST(String, OrdersByUnsignedUnits) {
  EXPECT_TRUE(CString("ab") < "abc");
  EXPECT_FALSE(CString("b") < "ab");
  EXPECT_TRUE(CString("\x7F") < "\x80");
  EXPECT_EQ(0, CString("abc").Compare("abc"));
}

}  // namespace
}  // namespace BSE
