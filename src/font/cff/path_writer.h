// Writes moves, lines and curves with the shortest operator. Type 1 and Type 2 glyph programs share these.
#pragma once

#include <initializer_list>

#include "font/cff/char_string_generator.h"

namespace CFF {

// Operands are steps from the current point. Only an exact 0 selects a shorter form; a tiny
// remainder still takes the long one.
class CPathWriter : public CCharStringGenerator {
public:
  using CCharStringGenerator::CCharStringGenerator;

  void Move(double dx, double dy) { PutShort(dx, dy, Op::HMoveTo, Op::VMoveTo, Op::RMoveTo); }
  void Line(double dx, double dy) { PutShort(dx, dy, Op::HLineTo, Op::VLineTo, Op::RLineTo); }
  // A curve that starts vertical and ends horizontal, or the reverse, leaves out its two zeros and
  // needs four operands instead of six.
  void Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
    if (dx1 == 0 && dy3 == 0)
      Put(Op::VHCurveTo, {dy1, dx2, dy2, dx3});
    else if (dy1 == 0 && dx3 == 0)
      Put(Op::HVCurveTo, {dx1, dx2, dy2, dy3});
    else
      Put(Op::RRCurveTo, {dx1, dy1, dx2, dy2, dx3, dy3});
  }
  void Put(int op, std::initializer_list<double> operands) {
    for (double operand : operands) PutReal(operand);
    PutOperator(op);
  }

private:
  // A step of (0, 0) counts as horizontal and is still written, with one 0.
  void PutShort(double dx, double dy, int horizontal, int vertical, int both) {
    if (dy == 0)
      Put(horizontal, {dx});
    else if (dx == 0)
      Put(vertical, {dy});
    else
      Put(both, {dx, dy});
  }
};

}  // namespace CFF
