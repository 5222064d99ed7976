/*
 * Builds tiny fonts in memory, puts them through subsetting, merging, glyph copying, editing and
 * export, and checks the outcome mostly by drawing glyphs with FreeType. Many tests loop over
 * Makers, so that one expectation holds for Type 1, bare CFF, TrueType and OpenType with CFF
 * outlines alike. Cut opens a font and subsets it, Save writes it to bytes, and DrawLetter also
 * compares a program with its written and reopened form. In the sample fonts D is composed of A
 * and B, so keeping D must keep its parts too.
 */
#include <gmock/gmock.h>
#include <iterator>
#include <sstream>

#include "bse/stream/memory_stream.h"
#include "font/cff/cff.h"
#include "font/encoding/simple_encoding.h"
#include "font/export/character_maps.h"
#include "font/pdf/font_test_tools.h"
#include "font/program/cmap_ranges.h"
#include "font/program/font_program_opentype.h"
#include "font/program/font_program_truetype.h"
#include "test_fonts.h"

namespace {

using PDF::CFontProgram;
using testing::ElementsAre;
using CProgram = std::unique_ptr<CFontProgram>;

// A failed write is recorded as a test failure but doesn't stop the test; the caller then gets
// whatever reached the buffer.
std::string Save(CFontProgram& program) {
  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  EXPECT_TRUE(program.Write(file));
  return ToString({file->GetArray().GetData(), file->GetArray().GetSize()});
}

// The glyph numbers are those of the full font. Neither glyph 0 nor the parts of a composite need
// to be listed: {4} leaves 0, 1, 2 and 4.
CProgram Cut(const std::string& file, std::vector<int> glyphs, uint32_t uses = 0) {
  CProgram program = OpenFontProgram(file);
  program->GetRenderingData();  // which must not outlive the change
  for (int glyph : glyphs) program->GetGlyphUsage()[glyph] = 1;
  EXPECT_TRUE(program->Subset(uses));
  return program;
}

// What FreeType gets for a letter, directly and after the program was written.
std::string DrawLetter(CFontProgram& program, char letter) {
  // Goes from the letter to its glyph by way of the encoding and not by a fixed number, so the
  // result can be compared between programs whose glyphs were renumbered.
  const auto draw = [&](CFontProgram& p) {
    const int glyph = p.GetCodeToGlyphMap(256, false, PDF::GetWinAnsiEncoding().GetGlyphNames())[letter];
    return glyph == PDF::NoGlyph ? "none" : DrawGlyph(ToString(p.GetRenderingData().GetBytes()), glyph);
  };
  // Catches changes that show only in memory or only in the file: both must draw alike before the
  // result is used for any other comparison.
  EXPECT_EQ(draw(program), draw(*OpenFontProgram(Save(program))));
  return draw(program);
}

// The letters A to D as the glyphs 1 to 4; D is made of A and B. The size changes C alone.
std::string MakeType1Letters(int size = 30) {
  // Draws 0,0 then n,0 then n,9, with an advance of 500 whatever n is. Only the outline tells the
  // letters apart.
  const auto bar = [](int n) {
    return "0 500 hsbw 0 hmoveto " + std::to_string(n) + " hlineto 9 vlineto closepath endchar";
  };
  // The operands 65 and 66 of seac are character codes, not glyph numbers: base A, and B as the
  // accent, moved by 5,50.
  return MakeType1({{"A", bar(10)}, {"B", bar(20)}, {"C", bar(size)}, {"D", "0 600 hsbw 0 5 50 65 66 seac"}});
}

std::string MakeCFFLetters(int size = 30) {
  // The number before 0 hmoveto is the optional width of a Type 2 charstring, so here a different
  // size changes the advance as well as the outline.
  const auto bar = [](int n) { return std::to_string(n) + " 0 hmoveto " + std::to_string(n) + " 9 hlineto endchar"; };
  return WriteFontSet(
      *MakeFontSet({{"A", bar(10)}, {"B", bar(20)}, {"C", bar(size)}, {"D", "600 5 50 65 66 endchar"}}));
}

CSfntTables MakeTables(const std::vector<std::string>& glyphs) {
  CSfntTables tables = MakeTrueTypeTables(glyphs);
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 1}, {'B', 2}, {'C', 3}, {'D', 4}})}});
  // Version 3 of the table holds no glyph names, so letters can be found through the cmap alone.
  // The two words and 28 zero bytes make up the 32 bytes of the header.
  tables["post"] = Words({3, 0}) + std::string(28, 0);
  return tables;
}

