// Gives an existing appearance another colour, by replacing the operator that sets the old one.
#pragma once

#include <map>
#include <string>

#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {

// From the text of an operator with its operands to the text that takes its place.
using CColorReplacements = std::map<std::string, std::string>;

// All the ways to set the one colour, for filling and for stroking. Nothing unless both have 1, 3 or 4 components.
void AddColorReplacements(CColorReplacements& replacements, const DOC::CColor& from, const DOC::CColor& to);
// A copy of the form in which the first such operator within 255 bytes is replaced. One that has none may have it in
// the forms that it paints. Null when it is nowhere.
CObjectPtr RecolorForm(CFile& file, const CObjectPtr& form, const CColorReplacements& replacements);

}  // namespace PDF
