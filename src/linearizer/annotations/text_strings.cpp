/*
 * Converts text between 16-bit units and one byte a character, taking the short form where it
 * holds the whole text. Both directions search one small table. Text is first split into units and
 * then narrowed unit by unit; when one unit does not fit, the text is written as UTF-16 instead.
 */
#include "linearizer/annotations/text_strings.h"

#include <algorithm>

#include "bse/big_endian.h"
#include "linearizer/core/file.h"

namespace {

struct SPDWinAnsiPair {
  uint16_t byte, unicode;
};

constexpr SPDWinAnsiPair PDWinAnsiPairs[] = {
    {128, 0x20AC}, {130, 0x201A}, {131, 0x0192}, {132, 0x201E}, {134, 0x2020}, {135, 0x2021}, {137, 0x2030},
    {138, 0x0160}, {139, 0x2039}, {140, 0x0152}, {142, 0x017D}, {145, 0x2018}, {146, 0x2019}, {147, 0x201C},
    {148, 0x201D}, {149, 0x2022}, {150, 0x2013}, {151, 0x2014}, {152, 0x02DC}, {153, 0x2122}, {154, 0x0161},
    {155, 0x203A}, {156, 0x0153}, {158, 0x017E}, {159, 0x0178}, {183, 0x2219}};

bool NarrowToWinAnsi(std::span<const uint16_t> units, PDString& result) {
  result.clear();
  for (uint16_t unit : units) {
    // 0x2022 becomes 149 and fits, while 0x4E00 is not in the table, stays as it is and ends the
    // attempt. The result then holds only the characters before it, so callers must not use it
    // after false.
    if (UnicodeToWinAnsi(unit) > UINT8_MAX) return false;
    result += static_cast<char>(UnicodeToWinAnsi(unit));
  }
  return true;
}

}  // namespace

bool IsUtf16BE(const PDString& text) { return text.IsWide() && text.size() > PDString::ByteOrderMark.size(); }

uint16_t UnicodeToWinAnsi(uint16_t code) {
  constexpr uint16_t NoBreakSpace = 0xA0;
  const auto pair = std::ranges::find(PDWinAnsiPairs, code, &SPDWinAnsiPair::unicode);
  return pair != std::end(PDWinAnsiPairs) ? pair->byte : code == NoBreakSpace ? ' ' : code;
}

uint16_t WinAnsiToUnicode(uint16_t code) {
  const auto pair = std::ranges::find(PDWinAnsiPairs, code, &SPDWinAnsiPair::byte);
  return pair != std::end(PDWinAnsiPairs) ? pair->unicode : code;
}

bool Utf16BEToWinAnsi(const PDString& text, PDString& result) {
  return IsUtf16BE(text) && NarrowToWinAnsi(ToUtf16UnitsOnly(text), result);
}

bool EncodeTextString(std::span<const uint16_t> units, PDString& result, bool areWinAnsi) {
  // A WinAnsi code such as 128 would fit a byte, but it stands for 0x20AC and so calls for UTF-16.
  const bool needsTable =
      areWinAnsi && std::ranges::any_of(units, [](uint16_t c) { return WinAnsiToUnicode(c) > UINT8_MAX; });
  if (!needsTable && NarrowToWinAnsi(units, result)) return false;
  result = areWinAnsi ? PDString::ByteOrderMark : "";
  for (uint16_t unit : units) BSE::AppendNumber(result, areWinAnsi ? WinAnsiToUnicode(unit) : unit, 2);
  return true;
}

std::vector<uint16_t> ToUtf16Units(const PDString& text, bool forceWide) {
  const auto* bytes = reinterpret_cast<const unsigned char*>(text.data());
  // The bytes are read as unsigned, or codes above 127 would be sign-extended into large units.
  if (!IsUtf16BE(text) && !forceWide) return {bytes, bytes + text.size()};
  std::vector<uint16_t> units;
  // An odd last byte is dropped: five bytes without a mark give two units.
  for (size_t i = text.IsWide() ? PDString::ByteOrderMark.size() : 0; i + 1 < text.size(); i += 2)
    units.push_back(BSE::GetUInt16(bytes + i));
  return units;
}

bool WriteTextString(PDFile& output, const PDString& text) {
  PDString narrow;
  return output.WriteStringBytes(Utf16BEToWinAnsi(text, narrow) ? narrow : text);
}
