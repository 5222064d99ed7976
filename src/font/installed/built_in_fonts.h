// The fonts that are part of the library: two for the standard symbol fonts, and four for text whose weight and width
// can be chosen.
#pragma once

#include <memory>
#include <vector>

#include "font/installed/installed_font.h"

namespace PDF {

// Their names are "D050000L" and "BuiltInSymbol".
FONT::CFontData GetBuiltInDingbatsFont();
FONT::CFontData GetBuiltInSymbolFont();

// The text font that suits a request, in its regular weight and width.
CInstalledFontPtr GetBuiltInTextFont(const CFontCharacteristics& requested);

// All four, under names that no document uses for its fonts.
std::vector<CInstalledFontPtr> GetBuiltInTextFonts();
BSE::CWString GetBuiltInName(const CInstalledFont& font);

// A face made for one simple font of a document: the text font that suits it, at its weight, each glyph fitted to the
// width that the document gives it. Null when that fails, or with `mustBeComplete` when a character is missing.
CInstalledFontPtr MakeVariableSubstitute(const CFont& font, const CFontCharacteristics& requested, bool mustBeComplete);

}  // namespace PDF
