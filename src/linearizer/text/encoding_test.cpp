/*
 * Checks the lookups between codes, glyph names and Unicode values in both directions, and the
 * text conversion that rests on them. Glyph lists come first, then predefined encodings, a font's
 * differences, a map read from a CMap program, and two-byte text turned into WinAnsi. The tests of
 * encodings go through UnitsOf, which also compares the answered count with the text.
 */
#include "linearizer/text/encoding.h"

#include <gmock/gmock.h>

#include "linearizer/text/text.h"
#include "linearizer/text/unicode_encoding.h"

using namespace std::string_literals;

namespace {

std::u16string UnitsOf(const PDEncoding& encoding, int code) {
  PDText text;
  text.Reset(true);
  const int count = encoding.AppendUnicode(code, text);
  EXPECT_EQ(count, text.CharCount());
  std::u16string units;
  for (int i = 0; i < count; ++i) units += static_cast<char16_t>(text.CharAt(i));
  return units;
}

TEST(PDGlyphList, FindsEveryNameAgain) {
  auto check = [](const PDGlyphList& list, int count) {
    EXPECT_EQ(list.GetCount(), count);
    for (int code = -1; code <= 256; ++code) {
      const char* name = list.GetGlyphName(code);
      if (!name) continue;
      --count;
      // A list may name more than one code "space", and the search must then answer 32. Other
      // names have to lead back to the code they came from.
      EXPECT_EQ(list.GetCode(("/"s + name).c_str()), name == "space"s ? ' ' : code) << name;
      EXPECT_GT(PDUnicodeGlyphs().GetCode(name), 0) << name;
    }
    EXPECT_EQ(count, 0);
    for (const char* name : {"", "/", "Zzz", ".notdef", static_cast<const char*>(nullptr)})
      EXPECT_EQ(list.GetCode(name), -1);
  };
  check(PDStandardGlyphs(), 149);
  check(PDMacRomanGlyphs(), 208);
  check(PDWinAnsiGlyphs(), 222);
  check(PDSymbolGlyphs(), 189);
  check(PDZapfGlyphs(), 202);
  check(PDPDFEncodingGlyphs(), 229);
}

TEST(PDGlyphList, ChoosesAmongNamesAndValuesThatAreShared) {
  const PDUnicodeGlyphs unicode;
  int values = 0;
  for (int value = 0; value <= 0xFFFF; ++value) values += unicode.GetGlyphName(value) != nullptr;
  EXPECT_EQ(values, 1371 - 21);
  EXPECT_STREQ(unicode.GetGlyphName('-'), "hyphen");
  EXPECT_STREQ(unicode.GetGlyphName(0xA0), "space");
  EXPECT_EQ(unicode.GetCode("minus"), '-');
  EXPECT_EQ(unicode.GetCode("emdash"), 151);
  EXPECT_EQ(PDWinAnsiGlyphs().GetCode("minus"), '-');
  EXPECT_EQ(PDWinAnsiGlyphs().GetCode("/minus"), -1);
  // The value has two names, and the list that is asked decides which of them leads to a code.
  EXPECT_EQ(PDUnicodeGlyphs::CodeInGlyphList(0x2660, PDSymbolGlyphs()), 170);           // "spade"
  EXPECT_EQ(PDUnicodeGlyphs::CodeInEncoding(0x2660, PDEncoding::ZapfDingbats()), 171);  // "a109"
  EXPECT_EQ(PDUnicodeGlyphs::CodeInGlyphList(0x2660, PDWinAnsiGlyphs()), -1);
}

TEST(PDEncoding, PredefinedOnesDifferInWhatTheyLack) {
  const PDEncoding &win = PDEncoding::WinAnsi(), &mac = PDEncoding::MacRoman();
  EXPECT_EQ(UnitsOf(mac, 0xD0), u"\u2013");
  // MacRoman appends nothing for a code without a name, while WinAnsi lets 129 stand for itself.
  EXPECT_EQ(UnitsOf(mac, 173), u"");
  EXPECT_EQ(UnitsOf(win, 21), u"\uFB04");
  EXPECT_EQ(UnitsOf(win, 129), u"\u0081");
  EXPECT_EQ(UnitsOf(PDEncoding::Symbol(), 'a'), u"\u03B1");
  EXPECT_EQ(UnitsOf(PDPDFEncoding(), 138), u"-");
  EXPECT_EQ(win.CodeFromUnicode(0x20AC), 128);
  EXPECT_EQ(win.CodeFromUnicode(0x4E00), 0);
  EXPECT_EQ(mac.CodeFromUnicode(0x4E00), -1);
  EXPECT_EQ(mac.CodeFromWinAnsi('\xE9'), 0x8E);
  EXPECT_EQ(mac.GetCode("A"), 0);
}

TEST(PDEncoding, DifferencesLieOverTheirBase) {
  // A glyph's name goes before a number: a65 is a dingbat, but a250 names no glyph and gives 250,
  // U+00FA. G41 is read as decimal 41, the ")", and C0A as hexadecimal 0A. The last two are
  // ignored, so code 1 stands for itself.
  const std::pair<const char*, std::u16string> names[] = {
      {"/minus", u"\u2212"}, {"/hyphen", u"-"}, {"/a65", u"\u2746"},     {"/a250", u"\u00FA"},
      {"/G41", u")"},        {"/C0A", u"\n"},   {"/uni0041", u"\u0001"}, {"/", u"\u0001"}};
  for (const auto& [name, units] : names) {
    PDDifferenceEncoding encoding(nullptr);
    encoding.SetDifference(1, name);
    EXPECT_EQ(UnitsOf(encoding, 1), units) << name;
  }
  PDDifferenceEncoding swapped(&PDEncoding::WinAnsi());
  swapped.SetDifference('A', "/B");
  swapped.SetDifference('B', "/A");
  EXPECT_STREQ(swapped.GetGlyphName('&'), "ampersand");
  // The last difference is at 66, so 97 has no name here, although the search by name below still
  // finds "a".
  EXPECT_EQ(swapped.GetGlyphName('a'), nullptr);
  EXPECT_EQ(swapped.GetCode("A"), 'B');
  EXPECT_EQ(swapped.GetCode("a"), 'a');
  EXPECT_EQ(swapped.CodeFromWinAnsi('B'), 'A');
  EXPECT_EQ(swapped.CodeFromUnicode('A'), 'B');
  EXPECT_EQ(swapped.CodeFromUnicode(0x20AC), 128);
}

TEST(PDUnicodeEncoding, MapsBothWays) {
  PDUnicodeEncoding map;
  // The counts 9 and 2000000000 exceed the pairs that follow, and the program breaks off after
  // <FF>; the complete pairs must be read all the same. Code 4 lies behind the three elements of
  // its range's array and stays without text.
  map.ReadCMap(
      "/CIDInit /ProcSet findresource begin 1 begincodespacerange <00> <FF> endcodespacerange\n"
      "2 beginbfrange <20> <7E> <0020> <01> <04> [<0166> <00E900FC> <0167>] endbfrange\n"
      "9 beginbfchar <04> <0041> <1D> <00E800FB> <1E> <> endbfchar 2000000000 beginbfchar <1F> <3042> <FF>");
  const std::pair<int, std::u16string> codes[] = {{'A', u"A"}, {2, u"éü"},        {4, u""},   {0x1D, u"èû"},
                                                  {0x1E, u""}, {0x1F, u"\u3042"}, {0xFF, u""}};
  for (const auto& [code, units] : codes) EXPECT_EQ(UnitsOf(map, code), units) << code;
  for (auto [value, code] : {std::pair(0x41, 0x41), {0x167, 3}, {0xE8, 0x1D}, {0xFB, 0x1E}, {0x168, -1}})
    EXPECT_EQ(map.CodeFromUnicode(value), code);
  map.SetEncodingName("/90ms-RKSJ-H");
  EXPECT_EQ(map.CodeFromUnicode('A'), 'A' | PDUnicodeEncoding::SingleByte);
  EXPECT_EQ(map.CodeFromUnicode(0x3042), 0x1F);
  EXPECT_EQ(map.CodeFromUnicode('\t'), -1);
}

TEST(PDText, BecomesWinAnsiWithItsWidths) {
  PDText wide, narrow, part;
  wide.SetText("\xFE\xFF\0A\xFB\x03\x20\xAC\x4E\0\x4E\x8C"s);
  for (double width : {0.5, 0.75, 1., 2., 3.}) wide.AppendAdvance(width, 0.125);
  EXPECT_FALSE(narrow.ConvertToWinAnsi(wide));
  EXPECT_EQ(narrow, "Affi\x80\1\2"s);
  EXPECT_EQ(narrow.CharAt(4), -128);
  // The ligature's 0.75 is shared out among its three letters, so "Aff" measures 0.5 + 0.125 +
  // 0.25 + 0.25.
  EXPECT_EQ(narrow.WidthOfFirst(3), 1.125);
  EXPECT_EQ(narrow.TotalWidth(), wide.TotalWidth());
  part.AppendRange(wide, 1, 2);
  EXPECT_STREQ(part.GlyphNameAt(1), "Euro");
  EXPECT_EQ(part.TotalWidth(), 2);
  EXPECT_EQ(PDText(part), "ffi\x80"s);
  PDString bytes;
  // Here a unit stays one byte: the ligature and the Euro are not translated but numbered like the
  // two ideographs, 1 to 4.
  EXPECT_FALSE(wide.ToSingleByte(bytes));
  EXPECT_EQ(bytes, "A\1\2\3\4");
}

}  // namespace
