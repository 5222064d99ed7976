// The names by which a font of a TrueType or OpenType file is looked for.
#pragma once

#include <vector>

#include "bse/text/string.h"
#include "font/base/font_data.h"

namespace TTF {

// Below, at or above 0, as strcmp answers. Blanks do not count.
int CompareNames(const BSE::WChar* a, const BSE::WChar* b);

// Whether a name is the primary one or one of the others.
bool IsOneOfNames(const BSE::WChar* name, const BSE::CWString& primary, const std::vector<BSE::CWString>& others);

// The names of the font that begins at an offset of the file, from its name table alone. False when it has none.
bool ReadFontNames(const FONT::CFontData& file, size_t offset, BSE::CWString& primary,
                   std::vector<BSE::CWString>& others);

}  // namespace TTF
