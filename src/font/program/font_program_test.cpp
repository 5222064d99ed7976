/*
 * Checks that the different kinds of font programs, opened through the same interface, give the
 * same answers for the same glyphs. The fonts are built in memory from short charstrings and
 * tables, so each expected number can be worked out from the test itself. Outlines are compared as
 * text made by Describe. The tests cover detection, metrics, the ways from codes to glyphs,
 * damaged glyphs and finally random changes to the bytes.
 */
#include "font/program/font_program.h"

#include <gmock/gmock.h>

#include <random>

#include "bse/stream/memory_stream.h"
#include "font/cmap/range_array.h"
#include "font/cmap/to_unicode.h"
#include "font/encoding/simple_encoding.h"
#include "font/program/outline.h"
#include "test_fonts.h"

namespace {

using PDF::NoGlyph;
using testing::DoubleEq;
using testing::ElementsAre;

// The first glyph has a side bearing of 10 and a width of 400, so its square runs from 10,20 to
// 110,120. The second puts two copies of code 65, "A", together; the accent's side bearing of 10
// cancels out and leaves an offset of 200,300.
const std::vector<STestGlyph> Type1Glyphs = {
    {"A", "10 400 hsbw 0 100 vstem 20 vmoveto 100 hlineto 100 vlineto closepath endchar"},
    {"uni0042", "10 700 hsbw 10 200 300 65 65 seac"}};
// The same two shapes as Type 2 charstrings. The surplus first number is the width less the font's
// nominal width: 300 and 600 stand for the 400 and 700 expected below, which takes a nominal width
// of 100. An endchar with four more arguments composes two glyphs.
const std::vector<STestGlyph> Type2Glyphs = {{"A", "300 10 100 vstem 10 20 rmoveto 100 100 hlineto endchar"},
                                             {"uni0042", "600 200 300 65 65 endchar"}};

// Glyph 0 is empty, 1 is a square and 2 is a composite of glyph 1, so glyph numbers from 3 on lie
// beyond the font. Without subtables or names the helper adds no table for them here.
std::string MakeTrueType(const std::vector<STestSubtable>& subtables, const std::vector<std::string>& names = {}) {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(100), CompositeGlyph({1})});
  if (!subtables.empty()) tables["cmap"] = MakeCharacterMap(subtables);
  if (!names.empty()) tables["post"] = MakePostTable(names);
  return MakeSfnt(tables);
}

// The file has no table but the CFF one, so the tests that use it also show that the outlines do
// without the others.
std::string MakeOpenType(const std::string& version) {
  return MakeSfnt({{"CFF ", WriteFontSet(*MakeFontSet(Type2Glyphs))}}, version);
}

// A compound lists its parts with their offsets. A path gives a letter for each point, M for move,
// L for line, Q and C for curves, then "|" if the point belongs to a vertical stem and "Z" if it
// closes the contour.
std::string Describe(const PDF::CFontProgram::COutline* outline) {
  if (!outline) return "none";
  std::ostringstream out;
  if (outline->kind == PDF::CFontProgram::COutline::Compound) {
    for (const auto& part : static_cast<const PDF::CFontProgram::CCompound*>(outline)->components)
      out << "glyph " << part.glyph << " at " << part.matrix[4] << "," << part.matrix[5] << " ";
    return out.str();
  }
  for (const auto& point : static_cast<const PDF::CFontProgram::CPath*>(outline)->points)
    out << "MLQC"[point.kind & 3] << point.x << "," << point.y << (point.vstem < 0 ? "" : "|")
        << (point.kind & PDF::CFontProgram::CPath::Close ? "Z" : " ");
  return out.str();
}

