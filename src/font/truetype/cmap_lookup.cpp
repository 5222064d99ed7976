// From characters to glyphs through one subtable of a character map.
#include <algorithm>
#include <ranges>
#include <string_view>

#include "bse/big_endian.h"
#include "font/encoding/simple_encoding.h"
#include "font/truetype/cmap.h"

namespace TTF {

namespace {

constexpr uint32_t CodeCount = 0x10000;

// The characters of the codes 0x80 to 0xFF in Mac OS Roman, which has more than MacRomanEncoding.
constexpr std::u16string_view MacintoshCharacters =
    u"ÄÅÇÉÑÖÜáàâäãåçéèêëíìîïñóòôöõúùûü†°¢£§•¶ß®©™´¨≠ÆØ∞±≤≥¥µ∂∑∏π∫ªº\u2126æø"
    u"¿¡¬√ƒ≈∆«»…\u00A0ÀÃÕŒœ–—“”‘’÷◊ÿŸ⁄€‹›ﬁﬂ‡·‚„‰ÂÊÁËÈÍÎÏÌÓÔ\uF8FFÒÚÛÙıˆ˜¯˘˙˚¸˝˛ˇ";
// GetCharacter indexes this with code - 0x80 for codes up to 0xFF, so with one character too few
// it would read past the end.
static_assert(MacintoshCharacters.size() == 0x80);

}  // namespace

// The symbol test comes before the test of the format, so a Windows symbol subtable of format 0
// counts as Symbol and not as WinAnsi.
CCMapSubTable::ECodes CCMapSubTable::GetCodes() const {
  if (Is(Macintosh, MacintoshRoman)) return ECodes::MacRoman;
  if (Is(Windows, WindowsSymbol)) return ECodes::Symbol;
  return platformID == Windows && format == 0 ? ECodes::WinAnsi : ECodes::Unicode;
}

uint16_t CCMapSubTable::GetCharacter(ECodes codes, uint16_t code) {
  if (codes == ECodes::Unicode || codes == ECodes::Symbol) return code;
  if (code < ' ' || code > 0xFF) return 0;
  if (codes == ECodes::WinAnsi) return PDF::GetWinAnsiEncoding().GetUnicode(uint8_t(code));
  return code < 0x80 ? code : MacintoshCharacters[code - 0x80];
}

std::optional<uint32_t> CCMapSubTable::FindCode(uint32_t character) const {
  constexpr uint16_t Currency = 0xA4, Euro = 0x20AC;  // one took the other's code on the Macintosh
  if (!character) return std::nullopt;
  const ECodes codes = GetCodes();
  if (codes == ECodes::Unicode || codes == ECodes::Symbol || character < 0x80) return character;
  // Must come before the narrowing below: cut to 16 bits, 0x100C4 would be 0xC4 and be taken for
  // Ä.
  if (character > 0xFFFF) return std::nullopt;
  if (codes == ECodes::WinAnsi) {
    const uint32_t code = PDF::GetWinAnsiEncoding().GetCode(BSE::WChar(character));
    return code == PDF::NoCode ? std::nullopt : std::optional(code);
  }
  // The table holds the euro, at 0xDB, so U+20AC and U+00A4 both give the code 0xDB.
  const size_t index = MacintoshCharacters.find(character == Currency ? Euro : char16_t(character));
  return index == MacintoshCharacters.npos ? std::nullopt : std::optional(uint32_t(0x80 + index));
}

uint16_t CCMapSubTable::GetGlyphOfCharacter(uint32_t character) const {
  const std::optional<uint32_t> code = FindCode(character);
  return code ? GetGlyph(*code) : 0;
}

uint16_t CCMapSubTable::GetGlyph(uint32_t code) const {
  switch (format) {
    case 0:
      return GetFromArray(code, 0);
    case 2:
      return GetFormat2Glyph(code);
    case 4:
      return GetFormat4Glyph(code);
    case 6:
      return GetFromArray(int64_t(code) - firstCode, 0);
    case 12:
      return GetFormat12Glyph(code);
    default:
      return 0;
  }
}

void CCMapSubTable::ForEachCode(const std::function<void(uint16_t, uint16_t)>& visit) const {
  if (format != 4) {
    const uint32_t first = format == 6 ? firstCode : 0;
    const uint32_t end = format == 0 || format == 6 ? std::min<size_t>(first + glyphs.size(), CodeCount) : CodeCount;
    for (uint32_t code = first; code < end; ++code)
      if (const uint16_t glyph = GetGlyph(code)) visit(uint16_t(code), glyph);
    return;
  }
  uint32_t left = 2 * CodeCount;  // segments may overlap a little, but not each hold every code
  // The last segment, which closes the list, is left out. Each segment is asked directly through
  // LookupGlyph, so a code that two of them hold can be visited twice. Once left is 0, the rest
  // goes unvisited.
  for (size_t i = 0; i + 1 < segments.size(); ++i)
    for (uint32_t code = segments[i].startCode; code <= segments[i].endCode && left; ++code, --left)
      if (const uint16_t glyph = LookupGlyph(i, code)) visit(uint16_t(code), glyph);
}

// An entry of 0 means no glyph and stays 0, whatever the delta. Others wrap within 16 bits: 5 with
// a delta of -7 gives 65534.
uint16_t CCMapSubTable::GetFromArray(int64_t index, int delta) const {
  const uint16_t glyph = index >= 0 && uint64_t(index) < glyphs.size() ? glyphs[index] : 0;
  return glyph ? uint16_t(glyph + delta) : 0;
}

// Codes of one byte have the key 0; the first byte of the others selects a subheader.
uint16_t CCMapSubTable::GetFormat2Glyph(uint32_t code) const {
  const uint32_t high = code >> 8, low = code & 0xFF, lead = high ? high : low;
  if (lead >= subHeaderKeys.size()) return 0;
  const int64_t number = subHeaderKeys[lead] / sizeof(SSubHeader), count = subHeaders.size();
  // Subheader 0 must go with a code of one byte: 0x41 needs it, while 0x8141, with the lead 0x81,
  // needs another one.
  if (number >= count || (number == 0) != (high == 0)) return 0;
  const SSubHeader& header = subHeaders[number];
  if (low < header.firstCode || low - header.firstCode >= header.entryCount) return 0;
  // The offset counts from its own place, the last field of the subheader.
  const int64_t first = (header.idRangeOffset + 6 + (number - count) * int64_t(sizeof(SSubHeader))) / 2;
  // With 3 subheaders of 8 bytes, number 1 and an idRangeOffset of 20, first is (20 + 6 - 16) / 2
  // = 5. A damaged offset can make the index negative, which GetFromArray answers with 0.
  return GetFromArray(first + low - header.firstCode, header.idDelta);
}

uint16_t CCMapSubTable::GetFormat4Glyph(uint32_t code) const {
  auto holdsCode = [code](const SSegment& segment) { return code >= segment.startCode && code <= segment.endCode; };
  // The binary search finds the first segment that ends at or after the code. When the code lies
  // in a gap, that segment also begins after it, hence the second look with holdsCode.
  const auto found =
      sorted ? std::ranges::lower_bound(segments, code, {}, [](const SSegment& s) { return uint32_t(s.endCode); })
             : std::ranges::find_if(segments, holdsCode);
  return found != segments.end() && holdsCode(*found) ? LookupGlyph(found - segments.begin(), code) : 0;
}

uint16_t CCMapSubTable::LookupGlyph(size_t index, uint32_t code) const {
  const SSegment& segment = segments[index];
  if (!segment.idRangeOffset) return uint16_t(code + segment.idDelta);
  if (segment.idRangeOffset == 0xFFFF) return 0;  // how some fonts say "no glyphs"
  // The offset is in bytes from its own place among the segments' offsets, and the glyphs follow
  // the last of these. Segment 1 of 3 with the offset 8 starts at 4 + 1 - 3, that is at glyphs[2].
  const int64_t first = segment.idRangeOffset / 2 + int64_t(index) - int64_t(segments.size());
  return GetFromArray(first + code - segment.startCode, segment.idDelta);
}

// Sorted groups of first code, last code and first glyph.
uint16_t CCMapSubTable::GetFormat12Glyph(uint32_t code) const {
  constexpr size_t HeaderSize = 16, GroupSize = 12;
  if (bytes.GetSize() < HeaderSize) return 0;
  auto get = [&](size_t group, int field) {
    return BSE::GetUInt32(bytes.GetData() + HeaderSize + group * GroupSize + 4 * field);
  };
  // The groups are counted from the size of the data, so get stays within it; a cut group at the
  // end is dropped.
  const auto groups = std::views::iota(uint32_t(0), uint32_t((bytes.GetSize() - HeaderSize) / GroupSize));
  const auto found = std::ranges::partition_point(groups, [&](size_t group) { return get(group, 1) < code; });
  // A group from 0x1F600 to 0x1F64F with the first glyph 500 gives 502 for 0x1F602. A code in a
  // gap fails the test against the first code.
  return found != groups.end() && code >= get(*found, 0) ? uint16_t(get(*found, 2) + code - get(*found, 0)) : 0;
}

}  // namespace TTF
