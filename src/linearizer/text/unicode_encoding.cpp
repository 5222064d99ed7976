/*
 * Turns a CMap program into tables and maps codes to UTF-16 and back. ReadCMap walks the tokens
 * and hands each known section to a record reader, which fills the tables. AppendUnicode and
 * FindCode search the ranges first and the single characters after them; before ReadCMap has run
 * they find nothing and answer 0 and -1.
 */
#include "linearizer/text/unicode_encoding.h"

#include "bse/big_endian.h"
#include "linearizer/core/scan.h"
#include "linearizer/core/value.h"
#include "linearizer/text/text_input.h"

static bool ReadCMapCode(PDScan& scan, uint32_t& code) {
  if (scan.GetToken() != PDToken::String) return false;
  code = PDParseHex(scan.GetText());
  return true;
}

void PDUnicodeEncoding::ReadCMap(const PDString& program) {
  PDText_BufInput input(program);
  PDScan scan(input, false);
  // The count stands before the section's word, as in "2 beginbfchar", so the last integer seen is
  // kept. A section ends after that many records or at the first that cannot be read.
  int64_t count = 0;
  auto readSection = [&](bool (PDUnicodeEncoding::*readRecord)(PDScan&)) {
    for (int64_t left = count; left > 0 && (this->*readRecord)(scan);) --left;
  };
  while (scan.GetToken() != PDToken::End) {
    if (scan.GetKind() == PDToken::Integer) count = PDValue::ParseInteger(scan.GetText());
    if (scan.IsWord("begincodespacerange")) readSection(&PDUnicodeEncoding::ReadCodeSpace);
    if (scan.IsWord("beginbfchar")) readSection(&PDUnicodeEncoding::ReadCharacter);
    if (scan.IsWord("beginbfrange")) readSection(&PDUnicodeEncoding::ReadRange);
  }
}

bool PDUnicodeEncoding::ReadCodeSpace(PDScan& scan) {
  uint32_t low, high;
  if (!ReadCMapCode(scan, low) || !ReadCMapCode(scan, high)) return false;
  m_codeSpaces.Append({low, high});
  return true;
}

bool PDUnicodeEncoding::ReadCharacter(PDScan& scan) {
  uint32_t code;
  if (!ReadCMapCode(scan, code) || scan.GetToken() == PDToken::End) return false;
  // The index is the size before the append, so this line has to come first. For a repeated code
  // emplace keeps the first entry.
  m_characterOfCode.emplace(code, m_characters.size());
  m_characters.Append({code, ReadDestination(scan.GetText())});
  return true;
}

bool PDUnicodeEncoding::ReadRange(PDScan& scan) {
  uint32_t first, last;
  if (!ReadCMapCode(scan, first) || !ReadCMapCode(scan, last) || scan.GetToken() == PDToken::End) return false;
  Range& range = m_ranges.emplace_back(Range{first, last, {}});
  if (scan.GetKind() != PDToken::ArrayStart)
    range.destinations.Append(ReadDestination(scan.GetText()));
  else
    while (scan.GetToken() != PDToken::ArrayEnd && scan.GetKind() != PDToken::End)
      range.destinations.Append(ReadDestination(scan.GetText()));
  return true;
}

PDUnicodeEncoding::Destination PDUnicodeEncoding::ReadDestination(const PDString& token) {
  constexpr size_t MostUnits = 8;
  const PDString bytes = PDValue::DecodeString(token);
  Destination units;
  // Units are big-endian byte pairs, so <00660069> gives "fi". An odd last byte is dropped, and so
  // is what follows the eighth unit.
  for (size_t i = 0; i + 1 < bytes.size() && units.size() < MostUnits; i += 2)
    units += BSE::GetUInt16(reinterpret_cast<const unsigned char*>(&bytes[i]));
  return units;
}

int PDUnicodeEncoding::AppendDestination(const Destination& destination, PDString& text, int64_t offset) {
  // Just the last unit counts up: <0041> with offset 2 gives 0x43.
  for (size_t i = 0; i < destination.size(); ++i)
    AppendUnit(static_cast<uint16_t>(destination[i] + (i + 1 == destination.size() ? offset : 0)), text);
  return static_cast<int>(destination.size());
}

// Answers the number of units appended, 0 for an unknown code. The first range that holds the code
// decides, even if its list is too short for it; the single characters are not asked then.
int PDUnicodeEncoding::AppendUnicode(int code, PDString& text) const {
  for (const auto& [first, last, destinations] : m_ranges) {
    if (code < first || code > last) continue;
    if (destinations.size() == 1) return AppendDestination(destinations[0], text, code - first);
    return code - first < destinations.GetCount() ? AppendDestination(destinations[code - first], text, 0) : 0;
  }
  const auto found = m_characterOfCode.find(code);
  return found != m_characterOfCode.end() ? AppendDestination(m_characters[found->second].text, text, 0) : 0;
}

int64_t PDUnicodeEncoding::FindCode(char16_t unit) const {
  for (const auto& [first, last, destinations] : m_ranges) {
    // With a single destination the unit may lie anywhere in the span: for codes 5 to 9 from "a",
    // "c" has offset 2 and gives 7. In a list each destination must match exactly, and its index
    // gives the code.
    const int64_t span = destinations.size() == 1 ? last - first : 0;
    for (int64_t i = 0; i < destinations.GetCount(); ++i) {
      const int offset = destinations[i].empty() ? -1 : unit - destinations[i][0];
      if (offset >= 0 && offset <= span) return first + i + offset;
    }
  }
  for (const auto& [code, text] : m_characters)
    if (const size_t at = text.find(unit); at != text.npos) return code + at;
  return -1;
}

int PDUnicodeEncoding::CodeFromUnicode(int value) const {
  const auto unit = static_cast<char16_t>(value);
  const int code = static_cast<int>(FindCode(unit));
  // The flag makes the code negative, by which EncodeText knows to write one byte. A missing code
  // stays -1, since all its bits are set already.
  return unit < 128 && m_encodingName == "/90ms-RKSJ-H" ? code | SingleByte : code;
}