std::string MakeTrueTypeLetters(int size = 30) {
  return MakeSfnt(MakeTables({"", SquareGlyph(10), SquareGlyph(20), SquareGlyph(size), CompositeGlyph({1, 2})}));
}

// The five empty glyphs serve only to give the other tables the right glyph count. The outlines
// come from the CFF table, which takes the place of glyf and loca.
std::string MakeOpenTypeLetters(int size = 30) {
  CSfntTables tables = MakeTables({"", "", "", "", ""});
  tables.erase("glyf");
  tables.erase("loca");
  tables["CFF "] = MakeCFFLetters(size);
  return MakeSfnt(tables, "OTTO");
}

// The order matters: ChangedValuesReachTheFile picks out the bare CFF as Makers[1].
constexpr std::string (*Makers[])(int) = {MakeType1Letters, MakeCFFLetters, MakeTrueTypeLetters, MakeOpenTypeLetters};

TEST(Subset, KeepsWhatIsUsedAndItsParts) {
  for (const auto make : Makers) {
    const CProgram whole = OpenFontProgram(make(30)), subset = Cut(make(30), {4});
    SCOPED_TRACE(whole->GetFileNamePattern());
    // Nothing is marked as used in this program, so there is nothing to cut and it stays whole for
    // the comparison.
    EXPECT_FALSE(whole->Subset(0));
    for (char letter : {'A', 'B', 'D'}) EXPECT_EQ(DrawLetter(*subset, letter), DrawLetter(*whole, letter));
    // C is neither marked nor a part of D, so its code must lead nowhere after the cut.
    EXPECT_EQ(DrawLetter(*subset, 'C'), "none");
  }
}

TEST(Subset, MergingGivesTheGlyphsAndTheUsageOfBoth) {
  for (const auto make : Makers) {
    // Both subsets contain C. A TrueType merge that may renumber glyphs is refused when the fonts
    // have no visible glyph in common.
    const CProgram whole = OpenFontProgram(make(30)), merged = Cut(make(30), {3}), other = Cut(make(30), {3, 2});
    SCOPED_TRACE(whole->GetFileNamePattern());
    EXPECT_EQ(merged->Merge(other.get(), 0), CFontProgram::Merged);
    EXPECT_EQ(merged->Merge(other.get(), 0), CFontProgram::NothingToAdd);
    // In the TrueType case B sits at 4 after the first merge, while D's own file has it at 2. D
    // draws correctly only if its reference to B is rewritten.
    EXPECT_EQ(merged->Merge(Cut(make(30), {4}).get(), 0), CFontProgram::Merged);  // its parts get other numbers
    // Cuts once more by the merged usage: a letter whose usage was not taken over from the other
    // program would vanish here and fail the comparison below.
    merged->Subset(0);
    for (char letter : {'A', 'B', 'C', 'D'}) EXPECT_EQ(DrawLetter(*merged, letter), DrawLetter(*whole, letter));
  }
}

TEST(Subset, ARefusedMergeChangesNothing) {
  for (const auto make : Makers) {
    const CProgram program = Cut(make(30), {2, 3});
    const std::string before = Save(*program);
    // A would be new and B agrees, but C is 31 wide instead of 30. One conflict must refuse the
    // whole merge, including the parts that would have fitted.
    EXPECT_EQ(program->Merge(Cut(make(31), {1, 2, 3}).get(), 0), CFontProgram::NotMerged);
    EXPECT_EQ(Save(*program), before) << program->GetFileNamePattern();
  }
}

