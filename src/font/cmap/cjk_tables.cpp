/*
 * Finds built-in CMaps and character collections by name and reads the Unicode text of a CID from
 * the built-in data. The list records hold offsets, which become pointers into that data on use. A
 * CID is sought among the single units first, then among the strings, whose text is counted up by
 * the CID's distance from the start of its range.
 */
#include "font/cmap/cjk_tables.h"

#include <string_view>

#include "bse/system/trace.h"
#include "font/base/built_in_data.h"

VORLUX_BUILT_IN_DATA(BuiltInCJKTables, "cmaps/cjk_tables.bin");

namespace PDF {

namespace {

#include "font/cmap/cjk_table.inc"

constexpr SCharacterCollection IdentityCollection = {"Identity", {}, {}, {}};

}  // namespace

// The offset counts 16-bit units, not bytes, because it is added after the cast.
const uint16_t* SCJKList::GetNumbers() const { return reinterpret_cast<const uint16_t*>(BuiltInCJKTables) + offset; }

int SCharacterCollection::GetUnicode(uint32_t cid, BSE::WChar* units, int capacity) const {
  if (const SCodeRange* range = FindRange(unicodes.GetRanges(), cid)) {
    const BSE::WChar unit = range->GetValue(cid);
    // 0 and 0xFFFF do not count as text, so such a CID is still looked up among the strings.
    if (unit != 0 && unit != 0xFFFF) {
      if (capacity > 0) *units = unit;
      return 1;
    }
  }
  if (const SCodeRange* range = FindRange(strings.GetRanges(), cid))
    return GetTextInRange(pool.GetText(range->value), cid, cid - range->first, units, capacity);
  BSE::Trace("E", "ToUnicode", "Unicode for CID %d not found.", cid);
  return 0;
}

const SPredefinedCMap* CCJKTables::FindCMap(const char* name) {
  if (!name) return nullptr;
  const auto getName = [](const SPredefinedCMap& cmap) { return std::string_view(cmap.name); };
  // The binary search needs PredefinedCMaps sorted by name; an entry out of order could be missed.
  const auto* found = std::ranges::lower_bound(PredefinedCMaps, std::string_view(name), {}, getName);
  return found != std::end(PredefinedCMaps) && getName(*found) == name ? found : nullptr;
}

const SCharacterCollection* CCJKTables::FindCollection(const char* ordering) {
  if (!ordering) return nullptr;
  for (const SCharacterCollection& collection : Collections) {
    if (strcmp(collection.ordering, ordering) == 0) return &collection;
  }
  return strcmp(IdentityCollection.ordering, ordering) == 0 ? &IdentityCollection : nullptr;
}

int GetTextInRange(const BSE::WChar* text, uint32_t code, uint32_t distance, BSE::WChar* units, int capacity) {
  const int length = static_cast<int>(BSE::StrLen(text));
  if (capacity <= 0) return length;
  std::copy_n(text, std::min(length, capacity), units);
  // A cut text is returned without counting up, since the unit that would count first is missing.
  if (length > capacity) {
    BSE::Trace("E", "ToUnicode", "ToUnicode string overflow for CID %d.", code);
    return capacity;
  }
  CountTextUp({units, size_t(length)}, distance);
  return length;
}

bool CountTextUp(std::span<BSE::WChar> units, uint32_t distance) {
  for (auto unit = units.rbegin(); unit != units.rend() && distance; ++unit) {
    // The sum's low 16 bits stay and the rest carries on: 0041 FFFF plus 1 gives 0042 0000.
    distance += *unit;
    *unit = static_cast<BSE::WChar>(distance);
    distance >>= 16;
  }
  return distance == 0;
}

}  // namespace PDF
