// A CFF font built from the outlines of an installed face, for a PDF font that it stands in for.
#pragma once

#include <cstdint>
#include <memory>
#include <span>

typedef struct FT_FaceRec_* FT_Face;

namespace CFF {

class CCFF;

// Glyph i of the new font is the face's glyph for unicodes[i], fitted to widths[i] (in fractions of an em; missing ones
// count as 0, which keeps the face's own width). Uses the face's selected character map and leaves the face without a
// transform. Null without a face, a name or characters.
std::unique_ptr<CCFF> CreateStaticFont(FT_Face face, const char* fontName, std::span<const uint32_t> unicodes,
                                       std::span<const double> widths);

}  // namespace CFF