TEST(Subset, GlyphsOfCIDFontsKeepTheirNumbers) {
  const CProgram named = Cut(MakeCFFLetters(), {4}, CFontProgram::ForCIDFont);
  // The four remaining glyphs moved together to 0 to 3, and this map keeps their old numbers as
  // CIDs: glyph 3 has CID 4.
  EXPECT_THAT(named->GetGlyphToCIDMap(), ElementsAre(0, 1, 2, 4));
  // FreeType takes the number as a CID here, as there is no glyph 4 any more. The first three
  // points are A, the others B moved by 5,50. The advance differs from the 600 in the charstring
  // because that is relative to the nominal width.
  EXPECT_EQ(DrawGlyph(Save(*named), 4), "700: 0,0 10,0 10,9 5,50 25,50 25,59");

  const CProgram merged = Cut(MakeTrueTypeLetters(), {2});
  // The first program ends at glyph 2. Glyph 1 has to fill its empty place, 2 is common, and 4
  // extends the font past the unused 3.
  ASSERT_EQ(merged->Merge(Cut(MakeTrueTypeLetters(), {4}).get(), CFontProgram::ForCIDFont), CFontProgram::Merged);
  for (int glyph : {1, 2, 4}) EXPECT_EQ(DrawGlyph(Save(*merged), glyph), DrawGlyph(MakeTrueTypeLetters(), glyph));
}

// Readers differ in whether they take codes for numbers or for CIDs.
TEST(Subset, GlyphsOfOpenTypeFilesForCIDFontsStayWhereTheyAre) {
  const std::string whole = MakeOpenTypeLetters();
  const auto cut = [&](int glyph) { return Cut(whole, {glyph}, CFontProgram::ForCIDFont); };
  const CProgram program = cut(2);
  // Glyphs 0 to 2 remain. Glyph 1 isn't used but holds its place without an outline, so that 2
  // stays 2.
  EXPECT_EQ(program->GetGlyphCount(), 3);
  EXPECT_FALSE(program->HasGlyphOutline(1));
  EXPECT_EQ(program->GetCodeToGlyphMap(3, false, nullptr)[2], 2);
  // Glyph 4 brings its parts 1 and 2 along: 1 fills the blank, and 2 must agree with the one
  // already there.
  ASSERT_EQ(program->Merge(cut(4).get(), CFontProgram::ForCIDFont), CFontProgram::Merged);
  for (int glyph : {1, 2, 4}) EXPECT_EQ(DrawGlyph(Save(*program), glyph), DrawGlyph(whole, glyph));
}

TEST(Subset, ACopiedGlyphIsReachedByItsName) {
  for (const auto make : Makers) {
    const CProgram program = OpenFontProgram(make(30));
    // The glyphs are 0 to 4, so 5 is out of range and 0 reports the failure. The next call
    // returning 5 shows that the failed one added nothing.
    EXPECT_EQ(program->DuplicateGlyph(5, 'Z', "Z"), 0);
    EXPECT_EQ(program->DuplicateGlyph(2, 'Z', "Z"), 5);
    EXPECT_EQ(DrawLetter(*program, 'Z'), DrawLetter(*program, 'B')) << program->GetFileNamePattern();
    EXPECT_EQ(program->GetWidths().at(5), program->GetWidths()[2]);
  }
}

TEST(Subset, ARingOfComponentsEnds) {
  // Glyphs 1 and 2 each contain the other twice, so following them blindly would never end, and
  // the number of paths would double with each level.
  const std::string file = MakeSfnt(MakeTables({"", CompositeGlyph({2, 2}), CompositeGlyph({1, 1}), SquareGlyph(9)}));
  const auto open = [&] { return CFontProgram::Create(ToFontData(file), nullptr, false); };  // unchecked
  const CProgram program = open();
  EXPECT_TRUE(program->WriteGlyphFingerprint(BSE::MakeObject<BSE::CBufferStream>(), 1, true));
  // Even two copies of the same file are refused: the comparison of 1 with 1 leads to 2 with 2 and
  // back until the nesting limit ends it as unequal.
  EXPECT_EQ(program->Merge(open().get(), 0), CFontProgram::NotMerged);
  program->GetGlyphUsage()[1] = 1;
  EXPECT_TRUE(program->CompleteGlyphUsage());
  // The ring is marked once round, glyph 0 is added, and glyph 3 stays unused as nothing refers to
  // it.
  EXPECT_THAT(program->GetGlyphUsage(), ElementsAre(1, 1, 1, 0));
}

