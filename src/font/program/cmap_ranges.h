// The subtables of a TrueType character map as lists of ranges from codes to glyphs, and built from such lists.
#pragma once

#include "font/cmap/range_array.h"
#include "font/truetype/ttf.h"

namespace PDF {

// Appends the codes up to 0xFFFF that have a glyph. False for a format that can't be read.
bool ReadRanges(CRangeArray& ranges, const TTF::CCMapSubTable& map);
inline void SetCodeRange(CRangeArray& ranges, uint16_t first, uint16_t last, uint16_t glyph, bool replace) {
  ranges.AddRange(first, last, glyph, replace);
}
// Sorts by first code; ranges that begin alike keep their order.
void SortRanges(CRangeArray& ranges);
// Joins sorted ranges that continue each other. Where two overlap the first one holds.
void MergeRanges(CRangeArray& ranges);
// Whether all codes lie where symbolic fonts have theirs.
bool IsSymbolRangeList(const CRangeArray& ranges);

// The Build functions sort and merge the list and give the subtable its codes; platform, encoding and language stay.
// False, with the subtable as it was, when the format can't hold them. Only the formats 0 and 4 can be built.
bool BuildSubtable(CRangeArray& ranges, TTF::CCMapSubTable& map, int format);
bool BuildFormat0(CRangeArray& ranges, TTF::CCMapSubTable& map);
bool BuildFormat4(CRangeArray& ranges, TTF::CCMapSubTable& map);
// Builds the subtable in the format that it has, or in the next larger one that can hold the codes.
bool RebuildSubtable(CRangeArray& ranges, TTF::CCMapSubTable& map);
// Makes the list the font's only subtable: one for Windows, symbolic when the codes are.
bool SetWindowsMap(TTF::CTTF& font, CRangeArray& ranges);

}  // namespace PDF
