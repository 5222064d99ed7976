/*
 * Checks what fonts write and change: Unicode maps, exported, subset and merged programs, and the
 * text and boxes that are worked out when the file gives none. The inputs are small PDF objects
 * and font programs built in memory, with square glyphs of different sizes so that a glyph can be
 * recognized by its outline. Results are written to a buffer or embedded into the document and
 * then read back, as text or through a new CFontProgram. Code points such as U+E005 or U+F001 in
 * the expected values are placeholders for codes or glyphs without known text.
 */
#include "font/cmap/to_unicode.h"
#include "font/installed/installed_font_collection.h"
#include "font/pdf/font_cache.h"
#include "font/pdf/font_descriptor.h"
#include "font/pdf/font_test_tools.h"
#include "font/pdf/to_unicode_guesser.h"
#include "font/program/font_program.h"
#include "test_fonts.h"

namespace PDF {
namespace {

using testing::HasSubstr;

// /Length is taken from the data, so binary programs can be embedded as they are. The result
// starts with "<<", which a caller may cut off to put entries of its own in front.
std::string MakeStreamOf(const std::string& data) {
  return "<</Length " + std::to_string(data.size()) + ">>stream\n" + data + "\nendstream";
}

// Glyph 0 is empty, and glyphs 1 to 3 are squares. The only character map is the symbol one,
// platform 3 and encoding 0, with codes from 0xF001, so the program itself tells nothing about
// text.
std::string MakeSquares() {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(10), SquareGlyph(20), SquareGlyph(30)});
  tables["cmap"] = MakeCharacterMap({{3, 0, MakeFormat4({{0xF001, 1}, {0xF002, 2}, {0xF003, 3}})}});
  return MakeStreamOf(MakeSfnt(tables));
}

// The name passed to Write has a parenthesis, which must be escaped in a PDF string, and a
// character outside ASCII, which is written as a question mark.
std::string WriteMap(CFont& font, bool skipPlaceholders = false) {
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  EXPECT_TRUE(font.CreateToUnicode()->Write(file, u"A(\u4E00", {}, 0, skipPlaceholders));
  return ToString(FONT::CFontData::Read(file));
}

// Within a range only the last byte may change, in the code as well as in the text. The range 1FE
// to 201 is split at 0x200, where the text has gone on from a to c. For 300 and 301 the codes
// share a row, but the text goes from 00FF to 0100, so each gets its own line. U+E005 is a
// placeholder and is skipped, which leaves four ranges.
TEST(FontWriting, RangesOfAUnicodeMapStayWithinARow) {
  CFontTestDocument document({MakeType0Font("/Encoding/Identity-H"), MakeType0Font("/Encoding/90ms-RKSJ-H")});
  CToUnicode& map = *document.GetFont()->CreateToUnicode();
  map.AddRange(0x1FE, 0x201, {u"a", 1});
  map.AddRange(0x300, 0x301, {u"x\u00FF", 2});
  map.SetUnicode(5, 0xE005);
  const std::string text = WriteMap(*document.GetFont(), true);
  EXPECT_THAT(text, HasSubstr("/Registry (A\\(?)"));
  EXPECT_THAT(text, HasSubstr("4 beginbfrange\n<01FE> <01FF> <0061>\n<0200> <0201> <0063>\n<0300> <0300> "
                              "<007800FF>\n<0301> <0301> <00780100>\n"));
  // The second font takes its codes from a CMap with codes of one and of two bytes. The range 829F
  // to 82F1 covers 83 kana that are consecutive in Unicode too, so one line is enough.
  EXPECT_THAT(WriteMap(*document.GetFont(7)),
              testing::AllOf(HasSubstr("  <A0> <DF>\n  <8100> <81FF>\n"), HasSubstr("\n<829F> <82F1> <3041>\n")));
}

// The number in a name may be decimal, as in G65, or hexadecimal, as in g41 beside g4A; both give
// A. G999 leads to no character and gets a placeholder.
TEST(FontWriting, TextIsGuessedFromGlyphNames) {
  const std::pair<const char*, std::u16string> cases[] = {
      {"/G65/G66", u"A"}, {"/g41/g4A", u"A"}, {"/UNI20AC", u"\u20AC"}, {"/G999", u"\uF001"}};
  for (const auto& [names, text] : cases) {
    CFontTestDocument document({"<</Subtype/Type1/BaseFont/X/Encoding<</Differences[1" + std::string(names) + "]>>>>"});
    EXPECT_EQ(GetText(*document.GetFont()->GetUnicodeMap(), 1), text) << names;
  }
  // The first font offers nothing to guess from, so code 5 gets the placeholder U+E005 and the map
  // reports that it has no Unicode. The second has no program, but its name leads to an installed
  // font: code 1 is glyph 36 there, the A.
  CFontTestDocument document(
      {MakeType0Font("/Encoding/Identity-H"),
       MakeType0Font("/Encoding/Identity-H", "/BaseFont/ABCDEF+LiberationSans/CIDToGIDMap 8 0 R"),
       MakeStreamOf(Words({0, 36}))});
  EXPECT_EQ(GetText(*document.GetFont()->GetUnicodeMap(), 5), u"\uE005");
  EXPECT_FALSE(document.GetFont()->GetUnicodeMap()->HasUnicode());
  EXPECT_EQ(GetText(*document.GetFont(7)->GetUnicodeMap(), 1), u"A");
}