TEST(Subset, ChangedValuesReachTheFile) {
  for (const auto make : Makers) {
    const CProgram program = OpenFontProgram(make(30));
    ASSERT_TRUE(program->SetFontName(u"ABCDEF+Name") && program->AddFontBBox({-5000, 0, 0, 5000}));
    program->SetWeight(700);
    ASSERT_TRUE(program->SetFlags(PDF::FontFlag::FixedPitch) && program->SetItalicAngle(-12));
    const CProgram written = OpenFontProgram(Save(*program));
    double box[4];
    written->GetFontBBox(box);
    EXPECT_EQ(BSE::StrCmp(written->GetFontName(), u"ABCDEF+Name"), 0);
    // Only the left and top edges are pushed outwards. The other two also depend on the box that
    // the font had before, so they are left open.
    EXPECT_THAT(box, ElementsAre(-5000, testing::_, testing::_, 5000));
    EXPECT_TRUE(written->GetFlags() & PDF::FontFlag::FixedPitch) << program->GetFileNamePattern();
    EXPECT_EQ(written->GetItalicAngle(), -12);
    // A bare CFF reports 400 after the round trip, the other three kinds report the weight that
    // was set.
    EXPECT_EQ(written->GetWeight(), make == Makers[1] ? 400 : 700);
  }
}

TEST(Subset, TrueTypeGlyphsAreStretchedToWidths) {
  const CProgram program = OpenFontProgram(MakeTrueTypeLetters(100));
  std::vector<double> widths(256);
  widths['A'] = 603;
  widths['C'] = 1200;
  ASSERT_TRUE(static_cast<PDF::CFontProgramTrueType&>(*program).ScaleToWidths(
      u"Wide", PDF::GetWinAnsiEncoding().GetGlyphNames(), widths.data(), {}));
  EXPECT_THAT(DrawLetter(*program, 'A'), testing::StartsWith("603: 10,0"));
  // C is a square of 100, drawn here from 20,0 to 220,100: twice as wide but no higher, so only x
  // is stretched.
  EXPECT_THAT(DrawLetter(*program, 'C'),
              testing::AllOf(testing::StartsWith("1200: 20,0"), testing::HasSubstr("220,100")));
}

TEST(Subset, SymbolicCharacterMapsLieInThePrivateArea) {
  // Cleaning for a symbolic font and setting the flag directly must both end in a single Windows
  // symbol map, with C (0x43) at 0xF000 + 0x43.
  for (bool cleans : {false, true}) {
    const CProgram program = OpenFontProgram(MakeTrueTypeLetters());
    if (cleans)
      program->Clean(CFontProgram::ForSymbolicFont);
    else
      static_cast<PDF::CFontProgramTrueType&>(*program).SetSymbolic(true);
    TTF::CTTF written;
    ASSERT_TRUE(written.Read(ToFontData(Save(*program)), nullptr, true));
    ASSERT_EQ(written.cmap.subTables.size(), 1u);
    EXPECT_TRUE(written.cmap.subTables[0].Is(3, 0));
    EXPECT_EQ(written.cmap.subTables[0].GetGlyph(0xF043), 3);
  }
}

TEST(Subset, ACharacterMapThatOutgrowsItsOffsetsIsRefused) {
  for (const auto& [last, step, fits] :
       {std::tuple(30000, 1, true), std::tuple(30000, 3, true), std::tuple(40000, 1, false)}) {
    PDF::CRangeArray ranges;
    // Glyph numbers fall while codes rise, so neighbours can't share one delta. As two-byte
    // entries 30000 of them take 60000 bytes, which 16-bit offsets can reach, but 40000 take
    // 80000, which they can't.
    for (int code = last; code > 0; code -= step) ranges.AddRange(code, code, last + 1 - code);
    TTF::CCMapSubTable map;
    EXPECT_EQ(PDF::BuildFormat4(ranges, map), fits);
    // The code last - 6 was given glyph last + 1 - (last - 6) = 7, and it is among the codes for
    // both steps. A refused map must stay empty.
    EXPECT_EQ(map.GetGlyph(last - 6), fits ? 7 : 0);
  }
}

