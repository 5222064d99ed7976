// The ten shapes that lines and polylines may end in.
#pragma once

#include "bse/geometry.h"
#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {

class CContentGeneratorEx;

enum class ELineEnding { None, OpenArrow, ClosedArrow, Square, Circle, Diamond, Butt, ROpenArrow, RClosedArrow, Slash };

// How far the largest of them reaches, in line widths.
inline constexpr double LineEndingSize = 9;

ELineEnding GetLineEndingStyle(const char* name);  // None for null and for unknown names

struct SLineEndings {
  static SLineEndings Read(const CObjectPtr& array);
  CObjectPtr Write() const;  // null when there are none
  bool IsSet() const { return start != ELineEnding::None || end != ELineEnding::None; }

  ELineEnding start = ELineEnding::None, end = ELineEnding::None;
};

// `angle` (radians) points from the end into the line. Closed shapes are filled with `interior` if that is set, in the
// generator's fill colour space. With `fillOnly` nothing is stroked, and arrows are left out.
void DrawLineEnding(CContentGeneratorEx& generator, ELineEnding style, const DOC::CColor& interior, bool fillOnly,
                    const BSE::CPoint& end, double width, double angle);

}  // namespace PDF