// The pattern of the file name reveals which class was chosen. "OTTO" is enough for OpenType even
// with TrueType outlines, and a CFF table is enough even with the version number of TrueType.
TEST(FontProgram, TheFirstBytesTellTheKind) {
  const CSfntTables trueType = MakeTrueTypeTables({"", SquareGlyph(100)});
  const std::pair<std::string, std::string> cases[] = {
      {MakeType1(Type1Glyphs), "fnt%d.pfb"},      {WriteFontSet(*MakeFontSet(Type2Glyphs)), "fnt%d.cff"},
      {MakeSfnt(trueType), "fnt%d.ttf"},          {MakeSfnt(trueType, "true"), "fnt%d.ttf"},
      {MakeSfnt(trueType, "OTTO"), "fnt%d.otf"},  {MakeOpenType("OTTO"), "fnt%d.otf"},
      {MakeOpenType(Words({1, 0})), "fnt%d.otf"},
  };
  for (const auto& [file, pattern] : cases) {
    const auto program = OpenFontProgram(file);
    ASSERT_TRUE(program) << pattern;
    EXPECT_EQ(program->GetFileNamePattern(), pattern);
    // All fonts have a glyph 1 that starts at x = 10 and is 100 wide, hence the edge at 110.
    EXPECT_THAT(DrawGlyph(file, 1), testing::HasSubstr("110,")) << pattern;
    BSE::CObjectPtr<BSE::CMemoryStream> stream = new BSE::CMemoryStream;
    ASSERT_TRUE(program->Write(stream));
    // A program that is written and opened again must draw the glyph as before.
    EXPECT_EQ(DrawGlyph(ToString(FONT::CFontData::Read(stream).GetBytes()), 1), DrawGlyph(file, 1)) << pattern;
  }
  // No bytes, a bare CFF header and a foreign signature all have to end in null. The header
  // contains a zero byte, so its length is given.
  for (const std::string& file : {std::string(), std::string("\1\0\3\1", 4), std::string("wOFF....")})
    EXPECT_FALSE(OpenFontProgram(file));
}

TEST(FontProgram, ProgramsWithGlyphNamesAnswerAlike) {
  for (const std::string& file :
       {MakeType1(Type1Glyphs), WriteFontSet(*MakeFontSet(Type2Glyphs)), MakeOpenType("OTTO")}) {
    const auto program = OpenFontProgram(file);
    // "B" isn't a name in the font, but "uni0042" stands for the same character, so the guess
    // finds glyph 2. The empty name, "C" and null find nothing.
    const char* const names[] = {".notdef", "", "A", "B", "C", nullptr};
    EXPECT_THAT(program->GuessCodeToGlyphMap(6, false, names), ElementsAre(0, NoGlyph, 1, 2, NoGlyph, NoGlyph));
    EXPECT_THAT(program->GetWidths(), ElementsAre(testing::_, DoubleEq(400), DoubleEq(700)));
    EXPECT_EQ(Describe(program->GetOutline(0, true)), "none");
    EXPECT_EQ(Describe(program->GetOutline(1, true)), "M10,20| L110,20| L110,120|Z");
    EXPECT_EQ(Describe(program->GetOutline(2, true)), "glyph 1 at 0,0 glyph 1 at 200,300 ");
    // Glyph 3 is one past the end; asking for it must be harmless.
    EXPECT_EQ(Describe(program->GetOutline(3, true)), "none");
    EXPECT_TRUE(program->HasGlyphOutline(2));
  }
}

// Glyph 0 is the .notdef that the helper adds. Glyph 2 calls a subroutine that doesn't exist and
// counts as damaged, while a division (20 / 2 = 10) and a glyph without a path are in order.
TEST(FontProgram, CFFGlyphsThatBreakOffAreDamaged) {
  const auto program = OpenFontProgram(WriteFontSet(*MakeFontSet({Type2Glyphs[0],
                                                                  {"breaks off", "10 20 rmoveto 5 callsubr"},
                                                                  {"calculates", "20 2 div 20 rmoveto endchar"},
                                                                  {"blank", "endchar"}})));
  std::vector<bool> areDamaged;
  for (int glyph = 0; glyph < 5; ++glyph) areDamaged.push_back(program->IsGlyphDamaged(glyph));
  EXPECT_THAT(areDamaged, ElementsAre(false, false, true, false, false));
}

TEST(FontProgram, MetricsForDescriptors) {
  const auto type1 = OpenFontProgram(MakeType1(Type1Glyphs));
  EXPECT_EQ(type1->GetAscent(), 710);
  EXPECT_EQ(type1->GetDescent(), -200);
  // 32 and 251 are the codes of space and germandbls, the first and last in StandardEncoding. The
  // font has neither glyph: the names in the encoding count, not the glyphs.
  EXPECT_EQ(type1->GetFirstChar(), 32);
  EXPECT_EQ(type1->GetLastChar(), 251);
  EXPECT_DOUBLE_EQ(type1->GetMaxWidth(), 700);

  const auto symbols = OpenFontProgram(MakeTrueType({{3, 0, MakeFormat4({{0xF041, 1}})}}, {".notdef", "A"}));
  // 4 is the flag for symbolic fonts, as the character map is one of symbols. The font below with
  // a Unicode map gets 32, nonsymbolic.
  EXPECT_EQ(symbols->GetFlags(), 4u);
  EXPECT_EQ(symbols->GetAscent(), 800);
  // 0xF041 is the code 0x41 in the page of symbols at 0xF000, which is "A", as the glyph's name
  // also says.
  EXPECT_THAT(symbols->GetUnicodes(), ElementsAre(0, 'A', 0));
  EXPECT_THAT(symbols->GetGlyphToCIDMap(), ElementsAre(NoGlyph, 'A', NoGlyph));

  const auto text = OpenFontProgram(MakeTrueType({{3, 1, MakeFormat4({{0x05D0, 1}, {0x4E00, 2}})}}));
  EXPECT_EQ(text->GetFlags(), 32u);
  uint32_t codePages[2];
  ASSERT_TRUE(text->GetCodePageRanges(codePages));
  // Bit 5 is Hebrew, because of 0x05D0. Bits 17 to 20 are the Japanese, Chinese and Korean code
  // pages, because of the ideograph 0x4E00.
  EXPECT_EQ(codePages[0], 0x001E0020u);
}

