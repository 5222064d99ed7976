// Chooses the installed font that is drawn in place of one that the document does not bring with it.
#pragma once

#include <cstdint>
#include <vector>

#include "font/installed/installed_font.h"

namespace PDF {

class CFont;

// The font configuration comes first, then the names of the 14 standard fonts, then the font's own name, at last the
// font that looks most like it. `made` keeps fonts that were made for this one; the bits of `flags` are those of
// CInstalledFontCollection::ESubstitution.
CInstalledFontPtr FindSubstitute(const CFont& font, std::vector<CInstalledFontPtr>& made, uint32_t& flags);

}  // namespace PDF
