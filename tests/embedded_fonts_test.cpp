// Pages whose text is drawn from font programs in the file.
#include <ctime>

#include "font/program/font_program.h"
#include "test_files.h"
#include "test_fonts.h"
#include "test_memory.h"
#include "test_page.h"

namespace {

// Shows a text at 100 points, so that ten units of a glyph are one pixel.
CPicture Show(const std::string& text, const std::string& program, const std::string& entries = "/Subtype/Type1",
              int flags = 32, const std::string& state = "") {
  return RenderContent(
      state + " BT /F 100 Tf (" + text + ") Tj ET 0 90 10 10 re f", "/Font<</F 6 0 R>>",
      {"<</Type/Font/BaseFont/Sample/FontDescriptor 7 0 R" + entries + ">>",
       "<</FontName/Sample/Flags " + std::to_string(flags) + "/FontFile 8 0 R>>", MakeStream(program)});
}

// Side of the square that a page of Show has in its lower left corner.
int GetSquareSize(const CPicture& page) { return page.CountPainted(5, 0, 6, 80); }

TEST(EmbeddedFonts, Type1InEveryForm) {
  const STestGlyph square = {
      "A", "0 600 hsbw 0 hmoveto 200 400 2 14 callothersubr pop hlineto 400 vlineto -400 hlineto endchar"};
  for (EType1Form form : {EType1Form::PFB, EType1Form::Binary, EType1Form::Hex, EType1Form::NoTrailer}) {
    const CPicture page = Show("A", MakeType1({square}, {.form = form, .entries = "/WeightVector [0.5 0.5] def"}));
    EXPECT_EQ(page.CountPainted(0, 0, 100, 80), 40 * 40) << int(form);
  }
}

TEST(EmbeddedFonts, EveryWayToATrueTypeGlyph) {
  CSfntTables tables = MakeTrueTypeTables(
      {"", SquareGlyph(100), SquareGlyph(200), SquareGlyph(300), SquareGlyph(400), SquareGlyph(500)});
  tables["post"] = MakePostTable({".notdef", "eacute", "Udieresis", "special", "symbol", "mac"});
  const STestSubtable mac = {1, 0, MakeFormat4({{0xE9, 5}})}, symbols = {3, 0, MakeFormat4({{0xF0E9, 4}})};
  tables["cmap"] = MakeCharacterMap({mac, symbols, {3, 1, MakeFormat4({{0xC8, 2}, {0xE9, 1}})}});
  auto show = [&](const std::string& encoding, int flags) {
    return GetSquareSize(Show("\\351", MakeSfnt(tables), "/Subtype/TrueType" + encoding, flags));
  };
  EXPECT_EQ(show("/Encoding/WinAnsiEncoding", 32), 10);
  EXPECT_EQ(show("/Encoding/MacRomanEncoding", 32), 20);
  EXPECT_EQ(show("/Encoding<</Differences[233/special]>>", 32), 30);
  EXPECT_EQ(show("/Encoding<</Differences[233/g77]>>", 32), 10);
  EXPECT_EQ(show("", 4), 40);
  tables["cmap"] = MakeCharacterMap({mac});
  EXPECT_EQ(show("", 4), 50);
  tables.erase("cmap");
  EXPECT_EQ(show("", 4), 10);
}

TEST(EmbeddedFonts, TheProgramMakesUpForWhatTheDictionaryLacks) {
  const std::string narrow = MakeType1({{"A", "0 200 hsbw 0 hmoveto 100 hlineto 100 vlineto -100 hlineto endchar"}});
  EXPECT_EQ(Show("AA", narrow).At(25, 5), Black) << "no widths";

  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(300)});
  const std::string descendant = "/Encoding/Identity-H/DescendantFonts[<</CIDSystemInfo<<>>/FontDescriptor 7 0 R>>]";
  EXPECT_EQ(GetSquareSize(Show("\\000\\001", MakeSfnt(tables), "/Subtype/Type0" + descendant)), 30) << "no subtype";

  tables.erase("glyf");
  tables.erase("loca");
  const auto set = MakeFontSet({{"A", "0 hmoveto 300 300 -300 hlineto endchar"}});
  set->GetFont(0)->encoding['A'] = set->GetSID("A");
  tables["CFF "] = WriteFontSet(*set);
  EXPECT_EQ(GetSquareSize(Show("A", MakeSfnt(tables, "OTTO"), "/Subtype/TrueType", 4)), 30) << "no encoding";
}

