// Outlines from the glyph programs of Type 1 and CFF fonts. Null for a glyph that has no points.
#pragma once

#include <memory>

#include "font/program/outline.h"

namespace CFF {
class CDictionary;
}
namespace PFB {
class CPFB;
}

namespace PDF {

std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const PFB::CPFB& font, int glyph, bool withStems);
std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const CFF::CDictionary& font, int glyph,
                                                                bool withStems);

}  // namespace PDF
