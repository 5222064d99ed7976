/*
 * Checks that CFF fonts survive writing, reading, damage and conversion. Most tests build a small
 * set from glyph programs in text form, write it to a string and compare what DrawGlyph makes of
 * it: the width, a colon and the outline's points, or "refused". Others look at the parser's
 * error, the dictionaries read back or the text of a dump.
 */
#include "font/cff/cff.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include <gmock/gmock.h>

#include "font/cff/char_string_generator.h"
#include "font/cff/static_font.h"
#include "font/cff/type2_parser.h"
#include "font/type1/pfb.h"
#include "font/type1/pfm.h"
#include "test_files.h"
#include "test_fonts.h"

namespace {

using CFF::CCharStringGenerator;

// The operands of hlineto alternate between horizontal and vertical, so this goes 100 right, then
// 100 up. The program states no width, so the 500 expected below comes from the font.
const STestGlyph Triangle = {"A", "10 20 rmoveto 100 100 hlineto endchar"};
constexpr const char* TrianglePoints = "500: 10,20 110,20 110,120";

// Every kind of segment, a width, hints with a mask (the byte of the 0), a subroutine, and an accented character.
const std::vector<STestGlyph> Glyphs = {
    Triangle,
    {"curves",
     "200 0 9 hstem 0 9 hintmask 0 5 vmoveto 1 2 3 4 5 hhcurveto 1 2 3 4 5 vvcurveto 1 2 3 4 5 6 7 8 9 "
     "hvcurveto 1 2 3 4 5 6 7 8 rcurveline 1 2 3 4 5 6 7 8 rlinecurve -107 callsubr endchar"},
    {"flexes",
     "1 hmoveto 9 8 7 6 5 4 3 hflex 1 2 3 4 5 6 7 8 9 hflex1 9 2 9 4 9 6 9 8 9 1 2 flex1 "
     "1 2 3 4 5 6 7 8 9 1 2 3 40 flex endchar"},
    {"grave", "5 hmoveto 7 7 vlineto endchar"},
    {"Agrave", "50 30 200 65 193 endchar"}};
// Type 2 programs add a bias to subroutine numbers, 107 for a small INDEX, so "-107 callsubr"
// reaches entry 0.
const std::vector<std::string> Subrs = {"-90 -9 rlineto return"};

TEST(CFF, NumbersTakeTheirShortestForm) {
  // One byte holds -107 to 107 as value + 139, and two bytes reach 1131 = 3 * 256 + 255 + 108.
  // Dictionary reals are nibbles: E2 A2 5F reads minus, 2, point, 2, 5, end. Type 2 fractions are
  // 16.16, and 40000 is clamped to 32767. Type 1 has no fractions, so 0.25 becomes 8000 32000 div.
  const struct {
    CCharStringGenerator::EMode mode;
    double value;
    std::vector<int> bytes;
  } cases[] = {
      {CCharStringGenerator::Dict, 107, {246}},
      {CCharStringGenerator::Dict, 1131, {250, 255}},
      {CCharStringGenerator::Dict, -108, {251, 0}},
      {CCharStringGenerator::Dict, 1132, {28, 4, 108}},
      {CCharStringGenerator::Dict, 32768, {29, 0, 0, 128, 0}},
      {CCharStringGenerator::Dict, -2.25, {30, 0xE2, 0xA2, 0x5F}},
      {CCharStringGenerator::Dict, 100000.5, {30, 0x10, 0x00, 0x00, 0xA5, 0xFF}},
      {CCharStringGenerator::Type2, 1.5, {255, 0, 1, 128, 0}},
      {CCharStringGenerator::Type2, 2.0000000001, {141}},
      {CCharStringGenerator::Type2, 40000, {28, 127, 255}},
      {CCharStringGenerator::Type1, 2000, {255, 0, 0, 7, 208}},
      {CCharStringGenerator::Type1, 0.25, {255, 0, 0, 31, 64, 255, 0, 0, 125, 0, 12, 12}},
  };
  for (const auto& [mode, value, bytes] : cases) {
    CFF::CData output;
    CCharStringGenerator generator(output, mode);
    generator.PutReal(value);
    generator.Finish();
    EXPECT_THAT(output.GetBytes(), testing::ElementsAreArray(bytes)) << value;
  }
}

TEST(CFF, WhatIsWrittenIsReadAgain) {
  std::vector<STestGlyph> glyphs;
  for (int i = 1; i < 300; ++i) glyphs.push_back({"g" + std::to_string(i), Triangle.program});
  const auto set = MakeFontSet(glyphs, Subrs);
  CFF::CDictionary& font = *set->GetFont(0);
  // Codes are listed in glyph order, and glyph 299 has more glyphs before it than there are codes;
  // g1 has two codes. Both cases need the supplement of the encoding.
  font.encoding[65] = set->GetSID("g299");
  font.encoding[66] = font.encoding[67] = set->GetSID("g1");
  font.FontMatrix[0] = font.FontMatrix[3] = 1.0 / 2048;
  font.hasFontMatrix = true;
  font.Notice = set->GetSID("A notice");
  // The file stores differences, here -15 15 485 15, which reading has to add up again.
  for (double value : {-15, 0, 485, 500}) font.BlueValues.Add(value);
  const std::string file = WriteFontSet(*set);

  CFF::CCFF copy;
  ASSERT_TRUE(copy.Read(ToFontData(file), true));
  EXPECT_FALSE(copy.repaired);
  const CFF::CDictionary& read = *copy.GetFont(0);
  EXPECT_STREQ(copy.GetString(read.encoding[65]), "g299");
  EXPECT_STREQ(copy.GetString(read.encoding[67]), "g1");
  EXPECT_STREQ(copy.GetString(read.Notice), "A notice");
  EXPECT_DOUBLE_EQ(read.FontMatrix[3], 1.0 / 2048);
  EXPECT_EQ(read.BlueValues[2], 485);
  // Equal bytes show that reading lost nothing that the writer would put out.
  EXPECT_EQ(WriteFontSet(copy), file);
}

TEST(CFF, AHeaderMayBeLonger) {
  const auto set = MakeFontSet({Triangle});
  // This byte is the header size: the Name INDEX now starts at 200 instead of 4, and readers have
  // to go by the field.
  set->header[2] = 200;
  EXPECT_EQ(DrawGlyph(WriteFontSet(*set), 1), TrianglePoints);
}

// FreeType reads the glyphs before and after, so our interpreters have to agree with it.
TEST(CFF, GlyphsKeepTheirShapeOnTheWayToType1AndBack) {
  const auto set = MakeFontSet(Glyphs, Subrs);
  PFB::CPFB type1;
  PFM::CPFM metrics;
  ASSERT_TRUE(set->GetFont(0)->ConvertToType1(type1, metrics));
  CFF::CCFF back;
  ASSERT_TRUE(back.CreateFromType1(type1));
  for (int glyph = 1; glyph <= int(Glyphs.size()); ++glyph) {
    const std::string points = DrawGlyph(WriteFontSet(*set), glyph);
    // "refused" and an empty outline have no comma, so two failures cannot pass as equal shapes.
    EXPECT_THAT(points, testing::HasSubstr(","));
    EXPECT_EQ(DrawGlyph(WriteFontSet(back), glyph), points) << glyph;
  }
}

TEST(CFF, TheDumpHasAbsoluteCoordinates) {
  // The 300 is a width, as rmoveto takes only two operands. The line runs from x = 100 by 50,
  // which the dump shows as 150.
  const auto set = MakeFontSet({{"A", "300 100 0 rmoveto 50 0 rlineto endchar"}});
  char text[4096] = {};
  FILE* file = fmemopen(text, sizeof(text), "w");
  EXPECT_TRUE(set->GetFont(0)->Dump(file));
  // Closing flushes the stream into `text`, so it comes before the checks.
  fclose(file);
  EXPECT_THAT(text, testing::HasSubstr("UnderlineThickness:   50.000\n"));
  EXPECT_THAT(text, testing::EndsWith("hmoveto    100.000\nhlineto    150.000\nclosepath\nendchar\n"));
}

TEST(CFF, CIDKeyedFontsHaveNoAccentedCharacters) {
  const auto set = MakeFontSet(Glyphs, Subrs);
  const std::string curves = DrawGlyph(WriteFontSet(*set), 2);
  set->ConvertToCIDKeyed();
  const std::string file = WriteFontSet(*set);
  EXPECT_TRUE(OpenFontProgram(file)->IsCIDKeyed());
  EXPECT_EQ(DrawGlyph(file, 2), curves);
  // Glyph 5 names its parts by the standard codes 65 (A) and 193 (grave), which a CID-keyed font
  // cannot resolve, so the outlines are merged. The accent starts at 5,0 and is moved by 30,200 to
  // 35,200.
  EXPECT_EQ(DrawGlyph(file, 5), "150: 10,20 110,20 110,120 35,200 35,207 42,207");
}

TEST(CFF, ErrorsOfGlyphPrograms) {
  // With one subroutine -106 means entry 1, which doesn't exist, while -107 calls entry 0, which
  // calls itself without end. The stack holds 48 numbers, so the 49th overflows. 257 stems need a
  // mask of 33 bytes, hence the 33 zeros. An unknown operator is no error.
  const std::pair<std::string, int> cases[] = {
      {"-106 callsubr", CFF::CType2Parser::BadSubr},
      {"callsubr", CFF::CType2Parser::StackUnderflow},
      {Repeated("1 ", 49), CFF::CType2Parser::StackOverflow},
      {"0 9 hstem hintmask", CFF::CType2Parser::EndOfData},
      {Repeated("0 9 hstem ", 257) + "hintmask " + Repeated("0 ", 33), CFF::CType2Parser::TooComplex},
      {"-107 callsubr", CFF::CType2Parser::TooComplex},
      {"1 2 3 unknown endchar", CFF::CType2Parser::None},
  };
  for (const auto& [program, error] : cases) {
    const auto set = MakeFontSet({Triangle, {"B", program}}, {"-107 callsubr"});
    CFF::CType2Parser parser(set->GetFont(0));
    parser.ParseGlyph(2);
    EXPECT_EQ(parser.GetError(), error) << program;
    // A broken program must not cost the other glyph its outline.
    EXPECT_EQ(DrawGlyph(WriteFontSet(*set), 1), TrianglePoints) << program;
  }
}

TEST(CFF, HintMasksCountForEachStem) {
  // 96 stems take a mask of 12 bytes. The glyph calls entry 1 ten times, that calls entry 0 a
  // hundred times, and each of those has 500 masks: 500,000 masks, or 48 million stems, from a
  // very short program. The limit therefore has to count stems, not just operators.
  const std::vector<std::string> subrs = {Repeated("hintmask " + Repeated("0 ", 12), 500),
                                          Repeated("-107 callsubr ", 100)};
  const auto set = MakeFontSet({{"A", Repeated("0 9 hstem ", 96) + Repeated("-106 callsubr ", 10)}}, subrs);
  CFF::CType2Parser parser(set->GetFont(0));
  parser.ParseGlyph(1);
  EXPECT_EQ(parser.GetError(), CFF::CType2Parser::TooComplex);
}

TEST(CFF, DamageCostsOnlyWhatItHits) {
  const auto set = MakeFontSet({Triangle, {"B", Triangle.program}, {"C", Triangle.program}});
  const std::string whole = WriteFontSet(*set);
  const CFF::CDictionary& font = *set->GetFont(0);
  auto change = [&](size_t offset, char byte) { return std::string(whole).replace(offset, 1, 1, byte); };
  // The offsets of the CharStrings INDEX follow its count and offset size and take one byte each
  // here, so +3 is the first and +6 the end of glyph 2.
  const std::string saved[] = {
      change(font.EncodingOffset, 9),
      change(font.PrivateOffset, 25),              // no operand and no operator
      change(font.PrivateOffset, 5),               // an operator without its operands
      change(font.CharStringsOffset + 6, '\xFF'),  // the third glyph ends beyond the file
      whole.substr(0, whole.size() - 1),
      whole.substr(0, font.PrivateOffset - 3),
  };
  // Widths are left out of the comparison, because their defaults are in the Private DICT that
  // some of these cases damage.
  for (const std::string& file : saved)
    EXPECT_THAT(DrawGlyph(file, 1), testing::EndsWith(": 10,20 110,20 110,120")) << &file - saved;
  // Unlike a bad encoding, a charset of unknown format makes the font unusable. So does an offset
  // size of 9 in the next line, where only 1 to 4 are valid.
  EXPECT_EQ(DrawGlyph(change(font.charsetOffset, 9), 1), "refused");
  EXPECT_EQ(DrawGlyph(change(font.CharStringsOffset + 2, 9), 1), "refused");

  // Without their subroutine the glyphs are worth less than those of a substitute.
  const auto calling = MakeFontSet({{"A", "-107 callsubr"}, {"B", "-107 callsubr"}}, {Triangle.program});
  const std::string file = WriteFontSet(*calling);
  EXPECT_EQ(DrawGlyph(file, 1), TrianglePoints);
  // The cut takes away the Private DICT and the subroutines, which both glyphs consist of.
  EXPECT_EQ(DrawGlyph(file.substr(0, calling->GetFont(0)->PrivateOffset), 1), "refused");
}

TEST(CFF, StaticFontsAreFittedToTheWidths) {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(290)});
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 1}})}});
  const FONT::CFontData data = ToFontData(MakeSfnt(tables));
  FT_Library library;
  FT_Face face;
  ASSERT_FALSE(FT_Init_FreeType(&library));
  ASSERT_FALSE(FT_New_Memory_Face(library, data.GetData(), FT_Long(data.GetSize()), 0, &face));
  // Entry by entry, with the square 600 wide by nature: 0.3 squeezes it to half, so x = 10 and 300
  // become 5 and 150. 0.7 leaves its shape and centres it, 50 further right. U+4E00 is not in the
  // face and stays empty at its width of 250. Entry 4 has neither character nor width and gets
  // 500; entry 5 has no width and keeps 600.
  const uint32_t unicodes[] = {0, 'A', 'A', 0x4E00, 0, 'A'};
  const double widths[] = {0, 0.3, 0.7, 0.25};
  const auto set = CFF::CreateStaticFont(face, "Fitted", unicodes, widths);
  EXPECT_FALSE(CFF::CreateStaticFont(face, "Empty", {}, {}));
  // Closed before the set is written, so the set must not depend on the face any more.
  FT_Done_FreeType(library);

  const std::string file = WriteFontSet(*set);
  EXPECT_EQ(DrawGlyph(file, 1), "300: 5,0 5,290 150,290 150,0");
  EXPECT_EQ(DrawGlyph(file, 2), "700: 60,0 60,290 350,290 350,0");
  EXPECT_EQ(DrawGlyph(file, 3), "250:");
  EXPECT_EQ(DrawGlyph(file, 4), "500:");
  EXPECT_EQ(DrawGlyph(file, 5), "600: 10,0 10,290 300,290 300,0");
  const auto program = OpenFontProgram(file);
  // A glyph with a character is named after it even if it is empty; one without is named after its
  // number.
  EXPECT_STREQ(program->GetGlyphNames()[3], "uni4E00");
  EXPECT_STREQ(program->GetGlyphNames()[4], "cid00004");
}

TEST(CFF, TheDumpOfACIDKeyedFontHasItsDictionariesAndCurves) {
  const auto set = MakeFontSet(Glyphs, Subrs);
  set->ConvertToCIDKeyed();
  const CTestFolder folder;
  ASSERT_TRUE(set->GetFont(0)->Dump(folder.Path("dump").c_str()));
  EXPECT_THAT(folder.Read("dump"), testing::ContainsRegex("Ordering: *Identity.*Begin FD.*End FD"));
  // No glyph program here uses this operator itself: the dump turns the shorter curve forms into
  // it.
  EXPECT_THAT(folder.Read("dump"), testing::HasSubstr("rrcurveto"));
}

}  // namespace
