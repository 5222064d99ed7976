#include "font/type1/char_string_generator.h"

#include <cmath>

namespace PFB {

void CType1CharStringGenerator::PutReal(double value) {
  // Closer than 1/256 an integer will do.
  const double rounded = std::floor(value + 0.5);
  m_generator.PutReal(std::abs(value - rounded) < 1.0 / 256 ? rounded : value);
}

void CType1CharStringGenerator::Sbw(double sbx, double sby, double wx, double wy) {
  if (sby == 0 && wy == 0) {
    PutReal(sbx);
    PutReal(wx);
    PutByte(13);
    return;
  }
  for (double value : {sbx, sby, wx, wy}) PutReal(value);
  m_generator.PutOperator(0x0C07);
}

void CType1CharStringGenerator::MoveTo(double x, double y) {
  const double dx = x - m_x, dy = y - m_y;
  if (dx != 0) PutReal(dx);
  if (dy != 0 || dx == 0) PutReal(dy);
  PutByte(dx == 0 ? 4 : dy == 0 ? 22 : 21);
  m_x = x;
  m_y = y;
}

void CType1CharStringGenerator::LineTo(double x, double y) {
  const double dx = x - m_x, dy = y - m_y;
  if (dx != 0) PutReal(dx);
  if (dy != 0 || dx == 0) PutReal(dy);
  PutByte(dx == 0 ? 7 : dy == 0 ? 6 : 5);
  m_x = x;
  m_y = y;
}

void CType1CharStringGenerator::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  const double d[6] = {x1 - m_x, y1 - m_y, x2 - x1, y2 - y1, x3 - x2, y3 - y2};
  if (d[0] == 0 && d[5] == 0) {
    for (int i : {1, 2, 3, 4}) PutReal(d[i]);
    PutByte(30);
  } else if (d[1] == 0 && d[4] == 0) {
    for (int i : {0, 2, 3, 5}) PutReal(d[i]);
    PutByte(31);
  } else {
    for (double value : d) PutReal(value);
    PutByte(8);
  }
  m_x = x3;
  m_y = y3;
}

void CType1CharStringGenerator::Seac(int base, int accent, double asb, double adx, double ady) {
  for (double value : {asb, adx, ady}) PutReal(value);
  PutInt(base);
  PutInt(accent);
  m_generator.PutOperator(0x0C06);
}

}  // namespace PFB
