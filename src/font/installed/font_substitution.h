// What is done to the name of a font before an installed face is looked for under it.
#pragma once

#include <cstdint>

#include "bse/text/string.h"

namespace PDF {

// Replaces the name by what a section of the font configuration has for it.
void ReplaceByConfiguration(const char16_t* sectionName, BSE::CWString& name);

// Cuts the style off "Name,Bold" and answers what a face of the remaining name lacks, as flags of
// CInstalledFontCollection::ESubstitution; 0 for a name without one.
uint32_t CutStyle(BSE::CWString& name);

}  // namespace PDF
