#include "font/type1/char_string_generator.h"

#include <cmath>

namespace PFB {

namespace Op = CFF::Op;

void CType1CharStringGenerator::PutReal(double value) {
  // Closer than 1/256 an integer will do.
  const double rounded = std::floor(value + 0.5);
  m_generator.PutReal(std::abs(value - rounded) < 1.0 / 256 ? rounded : value);
}

void CType1CharStringGenerator::Put(int op, std::initializer_list<double> operands) {
  for (double value : operands) PutReal(value);
  m_generator.PutOperator(op);
}

void CType1CharStringGenerator::Sbw(double sbx, double sby, double wx, double wy) {
  if (sby == 0 && wy == 0)
    Put(Op::HSbw, {sbx, wx});
  else
    Put(Op::Sbw, {sbx, sby, wx, wy});
}

void CType1CharStringGenerator::Step(double x, double y, int vertical, int horizontal, int both) {
  const double dx = x - m_x, dy = y - m_y;
  if (dx == 0)
    Put(vertical, {dy});
  else if (dy == 0)
    Put(horizontal, {dx});
  else
    Put(both, {dx, dy});
  SetCurrentPoint(x, y);
}

void CType1CharStringGenerator::MoveTo(double x, double y) { Step(x, y, Op::VMoveTo, Op::HMoveTo, Op::RMoveTo); }

void CType1CharStringGenerator::LineTo(double x, double y) { Step(x, y, Op::VLineTo, Op::HLineTo, Op::RLineTo); }

void CType1CharStringGenerator::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  const double d[6] = {x1 - m_x, y1 - m_y, x2 - x1, y2 - y1, x3 - x2, y3 - y2};
  if (d[0] == 0 && d[5] == 0)
    Put(Op::VHCurveTo, {d[1], d[2], d[3], d[4]});
  else if (d[1] == 0 && d[4] == 0)
    Put(Op::HVCurveTo, {d[0], d[2], d[3], d[5]});
  else
    Put(Op::RRCurveTo, {d[0], d[1], d[2], d[3], d[4], d[5]});
  SetCurrentPoint(x3, y3);
}

void CType1CharStringGenerator::Seac(int base, int accent, double asb, double adx, double ady) {
  Put(Op::Seac, {asb, adx, ady, double(base), double(accent)});
}

}  // namespace PFB
