// The filters that a stream's dictionary names.
#pragma once

#include "pdf/object/object.h"

namespace PDF {

// One stage of decoding on top of `source`: the filter `name` with its decode parameters (or null). The stream object
// describes images and receives the errors found while decoding. Null for an unknown filter.
CStreamPtr CreateDecodeFilterChain(BSE::IStream* source, const char* name, const CObjectPtr& streamObject,
                                   const CObjectPtr& parameters);

// An encoder that writes into `target`. `parameters` becomes null when the filter keeps none in the dictionary.
CStreamPtr CreateEncodeFilter(BSE::IStream* target, const char* name, const CObjectPtr& streamObject,
                              CObjectPtr& parameters);

// Whether the name is one of the short forms of inline images: "AHx", "A85", "RL", "LZW", "Fl", "CCF", "DCT".
bool IsAbbreviatedFilterName(const char* name);

}  // namespace PDF