// A font whose "A" is a square with hints that lift it by that many pixels.
std::string MakeMovedSquare(const std::string& family, int pixels) {
  // SVTCA y; PUSHW the four points, the distance, 4; PUSHB the points; MDAP for each; SLOOP; SHPIX.
  const std::string hints =
      Words({0x00BD, 0, 1, 2, 3, pixels * 64, 4}) + "\xB3" + Words({0x0001, 0x0203}) + "\x2E\x2E\x2E\x2E\x17\x38";
  std::string glyph = SquareGlyph(200);
  glyph.replace(12, 2, Words({int(hints.size())}) + hints);
  CSfntTables tables = MakeTrueTypeTables({"", glyph});
  tables["maxp"].replace(24, 4, Words({16, 32}));  // room for the stack and the hints
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 1}})}});
  tables["name"] = Words({0, 1, 18, 1, 0, 0, 1, int(family.size()), 0}) + family;
  return MakeSfnt(tables);
}

TEST(EmbeddedFonts, StrokesThatHintsPutInPlaceGetThereInOutlinesToo) {
  const CPicture page = Show("A", MakeMovedSquare("MingLiU", 500), "/Subtype/TrueType", 32, "2 Tr");
  EXPECT_EQ(page.At(10, 10), White);
  EXPECT_EQ(page.At(10, 60), Black);
}

TEST(EmbeddedFonts, HintsThatThrowAGlyphAwayAreNotFollowed) {
  EXPECT_EQ(Show("A", MakeMovedSquare("Sample", 400), "/Subtype/TrueType").At(10, 10), Black);
}

TEST(EmbeddedFonts, WhatACutProgramHasLostComesFromASubstitute) {
  const std::string square = "0 600 hsbw 0 hmoveto 400 hlineto 400 vlineto -400 hlineto endchar";
  const std::string filler = "0 600 hsbw 0 hmoveto " + Repeated("1 hlineto ", 200) + "endchar";
  const std::string whole = MakeType1({{"A", square}, {"B", filler}}, {.form = EType1Form::NoTrailer});
  const std::string cut = whole.substr(0, whole.size() - 400);
  EXPECT_EQ(Show("A", cut).CountPainted(0, 0, 100, 80), 40 * 40);
  EXPECT_GT(Show("B", cut).CountPainted(0, 0, 100, 80), 500);
  EXPECT_EQ(Show("C", whole).CountPainted(0, 0, 100, 80), 0);

  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(400), SquareGlyph(100), CompositeGlyph({2})});
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 1}, {'H', 2}, {'I', 3}})}});
  const auto show = [&](const char* text) {
    return Show(text, MakeSfnt(tables), "/Subtype/TrueType/Encoding/WinAnsiEncoding").CountPainted(0, 0, 100, 80);
  };
  EXPECT_EQ(show("H"), 10 * 10);
  tables["glyf"].resize(SquareGlyph(400).size() + 15);
  EXPECT_EQ(show("A"), 40 * 40);
  for (const char* lost : {"H", "I"}) EXPECT_GT(show(lost), 400) << lost;
}

// Subroutines of which each calls the next one a hundred times.
std::vector<std::string> MakeFanOut(int first, const std::string& last) {
  std::vector<std::string> subrs;
  for (int i = 1; i < 9; ++i) subrs.push_back(Repeated(std::to_string(first + i) + " callsubr ", 100) + "return");
  subrs.push_back(last + " return");
  return subrs;
}

std::vector<STestGlyph> MakeAlphabet(const std::string& program) {
  std::vector<STestGlyph> glyphs;
  for (char letter = 'A'; letter <= 'Z'; ++letter) glyphs.push_back({{letter}, program});
  return glyphs;
}

// Each glyph is made of that many copies of its neighbour.
std::string MakeCompositeChain(int length, int step, int copies) {
  std::vector<std::string> glyphs(length, SquareGlyph(100));
  for (int i = 2; i < length - 1; ++i) glyphs[i] = CompositeGlyph(std::vector<int>(copies, i + step));
  CSfntTables tables = MakeTrueTypeTables(glyphs);
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 2}, {'B', length - 2}})}});
  return MakeSfnt(tables);
}