TEST(FontProgram, CIDKeyedCFF) {
  const auto set = MakeFontSet({Type2Glyphs[0], {"B", "endchar"}});
  set->ConvertToCIDKeyed();
  CFF::CDictionary& font = *set->GetFont(0);
  // Glyph 1 gets CID 4 and glyph 2 gets CID 2. Codes therefore run to 4, which makes five, and 1
  // and 3 have no glyph.
  font.charset = {0, 4, 2};
  font.FDArray.push_back(font.FDArray[0]);
  // Glyph 2 uses this second dictionary, whose matrix is half the usual 0.001, so its width of 500
  // shrinks to 250.
  font.FDArray[1].FontMatrix[0] = 0.0005;
  font.FDArray[1].hasFontMatrix = true;
  font.FDSelect = {0, 0, 1};
  const auto program = OpenFontProgram(WriteFontSet(*set));
  EXPECT_EQ(program->GetCodeCount(false), 5);
  EXPECT_THAT(program->GetCodeToGlyphMap(5, true, nullptr), ElementsAre(0, NoGlyph, 2, NoGlyph, 1));
  EXPECT_THAT(program->GetWidths(), ElementsAre(DoubleEq(500), DoubleEq(400), DoubleEq(250)));
  EXPECT_FALSE(program->GetEncoding());
}

// The code 0xE9 is "eacute" in WinAnsiEncoding; that character is 0x8E on the Macintosh. Glyph 1 is the right one.
TEST(FontProgram, CodesOfTrueTypeFonts) {
  // The Macintosh map has a trap: by name the code leads to 0x8E and glyph 1, but taken directly
  // 0xE9 leads to glyph 2.
  const STestSubtable unicode = {3, 1, MakeFormat4({{0xE9, 1}})}, mac = {1, 0, MakeFormat4({{0x8E, 1}, {0xE9, 2}})};
  const struct {
    const char* what;
    std::string file;
    bool symbolic;
    // Cases that give no number expect glyph 1.
    int glyph = 1;
  } cases[] = {
      {"Unicode first", MakeTrueType({{1, 0, MakeFormat4({{0x8E, 2}})}, unicode}), false},
      {"Macintosh by name", MakeTrueType({mac}), false},
      {"Macintosh by code", MakeTrueType({mac, unicode}), true, 2},
      {"Unicode platform", MakeTrueType({{0, 3, unicode.data}}), false},
      {"symbols first", MakeTrueType({mac, {3, 0, MakeFormat4({{0xF0E9, 1}})}}), true},
      {"symbols in a low page", MakeTrueType({{3, 0, unicode.data}}), true},
      {"symbols, said to be none", MakeTrueType({{3, 0, MakeFormat4({{0xF0E9, 1}})}}), false},
      {"missing among the characters", MakeTrueType({{3, 0, MakeFormat4({{0xF0E9, 1}})}, {3, 1, MakeFormat4({})}}),
       false},
      {"missing among the symbols", MakeTrueType({{3, 0, MakeFormat4({})}, unicode}), true},
      {"names alone", MakeTrueType({}, {".notdef", "eacute", "eacute"}), false},
      {"characters in the page of symbols", MakeTrueType({{3, 1, MakeFormat4({{0xF0E9, 1}})}}), false},
      {"another code page", MakeTrueType({{3, 2, unicode.data}}), false},
      {"beyond the font", MakeTrueType({{3, 1, MakeFormat4({{0xE9, 3}})}}), false, NoGlyph},
  };
  // The cases vary which maps exist and whether the font is said to be symbolic, and look at the
  // single code 0xE9. In the page of symbols that code is 0xF0E9. The last case maps it to glyph 3
  // of a font with three glyphs, which must give NoGlyph and not a number out of range.
  for (const auto& [what, file, symbolic, glyph] : cases)
    EXPECT_EQ(
        OpenFontProgram(file)->GuessCodeToGlyphMap(256, symbolic, PDF::GetWinAnsiEncoding().GetGlyphNames())[0xE9],
        glyph)
        << what;

  // WinAnsiEncoding has no name for code 1, so the glyph can be found only by using the code
  // directly in the Macintosh map.
  const auto subset = OpenFontProgram(MakeTrueType({{1, 0, MakeFormat4({{1, 2}})}}));
  EXPECT_EQ(subset->GuessCodeToGlyphMap(256, false, PDF::GetWinAnsiEncoding().GetGlyphNames())[1], 2);

  const uint32_t characters[] = {0x8C48, 0xF900, 'x'};  // the second is another form of the first
  const auto program = OpenFontProgram(MakeTrueType({{3, 1, MakeFormat4({{0x8C48, 2}})}}));
  EXPECT_THAT(program->GetGlyphMap(3, characters), ElementsAre(2, 2, NoGlyph));
}

