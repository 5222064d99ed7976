// Makes a TrueType or OpenType font into one that Windows and strict readers take, with no more tables than that needs.
#include <algorithm>
#include <bit>
#include <string_view>
#include <tuple>

#include "font/base/font_flags.h"
#include "font/encoding/code_pages.h"
#include "font/encoding/unicode.h"
#include "font/truetype/ttf.h"

namespace TTF {

namespace {

namespace Unicode = PDF::Unicode;

constexpr uint32_t SymbolCodePageBit = 0x80000000;

// Codes that count the glyphs, in the private area as far as that has room.
CCMapSubTable MakeMapOfAllGlyphs(int glyphCount, bool composite) {
  // 0xFFFF is left to the segment that closes a map of format 4.
  constexpr int LastCode = 0xFFFE;
  const int first = !composite ? Unicode::SymbolArea : glyphCount < Unicode::PrivateCount ? Unicode::FirstPrivate : 0;
  CCMapSubTable map = CCMapSubTable::MakeWindows(WindowsSymbol);
  // Glyph i gets the code first + i. The bound is applied to the int, before the cast can wrap it,
  // and glyphs beyond it stay without a code.
  if (glyphCount) map.AddSegment(uint16_t(first), uint16_t(std::min(first + glyphCount - 1, LastCode)), 0);
  map.EndSegments();
  return map;
}

// Each code of one byte is there twice: as it is, and in the private area.
CCMapSubTable MakeDoubleSymbolMap(const CCMapSubTable& old) {
  std::vector<uint16_t> glyphs(UINT8_MAX + 1);
  old.ForEachCode([&](uint16_t code, uint16_t glyph) {
    // Both forms of a code share a slot, and the one visited later wins. Slots that nothing fills
    // stay 0, the missing glyph.
    if (code <= UINT8_MAX || Unicode::IsSymbol(code)) glyphs[code & UINT8_MAX] = glyph;
  });
  CCMapSubTable map = CCMapSubTable::MakeWindows(WindowsSymbol);
  map.AddSegment(0, glyphs);
  CCMapSubTable::SSegment second = map.segments.back();
  // Only the codes of the copy move, so the 256 glyphs are added once for both ranges. It goes in
  // behind the first, which keeps the segments in ascending order.
  second.startCode += Unicode::SymbolArea;
  second.endCode += Unicode::SymbolArea;
  map.segments.push_back(second);
  map.EndSegments();
  return map;
}

// The one subtable that takes the place of all; nothing when they can stay.
std::optional<CCMapSubTable> ConvertWindowsMap(const CCMapSubTable& chosen, bool symbolic) {
  std::optional<CCMapSubTable> only;
  if (chosen.format == 0)
    only = CCMapSubTable::MakeWindows(chosen.encodingID, symbolic ? Unicode::SymbolArea : 0, chosen.glyphs);
  const CCMapSubTable& map = only ? *only : chosen;
  const auto isHigh = [](const CCMapSubTable::SSegment& s) { return std::max(s.startCode, s.endCode) > UINT8_MAX; };
  // The closing segment is left out, since its 0xFFFF would count as high. The test for emptiness
  // comes first because end() - 1 needs an element.
  if (map.encodingID == WindowsSymbol && map.format == 4 && !map.segments.empty() &&
      std::any_of(map.segments.begin(), map.segments.end() - 1, isHigh))
    return MakeDoubleSymbolMap(map);
  return only;
}

// Goes by the characters and not by the codes: code 0x80 with glyph 98 becomes U+00C4 with glyph
// 98. Codes without a character are dropped.
CCMapSubTable ConvertToUnicode(const CCMapSubTable& macintosh) {
  std::vector<std::pair<uint16_t, uint16_t>> pairs;
  macintosh.ForEachCode([&](uint16_t code, uint16_t glyph) {
    if (const uint16_t character = macintosh.GetCharacter(code)) pairs.emplace_back(character, glyph);
  });
  std::ranges::sort(pairs);  // no two codes have the same character
  CCMapSubTable map = CCMapSubTable::MakeWindows(WindowsUnicode);
  for (const auto& [character, glyph] : pairs) {
    CCMapSubTable::SSegment* last = map.segments.empty() ? nullptr : &map.segments.back();
    // Neighbours share a segment only while their glyphs count on as well: U+0041 with glyph 36
    // has a delta of -29, so U+0042 joins it with glyph 37 and starts a new segment with another
    // glyph.
    if (last && character == last->endCode + 1 && glyph == uint16_t(character + last->idDelta))
      last->endCode = character;
    else
      map.AddSegment(character, character, glyph);
  }
  map.EndSegments();
  return map;
}

CCMapSubTable ConvertMacintoshMap(CCMapSubTable map, bool symbolic) {
  // For a symbolic font the codes themselves matter, so the rest of the function keeps them and
  // does not turn them into characters.
  if (!symbolic) return ConvertToUnicode(map);
  if (map.format == 4) {
    // The encodingID can stay: 0 stands for Roman on the Macintosh and for symbol on Windows.
    map.platformID = Windows;
    map.language = 0;
    return map;
  }
  std::vector<uint16_t> glyphs;
  const uint16_t first = std::min<uint16_t>(map.firstCode, UINT8_MAX);
  // With a firstCode of 0x20 at most 224 glyphs are taken, for the codes 0x20 to 0xFF.
  for (size_t i = 0; i < map.glyphs.size() && first + i <= UINT8_MAX; ++i)
    glyphs.push_back(map.GetGlyph(uint32_t(first + i)));
  return CCMapSubTable::MakeWindows(WindowsSymbol, Unicode::SymbolArea + first, glyphs);
}

// Takes the first of these that is there: a Windows subtable that is not symbol, a Windows symbol
// one, Macintosh Roman, one of the Unicode platform, and at last a map made from the number of
// glyphs. A Windows subtable keeps its neighbours unless ConvertWindowsMap has to replace them
// all.
std::vector<CCMapSubTable> MakeWindowsMaps(std::vector<CCMapSubTable> maps, int glyphCount, bool composite,
                                           bool symbolic) {
  const auto find = [&](auto matches) {
    const auto found = std::ranges::find_if(maps, matches);
    return found == maps.end() ? nullptr : &*found;
  };
  CCMapSubTable* chosen = find([](auto& map) { return map.platformID == Windows && map.encodingID != WindowsSymbol; });
  if (chosen) chosen->encodingID = WindowsUnicode;
  if (!chosen) chosen = find([](auto& map) { return map.Is(Windows, WindowsSymbol); });
  if (!chosen) {
    if (auto* macintosh = find([](auto& map) { return map.Is(Macintosh, MacintoshRoman) && map.CanLookUp(); }))
      return {ConvertMacintoshMap(*macintosh, symbolic)};
    chosen = find([](auto& map) { return map.platformID == UnicodePlatform && map.CanLookUp(); });
    if (!chosen) return {MakeMapOfAllGlyphs(glyphCount, composite)};
    chosen->platformID = Windows;
    chosen->encodingID = symbolic ? WindowsSymbol : WindowsUnicode;
    if (chosen != maps.data()) {
      // The pointer chosen leads into maps. The list in braces copies the subtable before the old
      // contents go, and the pointer is taken anew afterwards.
      maps = {*chosen};
      chosen = maps.data();
    }
  }
  if (std::optional<CCMapSubTable> only = ConvertWindowsMap(*chosen, symbolic)) return {std::move(*only)};
  return maps;
}

// Windows looks for the names under the encoding of the character map.
void MoveNamesToWindows(CName& table, int encoding) {
  // Both flags must be settled before the first record changes, since the second loop overwrites
  // the fields that they are read from.
  bool hasUnicode = false, hasSymbol = false;
  for (const CName::CRecord& record : table.records) {
    if (record.platformID != Windows) continue;
    const bool isSymbol = record.encodingID == WindowsSymbol;
    hasSymbol |= isSymbol;
    hasUnicode |= !isSymbol;
  }
  for (CName::CRecord& record : table.records) {
    if (record.platformID == Windows || (record.platformID == UnicodePlatform && hasSymbol && !hasUnicode)) {
      record.platformID = Windows;
      record.encodingID = uint16_t(encoding);
    } else if (record.IsMacintosh() && record.encodingID == MacintoshRoman && !hasUnicode && !hasSymbol) {
      table.MoveToWindows(record, encoding);
    }
  }
  // Names from two platforms can now have the same key. The table must be sorted by it, and the
  // stable sort lets the record that stood first survive the erasing.
  const auto getKey = [](auto& r) { return std::tuple(r.platformID, r.encodingID, r.languageID, r.nameID); };
  std::ranges::stable_sort(table.records, {}, getKey);
  table.records.erase(std::ranges::unique(table.records, {}, getKey).begin(), table.records.end());
  if (!table.records.empty()) table.MarkChanged();
}

int16_t GetAverageAdvance(const Chmtx& table) {
  int64_t sum = 0, count = 0;
  for (const SMetric& metric : table.metrics) {
    sum += metric.advance;
    // Glyphs without an advance do not count: 600, 0 and 400 give 500.
    count += metric.advance != 0;
  }
  return int16_t(count ? sum / count : 0);
}

void SupplyFirstValues(CTTF& font) {
  constexpr uint16_t ItalicSelection = 0x01, BoldSelection = 0x20;
  COS_2& os2 = font.OS_2;
  const int em = font.head.unitsPerEm, half = em / 2, style = font.head.macStyle;
  os2.xAvgCharWidth = GetAverageAdvance(font.hmtx);
  os2.usWeightClass = PDF::RegularWeight;
  os2.usWidthClass = 5;
  os2.ySubscriptXSize = os2.ySubscriptYSize = os2.ySuperscriptXSize = os2.ySuperscriptYSize = int16_t(half);
  os2.ySubscriptYOffset = int16_t(half / 2);
  os2.ySuperscriptYOffset = int16_t(em - half);
  os2.yStrikeoutSize = int16_t(em / 20);
  os2.yStrikeoutPosition = int16_t(em * 460 / 2048);
  std::ranges::copy(std::string_view("qmrk"), os2.achVendID);
  // The two fields use different bits: bold is bit 0 and italic bit 1 in macStyle, but here they
  // are bit 5 and bit 0.
  os2.fsSelection = (style & ItalicStyle ? ItalicSelection : 0) | (style & BoldStyle ? BoldSelection : 0);
  os2.usLastCharIndex = UINT16_MAX;
}

// Fills in what the table is too short for.
void CompleteOS2(CTTF& font) {
  constexpr uint32_t DefinedCodePageBits = 0x603F01FF;
  COS_2& os2 = font.OS_2;
  const Chhea& hhea = font.hhea;
  // The length tells which fields the font itself brought; 0 means that it had no table.
  const uint32_t length = os2.GetLength();
  if (!length) SupplyFirstValues(font);
  const bool hasHeights = length >= COS_2::Sizes[0];
  os2.sTypoAscender = hasHeights ? std::max(os2.sTypoAscender, hhea.ascender) : hhea.ascender;
  os2.sTypoDescender = hasHeights ? std::min(os2.sTypoDescender, hhea.descender) : hhea.descender;
  if (!hasHeights) os2.sTypoLineGap = hhea.lineGap;
  // A table that ends before the heights takes the box of head, which PrepareForEmbedding has by
  // then stretched to the ascender and descender of hhea.
  const bool goesByBox = length && !hasHeights;
  os2.usWinAscent = RoundToAdvance(goesByBox ? font.head.yMax : os2.sTypoAscender);
  os2.usWinDescent = RoundToAdvance(-(goesByBox ? font.head.yMin : os2.sTypoDescender));
  if (length < COS_2::Sizes[2]) {
    os2.sxHeight = int16_t(hhea.ascender * 2 / 3);
    os2.sCapHeight = hhea.ascender;
    os2.usBreakChar = ' ';
  }
  os2.version = 3;
  // Bit 31, for symbols, falls away here too; AddCodePages and DescribeMap set it again where the
  // map calls for it.
  os2.ulCodePageRange1 &= DefinedCodePageBits;
}

// As few code pages of one byte as cover the characters.
void AddCodePages(uint32_t& pages, const CCMapSubTable& map) {
  constexpr uint32_t Latin1Bit = 1, OneByteBits = 0x1FFFF;
  if (map.format == 0) pages |= Latin1Bit;
  if (map.format != 4) return;
  map.ForEachCode([&](uint16_t character, uint16_t) {
    const uint32_t bits = PDF::GetCodePageBits(character);
    if (!bits && Unicode::IsPrivate(character)) pages |= SymbolCodePageBit;
    // A character adds a page only when none of its pages is in yet, and then its lowest. If the
    // first character has bits 1 and 2, bit 1 goes in; a second one with bit 2 alone then adds bit
    // 2. Pages that the font itself named count as well.
    if (!(bits & pages) && bits & OneByteBits) pages |= 1u << std::countr_zero(bits);
  });
}

void DescribeMap(COS_2& os2, const CCMapSubTable& map) {
  constexpr int16_t SymbolicClass = 0x0C00;
  constexpr uint8_t PictorialKind = 5, NoFit = 1;
  if (map.HasCommonFormat()) os2.SetCharIndexRange(map);
  if (map.encodingID == WindowsUnicode) AddCodePages(os2.ulCodePageRange1, map);
  if (map.encodingID != WindowsSymbol) return;
  os2.ulCodePageRange1 |= SymbolCodePageBit;
  os2.sFamilyClass = SymbolicClass;
  os2.panose[0] = PictorialKind;
  os2.panose[2] = os2.panose[4] = NoFit;
  os2.usBreakChar = Unicode::SymbolArea + ' ';
}

void ResetPost(CPost& post) {
  // Version 3 has no glyph names, so the lists of them are emptied too.
  post.version = CPost::Version3;
  post.italicAngle = 0;
  post.underlinePosition = -100;
  post.underlineThickness = 50;
  post.isFixedPitch = post.minMemType42 = post.maxMemType42 = post.minMemType1 = post.maxMemType1 = 0;
  post.glyphNameIndex.clear();
  post.names.clear();
}

}  // namespace

bool CTTF::PrepareForEmbedding(bool composite, bool symbolic) {
  if (!maxp.numGlyphs && !IsOpenTypeCFF()) return false;
  RemoveLayoutTables();
  // Must come before CompleteOS2, which may take the Windows heights from this box.
  head.yMin = std::min(head.yMin, hhea.descender);
  head.yMax = std::max(head.yMax, hhea.ascender);
  CompleteOS2(*this);
  SetCharacterMaps(MakeWindowsMaps(std::move(cmap.subTables), maxp.numGlyphs, composite, symbolic));

  // One Unicode map is enough to put the names under Unicode; without one they go under symbol.
  int encoding = WindowsSymbol;
  for (const CCMapSubTable& map : cmap.subTables) {
    if (map.platformID != Windows) continue;
    DescribeMap(OS_2, map);
    if (map.encodingID == WindowsUnicode) encoding = WindowsUnicode;
  }
  MoveNamesToWindows(name, encoding);
  ResetPost(post);
  // Written only now, since DescribeMap and ResetPost change the fields until here.
  OS_2.Serialize(this);
  post.Serialize(this);
  SetTable(Tag("OS/2"), &OS_2);
  SetTable(Tag("post"), &post);
  return true;
}

}  // namespace TTF
