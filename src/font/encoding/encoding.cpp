/*
 * Works on any Unicode map through its virtual methods and keeps no state. One function goes from
 * a character to a code, trying substitutes; two look at the text that a code yields; the last
 * turns a range of characters into block bits.
 */
#include "font/encoding/encoding.h"

#include "bse/text/convert.h"
#include "font/encoding/unicode.h"

namespace PDF {

namespace {

struct SUnicodeBlock {
  uint16_t first, last;
  uint8_t bit;
};

// Blocks may share a bit, as several do with 59. A value in a gap sets none; 0 is in one, so codes
// without a value can be passed in as they are.
constexpr SUnicodeBlock UnicodeBlocks[] = {
    {0x0040, 0x007A, 0},  {0x00A0, 0x00FF, 1},  {0x0100, 0x017F, 2},  {0x0180, 0x024F, 3},  {0x0250, 0x02AF, 4},
    {0x02B0, 0x02FF, 5},  {0x0300, 0x036F, 6},  {0x0370, 0x03FF, 7},  {0x0400, 0x052F, 9},  {0x0530, 0x058F, 10},
    {0x0590, 0x05FF, 11}, {0x0600, 0x06FF, 13}, {0x0700, 0x074F, 71}, {0x0780, 0x07BF, 72}, {0x0900, 0x097F, 15},
    {0x0980, 0x09FF, 16}, {0x0A00, 0x0A7F, 17}, {0x0A80, 0x0AFF, 18}, {0x0B00, 0x0B7F, 19}, {0x0B80, 0x0BFF, 20},
    {0x0C00, 0x0C7F, 21}, {0x0C80, 0x0CFF, 22}, {0x0D00, 0x0D7F, 23}, {0x0D80, 0x0DFF, 73}, {0x0E00, 0x0E7F, 24},
    {0x0E80, 0x0EFF, 25}, {0x0F00, 0x0FFF, 70}, {0x1000, 0x109F, 74}, {0x10A0, 0x10FF, 26}, {0x1100, 0x11FF, 28},
    {0x1200, 0x12BF, 75}, {0x13A0, 0x13FF, 76}, {0x1400, 0x167F, 77}, {0x1680, 0x169F, 78}, {0x16A0, 0x16FF, 79},
    {0x1700, 0x177F, 84}, {0x1780, 0x17FF, 80}, {0x1800, 0x18AF, 81}, {0x19E0, 0x19FF, 80}, {0x1E00, 0x1EFF, 29},
    {0x1F00, 0x1FFF, 30}, {0x2000, 0x206F, 31}, {0x2070, 0x209F, 32}, {0x20A0, 0x20CF, 33}, {0x20D0, 0x20FF, 34},
    {0x2100, 0x214F, 35}, {0x2150, 0x218F, 36}, {0x2190, 0x21FF, 37}, {0x2200, 0x22FF, 38}, {0x2300, 0x23FF, 39},
    {0x2400, 0x243F, 40}, {0x2440, 0x245F, 41}, {0x2460, 0x24FF, 42}, {0x2500, 0x257F, 43}, {0x2580, 0x259F, 44},
    {0x25A0, 0x25FF, 45}, {0x2600, 0x26FF, 46}, {0x2700, 0x27BF, 47}, {0x27C0, 0x27CF, 38}, {0x27F0, 0x27FF, 37},
    {0x2800, 0x28FF, 82}, {0x2900, 0x29FF, 37}, {0x2980, 0x29FF, 38}, {0x2A00, 0x2AFF, 38}, {0x2E80, 0x2EFF, 59},
    {0x2F00, 0x2FDF, 59}, {0x2FF0, 0x2FFF, 59}, {0x3000, 0x303F, 48}, {0x3040, 0x309F, 49}, {0x30A0, 0x30FF, 50},
    {0x3100, 0x312F, 51}, {0x3130, 0x318F, 52}, {0x3190, 0x319F, 59}, {0x31A0, 0x31BF, 51}, {0x31F0, 0x31FF, 50},
    {0x3200, 0x32FF, 54}, {0x3300, 0x33FF, 55}, {0x3400, 0x4DBF, 59}, {0x4E00, 0x9FFF, 59}, {0xA000, 0xA4CF, 83},
    {0xAC00, 0xD7A3, 56}, {0xD800, 0xDFFF, 57}, {0xE000, 0xF8FF, 60}, {0xF900, 0xFAFF, 61}, {0xFB00, 0xFB4F, 62},
    {0xFB50, 0xFDFF, 63}, {0xFE20, 0xFE2F, 64}, {0xFE30, 0xFE4F, 65}, {0xFE50, 0xFE6F, 66}, {0xFE70, 0xFEFE, 67},
    {0xFF00, 0xFFEF, 68}, {0xFFF0, 0xFFFF, 69}};

}  // namespace

// Each step runs only while nothing is found, so an exact match wins. With StandardEncoding, 0xA0
// has no code and gives that of the space, 0x20. The last step covers fonts that keep their
// characters at SymbolArea plus a one-byte value.
uint32_t CEncoding::FindCode(const IToUnicode& encoding, BSE::WChar unicode) {
  uint32_t code = encoding.GetCode(unicode);
  if (code == NoCode && unicode == Unicode::NoBreakSpace) code = encoding.GetCode(' ');
  if (code == NoCode && unicode == Unicode::SoftHyphen) code = encoding.GetCode('-');
  if (code == NoCode && unicode >= ' ' && unicode <= 0xFF) code = encoding.GetCode(Unicode::SymbolArea + unicode);
  return code;
}

uint32_t GetUnicodeCodePoint(const IToUnicode& map, uint32_t code) {
  BSE::WChar units[8];
  const int count = map.GetUnicode(code, units, std::size(units));
  // A single unit is returned unchecked, even half a pair. Of several only the first character
  // counts: 0xD83D 0xDE00 gives 0x1F600, and the units of "ffi" give the f.
  if (count <= 1) return count ? units[0] : 0;
  uint32_t codePoint;
  BSE::DecodeUtf16Char(codePoint, units, units + count);
  return codePoint == BSE::InvalidCodePoint ? 0 : codePoint;
}

bool HasMeaningfulUnicode(const IToUnicode* map, uint32_t code) {
  constexpr BSE::WChar ByteOrderMark = 0xFEFF, FirstSpecial = 0xFFF9;
  BSE::WChar units[12];
  const int count = map ? map->GetUnicode(code, units, std::size(units)) : 0;
  // Several units count as text without a look at them.
  if (count != 1) return count > 1;
  const BSE::WChar unit = units[0];
  return Unicode::IsPublicCharacter(unit) && unit != ByteOrderMark && unit < FirstSpecial;
}

void SetUnicodeRangeBits(uint32_t first, uint32_t last, CUnicodeRangeBits& bits) {
  for (const SUnicodeBlock& block : UnicodeBlocks) {
    // Blocks wholly inside the range are left out: 0x0041 to 0x0416 sets bits 0 and 9, nothing
    // between. Bits are added to those already there, so a caller that wants only its own clears
    // them first.
    if ((first >= block.first && first <= block.last) || (last >= block.first && last <= block.last))
      bits[block.bit / 32] |= 1u << block.bit % 32;
  }
}

}  // namespace PDF
