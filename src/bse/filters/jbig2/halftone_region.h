// Bitmaps that are a grid of patterns, one for each gray level, and the dictionaries of those patterns.
#pragma once

#include "bse/filters/jbig2/bitmap.h"

namespace JBIG2 {

class CSegmentReader;

// Decodes the data of a pattern dictionary segment. There is at least one pattern, and all have the same size.
CBitmapList DecodePatternDictionary(CSegmentReader& reader, CBudget& budget);

// Decodes the data of a halftone region segment, from behind its region information, into a white bitmap.
void DecodeHalftoneRegion(CSegmentReader& reader, const CBitmapList& patterns, CBitmap& bitmap, CBudget& budget);

}  // namespace JBIG2