TEST(Subset, BlankGlyphsGiveWayInACharacterMapThatIsTooLarge) {
  const CProgram program = OpenFontProgram(MakeSfnt(MakeTrueTypeTables({"", SquareGlyph(9), "", ""})));
  PDF::CRangeArray ranges;
  // The blank glyphs 2 and 3 alternate, so no two neighbouring codes form a run and the map is too
  // large as it stands. Only A leads to an outline and must survive.
  for (int code = 1; code <= 40000; ++code) ranges.AddRange(code, code, code == 'A' ? 1 : 2 + code % 2);
  TTF::CTTF target;
  ASSERT_TRUE(PDF::SetMapOfCharacters(target, ranges, *program));
  EXPECT_EQ(target.cmap.subTables.at(0).GetGlyph('A'), 1);
}

TEST(Subset, FingerprintsTellWhatMayBeMerged) {
  // A negative glyph asks for the fingerprint of the program as a whole.
  const auto print = [](CFontProgram& program, int glyph) {
    const auto bytes = BSE::MakeObject<BSE::CBufferStream>();
    EXPECT_TRUE(glyph < 0 ? program.WriteFingerprint(bytes) : program.WriteGlyphFingerprint(bytes, glyph, true));
    return ToString({bytes->GetArray().GetData(), bytes->GetArray().GetSize()});
  };
  std::set<std::string> kinds;
  for (const auto make : Makers) {
    const CProgram whole = OpenFontProgram(make(30)), other = OpenFontProgram(make(31));
    SCOPED_TRACE(whole->GetFileNamePattern());
    EXPECT_TRUE(kinds.insert(print(*whole, -1)).second);
    // A subset must have the fingerprint of its full font, or parts of one font could not be
    // recognised as mergeable.
    EXPECT_EQ(print(*Cut(make(30), {2}), -1), print(*whole, -1));
    EXPECT_EQ(print(*other, 2), print(*whole, 2));
    // Size 31 alters only glyph 3, so glyph 2 matches between the two fonts and glyph 3 must not.
    EXPECT_NE(print(*other, 3), print(*whole, 3));
  }
}

TEST(Subset, EachKindIsExportedAsAnother) {
  for (const auto make : Makers) {
    for (const char* name : {".pfb", ".otf", ".ttf"}) {
      const CProgram program = OpenFontProgram(make(30));
      SCOPED_TRACE(program->GetFileNamePattern() + std::string(name));
      const auto file = BSE::MakeObject<BSE::CBufferStream>();
      ASSERT_TRUE(program->Export(file, nullptr, name, true, false));
      const CProgram exported = CFontProgram::Create(file, nullptr, false);
      ASSERT_TRUE(exported);
      // TrueType contours run the other way round.
      const auto getPoints = [](CFontProgram& p) {
        // Glyph 4 is the composite, so its parts have to survive the conversion too. A set of
        // points ignores the order in which they are drawn.
        std::istringstream words(DrawGlyph(Save(p), 4));
        words.ignore(9, ':');  // the advance
        return std::set<std::string>(std::istream_iterator<std::string>(words), {});
      };
      EXPECT_EQ(getPoints(*exported), getPoints(*program));
    }
  }
}

