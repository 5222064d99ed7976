/*
 * Finds names and Unicode values in tables that share one index: a position in the list gives the
 * offset of a name in one block of text, and its value. Names are found by binary search, values
 * through a second index in order of value. The functions that interpret names add rules for
 * spelled values and variants.
 */
#include "font/encoding/glyph_list.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <string>

namespace PDF {

namespace {

#include "font/encoding/glyph_list_table.inc"

static_assert(std::size(NameOffsets) == GlyphListSize && std::size(Unicodes) == GlyphListSize);

// The value of a name that is the prefix and four hexadecimal digits; 0 for any other.
uint16_t GetSpelledValue(std::string_view name, std::string_view prefix) {
  constexpr size_t Digits = 4;
  if (name.size() != prefix.size() + Digits || !name.starts_with(prefix)) return 0;
  uint16_t value = 0;
  const char* end = name.data() + name.size();
  // Parsing can stop early, so all four digits must have been used.
  return std::from_chars(end - Digits, end, value, 16).ptr == end ? value : 0;
}

}  // namespace

const char* GetGlyphListName(int index) { return Names + NameOffsets[index]; }

uint16_t GetGlyphListUnicode(int index) { return Unicodes[index]; }

int FindGlyphName(const char* name) {
  if (!name) return -1;
  // strcmp compares bytes, the order in which the list is sorted; another comparison would break
  // the search.
  const auto found = std::ranges::partition_point(NameOffsets, [name](int at) { return strcmp(Names + at, name) < 0; });
  return found != std::end(NameOffsets) && strcmp(Names + *found, name) == 0 ? int(found - NameOffsets) : -1;
}

uint16_t GetGlyphNameUnicode(const char* name) {
  const int index = FindGlyphName(name);
  return index < 0 ? 0 : Unicodes[index];
}

uint16_t GetListedOrSpelledUnicode(const char* name) {
  if (!name || !*name) return 0;  // as most codes of a subset have it
  const uint16_t spelled = GetSpelledValue(name, "uni");
  return spelled ? spelled : GetGlyphNameUnicode(name);
}

uint16_t InterpretGlyphName(const char* name) {
  if (!name) return 0;
  if (const uint16_t listed = GetGlyphNameUnicode(name)) return listed;
  // The full name went first, so a listed name with a dot keeps its own value. "a.sc" isn't listed
  // and falls back to "a".
  const std::string stem(name, strcspn(name, "."));
  if (const uint16_t listed = GetGlyphNameUnicode(stem.c_str())) return listed;
  return GetSpelledValue(stem, stem.starts_with("uni") ? "uni" : "u");
}

const char* GetGlyphNameForUnicode(uint16_t unicode) {
  // Where names share a value, the first in this index is the answer, so its order decides.
  const auto found = std::ranges::lower_bound(ByUnicode, unicode, {}, GetGlyphListUnicode);
  return found != std::end(ByUnicode) && Unicodes[*found] == unicode ? GetGlyphListName(*found) : nullptr;
}

}  // namespace PDF