// The map gives A to both codes 1 and 2. Glyph 1 keeps it, glyph 2 gets the other case, a, and
// glyph 3 without any text gets the placeholder U+E003. The last check shows that the export also
// changes the map of the font itself, so that text and program still agree.
TEST(FontWriting, ExportGivesEachGlyphACharacterOfItsOwn) {
  CFontTestDocument document(
      {"<</Subtype/TrueType/BaseFont/X/ToUnicode 8 0 R/FontDescriptor<</Flags 4/FontFile2 7 0 R>>>>", MakeSquares(),
       MakeStreamOf("2 beginbfchar <01> <0041> <02> <0041> endbfchar")});
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  ASSERT_TRUE(document.GetFont()->ExportFontProgram(file, true, true));
  const uint32_t characters[] = {'A', 'a', 0xE003};
  EXPECT_THAT(CFontProgram::Create(file, nullptr, true)->GetGlyphMap(3, characters), testing::ElementsAre(1, 2, 3));
  EXPECT_EQ(GetText(*document.GetFont()->GetToUnicode(), 2), u"a");
}

TEST(FontWriting, MergedFontsShareAProgramThatOutlivesTheCache) {
  const auto makeFont = [](const char* file) {
    return MakeType0Font("/Encoding/Identity-H",
                         "/BaseFont/AAAAAA+BBBBBB+X/FontDescriptor<</FontFile2 " + std::string(file) + ">>");
  };
  CFontTestDocument document({makeFont("8 0 R"), makeFont("9 0 R"), MakeSquares(), MakeSquares()});
  // Font 6 keeps glyph 1, and font 7 keeps glyphs 1 and 2. The two have separate programs, so each
  // subset is made on its own.
  for (int glyph : {1, 2}) {
    CFontProgram* program = document.GetFont(5 + glyph)->GetFontProgram();
    program->GetGlyphUsage()[1] = program->GetGlyphUsage()[glyph] = 1;
    ASSERT_TRUE(program->Subset(CFontProgram::ForCIDFont));
  }
  // The fonts are fetched again after the trimming, because pointers from before may no longer be
  // valid. The code count of 2 shows that the subset program was not replaced by the one in the
  // file.
  CFontCache::Get(&document)->Trim(0);
  CFont &first = *document.GetFont(6), &second = *document.GetFont(7);
  EXPECT_EQ(first.GetCodeCount(), 2u);
  ASSERT_TRUE(first.MergeFontPrograms(second, CFontProgram::ForCIDFont));
  EXPECT_EQ(first.GetCodeCount(), 3u);
  EXPECT_EQ(first.GetFontProgram(), second.GetFontProgram());

  // Both prefixes of AAAAAA+BBBBBB+X give way to a single new one.
  first.UpdateSubsetName();
  EXPECT_STREQ(first.GetName(), "AAAAAH+X");
  // /Length1 is the size of the program before compression, hence the comparison with the decoded
  // stream. Glyph 2 was used only by the second font, so drawing it shows that the merged program
  // was embedded.
  ASSERT_TRUE(first.GetFontDescriptor()->GetFontFile(&first)->Embed(CFontProgram::ForCIDFont, "FlateDecode"));
  const std::string embedded = ToString(FONT::CFontData::Read(document.GetObject(8)->OnGetDecodedStream()));
  EXPECT_EQ(document.GetObject(8)["Length1"]->GetIntegerValue(), int64_t(embedded.size()));
  EXPECT_THAT(DrawGlyph(embedded, 2), HasSubstr("30,20"));
}

