/*
 * Tests the range arrays, the predefined and embedded CMaps and the ToUnicode maps. Tests of
 * streams build a small document from a font and the streams that follow it, which the font and
 * the streams refer to as objects 7 and 8. They then ask the font's encoding or ToUnicode map for
 * single codes. Other tests fill a map directly or create a predefined CMap by name.
 */
#include <map>
#include <random>

#include "font/cmap/cmap_encoding.h"
#include "font/cmap/embedded_cmap_encoding.h"
#include "font/cmap/to_unicode.h"
#include "font/pdf/font_test_tools.h"

namespace PDF {
namespace {

using testing::ElementsAre;

// Compares the range array with a plain map from code to value after each of 500 random additions,
// so that a wrong split or join shows up at once.
TEST(RangeArray, LaterRangesReplaceEarlierOnes) {
  // The fixed seed makes each run add the same ranges, so that a failure can be repeated.
  std::mt19937 random(1);
  CRangeArray ranges;
  std::map<int, int> expected;
  for (int round = 0; round < 500; ++round) {
    // Each value is its code plus 0, 1 or 2, so overlapping ranges often agree and often conflict.
    // The highest code is 199 + 11 = 210, and the check up to 219 also covers codes past the end.
    const int first = random() % 200, last = first + random() % 12, value = first + random() % 3;
    bool agrees = true;
    for (int code = first; code <= last; ++code) {
      // AddRange should return false only if a code already had a different value; adding the same
      // value again is no conflict.
      agrees &= !expected.contains(code) || expected[code] == value + code - first;
      expected[code] = value + code - first;
    }
    ASSERT_EQ(ranges.AddRange(first, last, value, true), agrees);
    for (int code = 0; code < 220; ++code) {
      const SCodeRange* range = ranges.Find(code);
      ASSERT_EQ(range ? range->GetValue(code) : -1, expected.contains(code) ? expected[code] : -1);
    }
  }
}

// In the first case 0x100 + 0x11 = 0x111, so the two ranges continue each other and become one. In
// the last case the first range has 11 codes and wins. The third, with 9, beats the second, with
// 8, and keeps only what lies after 10, so its value at 11 is 90 + 5 = 95.
TEST(RangeArray, NormalizingJoinsAndLetsTheLongerRangeWin) {
  const struct {
    std::vector<SCodeRange> given, expected;
    bool agrees;
  } cases[] = {{{{0x21, 0x30, 0x111}, {0x10, 0x20, 0x100}}, {{0x10, 0x30, 0x100}}, true},
               {{{0x10, 0x20, 0x10}, {0x15, 0x30, 0x500}}, {{0x10, 0x14, 0x10}, {0x15, 0x30, 0x500}}, false},
               {{{0, 10, 0}, {2, 3, 50}}, {{0, 10, 0}}, false},
               {{{0, 10, 0}, {5, 12, 50}, {6, 14, 90}}, {{0, 10, 0}, {11, 14, 95}}, false}};
  for (const auto& c : cases) {
    CRangeArray ranges;
    // Edit gives access to the bare list, which may be unsorted and overlapping until Normalize
    // has run.
    ranges.Edit() = c.given;
    EXPECT_EQ(ranges.Normalize(), c.agrees);
    EXPECT_EQ(ranges.Edit(), c.expected);
  }
}

TEST(PredefinedCMap, LeadsFromCodesToCIDsAndCharacters) {
  // The vertical CMap has a CID of its own for 0x8141 but shares 843 for 0x82A0 with the
  // horizontal one. The Identity collection has no text. An unknown name falls back to Identity-H,
  // so Nonsense-V has writing mode 0 despite its ending.
  const struct {
    const char* name;
    uint32_t code, cid;
    const char16_t* text;
    int writingMode;
  } cases[] = {{"90ms-RKSJ-H", 0x41, 264, u"A", 0},      {"90ms-RKSJ-H", 0x82A0, 843, u"あ", 0},
               {"90ms-RKSJ-V", 0x82A0, 843, u"あ", 1},   {"90ms-RKSJ-V", 0x8141, 7887, u"、", 1},
               {"90ms-RKSJ-H", 0x1F, 231, u"\u2002", 0}, {"GBK-EUC-H", 0xD6D0, 4559, u"中", 0},
               {"ETenms-B5-V", 0xA4A4, 661, u"中", 1},   {"UniKS-UCS2-H", 0xAC00, 1086, u"가", 0},
               {"Identity-V", 0x1234, 0x1234, u"", 1},   {"Nonsense-V", 0x1234, 0x1234, u"", 0}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const CStandardCMapEncoding cmap(c.name);
    EXPECT_EQ(c.code > 0xFF ? cmap.GetCID2(c.code) : cmap.GetCID1(c.code), c.cid);
    // The first byte of a two-byte code must not be a code by itself, or a reader could not tell
    // where the code ends.
    EXPECT_TRUE(c.code <= 0xFF || cmap.GetCID1(c.code >> 8) == NoCode);
    EXPECT_EQ(GetText(cmap, c.cid), c.text);
    EXPECT_EQ(cmap.GetWMode(), c.writingMode);
  }
}

TEST(PredefinedCMap, LeadsBackToCodes) {
  const CStandardCMapEncoding cmap("90ms-RKSJ-V");
  unsigned char bytes[2];
  // GetCode leads from the character to its CID and GetCodeBytes from there to the code 0x889F,
  // whose low byte comes first.
  ASSERT_EQ(cmap.GetCodeBytes(cmap.GetCode(u'亜'), bytes), 2);
  EXPECT_THAT(bytes, ElementsAre(0x9F, 0x88));
  // This CMap has codes of one and of two bytes, so there is no single length.
  EXPECT_EQ(cmap.GetCodeLength(), 0);
  EXPECT_FALSE(cmap.IsIdentity());
  EXPECT_TRUE(CStandardCMapEncoding("Identity-V").IsIdentity());
  EXPECT_EQ(CStandardCMapEncoding("Identity-V").GetCodeLength(), 2);
}

// The second range replaces part of the first: 0x010F gives 10 + 15 = 25, 0x0111 gives 501, and
// 0x0112 is again 10 + 18 = 28. The range of three-byte codes must leave no trace among the
// shorter ones.
TEST(EmbeddedCMap, ReadsItsBlocksInOrder) {
  CFontTestDocument document({MakeType0Font("/Encoding 7 0 R"), MakeStream(R"(
      /CMapName /Own def /WMode 1 def
      3 begincidrange <0100> <01FF> 10 <0110> <0111> 500 <000000> <0000FF> 7 endcidrange
      1 begincidrange <FF00> <FFFF> 65530 endcidrange
      1 begincidchar (A) 3 endcidchar
      2 beginnotdefrange <00> <1F> 9 <10> <11> 8 endnotdefrange)")});
  const CEncoding& cmap = *document.GetFont()->GetEncoding();
  EXPECT_STREQ(cmap.GetName(), "Own");
  EXPECT_EQ(cmap.GetWMode(), 1);
  // 0xFF04 gives 65530 + 4 = 65534, but 0xFF06 would reach 65536, which is no 16-bit CID, and
  // gives 0.
  const std::pair<uint32_t, uint32_t> twoBytes[] = {{0x010F, 25},    {0x0111, 501}, {0x0112, 28},
                                                    {0xFF04, 65534}, {0xFF06, 0},   {0x0001, NoCode}};
  for (const auto& [code, cid] : twoBytes) EXPECT_EQ(cmap.GetCID2(code), cid) << code;
  // The codes of a notdef range share one CID, so 0x1F gives 9 and not 9 + 31, while the later
  // range puts 8 at 0x10.
  const std::pair<uint32_t, uint32_t> oneByte[] = {{'A', 3}, {0x10, 8}, {0x1F, 9}, {'B', NoCode}};
  for (const auto& [code, cid] : oneByte) EXPECT_EQ(cmap.GetCID1(code), cid) << code;
}

// In an encoding, the targets of bfchar and bfrange blocks are read as CIDs: 0x12 lies 2 after
// 0x10 and gives 7 + 2 = 9.
TEST(EmbeddedCMap, TakesCIDsFromBlocksForCharacters) {
  CFontTestDocument document(
      {MakeType0Font("/Encoding 7 0 R"),
       MakeStream("beginbfchar <0001> <0105> endbfchar beginbfrange <0010> <0020> <07> endbfrange")});
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(0x01), 0x105u);
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(0x12), 9u);
}

TEST(EmbeddedCMap, AsksItsParentForOtherCodes) {
  const std::string own = " 1 begincidchar <82A0> 1 endcidchar";
  // The parent is named by the operator, by the dictionary, or by a reference to another stream
  // that has a parent itself.
  for (const std::string& stream : {MakeStream("/90ms-RKSJ-H usecmap" + own), MakeStream(own, "/UseCMap/90ms-RKSJ-H"),
                                    MakeStream(own, "/UseCMap 8 0 R")}) {
    CFontTestDocument document({MakeType0Font("/Encoding 7 0 R"), stream, MakeStream("/90ms-RKSJ-H usecmap")});
    EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(0x82A0), 1u);
    // 0x82A2 is missing from the stream and comes from 90ms-RKSJ-H, where 0x82A0 has CID 843, so
    // this is 843 + 2.
    EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(0x82A2), 845u);
  }
}

