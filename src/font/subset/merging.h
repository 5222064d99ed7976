// What the merges of all kinds of font programs share.
#pragma once

#include <algorithm>
#include <cmath>
#include <span>

#include "bse/system/trace.h"
#include "font/program/font_program.h"
#include "font/subset/glyph_origins.h"

namespace PDF {

// Traces why two programs can't be merged. Always false.
bool RefuseMerge(const char* format, auto... arguments) {
  BSE::Trace("D", FontProgramTrace, format, arguments...);
  return false;
}

inline bool AreNear(std::span<const double> a, std::span<const double> b, double tolerance) {
  return std::ranges::equal(a, b, [=](double x, double y) { return std::abs(x - y) <= tolerance; });
}

inline bool AreSame(FONT::CBytes a, FONT::CBytes b) { return std::ranges::equal(a, b); }

// For each glyph of the other program the one that stands for it in the merged program, or Unplaced.
using CGlyphPlaces = std::vector<int>;
inline constexpr int Unplaced = -1;

// What the other program's users show must survive when the merged one is cut down. The target has all its glyphs.
void TakeOverUsage(CFontProgram& target, const CFontProgram& other, const CGlyphPlaces& places);

}  // namespace PDF
