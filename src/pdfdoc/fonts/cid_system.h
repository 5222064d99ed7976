// The character collections of CID-keyed fonts and CMaps.
#pragma once

#include <string_view>

#include "doc/font_description.h"
#include "pdf/object/object.h"

namespace PDFDOC {

// The collection of a predefined CMap in a document of this version; "Unknown" for any other name.
DOC::CCidSystemInfo GetCidSystemOfCMap(std::string_view name, unsigned versionCode);

// A collection from its CIDSystemInfo dictionary, and as a direct one.
DOC::CCidSystemInfo ReadCidSystemInfo(const PDF::CObjectPtr& dictionary);
PDF::CObjectPtr CreateCidSystemInfo(const DOC::CCidSystemInfo& info);

}  // namespace PDFDOC