// The declared /FontBBox is wrong on purpose. A line of width 10 reaches 5 units beyond its path,
// to 205 and 105, while a filled line without area and a path ended by n add nothing. The form of
// 20 by 30 is moved by 1 and doubled, so it ends at 42 and 60. The last glyph shows text in its
// own font: there the declared box is used, 9 times the size 10, and the recursion ends. The
// origin lies within each expected box.
TEST(FontWriting, TheBoxOfAType3FontIsWhatItsGlyphsPaint) {
  const std::pair<const char*, BSE::CRect> cases[] = {
      {"0 -5 100 700 re f", {0, -5, 100, 695}},
      {"10 w 100 100 m 200 100 l S 300 300 m 400 300 l f", {0, 0, 205, 105}},
      {"2 0 0 2 0 0 cm /X Do 0 0 900 900 re n", {0, 0, 42, 60}},
      {"BT /F 10 Tf (a) Tj ET", {0, -90, 10, 90}}};
  for (const auto& [content, expected] : cases) {
    CFontTestDocument document(
        {"<</Subtype/Type3/FontBBox[-9 -9 9 9]/FontMatrix[1 0 0 1 0 0]/FirstChar 97/Widths[1]"
         "/CharProcs<</a 7 0 R>>/Resources<</Font<</F 6 0 R>>/XObject<</X 8 0 R>>>>>>",
         MakeStreamOf(content), "<</Subtype/Form/BBox[0 0 20 30]/Matrix[1 0 0 1 1 0]" + MakeStreamOf("").substr(2)});
    BSE::CRect box;
    EXPECT_TRUE(document.GetFont()->GetFontBBox(box));
    EXPECT_EQ(box, expected) << content;
  }
}

// Code 0xA1 has a known name whose character is missing from the Unicode map, so it gets no glyph
// although the Macintosh map has one for the code. The name at 0xA2 is known nowhere, and the
// Macintosh map may answer. 0xA3 has no name at all: guessing gives it glyph 2, the strict map
// none.
TEST(FontWriting, ANameThatTheProgramLacksGetsNoMacintoshGlyph) {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(10), SquareGlyph(20)});
  tables["cmap"] =
      MakeCharacterMap({{1, 0, MakeFormat4({{0xA1, 1}, {0xA2, 2}, {0xA3, 2}})}, {3, 1, MakeFormat4({{0xB0, 1}})}});
  const char* names[256] = {};
  names[0xA1] = "kokaithai";
  names[0xA2] = "madeup";
  const auto program = OpenFontProgram(MakeSfnt(tables));
  EXPECT_THAT(std::span(program->GuessCodeToGlyphMap(256, false, names).data() + 0xA1, 3),
              testing::ElementsAre(NoGlyph, 2, 2));
  EXPECT_THAT(std::span(program->GetCodeToGlyphMap(256, false, names).data() + 0xA1, 3),
              testing::ElementsAre(NoGlyph, 2, NoGlyph));
}

TEST(FontWriting, TextIsGuessedFromTheOutlinesOfAnInstalledFont) {
  const FONT::CFontData file = CInstalledFontCollection::Get().FindFont(u"LiberationSans")->GetData();
  const std::unique_ptr<CFontProgram> program = CFontProgram::Create(file, nullptr, false);
  const uint32_t letter = 'g';
  // The copy has the outline of g but a private character, so that only a comparison of outlines
  // can tell what it is. With Identity-H and no glyph map its code is its glyph index, which is
  // why the table is read at copy.
  const int copy = program->DuplicateGlyph(program->GetGlyphMap(1, &letter).at(0), 0xE000, nullptr);
  CFontTestDocument document(
      {MakeType0Font("/Encoding/Identity-H", "/BaseFont/LiberationSans/FontDescriptor<</FontFile2 7 0 R>>"),
       MakeStreamOf(ToString(program->GetRenderingData()))});
  CToUnicodeGuesser guesser(*document.GetFont());
  ASSERT_TRUE(guesser.GuessFromInstalledFont(true));
  std::vector<uint32_t> table(copy + 1);
  ASSERT_TRUE(guesser.GetUnicodeTable(table.data(), table.size()));
  EXPECT_EQ(table[copy], letter);
}

// The glyph called odd takes its name from the text in /ToUnicode, in the encoding as well as in
// the glyph list. The box in the program is empty and is replaced by one from the outline: the
// curve starts at 10, 0 and ends at 28, 99, and the box includes the origin.
TEST(FontWriting, AType1ExportNamesGlyphsByTheirText) {
  CFontTestDocument document(
      {"<</Subtype/Type1/BaseFont/X/Encoding<</Differences[1/odd]>>/ToUnicode 8 0 R/FontDescriptor<</FontFile 7 0 "
       "R>>>>",
       MakeStreamOf(MakeType1({{"odd", "0 500 hsbw 10 hmoveto 0 9 9 90 9 0 rrcurveto closepath endchar"}},
                              {.entries = "/FontBBox [0 0 0 0] def"})),
       MakeStreamOf("1 beginbfchar <01> <0416> endbfchar")});
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  ASSERT_TRUE(document.GetFont()->GetFontProgram()->Export(file, document.GetFont(), ".pfb", false, true));
  const std::unique_ptr<CFontProgram> exported = CFontProgram::Create(file, nullptr, false);
  EXPECT_STREQ(exported->GetEncoding()[1], "uni0416");
  EXPECT_STREQ(exported->GetGlyphNames().at(1), "uni0416");
  double box[4];
  ASSERT_TRUE(exported->GetFontBBox(box));
  EXPECT_THAT(box, testing::ElementsAre(0, 0, 28, 99));
}

}  // namespace
}  // namespace PDF