// Objects 7 and 8 name each other as parents. Loading has to stop, yet the code that only object 8
// has must still be found.
TEST(EmbeddedCMap, EndsARingOfParents) {
  CFontTestDocument document({MakeType0Font("/Encoding 7 0 R"), MakeStream("", "/UseCMap 8 0 R"),
                              MakeStream("1 begincidchar <0001> 5 endcidchar", "/UseCMap 7 0 R")});
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(1), 5u);
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID2(2), NoCode);
}

TEST(EmbeddedCMap, KeepsInStepAfterAnUnknownOneByteCode) {
  CFontTestDocument document({MakeType0Font("/Encoding 7 0 R"), MakeStream("1 begincidchar <41> 5 endcidchar")});
  // With one-byte codes only, an unknown byte gives CID 0. In the CMap above that also has
  // two-byte codes, it gives NoCode.
  EXPECT_EQ(document.GetFont()->GetEncoding()->GetCID1('B'), 0u);
}

TEST(ToUnicode, ReadsStreamsThroughTheEncoding) {
  // WinAnsiEncoding supplies the text of codes that the stream leaves out, as for 'C'.
  const std::string simple = "<</Subtype/Type1/Encoding/WinAnsiEncoding/ToUnicode 7 0 R>>";
  const std::string identity = MakeType0Font("/Encoding/Identity-H/ToUnicode 7 0 R");
  // The stream names codes, but the map is asked for CIDs: the entry for 0x82A0 has to be found
  // under 843.
  const std::string japanese = MakeType0Font("/Encoding/90ms-RKSJ-H/ToUnicode 7 0 R");
  // The text "fi" at the start of a range is taken as the ligature U+FB01, so the next code gives
  // U+FB02 and not "fj". Adding 1 to 0041 FFFF carries into the first unit and gives 0042 0000.
  // The range over all four-byte codes gives each code itself as its text, so CID 843 becomes
  // U+82A0.
  const struct {
    std::string font, cmap;
    uint32_t code;
    std::u16string text;
  } cases[] = {
      {simple, "beginbfchar <41> <0042> endbfchar", 'A', u"B"},
      {simple, "beginbfchar <41> <0042> endbfchar", 'C', u"C"},
      {simple, "beginbfchar <0041> <0042> <0001> <0043> endbfchar", 'A', u"A"},
      {simple, "beginbfchar <0041> <0042> <0001> <0043> endbfchar", 1, u"C"},
      {simple, "beginbfchar <41> <0042> endbfchar beginbfrange <20> <0020> <0041> endbfrange", 'A', u"A"},
      {identity, "begincidchar <0001> 65 endcidchar", 1, u"A"},
      {identity, "beginbfrange <0003> <0005> <00660069> endbfrange", 4, u"\uFB02"},
      {identity, "beginbfrange <0001> <0002> [<0041> <D835DC00>] <0003> <0003> <0043> endbfrange", 2, u"\U0001D400"},
      {identity, "beginbfrange <0001> <0002> [<0041> <0042>] <0003> <0003> <0043> endbfrange", 3, u"C"},
      {identity, "beginbfrange <0001> <0002> <0041FFFF> endbfrange", 2, {u'B', u'\0'}},
      // The place of the second text continues the "values" of the first range.
      {identity, "beginbfrange <0001> <0003> <00410042> <0004> <0004> <00580059> endbfrange", 4, u"XY"},
      {identity, "/Adobe-Japan1-UCS2 usecmap", 843, u"あ"},
      {identity, "endcmap beginbfchar <0001> <0041> endbfchar", 1, u""},
      {japanese, "beginbfchar <82A0> <0058> endbfchar", 843, u"X"},
      {japanese, "beginbfrange <00000000> <FFFFFFFF> <0000> endbfrange", 843, u"\u82A0"}};
  for (const auto& c : cases) {
    CFontTestDocument document({c.font, MakeStream(c.cmap)});
    EXPECT_EQ(GetText(*document.GetFont()->GetToUnicode(), c.code), c.text) << c.cmap;
  }
}

