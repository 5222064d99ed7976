#include "font/truetype/ttf.h"

#include <gmock/gmock.h>

#include <functional>

#include "font/program/truetype_collection.h"
#include "test_fonts.h"

namespace {

constexpr const char* Box = "600: 10,0 10,50 60,50 60,0";
constexpr const char* Small = "600: 10,0 10,100 110,100 110,0";
constexpr const char* Large = "600: 10,0 10,200 210,200 210,0";
constexpr const char* Raised = "600: 10,5 10,105 110,105 110,5";

CSfntTables MakeTables() {
  return MakeTrueTypeTables({SquareGlyph(50), SquareGlyph(100), CompositeGlyph({1}), SquareGlyph(200)});
}

void SetWord(std::string& table, size_t index, int value) { table.replace(2 * index, 2, Words({value})); }

TEST(TrueType, ASoundFontIsHandedOnAsItIs) {
  const FONT::CFontData file = ToFontData(MakeSfnt(MakeTables()));
  EXPECT_EQ(PDF::CFontProgram::Create(file, nullptr, true)->GetRenderingData().GetData(), file.GetData());
}

TEST(TrueType, GoodGlyphsSurviveDamage) {
  const struct {
    const char* what;
    std::function<void(CSfntTables&)> damage;
    std::vector<std::string> glyphs = {Small, Raised, Large};
  } cases[] = {
      {"glyf cut", [](auto& t) { t["glyf"].resize(t["glyf"].size() - 5); }, {Small, Raised, Box}},
      {"offsets swapped",
       [](auto& t) { std::swap(t["loca"][7], t["loca"][15]); },
       {Large, "600: 10,5 10,205 210,205 210,5", Small}},
      {"offset beyond glyf", [](auto& t) { SetWord(t["loca"], 6, 9); }, {Small, Raised, "600:"}},
      {"loca short", [](auto& t) { t["loca"].resize(16); }},
      {"loca format", [](auto& t) { SetWord(t["head"], 25, 7); }},
      {"magic number", [](auto& t) { SetWord(t["head"], 6, 0); }},
      {"limits",
       [](auto& t) {
         t["maxp"] = Words({1, 0, 4, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
       }},
      {"no limits",
       [](auto& t) {
         t["maxp"] = Words({0, 0x5000, 4});
       }},
      {"no maxp", [](auto& t) { t.erase("maxp"); }},
      {"too many metrics", [](auto& t) { SetWord(t["hhea"], 17, 300); }},
      {"hmtx cut", [](auto& t) { t["hmtx"].resize(12); }, {Small, Raised, "500: 10,0 10,200 210,200 210,0"}},
      {"no metrics", [](auto& t) { t.erase("hmtx"), t.erase("hhea"); }, {"500: 10,0 10,100 110,100 110,0"}},
      {"composite of itself", [](auto& t) { SetWord(t["glyf"], 40, 2); }, {Small, "600:", Large}},
      {"component beyond the font", [](auto& t) { SetWord(t["glyf"], 40, 4); }, {Small, Box, Large}},
      {"other tables cut",
       [](auto& t) {
         t["cmap"] = t["post"] = t["name"] = t["OS/2"] = t["vhea"] = Words({0, 9, 9});
       }},
      {"no head", [](auto& t) { t.erase("head"); }, {"refused"}},
      {"no loca", [](auto& t) { t.erase("loca"); }, {"refused"}},
  };
  for (const auto& [what, damage, glyphs] : cases) {
    CSfntTables tables = MakeTables();
    damage(tables);
    for (size_t i = 0; i < glyphs.size(); ++i) EXPECT_EQ(DrawGlyph(MakeSfnt(tables), int(i) + 1), glyphs[i]) << what;
  }
}

TEST(TrueType, TablesAreWrittenAsTheyWereRead) {
  CSfntTables tables = MakeTables();
  const std::string format12 = Words({12, 0, 0, 28, 0, 0, 0, 1, 1, 0, 1, 0, 0, 3});
  tables["cmap"] = MakeCharacterMap({{3, 1, MakeFormat4({{'A', 1}})}, {3, 10, format12}});
  tables["post"] = MakePostTable({"zero", "first", "second", "third"});
  tables["kern"] = tables["MATH"] = "odd";
  TTF::CTTF font, copy;
  ASSERT_TRUE(font.Read(ToFontData(MakeSfnt(tables)), nullptr, true));
  for (TTF::CTable* table :
       std::initializer_list<TTF::CTable*>{&font.cmap, &font.head, &font.hhea, &font.hmtx, &font.maxp, &font.post})
    table->MarkChanged();
  const FONT::CFontData file = font.Build();

  uint32_t sum = 0;
  for (size_t i = 0; i < file.GetSize(); i += 4) sum += BSE::GetUInt32(file.GetData() + i);
  EXPECT_EQ(sum, 0xB1B0AFBA);
  ASSERT_TRUE(copy.Read(file, nullptr, true));
  EXPECT_FALSE(copy.FindTable(TTF::Tag("MATH")));
  EXPECT_EQ(ToString(copy.FindTable(TTF::Tag("kern"))->GetBytes()), "odd");
  EXPECT_EQ(ToString(copy.hhea.GetBytes()), tables["hhea"]);
  EXPECT_EQ(ToString(copy.hmtx.GetBytes()), tables["hmtx"]);
  EXPECT_EQ(ToString(copy.maxp.GetBytes()), tables["maxp"]);
  EXPECT_EQ(ToString(copy.post.GetBytes()), tables["post"]);
  ASSERT_EQ(copy.cmap.subTables.size(), 2u);
  EXPECT_EQ(copy.cmap.subTables[0].GetGlyph('A'), 1);
  EXPECT_EQ(copy.cmap.subTables[1].GetGlyph(0x10000), 3);
}

TEST(TrueType, GlyphsAreWrittenAsTheyWereRead) {
  TTF::CTTF font;
  ASSERT_TRUE(font.Read(ToFontData(MakeSfnt(MakeTables())), nullptr, true));
  TTF::CGlyf written;
  CSfntTables tables = MakeTables();
  for (int glyph = 0; glyph < 4; ++glyph) {
    font.glyf.position = font.loca.GetOffset(glyph, true);
    ASSERT_TRUE(font.glyf.Parse(&font));
    written.Assign(font.glyf);
    written.Serialize(&font);
    SetWord(tables["loca"], 2 * glyph + 3, int(written.position));
  }
  tables["glyf"] = ToString(written.GetBytes());
  EXPECT_EQ(DrawGlyph(MakeSfnt(tables), 2), Raised);
  EXPECT_EQ(DrawGlyph(MakeSfnt(tables), 3), Large);
}

TEST(TrueType, FormatsOfCharacterMaps) {
  std::vector<int> keys(256);
  keys[0x81] = 8;
  const struct {
    std::string subtable;
    std::map<int, int> glyphs;
  } cases[] = {
      {Words({0, 262, 0, 0x0007}) + std::string(254, '\0'), {{1, 7}}},
      {Words({2, 540, 0}) + Words(keys) + Words({0x41, 1, 0, 10, 0x40, 2, 5, 4, 3, 4, 0}), {{0x41, 3}, {0x8140, 9}}},
      // Glyphs from an array that lies beyond the subtable's length; no segment of 0xFFFF.
      {Words({4, 8, 0, 4, 0, 0, 0, 0x21, 0x31, 0, 0x20, 0x30, 1, 1, 0, 2, 6, 0}),
       {{0x20, 0x21}, {0x21, 0x22}, {0x30, 7}}},
      // An array before the table's start, and segments out of order.
      {Words({4, 40, 0, 6, 0, 0, 0, 9, 5, -1, 0, 9, 5, -1, 0, 1, 1, 2, 0, 0}), {{5, 6}}},
      {Words({6, 14, 0, 0xF020, 2, 0, 8}), {{0xF021, 8}}},
      {Words({12, 0, 0, 28, 0, 0, 0, 1, 0, 0x41, 0, 0x42, 0, 3}), {{0x41, 3}, {0x42, 4}}},
  };
  for (const auto& [subtable, glyphs] : cases) {
    TTF::CCMap cmap;
    cmap.Refer(ToFontData(MakeCharacterMap({{3, 1, subtable}})));
    ASSERT_TRUE(cmap.Parse(nullptr));
    const TTF::CCMapSubTable& map = cmap.subTables.at(0);
    std::map<int, int> listed, found;
    map.ForEachCode([&](int code, int glyph) { listed[code] = glyph; });
    for (int code = 0; code <= 0xFFFF; ++code)
      if (const int glyph = map.GetGlyph(code)) found[code] = glyph;
    EXPECT_EQ(listed, glyphs) << map.format;
    EXPECT_EQ(found, glyphs) << map.format;
  }
}

TEST(TrueType, HugeGlyphsAreNotHinted) {
  const auto makeDot = [](int points) {
    constexpr char Repeated = 0x39;  // on the curve, where the point before was
    std::string glyph = Words({1, 0, 0, 0, 0, points - 1, 0});
    for (int left = points; left > 0; left -= 256) glyph += {Repeated, static_cast<char>(std::min(left, 256) - 1)};
    return glyph;
  };
  const std::vector<std::string> glyphs = {SquareGlyph(50),
                                           makeDot(2000),
                                           makeDot(2002),
                                           CompositeGlyph({1, 1}),
                                           CompositeGlyph(std::vector<int>(300, 0)),
                                           CompositeGlyph({0, 0, 0})};
  const auto program = OpenFontProgram(MakeSfnt(MakeTrueTypeTables(glyphs)));
  std::vector<bool> areSafe;
  for (int glyph = 0; glyph < int(glyphs.size()); ++glyph) areSafe.push_back(program->IsSafeToHint(glyph));
  EXPECT_THAT(areSafe, testing::ElementsAre(true, true, false, false, false, true));

  CSfntTables tables = MakeTrueTypeTables({SquareGlyph(50)});
  SetWord(tables["maxp"], 8, 5001);  // twilight points
  EXPECT_FALSE(OpenFontProgram(MakeSfnt(tables))->IsSafeToHint(0));
}

TEST(TrueType, CharacterMapsWithEndlessRecordsAreCut) {
  CSfntTables tables = MakeTables();
  tables["cmap"] = MakeCharacterMap(std::vector<STestSubtable>(3000, {3, 1, MakeFormat4({{'A', 1}})}));
  TTF::CTTF font;
  ASSERT_TRUE(font.Read(OpenFontProgram(MakeSfnt(tables))->GetRenderingData(), nullptr, true));
  EXPECT_EQ(font.cmap.subTables.size(), 100u);
  EXPECT_EQ(font.cmap.subTables[0].GetGlyph('A'), 1);
}

TEST(TrueType, FacesOfACollectionAreFoundByName) {
  std::string file = "ttcf" + Words({1, 0, 0, 3, 0, 0, 0, 0, 0, 0});
  const std::string names[] = {"One", "", "Caf\x8E Bold"};  // in Mac OS Roman
  for (int i = 0; i < 3; ++i) {
    CSfntTables tables = MakeTrueTypeTables(std::vector<std::string>(i + 1, SquareGlyph(50)));
    if (!names[i].empty()) tables["name"] = Words({0, 1, 18, 1, 0, 0, 6, int(names[i].size()), 0}) + names[i];
    SetWord(file, 7 + 2 * i, int(file.size()));
    file += MakeSfnt(tables, Words({1, 0}), file.size());
  }
  auto open = [&](const char16_t* name) { return PDF::CFontProgram::Create(ToFontData(file), name, true); };
  EXPECT_EQ(open(u"CaféBold")->GetGlyphCount(), 3);
  EXPECT_EQ(open(u"cafébold")->GetGlyphCount(), 1);
  EXPECT_EQ(open(nullptr)->GetGlyphCount(), 1);
  EXPECT_EQ(DrawGlyph(ToString(open(u"Café Bold")->GetRenderingData().GetBytes()), 2), Box);

  const PDF::CTrueTypeCollection collection(ToFontData(file));
  EXPECT_EQ(collection.GetEntries().size(), 2u);
  EXPECT_EQ(collection.FindFace(u"C a f é Bold")->index, 2);
  EXPECT_FALSE(collection.FindFace(u"Two"));
}

}  // namespace
