// How codes, characters and names lead to the glyphs of a TrueType program: through the subtables of its character map
// and the names of its post table.
#include <algorithm>
#include <array>
#include <string_view>

#include "bse/system/trace.h"
#include "font/cmap/range_array.h"
#include "font/encoding/canonical_equivalents.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "font/encoding/unicode.h"
#include "font/program/font_program_truetype.h"
#include "font/program/glyph_names.h"

namespace PDF {

namespace {

using TTF::CCMapSubTable;

using ECodes = CCMapSubTable::ECodes;

// The glyph of a code of one byte, which fonts keep as it is or in one of three pages of the private area.
uint16_t GetGlyphOfByte(const CCMapSubTable& map, int code) {
  // The plain code comes first, then the private pages: 0x41, SymbolArea + 0x41, + 0x141 and +
  // 0x241. The first glyph other than 0 wins.
  for (int page : {0, +Unicode::SymbolArea, Unicode::SymbolArea + 0x100, Unicode::SymbolArea + 0x200})
    if (const uint16_t glyph = map.GetGlyph(page + code)) return glyph;
  return 0;
}

const char* GetCharacterName(uint16_t character) {
  if (!character) return nullptr;
  // A no-break space is looked up as a space and so shares its name. Names of the WinAnsi encoding
  // take precedence over the general glyph list.
  const uint32_t code = GetWinAnsiEncoding().GetCode(character == Unicode::NoBreakSpace ? ' ' : character);
  return code != NoCode ? GetWinAnsiEncoding().GetGlyphName(code) : GetGlyphNameForUnicode(character);
}

// ".notdef" counts as meaningful although it stands for no character: a code with that name is
// meant to have no glyph.
bool IsMeaningful(const char* name) {
  return name && (GetListedOrSpelledUnicode(name) || std::string_view(name) == ".notdef");
}

// A null or empty name is not made up, so steps for made-up names pass over it.
bool IsMadeUp(const char* name) { return name && *name && !IsMeaningful(name); }

// Gives each code that has no glyph yet the one that find(code) answers.
void FillGaps(std::vector<uint16_t>& glyphs, auto&& find) {
  // Codes from 256 on are left alone, and so `names` arrays read by a callback need no more than
  // 256 entries. A callback may answer NoGlyph, which leaves the gap to the next step; the order
  // of the steps is therefore their priority.
  for (int code = 0; code < std::min<int>(int(glyphs.size()), CFontProgram::SimpleCodeCount); ++code)
    if (glyphs[code] == NoGlyph) glyphs[code] = find(code);
}

}  // namespace

const CCMapSubTable* CFontProgramTrueType::FindCMapSubtable(bool symbolic) const {
  constexpr int Any = -1;
  const int first = symbolic ? TTF::WindowsSymbol : TTF::WindowsUnicode;
  const int last = symbolic ? TTF::WindowsUnicode : TTF::WindowsSymbol;
  const std::array<int, 2> candidates[] = {{TTF::Windows, first},
                                           {TTF::Macintosh, TTF::MacintoshRoman},
                                           {TTF::UnicodePlatform, Any},
                                           {TTF::Windows, last},
                                           {TTF::Windows, TTF::WindowsFullUnicode}};
  // The order of the candidates outranks the order of the subtables in the font. For text that is
  // Windows Unicode, Macintosh Roman, any map of the Unicode platform, Windows symbol and last
  // Windows full Unicode; for symbols the first and fourth change places.
  for (auto [platform, encoding] : candidates)
    for (const CCMapSubTable& map : m_font.cmap.subTables)
      if (map.Is(platform, encoding == Any ? map.encodingID : encoding) && map.CanLookUp()) return &map;
  return nullptr;
}

const CCMapSubTable* CFontProgramTrueType::FindSubtable(int platform, int encoding) const {
  for (const CCMapSubTable& map : m_font.cmap.subTables)
    if (map.Is(platform, encoding) && map.HasCommonFormat()) return &map;
  return nullptr;
}

const CCMapSubTable* CFontProgramTrueType::FindUnicodeSubtable() const {
  // Prefers Windows Unicode, then Windows symbol, and only then whatever FindCMapSubtable finds,
  // such as a Macintosh map.
  for (int encoding : {TTF::WindowsUnicode, TTF::WindowsSymbol})
    if (const CCMapSubTable* map = FindSubtable(TTF::Windows, encoding)) return map;
  return FindCMapSubtable(false);
}

const std::vector<const char*>& CFontProgramTrueType::GetGlyphNames() {
  const CCMapSubTable* map = FindCMapSubtable(false);
  // Without a map the list stays empty, even if the post table has names. Once filled, it is
  // reused until the glyph caches are dropped.
  if (!map || !m_glyphNames.empty()) return m_glyphNames;
  m_glyphNames.assign(GetGlyphCount(), ".notdef");
  // Symbol codes tell no character and give no names. When several codes share a glyph, the last
  // one visited that has a name wins.
  if (map->GetCodes() != ECodes::Symbol)
    map->ForEachCode([&](uint16_t code, uint16_t glyph) {
      const char* name = glyph < GetGlyphCount() ? GetCharacterName(map->GetCharacter(code)) : nullptr;
      if (name) m_glyphNames[glyph] = name;
    });
  if (HasPost() && !m_font.post.HasKnownVersion())
    BSE::Trace("E", FontProgramTrace, "Unimplemented post table version");
  // Names of the post table come second so that they override those derived from characters.
  for (int glyph = 0; glyph < GetGlyphCount(); ++glyph)
    if (const char* name = m_font.post.GetGlyphName(glyph)) m_glyphNames[glyph] = name;
  return m_glyphNames;
}

const char* const* CFontProgramTrueType::GetEncoding() {
  const CCMapSubTable* map = FindCMapSubtable(false);
  if (!map) return nullptr;
  const std::vector<const char*>& names = GetGlyphNames();
  // Starting at the present size makes a second call do nothing, as the list then has all 256
  // entries.
  for (int code = int(m_encoding.size()); code < SimpleCodeCount; ++code) {
    int glyph = NoGlyph;
    if (map->format == 0)
      glyph = map->GetGlyph(code);
    else if (map->Is(TTF::Windows, TTF::WindowsUnicode))
      glyph = Checked(map->GetGlyphOfCharacter(CCMapSubTable::GetCharacter(ECodes::WinAnsi, uint16_t(code))));
    // NoGlyph fails this comparison, so the code takes its name from the standard encoding. That
    // holds for all codes when the map is neither of format 0 nor Windows Unicode.
    m_encoding.push_back(glyph < GetGlyphCount() ? names[glyph]
                                                 : GetGlyphListName(GetEncodingTable(EEncodingTable::Standard)[code]));
  }
  return m_encoding.data();
}

const std::vector<BSE::WChar>& CFontProgramTrueType::GetUnicodes() {
  const CCMapSubTable* map = FindUnicodeSubtable();
  if (!map || !m_unicodes.empty()) return m_unicodes;
  m_unicodes.resize(GetGlyphCount());
  const ECodes codes = map->GetCodes();
  map->ForEachCode([&](uint16_t code, uint16_t glyph) {
    // The lowest value holds, but a radical gives way to the ideograph that has the same glyph.
    const auto isOpen = [](uint16_t value) { return value == 0 || (value >= 0x2E80 && value <= 0x2FDF); };
    // If a glyph is reached from 0x2F00 and then from 0x4E00, the second replaces the first, and
    // later codes no longer change it.
    if (code >= ' ' && glyph < GetGlyphCount() && isOpen(m_unicodes[glyph]))
      m_unicodes[glyph] = map->GetCharacter(code);
  });
  for (int glyph = 0; glyph < GetGlyphCount(); ++glyph) {
    BSE::WChar& value = m_unicodes[glyph];
    // Private values from a symbol map say little about the character, so the glyph's name may
    // replace them. Where the name gives nothing, the private value stays.
    if (value && !(codes == ECodes::Symbol && Unicode::IsPrivate(value))) continue;
    if (const uint16_t named = GetGlyphNameUnicode(m_font.post.GetGlyphName(glyph))) value = named;
  }
  return m_unicodes;
}

// Finds a map to be read by the codes themselves, the Windows symbol map before the Macintosh one.
const CCMapSubTable* CFontProgramTrueType::FindSubtableOfCodes() const {
  const CCMapSubTable* symbols = FindSubtable(TTF::Windows, TTF::WindowsSymbol);
  return symbols ? symbols : FindSubtable(TTF::Macintosh, TTF::MacintoshRoman);
}

void CFontProgramTrueType::MapByCode(std::vector<uint16_t>& glyphs, const CCMapSubTable* map) const {
  if (map) FillGaps(glyphs, [&](int code) { return Checked(GetGlyphOfByte(*map, code)); });
}

void CFontProgramTrueType::MapByName(std::vector<uint16_t>& glyphs, const CCMapSubTable* map,
                                     const char* const* names) const {
  // A symbol map has no characters by which a name could be found.
  if (!map || !names || map->GetCodes() == ECodes::Symbol) return;
  FillGaps(glyphs, [&](int code) { return Checked(map->GetGlyphOfCharacter(GetListedOrSpelledUnicode(names[code]))); });
}

// The common first step of both code maps: the chosen subtable comes first, by code or by name,
// and the names of the post table fill what is left.
std::vector<uint16_t> CFontProgramTrueType::MapThrough(const CCMapSubTable* map, int count, bool symbolic,
                                                       const char* const* names) {
  std::vector<uint16_t> glyphs(std::max(count, 0), NoGlyph);
  // A symbol map is read by code even if the font is said to be nonsymbolic, since MapByName would
  // skip it.
  if (symbolic || (map && map->GetCodes() == ECodes::Symbol))
    MapByCode(glyphs, map);
  else
    MapByName(glyphs, map, names);
  if (names) MapByPostNames(glyphs, names);
  return glyphs;
}

std::vector<uint16_t> CFontProgramTrueType::GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) {
  const CCMapSubTable *chosen = FindCMapSubtable(symbolic), *byCode = FindSubtableOfCodes();
  std::vector<uint16_t> glyphs = MapThrough(chosen, count, symbolic, names);
  if (!names) return glyphs;
  // A made-up name gives no character to look up, so its code is tried in the map of codes. Other
  // names stay without a glyph here; GuessCodeToGlyphMap goes further.
  if (!symbolic && byCode && byCode != chosen)
    FillGaps(glyphs,
             [&](int code) { return IsMadeUp(names[code]) ? Checked(GetGlyphOfByte(*byCode, code)) : NoGlyph; });
  MapNotDef(names, glyphs);
  return glyphs;
}

