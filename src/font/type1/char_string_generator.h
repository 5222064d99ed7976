// Writes Type 1 glyph programs from absolute coordinates.
#pragma once

#include <initializer_list>

#include "font/cff/char_string_generator.h"

namespace PFB {

class CType1CharStringGenerator {
public:
  CType1CharStringGenerator() : m_generator(m_data, CFF::CCharStringGenerator::Type1) {}

  void Sbw(double sbx, double sby, double wx, double wy);  // the current point stays
  void MoveTo(double x, double y);
  void LineTo(double x, double y);
  void CurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
  void ClosePath() { PutByte(CFF::Op::ClosePath); }
  void EndChar() { PutByte(CFF::Op::EndChar); }
  void Seac(int base, int accent, double asb, double adx, double ady);

  void PutByte(int byte) { m_generator.PutByte(byte); }
  void PutInt(int value) { m_generator.PutOpnd(value); }
  void PutReal(double value);
  // An operator with its operands as they are.
  void Put(int op, std::initializer_list<double> operands = {});

  // The program so far. Valid until more is written.
  FONT::CBytes GetBytes() {
    m_generator.Finish();
    return m_data.GetBytes();
  }
  CFF::CData Detach() { return m_generator.Detach(); }  // the same for good; the generator is empty afterwards
  void Reserve(size_t size) { m_generator.Reserve(size); }
  void SetCurrentPoint(double x, double y) {
    m_x = x;
    m_y = y;
  }
  size_t GetLength() const { return m_generator.GetSize(); }

private:
  // Goes to a point with the shortest of three operators.
  void Step(double x, double y, int vertical, int horizontal, int both);

  CFF::CData m_data;
  CFF::CCharStringGenerator m_generator;
  double m_x = 0, m_y = 0;
};

}  // namespace PFB
