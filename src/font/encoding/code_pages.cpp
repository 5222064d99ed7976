/*
 * Tells from compiled-in tables which code pages have characters of a range, and which glyph name
 * each byte of a code page has. The names come by way of Unicode: a byte gives a character, and
 * the character a name from WinAnsiEncoding or else from the glyph list. The shapes skip that way,
 * as their names are stored ready.
 */
#include "font/encoding/code_pages.h"

#include <algorithm>
#include <string_view>

#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"

namespace PDF {

namespace {

struct SCodePageRange {
  uint16_t first, last;
  uint32_t codePages;
};

// Sorted; no two overlap.
constexpr SCodePageRange CodePageRanges[] = {
#include "font/encoding/code_pages_table.inc"
};

constexpr int AsciiCount = 128;

// Only the codes from 0x80 up are stored; a 0 there yields the empty name.
struct SCodePage {
  int number;
  uint16_t upperHalf[AsciiCount];
};

constexpr SCodePage CodePages[] = {
#include "font/encoding/code_page_characters_table.inc"
};

// The longest names have 25 letters, and the terminator makes 26. The first goes to 0x20, the last
// to 0x37.
constexpr char ShapeNames[][26] = {"space",
                                   "blacksquare",
                                   "H22073",
                                   "H18543",
                                   "H18551",
                                   "blackrectangle",
                                   "blackuppointingtriangle",
                                   "blackrightpointingpointer",
                                   "blackdownpointingtriangle",
                                   "blackleftpointingpointer",
                                   "lozenge",
                                   "circle",
                                   "dottedcircle",
                                   "H18533",
                                   "bulletinverse",
                                   "invcircle",
                                   "openbullet",
                                   "club",
                                   "diamond",
                                   "heart",
                                   "spade",
                                   "arrowright",
                                   "arrowboth",
                                   "arrowupdn"};

// The name that WinAnsiEncoding has for a character, else the shortest that is more than a catalogue number.
const char* GetTellingName(uint16_t character) {
  // The glyph list uses 0 for no value, so a search for it could hit an unrelated entry.
  if (!character) return "";
  if (const uint32_t code = GetWinAnsiEncoding().GetCode(character); code != NoCode)
    return GetWinAnsiEncoding().GetGlyphName(code);
  // An afii name costs less than no name but more than any other, so it wins only where nothing
  // better exists.
  const auto getCost = [](std::string_view name) {
    return name.empty() ? SIZE_MAX : name.starts_with("afii") ? SIZE_MAX - 1 : name.size();
  };
  const char* best = "";
  for (int i = 0; i < GlyphListSize; ++i)
    if (GetGlyphListUnicode(i) == character && getCost(GetGlyphListName(i)) < getCost(best)) best = GetGlyphListName(i);
  return best;
}

}  // namespace

uint32_t GetCodePageBits(uint16_t first, uint16_t last) {
  uint32_t bits = 0;
  // Rows are sorted and apart, so their ends ascend too: the search skips those that end before
  // the range, and the loop stops at the first that begins after it.
  for (auto* row = std::ranges::lower_bound(CodePageRanges, first, {}, &SCodePageRange::last);
       row != std::end(CodePageRanges) && row->first <= last; ++row)
    bits |= row->codePages;
  return bits;
}

std::optional<std::array<const char*, 256>> GetCodePageGlyphNames(int codePage) {
  std::array<const char*, 256> names;
  names.fill("");
  if (codePage == ShapesCodePage) {
    std::ranges::copy(ShapeNames, names.begin() + ' ');
    return names;
  }
  const SCodePage* page = std::ranges::find(CodePages, codePage, &SCodePage::number);
  if (page == std::end(CodePages)) return std::nullopt;
  // Control codes and 0x7F keep the empty name.
  for (uint16_t code = ' '; code <= '~'; ++code) names[code] = GetTellingName(code);
  std::ranges::transform(page->upperHalf, names.begin() + AsciiCount, GetTellingName);
  return names;
}

}  // namespace PDF