void CFontProgramTrueType::MapByCharacter(std::vector<uint16_t>& glyphs, const char* const* names,
                                          const CCharacterOf& characterOf, bool replaces) const {
  const CCMapSubTable* map = FindCMapSubtable(false);
  if (!names || !characterOf || !map || map->GetCodes() != ECodes::Unicode) return;
  // The guesses go into a copy, so that they can be taken or dropped as a whole.
  std::vector<uint16_t> found = glyphs;
  int gain = 0;
  for (int code = 0; code < std::min<int>(int(glyphs.size()), SimpleCodeCount); ++code) {
    if (!IsMadeUp(names[code]) || (glyphs[code] != NoGlyph && !replaces)) continue;
    const uint16_t byCharacter = Checked(map->GetGlyphOfCharacter(characterOf(code)));
    // Compares the two readings of the map: a glyph found by character counts +1, one found by the
    // mere code -1. If characters reach 3 glyphs and codes 8, the gain is -5 and the guesses are
    // dropped; at 0 they are taken.
    gain += (byCharacter != NoGlyph) - (Checked(map->GetGlyph(code)) != NoGlyph);
    if (byCharacter != NoGlyph) found[code] = byCharacter;
  }
  // Some subsets have their codes in the place of characters.
  if (gain >= 0) glyphs = std::move(found);
}

