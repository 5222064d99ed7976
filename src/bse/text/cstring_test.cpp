#include "bse/text/cstring.h"

#include <gtest/gtest.h>

#include <cfloat>
#include <cmath>

#include "bse/text/string.h"

namespace BSE {
namespace {

TEST(FormatReal, WritesPlainDecimals) {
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
    EXPECT_STREQ(c.text, FormatReal(buffer, sizeof buffer, c.digits, c.decimals, c.value)) << c.value;
  }
  char small[4];
  EXPECT_STREQ("123", FormatReal(small, sizeof small, 0, -1, 12345.6));
}

TEST(Format, UnitsAndWidths) {
  WChar buffer[32];
  SNPrintF(buffer, 32, u"%5d|%05d|%x|%S|%s\\n", 1234567, 42, 255, "ab", u"cd");
  EXPECT_STREQ("34567|00042|FF|ab|cd\n", ToNarrow(buffer));
  EXPECT_EQ(4u, SNPrintF(buffer, 4, u"abcdef"));
  int number = 0;
  char word[4];
  EXPECT_EQ(2, SScanF(u"i: -42 long", u"i:%i %S", &number, word, 4));
  EXPECT_EQ(-42, number);
  EXPECT_STREQ("lon", word);
}

TEST(Format, ScansValuesAndStopsAtWhatDoesNotMatch) {
  int16_t small = 0;
  int64_t large = 0;
  double real = 0;
  WChar unit = 0;
  EXPECT_EQ(SScanF(u"123fF%-2.50\tx", u"%2hd%lx%%%lf\\t%c", &small, &large, &real, &unit), 4);
  EXPECT_EQ(std::tuple(small, large, real, unit), std::tuple(12, 0x3FF, -2.5, u'x'));
  EXPECT_EQ(SScanF(u"x", u"%hd", &small), 0);
  EXPECT_EQ(SScanF(u"1.2.3", u"%lf", &real), 0);
  EXPECT_EQ(SScanF(u"1", u"%q", &small), -1);
}

TEST(Format, OddEndsOfFormats) {
  const char16_t* cases[][2] = {{u"a%", u"a%"}, {u"a\\", u"a"}, {u"%%%q", u"%%q"}, {u"\\101\\-", u"A-"}};
  for (auto [format, text] : cases) {
    WChar buffer[8];
    SNPrintF(buffer, 8, format, nullptr);
    EXPECT_EQ(StrCmp(buffer, text), 0) << ToNarrow(format);
  }
}

TEST(Case, FoldsByItsOwnTables) {
  const WChar cases[][2] = {{'A', 'a'},     {'[', '['},     {0xB5, 0x3BC},    {0x130, 0x130},  {0x17F, 's'},
                            {0x3A3, 0x3C3}, {0x1E9E, 0xDF}, {0xFF3A, 0xFF5A}, {0xFFFF, 0xFFFF}};
  for (auto [unit, folded] : cases) EXPECT_EQ(FoldCase(unit), folded) << int(unit);
  int changed = 0;
  for (unsigned unit = 0; unit <= 0xFFFF; ++unit) changed += FoldCase(unit) != unit;
  EXPECT_EQ(changed, 995);
  char bytes[] = "A\xD7\x8A\x9F";
  EXPECT_STREQ(StrLwr(bytes), "a\xF7\x9A\x9F");
}

}  // namespace
}  // namespace BSE
