// Dictionaries of the shapes that text regions are made of.
#pragma once

#include "bse/filters/jbig2/referred.h"

namespace JBIG2 {

// Decodes the data of a symbol dictionary segment into the symbols it exports and the statistics it retains.
SReferred DecodeSymbolDictionary(CSegmentReader& reader, const SReferred& referred, CBudget& budget);

}  // namespace JBIG2