std::vector<uint16_t> CFontProgramTrueType::GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                                                const CCharacterOf& characterOf) {
  const CCMapSubTable* chosen = FindCMapSubtable(symbolic);
  // One for a code page of East Asia, say, is the last resort: the codes of the font are most likely its codes.
  const bool isForeign = !chosen && !m_font.cmap.subTables.empty();
  if (isForeign && m_font.cmap.subTables.front().CanLookUp()) chosen = &m_font.cmap.subTables.front();
  std::vector<uint16_t> glyphs = MapThrough(chosen, count, symbolic, names);
  // Codes found in a map that is not a Unicode one are trusted as they are. Otherwise characters
  // are tried, and for a symbolic font they may replace what MapThrough has found by code.
  const bool hasCodes = symbolic && chosen && chosen->GetCodes() != ECodes::Unicode;
  if (!hasCodes) MapByCharacter(glyphs, names, characterOf, symbolic);

  // Descriptors are often wrong about a font being symbolic: what is still missing is looked for the other way.
  if (symbolic) {
    MapByName(glyphs, FindCMapSubtable(false), names);
  } else {
    // A code whose name tells no character can only be meant as it is.
    auto mapNameless = [&](const CCMapSubTable& map) {
      // Without names each open code is taken as it is. With them, a meaningful name that found no
      // glyph stays open rather than getting an unrelated one.
      FillGaps(glyphs,
               [&](int code) { return names && IsMeaningful(names[code]) ? NoGlyph : Checked(map.GetGlyph(code)); });
    };
    if (chosen) mapNameless(*chosen);
    if (const CCMapSubTable* other = FindSubtableOfCodes(); other && other != chosen) {
      MapByName(glyphs, other, names);
      if (other->GetCodes() == ECodes::Symbol)
        MapByCode(glyphs, other);
      else
        mapNameless(*other);
    }
    // Last, the codes may sit in the symbol area of the chosen map: 0x41 is looked up as
    // SymbolArea + 0x41.
    if (chosen) FillGaps(glyphs, [&](int code) { return Checked(chosen->GetGlyph(Unicode::SymbolArea + code)); });
  }
  if (names) MapNotDef(names, glyphs);
  // With no subtable to look in, the post names are matched against WinAnsi names. These come
  // after the caller's names and only fill what those left open.
  if (!chosen && count == SimpleCodeCount) MapByPostNames(glyphs, GetWinAnsiEncoding().GetGlyphNames());
  return glyphs;
}

