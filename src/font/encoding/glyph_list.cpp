#include "font/encoding/glyph_list.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <numeric>
#include <utility>

namespace PDF {

namespace {

#include "font/encoding/glyph_list_table.inc"

static_assert(std::size(NameOffsets) == GlyphListSize && std::size(Unicodes) == GlyphListSize);

// The positions of the list by value; among equal values the shortest name comes first.
std::array<uint16_t, GlyphListSize> SortByUnicode() {
  std::array<uint16_t, GlyphListSize> order;
  std::iota(order.begin(), order.end(), 0);
  std::ranges::stable_sort(order, {}, [](int i) { return std::pair(Unicodes[i], strlen(GetGlyphListName(i))); });
  return order;
}

}  // namespace

const char* GetGlyphListName(int index) { return Names + NameOffsets[index]; }

uint16_t GetGlyphListUnicode(int index) { return Unicodes[index]; }

int FindGlyphName(const char* name) {
  if (!name) return -1;
  const auto found = std::ranges::partition_point(NameOffsets, [name](int at) { return strcmp(Names + at, name) < 0; });
  return found != std::end(NameOffsets) && strcmp(Names + *found, name) == 0 ? int(found - NameOffsets) : -1;
}

uint16_t GetGlyphNameUnicode(const char* name) {
  const int index = FindGlyphName(name);
  return index < 0 ? 0 : Unicodes[index];
}

const char* GetGlyphNameForUnicode(uint16_t unicode) {
  static const auto order = SortByUnicode();
  const auto found = std::ranges::lower_bound(order, unicode, {}, GetGlyphListUnicode);
  return unicode && found != order.end() && Unicodes[*found] == unicode ? GetGlyphListName(*found) : nullptr;
}

}  // namespace PDF
