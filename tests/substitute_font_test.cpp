// Text in fonts that are not embedded, on a machine with at least the Liberation fonts.
#include "test_page.h"

namespace {

// Shows the bytes at 20 points from (0, 40) on.
CPicture Show(const std::string& font, const std::string& hexText, const std::vector<std::string>& objects = {}) {
  // Hex lets the text hold codes of any value and length. The first of the objects has number 6.
  return RenderContent("BT /F 20 Tf 0 40 Td <" + hexText + "> Tj ET", "/Font<</F<<" + font + ">>>>", objects);
}

// The entries go to the descendant font. The dictionary of the Type0 font itself is left open, so
// callers can append to it.
std::string MakeType0(const std::string& encoding, const std::string& entries) {
  return "/Subtype/Type0/Encoding/" + encoding + "/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/Absent" + entries +
         ">>]";
}

TEST(SubstituteFont, GlyphsKeepToTheWidthsOfTheDocument) {
  // Code 87 is hex 57, a "W". Its 500 units are 10 points at size 20, so two of them fill x from 0
  // to 20.
  const std::string widths = "/FirstChar 87/Widths[500]";
  const std::pair<std::string, const char*> cases[] = {
      {"/Subtype/Type1/BaseFont/Absent/Encoding/WinAnsiEncoding" + widths, "5757"},
      {"/Subtype/TrueType/BaseFont/Absent/FontDescriptor<</Flags 4>>" + widths, "5757"},
      {MakeType0("90ms-RKSJ-H", "/DW 500"), "5757"},
      {MakeType0("Identity-H", "/DW 500") + "/ToUnicode/Identity-H", "00570057"}};
  for (const auto& [font, text] : cases) {
    const CPicture page = Show(font, text);
    EXPECT_GT(page.CountPainted(0, 40, 10, 56), 40) << font;
    EXPECT_GT(page.CountPainted(10, 40, 20, 56), 40) << font;
    // A substitute that kept a wider "W" of its own would reach past 20. Column 20 is left out of
    // the count.
    EXPECT_EQ(page.CountPainted(21, 0, 100, 100), 0) << font;
  }
}

TEST(SubstituteFont, EncodingDecidesOverTheUnicodeMap) {
  const std::string font = "/Subtype/Type1/BaseFont/Absent/Encoding/WinAnsiEncoding";
  const CPicture page = Show(font, "41");
  // Without this, two empty pages would pass as equal.
  EXPECT_GT(page.CountPainted(), 0);
  // The map calls the code "B" while the encoding has "A"; the page must not change.
  EXPECT_EQ(Show(font + "/ToUnicode 6 0 R", "41", {MakeStream("beginbfchar <41> <0042> endbfchar")}), page);
}

TEST(SubstituteFont, BareGlyphNumbersAreShownWhereTheirFontIsKnown) {
  auto show = [](const std::string& name, const char* hexText) {
    return Show(Replaced(MakeType0("Identity-H", ""), "Absent", name), hexText);
  };
  const std::string arial = "/Subtype/TrueType/BaseFont/Arial/Encoding/WinAnsiEncoding";
  // The first text is a glyph number, the second a character code: 36 is "A". Such numbers run 29
  // behind ASCII, but not beyond it, as the next line shows with 112 for 233.
  EXPECT_EQ(show("Arial", "0024"), Show(arial, "41"));
  EXPECT_EQ(show("Arial", "0070"), Show(arial, "E9"));
  EXPECT_EQ(show("LiberationSans", "0024"), Show(arial, "41"));
  EXPECT_GT(show("Verdana-Bold", "0024").CountPainted(), 0);
  EXPECT_EQ(show("Arial", "023A"), Show(arial, "41"));  // the Russian letter looks the same

  // Elsewhere one mark stands for all glyphs but the space.
  EXPECT_GT(show("Absent", "0024").CountPainted(), 0);
  EXPECT_EQ(show("Absent", "0024"), show("Absent", "0070"));
  // Glyph 3 is the space, 32 - 29.
  EXPECT_EQ(show("Absent", "0003").CountPainted(), 0);
}

TEST(SubstituteFont, TheNarrowFamilyHasItsFreeTwinInEachStyle) {
  const auto show = [](const std::string& name) {
    return Show("/Subtype/TrueType/Encoding/WinAnsiEncoding/BaseFont/" + name, "52");
  };
  EXPECT_EQ(show("ArialNarrow"), show("LiberationSansNarrow"));
  EXPECT_EQ(show("ArialNarrow,Bold"), show("LiberationSansNarrow-Bold"));
  EXPECT_EQ(show("ArialNarrow-Italic"), show("LiberationSansNarrow-Italic"));
}

TEST(SubstituteFont, SymbolFontsGoByNameThenByCode) {
  const std::string dingbats = "/Subtype/Type1/BaseFont/ZapfDingbats", symbol = "/Subtype/Type1/BaseFont/Symbol";
  const CPicture square = Show(dingbats, "6E");
  // The square covers each pixel of this box, which a letter "n" would not.
  EXPECT_EQ(square.CountPainted(2, 41, 14, 53), 12 * 12);
  EXPECT_EQ(Show(dingbats + "/Encoding/WinAnsiEncoding", "6E"), square);
  // Here the name finds the glyph at a code that is not its own.
  EXPECT_EQ(Show(dingbats + "/Encoding<</Differences[1/a73]>>", "01"), square);
  // As a character "mu" has the number of the code of "proportional".
  EXPECT_NE(Show(symbol, "6D"), Show(symbol, "B5"));
}

TEST(SubstituteFont, CodesThatTheUnicodeMapLacksAreThoseOfWindows) {
  const std::string arial = "/Subtype/TrueType/BaseFont/Arial/FirstChar 65/LastChar 66/Widths[667 667]";
  const auto show = [&](const std::string& text, const std::string& entries) {
    return RenderContent(
        "BT /F 40 Tf 9 9 Td (" + text + ") Tj ET", "/Font<</F<<" + arial + entries + ">>>>",
        {MakeStream("1 begincodespacerange <00> <FF> endcodespacerange 1 beginbfchar <41> <0058> endbfchar")});
  };
  // The map turns "A" into "X" and says nothing of "B", which therefore keeps its meaning in
  // Windows; the second page names both glyphs outright.
  const CPicture page = show("AB", "/FontDescriptor<</Flags 4>>/ToUnicode 6 0 R");
  EXPECT_EQ(page, show("AB", "/Encoding<</Differences[65/X/B]>>"));
}

}  // namespace
