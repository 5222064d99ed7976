// Cuts a font that was made for new text down to what was shown with it, and embeds what is left.
#pragma once

#include <cstdint>

#include "bse/text/cstring.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;
class CFont;

// False when nothing was shown with the font, or when it could not be written.
bool CompleteCIDFont(CDocument& document, CFont& font);
bool CompleteSimpleFont(CDocument& document, CFont& font);
// A ToUnicode stream for `count` glyph numbers; `usage` may be null. Null when there is nothing to map.
CObjectPtr CreateToUnicodeCMap(CDocument& document, const uint8_t* usage, int count, const BSE::WChar* unicodes,
                               bool twoBytes, bool usedOnly, const BSE::WChar* name);

}  // namespace PDF
