#include "linearizer/text/encoding.h"

#include <algorithm>

#include "bse/big_endian.h"
#include "bse/text/digits.h"
#include "linearizer/core/value.h"

namespace {

template <class Encoding>
const PDEncoding& GetSharedEncoding() {
  static const Encoding encoding;
  return encoding;
}

bool IsAsciiCode(int code) { return code >= ' ' && code <= 127; }

// The value of a name that no list has; -1 for none.
int GuessGlyphValue(const char* name) {
  if (const int number = PDParseNumberedGlyph(name); number >= 0) return number;
  const bool isHex = PDIsHexLetter(name[0]) && name[1] && (PDIsHexLetter(name[2]) || name[2] == '0');
  return isHex ? static_cast<int>(PDParseHex(name + 1)) : -1;
}

}  // namespace

uint32_t PDParseHex(std::string_view text) {
  uint32_t value = 0;
  for (size_t i = text.starts_with('<'); i < text.size() && BSE::GetHexDigit(text[i]) >= 0; ++i)
    value = value << 4 | BSE::GetHexDigit(text[i]);
  return value;
}

int PDParseNumberedGlyph(const char* name) {
  const bool isNumbered = (name[0] == 'a' || name[0] == 'G') && BSE::IsDigit(name[1]);
  return isNumbered ? static_cast<int>(PDValue::ParseInteger(name + 1)) : -1;
}

const PDEncoding& PDEncoding::WinAnsi() { return GetSharedEncoding<PDWinAnsiEncoding>(); }
const PDEncoding& PDEncoding::MacRoman() { return GetSharedEncoding<PDMacRomanEncoding>(); }
const PDEncoding& PDEncoding::Symbol() { return GetSharedEncoding<PDSymbolEncoding>(); }
const PDEncoding& PDEncoding::ZapfDingbats() { return GetSharedEncoding<PDZapfEncoding>(); }

int PDEncoding::AppendUnit(int unit, PDString& text) {
  BSE::AppendNumber(text, unit, 2);
  return 1;
}

int PDPredefinedEncoding::AppendUnicode(int code, PDString& text) const {
  const int value = PDUnicodeGlyphs().GetCode(GetGlyphName(code));
  return value > 0 ? AppendUnit(value, text) : 0;
}

int PDStandardEncoding::AppendUnicode(int code, PDString& text) const {
  const char* name = GetGlyphName(code);
  const int ascii = name ? PDWinAnsiGlyphs().GetCode(name) : code;
  return IsAsciiCode(ascii) ? AppendUnit(ascii, text) : PDPredefinedEncoding::AppendUnicode(code, text);
}

int PDStandardEncoding::CodeFromWinAnsi(char c) const {
  const char* name = PDWinAnsiGlyphs().GetGlyphName(static_cast<uint8_t>(c));
  return name ? m_glyphs->GetCode(name) : c;
}

int PDStandardEncoding::CodeFromUnicode(int value) const {
  return m_glyphs->GetCode(PDUnicodeGlyphs().GetGlyphName(value));
}

int PDWinAnsiEncoding::AppendUnicode(int code, PDString& text) const {
  const char* name = GetGlyphName(code);
  return AppendUnit(name ? PDUnicodeGlyphs().GetCode(name) : code, text);
}

int PDWinAnsiEncoding::CodeFromUnicode(int value) const {
  const char* name = PDUnicodeGlyphs().GetGlyphName(value);
  return name ? GetCode(name) : 0;
}

// Differences.

void PDDifferenceEncoding::SetDifference(int code, const char* name) {
  constexpr int MinusSign = 0x2212;
  int value = std::string_view(name) == "/minus" ? MinusSign : PDUnicodeGlyphs().GetCode(name);
  if (value < 0) value = GuessGlyphValue(PDSkipSlash(name));
  if (value < 0) return;
  const auto index = static_cast<uint16_t>(code);
  if (index >= m_differences.size()) m_differences.resize(index + 1);
  m_differences[index] = static_cast<uint16_t>(value);
}

int PDDifferenceEncoding::FindDifference(int value) const {
  const auto found = std::ranges::find(m_differences, value);
  return found != m_differences.end() ? static_cast<int>(found - m_differences.begin()) : -1;
}

bool PDDifferenceEncoding::StandsForItself(int code) const {
  PDString shown, itself;
  AppendUnicode(code, shown);
  AppendUnit(code, itself);
  return shown == itself;
}

int PDDifferenceEncoding::AppendUnicode(int code, PDString& text) const {
  if (const int value = GetDifference(code)) return AppendUnit(value, text);
  return m_base ? m_base->AppendUnicode(code, text) : AppendUnit(code, text);
}

int PDDifferenceEncoding::CodeFromWinAnsi(char c) const {
  const int byte = static_cast<uint8_t>(c);
  if (StandsForItself(byte)) return byte;
  if (const int code = FindDifference(byte); code >= 0) return code;
  return m_base ? m_base->CodeFromWinAnsi(c) : byte;
}

int PDDifferenceEncoding::CodeFromUnicode(int value) const {
  value &= 0xFFFF;
  if (value < 128 && StandsForItself(value)) return value;
  if (const int code = FindDifference(value); code >= 0) return code;
  return m_base && value ? m_base->CodeFromUnicode(value) : value;
}

const char* PDDifferenceEncoding::GetGlyphName(int code) const {
  if (const int value = GetDifference(code)) return PDUnicodeGlyphs().GetGlyphName(value);
  return m_base && code < m_differences.GetCount() ? m_base->GetGlyphName(code) : nullptr;
}

int PDDifferenceEncoding::GetCode(const char* name) const {
  if (!name) return -1;
  const int code = FindDifference(PDUnicodeGlyphs().GetCode(name));
  return code < 0 && m_base ? m_base->GetCode(name) : code;
}
