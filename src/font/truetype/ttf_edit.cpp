// Changes to a TrueType font that touch several of its tables.
#include <algorithm>
#include <tuple>
#include <utility>

#include "bse/text/string.h"
#include "font/truetype/ttf.h"

namespace TTF {

FONT::CBytes CTTF::GetGlyph(int glyph) const {
  if (glyph < 0 || glyph >= maxp.numGlyphs) return {};
  const uint32_t start = loca.GetOffset(glyph, head.indexToLocFormat);
  const uint32_t end = std::min(loca.GetOffset(glyph + 1, head.indexToLocFormat), glyf.GetLength());
  if (start >= end) return {};
  const uint32_t checked = size_t(glyph) < loca.glyphLengths.size() ? loca.glyphLengths[glyph] : 0;
  return glyf.GetBytes().subspan(start, checked ? std::min(checked, end - start) : end - start);
}

SComposite CTTF::GetComposite(int glyph) {
  if (GetContourCount(GetGlyph(glyph)) >= 0) return {};
  CGlyf decoded;
  decoded.Refer({nullptr, GetGlyph(glyph)});
  decoded.Parse(this);
  return {std::move(decoded.components), std::move(decoded.instructions)};
}

void CTTF::SetGlyphs(std::span<const FONT::CBytes> glyphs) {
  const auto data = std::make_shared<std::vector<unsigned char>>();
  std::vector<size_t> offsets = {0};
  for (FONT::CBytes glyph : glyphs) {
    data->insert(data->end(), glyph.begin(), glyph.end());
    if (glyph.size() % 2) data->push_back(0);
    offsets.push_back(data->size());
  }
  if (data->size() / 2 > UINT16_MAX) head.indexToLocFormat = 1;
  if (data->empty()) data->push_back(0);  // readers take an empty table for a missing one
  glyf.Refer({data, *data});

  std::vector<unsigned char> entries;
  for (size_t offset : offsets)
    BSE::AppendNumber(entries, head.indexToLocFormat ? offset : offset / 2, head.indexToLocFormat ? 4 : 2);
  loca.Refer(FONT::CFontData::Copy(entries));
  loca.glyphLengths.clear();
  loca.areLost.clear();
  loca.areHuge.clear();
  SetTable(Tag("glyf"), &glyf);
  SetTable(Tag("loca"), &loca);
}

void CTTF::SetGlyphCount(int count) {
  // Glyphs at the end that share an advance go on doing so when there are only fewer of them.
  const bool shrinks = count < std::exchange(maxp.numGlyphs, uint16_t(count));
  const auto resize = [&](std::vector<SMetric>& metrics, uint16_t& advanceCount) {
    if (!advanceCount) return;
    metrics.resize(count);
    advanceCount = uint16_t(shrinks ? std::min<int>(advanceCount, count) : count);
  };
  resize(hmtx.metrics, hhea.numberOfHMetrics);
  resize(vmtx.metrics, vhea.numOfLongVerMetrics);
  for (CTable* table : std::initializer_list<CTable*>{&maxp, &hhea, &hmtx, &vhea, &vmtx}) table->MarkChanged();
  if (post.ListsGlyphs()) post.glyphNameIndex.resize(count);
  Refresh(post);
  RemoveLayoutTables();
  RemoveTables(
      {Tag("hdmx"), Tag("kern"), Tag("EBDT"), Tag("EBLC"), Tag("EBSC"), Tag("gvar"), Tag("mort"), Tag("morx")});
}

void CTTF::SetCharacterMaps(std::vector<CCMapSubTable> maps) {
  std::ranges::stable_sort(maps, {},
                           [](auto& map) { return std::tuple(map.platformID, map.encodingID, map.language); });
  cmap.subTables = std::move(maps);
  cmap.version = 0;
  cmap.MarkChanged();
  SetTable(Tag("cmap"), &cmap);
  for (const CCMapSubTable& map : cmap.subTables)
    if (map.platformID == Windows && map.HasCommonFormat()) OS_2.SetCharIndexRange(map);
  Refresh(OS_2);
}

void CTTF::SetNames(const char16_t* fontName) {
  constexpr size_t MaxLength = 500;
  const BSE::CWString own(fontName, std::min(BSE::StrLen(fontName), MaxLength));
  const BSE::CWString identifier = BSE::CWString(u"PDF:") + own + u":001.000";
  const char16_t* const texts[] = {u"This is a font which is temporarily installed. Do not use!",
                                   own,
                                   u"Regular",
                                   identifier,
                                   own,
                                   u"Version 1.0",
                                   own};
  const auto map = std::ranges::find(cmap.subTables, Windows, &CCMapSubTable::platformID);
  name.records.clear();
  for (size_t id = 0; id < std::size(texts); ++id) name.AddName(Windows, int(id), texts[id]);
  for (CName::CRecord& record : name.records)
    record.encodingID =
        map == cmap.subTables.end() || map->encodingID == WindowsSymbol ? WindowsSymbol : WindowsUnicode;
  name.MarkChanged();
  SetTable(Tag("name"), &name);
}

void CTTF::RemoveTables(std::initializer_list<uint32_t> tags) {
  for (uint32_t tag : tags) RemoveTable(tag);
}

void CTTF::RemoveLayoutTables() {
  RemoveTables({Tag("BASE"), Tag("GDEF"), Tag("GPOS"), Tag("GSUB"), Tag("JSTF"), Tag("DSIG"), Tag("LTSH"), Tag("PCLT"),
                Tag("VDMX")});
}

void CTTF::Refresh(CTable& table) {
  if (table.GetLength()) table.Serialize(this);
}

}  // namespace TTF