// ToUnicode is a name here and not a stream, and CID 0x416 becomes U+0416.
TEST(ToUnicode, IdentityGivesEachCIDItsCode) {
  CFontTestDocument document({MakeType0Font("/Encoding/Identity-H/ToUnicode/Identity-H")});
  EXPECT_EQ(GetText(*document.GetFont()->GetToUnicode(), 0x416), u"Ж");
}

TEST(ToUnicode, HoldsMoreTextThanSixteenBitsCanCount) {
  CToUnicode map(nullptr);
  // 40000 texts of two units take 80000 units, so a place in them does not fit in 16 bits. Each
  // text ends in its own code, which would expose a wrong place.
  for (BSE::WChar code = 1; code <= 40000; ++code) map.AddRange(code, code, std::vector<BSE::WChar>{'x', code});
  EXPECT_EQ(GetText(map, 40000), (std::u16string{u'x', 40000}));
}

TEST(ToUnicode, CanBeChangedCodeByCode) {
  CToUnicode map(nullptr);
  // The index is the code, and 0 means that the code has no text.
  map.SetFromTable(std::vector<BSE::WChar>{0, 'a', 'b', 'c', 'd', 'e'});
  map.SetUnicode(2, 'X');
  map.Replace(4, std::vector<BSE::WChar>{'s', 't'});
  uint32_t table[7];
  EXPECT_TRUE(map.GetUnicodeTable(table, std::size(table)));
  // Code 4 now has two units and shows only the first. Code 6 lies past the given table and gives
  // 0.
  EXPECT_THAT(table, ElementsAre(0, 'a', 'X', 'c', 's', 'e', 0));
  EXPECT_EQ(GetText(map, 4), u"st");
  EXPECT_EQ(map.GetCode('e'), 5u);
  // Replacing the text of code 4 must also remove the way back from 'd'.
  EXPECT_EQ(map.GetCode('d'), NoCode);
}

TEST(EmbeddedCMap, IsFilledFromHexadecimalCodes) {
  PDF::CEmbeddedCMapEncoding map("M", 0, "");
  // The number of digits sets the length of the code, so this adds one-byte codes and the next
  // call a two-byte one. A null end stands for a single code.
  map.AddCIDRange("<41>", "<43>", 10);
  map.AddCIDRange("<8140>", nullptr, 500);
  EXPECT_EQ(map.GetCID1(0x42), 11u);
  EXPECT_EQ(map.GetCID2(0x8140), 500u);
  // One more than the highest CID, which is 500.
  EXPECT_EQ(map.GetCodeCount(), 501);
}

}  // namespace
}  // namespace PDF
