/*
 * Turns the callbacks of the Type 1 parser into a Type 2 program, one glyph at a time. Convert
 * runs the parser, whose calls for width, stems, path and end write through m_writer, which exists
 * just for that time. The parser's current point and the written pen are tracked apart: path steps
 * add the gap between them to their first vector, so it is made up by the next thing drawn. Once
 * the output is too large, the parser is stopped.
 */
#include "font/convert/type1_to_type2.h"

#include <cmath>
#include <utility>

#include "font/cff/dictionary.h"

namespace CFF {

bool CType1ToType2Converter::Convert(int glyph, CData& output) {
  m_writer.emplace(output, CCharStringGenerator::Type2);
  m_penX = m_penY = 0;
  m_sbx = m_sby = 0;
  m_hasWidth = m_hasPath = m_pathOpen = m_ended = false;
  // The size is tested as well, since a parser stopped for a full output need not report an error.
  const bool isSound = ParseCharString(m_font->glyphs[glyph].program) >= 0 && !IsFull();
  if (!isSound) {
    m_ended = false;
    m_writer.emplace(output, CCharStringGenerator::Type2);
    // The new writer has dropped the width with the rest. The flag is cleared first because Sbw
    // writes a width just once.
    if (std::exchange(m_hasWidth, false)) Sbw(m_sbx, m_sby, m_wx, m_wy);
  }
  // EndChar and Seac have written the operator already; a program that merely runs out gets it
  // here.
  if (!m_ended) m_writer->PutOperator(Op::EndChar);
  m_writer->Finish();
  m_writer.reset();
  return isSound;
}

bool CType1ToType2Converter::IsFull() const { return m_writer->GetSize() >= CIndex::MaxItemSize; }

void CType1ToType2Converter::Advance(double dx, double dy) {
  m_penX += dx;
  m_penY += dy;
  if (IsFull()) Stop();
}

void CType1ToType2Converter::Sbw(double sbx, double sby, double wx, double wy) {
  // The width comes first in the program, as the difference from the nominal one: with 600 for
  // both, 500 is written as -100 and 600 not at all.
  if (!m_hasWidth && wx != m_target->defaultWidthX) m_writer->PutReal(wx - m_target->nominalWidthX);
  m_hasWidth = true;
}

// Type 2 has no place for stems once the path has begun.
void CType1ToType2Converter::PutStems(int op, std::initializer_list<double> operands) {
  if (!m_hasPath && !IsFull()) m_writer->Put(op, operands);
}

// Type 1 measures stems from the side bearing point, Type 2 from the origin.
void CType1ToType2Converter::HStem(double y, double dy) { PutStems(Op::HStem, {y + m_sby, dy}); }
void CType1ToType2Converter::VStem(double x, double dx) { PutStems(Op::VStem, {x + m_sbx, dx}); }

void CType1ToType2Converter::Stem3(int op, double bearing, const double (&s)[6]) {
  // Type 2 counts each further stem from the end of the one before: 10 20 100 20 190 20 becomes 10
  // 20 70 20 70 20 when the bearing is 0.
  PutStems(op, {s[0] + bearing, s[1], s[2] - s[0] - s[1], s[3], s[4] - s[2] - s[3], s[5]});
}
void CType1ToType2Converter::HStem3(const double (&stems)[6]) { Stem3(Op::HStem, m_sby, stems); }
void CType1ToType2Converter::VStem3(const double (&stems)[6]) { Stem3(Op::VStem, m_sbx, stems); }

void CType1ToType2Converter::MoveTo(double dx, double dy) {
  dx += m_x - m_penX;
  dy += m_y - m_penY;
  m_writer->Move(dx, dy);
  Advance(dx, dy);
  m_hasPath = m_pathOpen = true;
}

// A Type 1 path goes on from the current point without a move; a Type 2 path would join the one before.
void CType1ToType2Converter::BeginPath() {
  if (!m_pathOpen) MoveTo(0, 0);
}

void CType1ToType2Converter::LineTo(double dx, double dy) {
  BeginPath();
  dx += m_x - m_penX;
  dy += m_y - m_penY;
  m_writer->Line(dx, dy);
  Advance(dx, dy);
}

void CType1ToType2Converter::CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  BeginPath();
  dx1 += m_x - m_penX;
  dy1 += m_y - m_penY;
  m_writer->Curve(dx1, dy1, dx2, dy2, dx3, dy3);
  Advance(dx1 + dx2 + dx3, dy1 + dy2 + dy3);
}

void CType1ToType2Converter::Flex(const double (&v)[14]) {
  BeginPath();
  // The first vector leads to the reference point and the second from there to the first control
  // point; Type 2 has no reference point, so they are added up.
  const double dx1 = v[0] + v[2] + m_x - m_penX, dy1 = v[1] + v[3] + m_y - m_penY;
  const double depth = std::hypot(v[2] + v[4] + v[6], v[3] + v[5] + v[7]);
  m_writer->Put(Op::Flex, {dx1, dy1, v[4], v[5], v[6], v[7], v[8], v[9], v[10], v[11], v[12], v[13], depth});
  Advance(dx1, dy1);
  for (int i = 4; i < 14; i += 2) Advance(v[i], v[i + 1]);
}

void CType1ToType2Converter::EndChar() {
  m_writer->PutOperator(Op::EndChar);
  m_ended = true;
  Stop();
}

void CType1ToType2Converter::Seac(int base, int accent, double asb, double adx, double ady) {
  // The accent's offset changes from side bearing to origin: with asb 20, adx 150 and a bearing of
  // 30 it is 160.
  m_writer->Put(Op::EndChar, {adx - asb + m_sbx, ady + m_sby, double(base), double(accent)});
  m_ended = true;
  Stop();
}

}  // namespace CFF
