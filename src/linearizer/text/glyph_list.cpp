/*
 * Searches constant tables that connect glyph names with codes and Unicode values. A name is first
 * turned into its position in the fonts' glyph list, and the tables are then searched by that
 * number. For the way back, GlyphsByValue lists the entries of GlyphsByName in the order of their
 * values. FindCodeOfValue joins the two: it takes a value's names and asks a list or an encoding
 * for the code of each until one is known.
 */
#include "linearizer/text/glyph_list.h"

#include <algorithm>
#include <string_view>

#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "linearizer/text/encoding.h"

namespace {

// A table of these must be sorted by glyph, because FindGlyphValue searches it by halves.
struct PDGlyphValue {
  uint16_t glyph;  // position in the fonts' glyph list, which is in byte order
  uint16_t value;
};

#include "linearizer/text/glyph_table.inc"

// Of the first entry with that name; -1 for none.
int FindGlyphValue(std::span<const PDGlyphValue> table, const char* name) {
  const int glyph = PDF::FindGlyphName(name);
  const auto found = std::ranges::lower_bound(table, glyph, {}, &PDGlyphValue::glyph);
  return found != table.end() && found->glyph == glyph ? found->value : -1;
}

// The check of the bounds lets callers step past either end of the table, which ends their loops.
bool HasValueAt(int position, int value) {
  return position >= 0 && position < std::ssize(GlyphsByValue) && GlyphsByName[GlyphsByValue[position]].value == value;
}

const char* GetNameAt(int position) { return PDF::GetGlyphListName(GlyphsByName[GlyphsByValue[position]].glyph); }

// A position in GlyphsByValue, or -1. The order of the probes decides which of two names a value goes by.
int FindValuePosition(int value) {
  int low = 0, high = std::ssize(GlyphsByValue) - 1;
  while (low < high) {
    const int middle = (low + high) / 2, found = GlyphsByName[GlyphsByValue[middle]].value;
    // This may be in the middle of several equal values. Adding entries to the table shifts the
    // probes and can change the name that is found.
    if (found == value) return middle;
    if (found < value)
      low = middle + 1;
    else
      high = middle - 1;
  }
  // When low meets high, that position has not been read yet. When high has dropped below low, low
  // was read before and fails again.
  return HasValueAt(low, value) ? low : -1;
}

int FindCodeOfValue(int value, const auto& codes) {
  const int found = FindValuePosition(value);
  if (found < 0) return -1;
  int code = -1;
  // Equal values lie side by side, so the names are tried downwards from the hit and then upwards.
  // A negative answer moves on to the next name: for 0x2660, Symbol knows "spade" but not "a109".
  for (int at = found; code < 0 && HasValueAt(at, value); --at) code = codes.GetCode(GetNameAt(at));
  for (int at = found + 1; code < 0 && HasValueAt(at, value); ++at) code = codes.GetCode(GetNameAt(at));
  return code;
}

}  // namespace

const char* PDGlyphList::GetGlyphName(int code) const {
  // Position 0 marks a code without a name. The bounds are tested before the table is read, so -1
  // and 256 are allowed.
  return code >= m_firstCode && code <= UINT8_MAX && m_glyphs[code] ? PDF::GetGlyphListName(m_glyphs[code]) : nullptr;
}

int PDGlyphList::GetCode(const char* name) const {
  const int glyph = name ? PDF::FindGlyphName(PDSkipSlash(name)) : -1;
  // Of several codes with one name, the first in m_sortedCodes counts. A null name searches for
  // -1, which equals no position.
  const auto found = std::ranges::lower_bound(m_sortedCodes, glyph, {}, [&](uint8_t code) { return m_glyphs[code]; });
  return found != m_sortedCodes.end() && m_glyphs[*found] == glyph ? *found : -1;
}

PDStandardGlyphs::PDStandardGlyphs()
    : PDGlyphList(' ', PDF::GetEncodingTable(PDF::EEncodingTable::Standard), StandardIndex) {}

PDMacRomanGlyphs::PDMacRomanGlyphs()
    : PDGlyphList(' ', PDF::GetEncodingTable(PDF::EEncodingTable::MacRoman), MacRomanIndex) {}

PDWinAnsiGlyphs::PDWinAnsiGlyphs() : PDGlyphList(20, WinAnsiGlyphs, WinAnsiIndex) {}

PDSymbolGlyphs::PDSymbolGlyphs() : PDGlyphList(' ', PDF::GetEncodingTable(PDF::EEncodingTable::Symbol), SymbolIndex) {}

PDZapfGlyphs::PDZapfGlyphs()
    : PDGlyphList(' ', PDF::GetEncodingTable(PDF::EEncodingTable::ZapfDingbats), ZapfDingbatsIndex) {}

PDPDFEncodingGlyphs::PDPDFEncodingGlyphs()
    : PDGlyphList(24, PDF::GetEncodingTable(PDF::EEncodingTable::PDFDoc), PDFDocIndex) {}

int PDWinAnsiGlyphs::GetCode(const char* name) const {
  // Just the bare name is replaced; "/minus" goes on to the list, which lacks it, and gives -1.
  return name && std::string_view(name) == "minus" ? '-' : PDGlyphList::GetCode(name);
}

const char* PDUnicodeGlyphs::GetGlyphName(int value) const {
  const int position = FindValuePosition(value);
  return position < 0 ? nullptr : GetNameAt(position);
}

int PDUnicodeGlyphs::GetCode(const char* name) const {
  return name ? FindGlyphValue(GlyphsByName, PDSkipSlash(name)) : -1;
}

int PDUnicodeGlyphs::CodeInGlyphList(int value, const PDGlyphList& list) { return FindCodeOfValue(value, list); }

int PDUnicodeGlyphs::CodeInEncoding(int value, const PDEncoding& encoding) { return FindCodeOfValue(value, encoding); }

int PDGlyphCodes::GetCode(const char* name) { return std::max(FindGlyphValue(GlyphCodes, name), 0); }

const char* PDGlyphCodes::GetGlyphName(int code) {
  // The table is ordered by name and not by code, so it is read from the front.
  const auto found = std::ranges::find(GlyphCodes, code, &PDGlyphValue::value);
  return found != std::end(GlyphCodes) ? PDF::GetGlyphListName(found->glyph) : nullptr;
}