TEST(FontProgram, MadeUpNamesLeadToTheCharactersOfTheirCodes) {
  constexpr int Alpha = 0x3B1, Beta = 0x3B2;
  std::vector<const char*> names(256, "");
  names['a'] = "g5167";
  names['b'] = "g5168";
  const auto characterOf = [](int code) -> uint32_t { return code == 'a' ? Alpha : code == 'b' ? Beta : 0; };
  // The maps send the codes to glyph 1 and the Greek characters to glyph 2, so the result shows
  // which way was taken. The third map lacks Beta, and that alone turns the result from 2 to 1.
  const struct {
    const char* what;
    STestSubtable map;
    bool symbolic;
    int glyph;
  } cases[] = {
      {"characters", {3, 1, MakeFormat4({{'a', 1}, {'b', 1}, {Alpha, 2}, {Beta, 2}})}, false, 2},
      {"said to be codes", {3, 1, MakeFormat4({{'a', 1}, {'b', 1}, {Alpha, 2}, {Beta, 2}})}, true, 2},
      {"codes in the place of characters", {3, 1, MakeFormat4({{'a', 1}, {'b', 1}, {Alpha, 2}})}, false, 1},
      {"codes", {3, 0, MakeFormat4({{'a', 1}, {'b', 1}, {Alpha, 2}, {Beta, 2}})}, true, 1},
  };
  for (const auto& [what, map, symbolic, glyph] : cases)
    EXPECT_EQ(OpenFontProgram(MakeTrueType({map}))->GuessCodeToGlyphMap(256, symbolic, names.data(), characterOf)['a'],
              glyph)
        << what;
}

TEST(FontProgram, AGlyphMeansTheLowestOfItsCharacters) {
  // Hyphen and soft hyphen share glyph 1, and 0xE9 points to glyph 7, which the font doesn't have.
  const auto program = OpenFontProgram(MakeTrueType({{3, 1, MakeFormat4({{'-', 1}, {'A', 2}, {0xAD, 1}, {0xE9, 7}})}}));
  PDF::CToUnicode map(nullptr);
  // Set beforehand to show that filling the map from the font doesn't keep it: glyph 7 has no text
  // afterwards.
  map.SetUnicode(7, 'x');
  map.SetFromFontProgram(*program);
  const auto getText = [&](uint32_t glyph) {
    BSE::WChar units[2];
    // GetUnicode can return a negative number, which would make the range run backwards.
    return std::u16string(units, units + std::max(map.GetUnicode(glyph, units, 2), 0));
  };
  EXPECT_THAT((std::array{getText(1), getText(2), getText(7)}), ElementsAre(u"-", u"A", u""));
  // In the other direction the higher character still finds the shared glyph.
  EXPECT_EQ(map.GetCode(0xAD), 1u);
}