constexpr int Seconds = IsSanitized ? 40 : 4;  // of the processor

TEST(EmbeddedFonts, SlowHostileProgramsCostOnlyThemselves) {
  const std::string programs[] = {
      MakeType1(MakeAlphabet("0 0 hsbw 4 callsubr"), {.subrs = {"4 callsubr"}}),
      MakeType1(MakeAlphabet("0 0 hsbw 4 callsubr"), {.subrs = MakeFanOut(4, "")}),
      MakeType1(MakeAlphabet("0 0 hsbw 4 callsubr"), {.subrs = MakeFanOut(4, "1 hlineto")}),
      MakeType1(MakeAlphabet("0 0 hsbw 0 0 0 65 65 seac")),
      MakeType1({}, {.entries = std::string(1'000'000, '{')}),
      MakeType1({}, {.entries = Repeated("2000000000 array exch 1 index exch 0 exch put ", 10'000)}),
      MakeType1({}, {.entries = "1 array " + Repeated("1 array exch 1 index exch 0 exch put ", 100'000) + "pop"}),
      MakeType1({}, {.entries = "/all [" + Repeated("1 ", 5'000'000) + "] def"}),
      MakeType1({}, {.entries = "/self currentdict def 1 array dup dup 0 exch put pop"}),
      WriteFontSet(*MakeFontSet(MakeAlphabet("-107 callsubr"), {"-107 callsubr"})),
      WriteFontSet(*MakeFontSet(MakeAlphabet("-107 callsubr"), MakeFanOut(-107, ""))),
      WriteFontSet(*MakeFontSet(MakeAlphabet("0 0 65 65 endchar"))),
      Words({0x0100, 0x0401, 1000}) + std::string(1002, '\1') + Words({1000}) + std::string(1002, '\1') + Words({0, 0}),
      Words({0x0100, 0x0404, 2, 0x0400, 0, 0x01FF, -1, -1, -1, -1}),
      MakeCompositeChain(65000, 1, 1),
      MakeCompositeChain(65000, -1, 1),
      MakeCompositeChain(60, -1, 2),
      "ttcf" + Words({1, 0, 0x7FFF, -1}),
  };
  for (const std::string& program : programs) {
    const std::clock_t start = std::clock();
    EXPECT_THAT(
        Show("ABCDEFGHIJKLMNOPQRSTUVWXYZ", program, "/Subtype/Type1/FirstChar 0/Widths[]/Encoding/WinAnsiEncoding")
            .At(5, 95),
        IsColor(Black));
    EXPECT_LT(std::clock() - start, Seconds * CLOCKS_PER_SEC) << &program - programs;
  }
}

TEST(EmbeddedFonts, SlowOutlinesOfAllGlyphsShareOneBudget) {
  for (const std::string& file : {MakeType1(MakeAlphabet("0 0 hsbw 4 callsubr"), {.subrs = MakeFanOut(4, "")}),
                                  WriteFontSet(*MakeFontSet(MakeAlphabet("-107 callsubr"), MakeFanOut(-107, "")))}) {
    const auto program = PDF::CFontProgram::Create(ToFontData(file), nullptr, false);
    ASSERT_TRUE(program);
    const std::clock_t start = std::clock();
    program->GetOutline(1, false);
    const std::clock_t first = std::clock() - start;
    for (int glyph = 2; glyph < program->GetGlyphCount(); ++glyph) EXPECT_FALSE(program->GetOutline(glyph, false));
    EXPECT_LT(std::clock() - start, 5 * first);
  }
}

TEST(EmbeddedFonts, UnusualButSoundOnesShowTheirText) {
  for (const char* name : {"tests/fonts/type1_of_4000_glyphs.pdf", "tests/fonts/cid_font_with_descendants.pdf"}) {
    CTestConverter converter;
    ASSERT_TRUE(VorluxOpenA(converter, ProjectFile(name).c_str(), nullptr));
    EXPECT_GT(converter.Render().CountPainted(), 100) << name;
  }
}

}  // namespace
