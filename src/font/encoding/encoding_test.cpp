/*
 * Checks the glyph list and the one-byte encodings against hand-picked values. The list is tested
 * in both directions, then the reading of unlisted names; the encodings are tested from code to
 * character, back again where several codes compete, and for the blocks they cover.
 */
#include <gmock/gmock.h>

#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"

namespace PDF {
namespace {

TEST(GlyphList, GoesFromNamesToValuesAndBack) {
  // Each name must come back at its own position, which needs a sorted list without duplicates.
  // ASSERT stops at the first miss instead of reporting thousands.
  for (int i = 0; i < GlyphListSize; ++i) ASSERT_EQ(FindGlyphName(GetGlyphListName(i)), i);
  EXPECT_EQ(GetGlyphNameUnicode("Delta"), 0x2206);
  EXPECT_EQ(GetGlyphNameUnicode("a206"), 0x2770);
  EXPECT_EQ(FindGlyphName("zzz"), -1);
  EXPECT_STREQ(GetGlyphNameForUnicode(' '), "space");
  EXPECT_EQ(GetGlyphNameForUnicode(0), nullptr);
  EXPECT_EQ(GetGlyphNameForUnicode(0xFFFF), nullptr);
}

TEST(GlyphList, InterpretsNamesThatAreNotListed) {
  // "uniform" is as long as "uni" with four digits, but reading stops at the o. "uni12" is too
  // short, and ".notdef" leaves nothing before its dot.
  const std::pair<const char*, int> cases[] = {{"uni20AC", 0x20AC},  {"u0416", 0x416}, {"a.sc", 'a'},
                                               {"uni0041.alt", 'A'}, {"uni12", 0},     {"uniform", 0},
                                               {".notdef", 0},       {"g36", 0}};
  for (const auto& [name, value] : cases) EXPECT_EQ(InterpretGlyphName(name), value) << name;
}

TEST(SimpleEncoding, KnowsNamesAndCharacters) {
  // The last two rows check the fallback to StandardEncoding, for an unknown name and for null;
  // 0x81 checks the bullet that fills unused codes of WinAnsiEncoding.
  const struct {
    const char* encoding;
    unsigned char code;
    const char* name;
    int unicode;
  } cases[] = {{"WinAnsiEncoding", 0x80, "Euro", 0x20AC},
               {"WinAnsiEncoding", 0x81, "bullet", 0x2022},
               {"WinAnsiEncoding", 0xAD, "hyphen", 0xAD},
               {"MacRomanEncoding", 0xCA, "space", 0xA0},
               {"MacRomanEncoding", 0xDB, "currency", 0xA4},
               {"MacExpertEncoding", 0x56, "ff", 0xFB00},
               {"PDFDocEncoding", 0xA0, "Euro", 0x20AC},
               {"SymbolEncoding", 0x61, "alpha", 0x3B1},
               {"ZapfDingbatsEncoding", 0x34, "a20", 0x2714},
               {"Nonsense", 0x27, "quoteright", 0x2019},
               {nullptr, 0x80, "", 0}};
  for (const auto& c : cases) {
    const auto encoding = CSimpleEncoding::Create(c.encoding);
    EXPECT_STREQ(encoding->GetGlyphName(c.code), c.name);
    EXPECT_EQ(encoding->GetUnicode(c.code), c.unicode) << c.name;
  }
}

TEST(SimpleEncoding, EncodesByTheProperCodeWhereSeveralShowTheSame) {
  const CSimpleEncoding& windows = GetWinAnsiEncoding();
  EXPECT_EQ(windows.GetCode(0x2022), 0x95u);
  EXPECT_EQ(windows.GetCodeByGlyphName("bullet"), 0x95u);
  EXPECT_EQ(windows.GetCodeByGlyphName("hyphen"), 0x2Du);
  // A second choice is still found when it is the only code.
  EXPECT_EQ(windows.GetCode(0xA0), 0xA0u);
  EXPECT_EQ(windows.GetCodeByGlyphName(""), NoCode);
  EXPECT_EQ(GetMacRomanEncoding().GetCode(0xA0), 0xCAu);
  EXPECT_EQ(CEncoding::FindCode(CStandardEncoding(), 0xA0), 0x20u);
  EXPECT_EQ(CEncoding::FindCode(CSymbolEncoding(), 'A'), NoCode);
}

TEST(SimpleEncoding, TellsTheBlocksOfItsCharacters) {
  // All bits start set, to show that the call replaces them.
  CUnicodeRangeBits bits = {~0u, ~0u, ~0u, ~0u};
  CZapfDingbatsEncoding().GetUnicodeRanges(bits);
  // Arrows, enclosed digits, geometric shapes, miscellaneous symbols, dingbats.
  EXPECT_THAT(bits, testing::ElementsAre(0, 1u << 5 | 1u << 10 | 1u << 13 | 1u << 14 | 1u << 15, 0, 0));
}

}  // namespace
}  // namespace PDF