TEST(FontProgram, OutlinesOfTrueTypeFonts) {
  std::string round = SquareGlyph(120);
  // In this glyph the flags of the four points follow 10 bytes of header, 2 for the end of the
  // contour and 2 for the instruction length.
  round.replace(14, 4, 4, '\0');  // no point is on the curve
  const auto program = OpenFontProgram(MakeSfnt(MakeTrueTypeTables({"", SquareGlyph(9), CompositeGlyph({1}), round})));
  EXPECT_FALSE(program->HasGlyphOutline(0));
  EXPECT_EQ(Describe(program->GetOutline(1, false)), "M10,0 L10,9 L19,9 L19,0Z");
  EXPECT_EQ(Describe(program->GetOutline(2, false)), "glyph 1 at 0,5 ");
  // The path starts halfway between two control points: 130,0 and 10,0 give 70,0. Each quadratic
  // curve becomes a cubic one whose control points lie two thirds of the way to the old one, so
  // from x = 70 towards 10 it is 70 - 40 = 30.
  EXPECT_EQ(Describe(program->GetOutline(3, false)),
            "M70,0 C30,0 C10,20 C10,60 C10,100 C30,120 C70,120 C110,120 C130,100 C130,60 C130,20 C110,0 C70,0Z");
}

TEST(FontProgram, SubsetTagsDependOnTheUsedGlyphs) {
  const auto program = OpenFontProgram(MakeSfnt(MakeTrueTypeTables(std::vector<std::string>(25, SquareGlyph(9)))));
  // There is no tag before usage flags exist. Asking for them creates them, and with no glyph
  // marked the tag is all "A".
  EXPECT_FALSE(program->MakeSubsetTag());
  auto getTag = [&] { return std::u16string(program->MakeSubsetTag()); };
  program->GetGlyphUsage();
  EXPECT_EQ(getTag(), u"AAAAAA");
  program->GetGlyphUsage()[19] = program->GetGlyphUsage()[20] = program->GetGlyphUsage()[22] = 1;
  program->GetGlyphUsage()[24] = 1;
  EXPECT_EQ(getTag(), u"AAAABB");
}

TEST(FontProgram, ADamagedType1GlyphFailsAConversionButNotTheDrawingOfOthers) {
  for (bool isDamaged : {false, true}) {
    std::vector<STestGlyph> glyphs = Type1Glyphs;
    // The damaged form gives rlineto one number where it needs two.
    glyphs.push_back({"C", isDamaged ? "0 500 hsbw 9 hmoveto 7 rlineto endchar" : "0 500 hsbw endchar"});
    const std::string file = MakeType1(glyphs);
    EXPECT_EQ(DrawGlyph(file, 1), DrawGlyph(MakeType1(Type1Glyphs), 1));
    for (const char* name : {"a.otf", "a.ttf"}) {
      const auto output = BSE::MakeObject<BSE::CMemoryStream>();
      // A conversion needs every glyph and has to report the failure, whichever of the two formats
      // is asked for.
      EXPECT_EQ(OpenFontProgram(file)->Export(output, nullptr, name, false, false), !isDamaged) << name;
    }
  }
}

// Everything that callers ask of a program must bear any bytes; the sanitizers watch.
TEST(FontProgram, ChangedBytesDoNoHarm) {
  // A lenIV of -1 means charstrings without encryption, so that changes reach their operators more
  // directly.
  const std::string files[] = {MakeType1(Type1Glyphs, {.form = EType1Form::Binary, .lenIV = -1}),
                               WriteFontSet(*MakeFontSet(Type2Glyphs, {"return"})), MakeOpenType("OTTO"),
                               MakeTrueType({{3, 1, MakeFormat4({{'A', 1}})}}, {".notdef", "A", "B"})};
  // The default seed gives the same sequence in each run, so a failure can be repeated.
  std::mt19937 random;
  int opened = 0;
  for (int round = 0; round < 2000; ++round) {
    std::string file = files[round % std::size(files)];
    // Half of the changes write 0xFF, which drives counts, lengths and offsets to extremes. The
    // same position may be hit twice.
    for (int i = 0; i < 3; ++i) file[random() % file.size()] = char(random() % 2 ? random() : 0xFF);
    const auto program = OpenFontProgram(file);
    // Refusing a changed file is a valid outcome.
    if (!program) continue;
    ++opened;
    program->GetRenderingData();
    program->GetWidths();
    program->GetEncoding();
    program->GetUnicodes();
    for (uint16_t glyph : program->GetCodeToGlyphMap(256, false, PDF::GetWinAnsiEncoding().GetGlyphNames())) {
      // Glyph 0 is allowed separately because a damaged font may have no glyphs at all. NoGlyph
      // also goes to GetOutline, which must bear it.
      ASSERT_TRUE(glyph == NoGlyph || glyph == 0 || glyph < program->GetGlyphCount());
      program->GetOutline(glyph, true);
    }
  }
  // Each file takes 500 of the 2000 rounds, so more than 500 means that at least two kinds were
  // opened and the test hasn't become empty.
  EXPECT_GT(opened, 500);
}

}  // namespace