void CFontProgramTrueType::MapByPostNames(std::vector<uint16_t>& glyphs, const char* const* names) {
  // No name for glyph 0 is taken to mean that the table has no names at all.
  if (!m_font.post.GetGlyphName(0)) return;
  std::vector<const char*> postNames(GetGlyphCount());
  // Starting at 1 leaves the first entry null, so the name of the glyph for missing characters is
  // not offered for matching.
  for (int glyph = 1; glyph < GetGlyphCount(); ++glyph) postNames[glyph] = m_font.post.GetGlyphName(glyph);
  FindGlyphsByName(postNames, names, glyphs);
}

std::vector<uint16_t> CFontProgramTrueType::GetGlyphMap(int count, const uint32_t* unicodes) {
  const CCMapSubTable* map = FindCMapSubtable(false);
  // An empty result means that there is no map or nothing to look up; a character without a glyph
  // gets NoGlyph instead.
  if (count <= 0 || !unicodes || !map) return {};
  std::vector<uint16_t> glyphs(count);
  std::transform(unicodes, unicodes + count, glyphs.begin(), [&](uint32_t character) {
    const uint16_t glyph = Checked(map->GetGlyphOfCharacter(character));
    // The equivalent is tried only when the character itself has no glyph.
    return glyph != NoGlyph ? glyph : Checked(map->GetGlyphOfCharacter(GetCanonicalEquivalent(character)));
  });
  return glyphs;
}

std::vector<uint16_t> CFontProgramTrueType::GetGlyphToCIDMap() {
  const CCMapSubTable* map = FindCMapSubtable(true);
  if (!map) return {};
  std::vector<uint16_t> codes(GetGlyphCount(), NoGlyph);
  // Codes go upwards and overwrite, so a glyph shared by 0x20 and 0xA0 ends with 0xA0. Glyphs that
  // no code of one byte reaches keep NoGlyph.
  for (int code = 0; code < SimpleCodeCount; ++code)
    if (const uint16_t glyph = Checked(GetGlyphOfByte(*map, code)); glyph != NoGlyph) codes[glyph] = uint16_t(code);
  return codes;
}

bool CFontProgramTrueType::GetUnicodeRanges(CRangeArray& codes, CRangeArray& glyphs) {
  codes.Clear();
  glyphs.Clear();
  const CCMapSubTable* map = FindUnicodeSubtable();
  if (!map) return false;
  const ECodes kind = map->GetCodes();
  // The codes of a symbol map of format 0 are single bytes. Adding the page moves them to the
  // private area, where they can't pass for Latin characters.
  const uint16_t page = kind == ECodes::Symbol && map->format == 0 ? Unicode::SymbolArea : 0;
  std::vector<uint16_t> lowest(GetGlyphCount());  // character of each glyph
  map->ForEachCode([&](uint16_t code, uint16_t glyph) {
    const uint16_t character = uint16_t(page + map->GetCharacter(code));
    if (!character || glyph >= GetGlyphCount()) return;
    codes.AddRange(character, character, glyph);
    // Each character gets its glyph in `codes`, but a glyph can have only one character in
    // `glyphs`: of 0x20 and 0xA0 it is 0x20.
    if (!lowest[glyph] || character < lowest[glyph]) lowest[glyph] = character;
  });
  // This has to wait until the whole map is read, as a lower character may turn up late. Glyphs
  // without a character are left out.
  for (uint16_t glyph = 0; glyph < lowest.size(); ++glyph)
    if (lowest[glyph]) glyphs.AddRange(glyph, glyph, lowest[glyph]);
  return true;
}

}  // namespace PDF
