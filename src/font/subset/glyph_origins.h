// Where each glyph of a merged font program comes from.
#pragma once

#include <cstdint>
#include <vector>

namespace PDF {

struct SGlyphOrigin {
  bool isOther;  // not of the program that is merged into
  int glyph;     // its number there
};

using CGlyphOrigins = std::vector<SGlyphOrigin>;

inline constexpr size_t MaxGlyphCount = UINT16_MAX;

// The origins of the glyphs of a program before anything is merged into it.
inline CGlyphOrigins GetOwnOrigins(int glyphCount) {
  CGlyphOrigins origins;
  for (int glyph = 0; glyph < glyphCount; ++glyph) origins.push_back({false, glyph});
  return origins;
}

}  // namespace PDF
