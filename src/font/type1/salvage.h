// The last resort for Type 1 programs that do not run to their end: they are cut off, damaged, or use more of
// PostScript than the interpreter knows.
#pragma once

#include "font/base/font_data.h"
#include "pdf/object/object.h"

namespace PFB {

// A font dictionary made of what looks like entries, subroutines and glyphs in a decrypted program. Where there are two
// of a kind, the first one counts. Null when no glyph is found.
PDF::CObjectPtr SalvageFont(FONT::CBytes program);

// The array that the operator StandardEncoding stands for.
PDF::CObjectPtr CreateStandardEncoding();

}  // namespace PFB