TEST(Subset, ExportGivesWindowsAMapWhateverTheProgramHas) {
  // A format 0 subtable: format, length 262 (6 + 256) and language, then one byte per code. 65
  // zeros, a 2 and 190 zeros map only A, to glyph 2.
  const std::string bytes = Words({0, 262, 0}) + std::string('A', 0) + '\2' + std::string(255 - 'A', 0);
  const struct {
    std::vector<STestSubtable> subtables;
    // In a PDF font descriptor 4 means symbolic and 32 nonsymbolic. The first calls for a Windows
    // symbol map (encoding 0), the second for a Windows Unicode map (encoding 1).
    const char* flags;
    int encoding, code;
  } cases[] = {
      {{{1, 0, bytes}}, "32", 1, 'A'},
      {{{1, 0, bytes}}, "4", 0, 0xF041},
      {{{3, 1, bytes}}, "32", 1, 'A'},
      {{{3, 0, MakeFormat4({{0xF041, 2}})}}, "4", 0, 'A'},
      {{{3, 1, MakeFormat4({{'A', 2}})}}, "4", 0, 0xF041},
      {{{0, 3, MakeFormat4({{'A', 2}})}}, "32", 1, 'A'},
      {{}, "32", 1, 'A'},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(10), SquareGlyph(20)});
    // The names put A at glyph 2 as well, so a map built from names must give the same answer as
    // one built from the subtables.
    tables["post"] = MakePostTable({".notdef", "B", "A"});
    if (!test.subtables.empty()) tables["cmap"] = MakeCharacterMap(test.subtables);
    PDF::CFontTestDocument document({"<</Subtype/TrueType/BaseFont/X" +
                                         std::string(test.encoding ? "/Encoding/WinAnsiEncoding" : "") +
                                         "/FontDescriptor<</FontFile2 7 0 R/Flags " + std::string(test.flags) + ">>>>",
                                     MakeStream(MakeSfnt(tables))});
    const auto file = BSE::MakeObject<BSE::CBufferStream>();
    ASSERT_TRUE(document.GetFont()->ExportFontProgram(file, true, false));
    TTF::CTTF exported;
    ASSERT_TRUE(exported.Read(FONT::CFontData::Read(file), nullptr, false));
    const auto& maps = exported.cmap.subTables;
    const auto map = std::ranges::find_if(maps, [&](const auto& m) { return m.Is(TTF::Windows, test.encoding); });
    ASSERT_NE(map, maps.end());
    EXPECT_EQ(map->GetGlyph(test.code), 2);
  }
}

TEST(Subset, OutlinesLeaveTheirOpenTypeFileAndLoseTheirCIDsForType1) {
  const CProgram whole = OpenFontProgram(MakeOpenTypeLetters());
  const CProgram inner = dynamic_cast<PDF::CFontProgramOpenType&>(*whole).ExtractInnerProgram();
  ASSERT_TRUE(inner);
  EXPECT_EQ(DrawLetter(*inner, 'C'), DrawLetter(*whole, 'C'));

  const auto file = BSE::MakeObject<BSE::CBufferStream>();
  ASSERT_TRUE(Cut(MakeCFFLetters(), {3}, CFontProgram::ForCIDFont)->Export(file, nullptr, ".pfb", false, false));
  const CProgram named = CFontProgram::Create(file, nullptr, false);
  ASSERT_TRUE(named);
  // Glyph 3 became glyph 1 in the cut but kept 3 as its CID. Type 1 needs a name for each glyph,
  // so the CID is turned into one.
  EXPECT_STREQ(named->GetGlyphNames().at(1), "cid3");
  EXPECT_EQ(DrawGlyph(Save(*named), 1), DrawGlyph(MakeCFFLetters(), 3));
}

TEST(Subset, AUnicodeMapBesideAMacintoshOneIsRepairedForWindows) {
  CSfntTables tables = MakeTables({"", SquareGlyph(10)});
  // The Macintosh map leads nowhere, so A can be found only through the Unicode one, which isn't
  // labelled for Windows.
  tables["cmap"] =
      MakeCharacterMap({{0, 3, MakeFormat4({{'A', 1}})}, {1, 0, Words({0, 262, 0}) + std::string(256, 0)}});
  const CProgram program = OpenFontProgram(MakeSfnt(tables));
  ASSERT_TRUE(!program->HasWindowsUnicodeMap() && program->RepairCharMap());
  EXPECT_EQ(program->DuplicateGlyph(1, 'Z', "Z"), 2);
  EXPECT_TRUE(OpenFontProgram(Save(*program))->HasWindowsUnicodeMap());
  // Z is a copy of glyph 1, so both letters must match the glyph in the untouched file.
  for (char letter : {'A', 'Z'}) EXPECT_EQ(DrawLetter(*program, letter), DrawGlyph(MakeSfnt(tables), 1));
}

}  // namespace
