/*
 * Translates line endings between their names in a PDF array and ELineEnding, and draws them.
 * DrawLineEnding chooses the fill and splits the work: DrawArrow adds and paints a whole arrow,
 * while AddEndingShape only adds a path that DrawLineEnding then paints. Sizes are multiples of
 * the line width.
 */
#include "interactive/appearance/line_ending.h"

#include <numbers>

#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// Must keep the order of ELineEnding, as positions are cast to it and back.
constexpr const char* EndingNames[] = {"None",    "OpenArrow", "ClosedArrow", "Square",       "Circle",
                                       "Diamond", "Butt",      "ROpenArrow",  "RClosedArrow", "Slash"};

// The tip lies one line width from the end, in the direction of the angle, and the barbs spread 30
// degrees to either side. With width 2, angle 0 and the end at 0 0, the tip is at 2 0 and the
// barbs end near 17.6 9 and 17.6 -9.
void DrawArrow(CContentGeneratorEx& generator, const BSE::CPoint& end, double width, double angle, bool isClosed,
               bool isFilled) {
  constexpr double Spread = std::numbers::pi / 6;
  const BSE::CPoint tip = Step(end, width, angle);
  const double length = LineEndingSize * width;
  AddLines(generator, {Step(tip, length, angle + Spread), tip, Step(tip, length, angle - Spread)});
  if (isClosed) generator.ClosePath();
  generator.PaintPath(isClosed && isFilled, true);
}

void AddEndingShape(CContentGeneratorEx& generator, ELineEnding style, const BSE::CPoint& end, double width,
                    double angle) {
  const auto [x, y] = end;
  const double r = 3 * width;
  // Reaches the length to both sides of the end, so a slash is 18 line widths long in all and a
  // butt 6.
  const auto across = [&](double length, double direction) {
    AddLines(generator, {Step(end, length, angle + direction), Step(end, -length, angle + direction)});
  };
  switch (style) {
    case ELineEnding::Square:
      generator.MoveTo(x - r, y);
      generator.Rectangle(x - r, y - r, 2 * r, 2 * r);
      return;
    case ELineEnding::Circle:
      generator.MoveTo(x, y);
      generator.Circle(x, y, r);
      return;
    case ELineEnding::Diamond:
      return AddPolygon(generator, {{x, y - r}, {x + r, y}, {x, y + r}, {x - r, y}});
    case ELineEnding::Butt:
      return across(r, std::numbers::pi / 2);
    case ELineEnding::Slash:
      return across(LineEndingSize * width, std::numbers::pi / 3);
    default:
      // None and the arrows don't get here, because the caller deals with them.
      return;
  }
}

}  // namespace

ELineEnding GetLineEndingStyle(const char* name) { return ELineEnding(FindName(MakeName(name), EndingNames, 0)); }

SLineEndings SLineEndings::Read(const CObjectPtr& array) {
  return {GetLineEndingStyle(array[0]->GetName()), GetLineEndingStyle(array[1]->GetName())};
}

CObjectPtr SLineEndings::Write() const {
  // Both names are written as soon as one is set, so a lone arrow at the end gives "None" and
  // "OpenArrow".
  return IsSet() ? MakeArray({MakeName(EndingNames[int(start)]), MakeName(EndingNames[int(end)])}) : nullptr;
}

void DrawLineEnding(CContentGeneratorEx& generator, ELineEnding style, const DOC::CColor& interior, bool fillOnly,
                    const BSE::CPoint& end, double width, double angle) {
  using enum ELineEnding;
  if (style == None || (fillOnly && !interior.IsSet())) return;
  if (interior.IsSet()) generator.SetFillColor(interior);
  const bool isReversed = style == ROpenArrow || style == RClosedArrow;
  if (style == OpenArrow || style == ClosedArrow || isReversed) {
    if (!fillOnly)
      DrawArrow(generator, end, width, isReversed ? angle - std::numbers::pi : angle,
                style == ClosedArrow || style == RClosedArrow, interior.IsSet());
    return;
  }
  AddEndingShape(generator, style, end, width, angle);
  generator.PaintPath(interior.IsSet(), !fillOnly);
}

}  // namespace PDF
