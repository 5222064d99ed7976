// The names that stand for parameters of the graphics state and for their values.
#pragma once

#include <string_view>

#include "pdf/object/object.h"

namespace PDF {

// The keys of an ExtGState dictionary.
// clang-format off
enum class EStateKey {
  LW, LC, LJ, ML, D, RI, OP, op, OPM, Font, BG, BG2, UCR, UCR2, TR, TR2, HT, FL, SM, SA, BM, SMask, CA, ca, AIS, TK,
  Other
};
// clang-format on
EStateKey FindStateKey(std::string_view key);

// The number of a rendering intent (as DOC::ERenderingIntent) and of a blend mode (as PDFDOC::EBlendMode); -1 for null
// and for any other name.
int FindRenderingIntent(const char* name);
int FindBlendMode(const char* name);
// The name of a rendering intent and of a blend mode; null for a number that has none.
const char* GetRenderingIntentName(int intent);
const char* GetBlendModeName(int mode);
// What it takes to find one of all these names, for loops over as many as a file likes: see bse/work_limit.h.
inline constexpr int FindingWork = 100;

// Whether a number is a line cap, and a line join.
constexpr bool IsLineStyle(int64_t number) { return number >= 0 && number <= 2; }
constexpr bool IsTextRenderingMode(int64_t number) { return number >= 0 && number <= 7; }
constexpr double MaxFlatness = 100;

// A tiling pattern that takes its colour from the operands; and a pattern that is a shading.
inline bool IsUncoloredPattern(const CObjectPtr& pattern) { return pattern["PaintType"]->GetIntegerValue() == 2; }
inline bool IsShadingPattern(const CObjectPtr& pattern) {
  return pattern && pattern["PatternType"]->GetIntegerValue() == 2;
}

}  // namespace PDF
