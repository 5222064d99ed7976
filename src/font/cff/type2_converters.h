// Rewriting of Type 2 glyph programs: in a plain form of one segment for each operator, without subroutines and hint
// masks.
#pragma once

#include <memory>

#include "font/cff/path_writer.h"
#include "font/cff/type2_parser.h"

namespace CFF {

class CType2ToType2Converter : public CType2Parser {
public:
  CType2ToType2Converter(const CDictionary* font, CData& output) : CType2Parser(font), m_output(output) {}

  // Replaces the output by the rewritten glyph. False when the glyph is damaged.
  bool Convert(int glyph);

protected:
  void Width(double w) override { m_writer->PutReal(w); }
  void VStem(double x, double dx) override { m_writer->Put(Op::VStem, {x, dx}); }
  void HStem(double y, double dy) override { m_writer->Put(Op::HStem, {y, dy}); }
  void LineTo(double dx, double dy) override { m_writer->Line(dx, dy); }
  void MoveTo(double dx, double dy) override { m_writer->Move(dx, dy); }
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override {
    m_writer->Curve(dx1, dy1, dx2, dy2, dx3, dy3);
  }
  void EndChar() override { m_writer->PutOperator(Op::EndChar); }
  void Seac(double asb, double adx, double ady, int base, int accent) override {
    m_writer->Put(Op::EndChar, {adx, ady, double(base), double(accent)});
  }
  void Flex(const double (&deltas)[12], double depth) override;
  void ConvertInto(CPathWriter& writer, int glyph);

  CPathWriter* m_writer = nullptr;
  CData& m_output;
};

// Puts the outlines of base and accent in the place of an accented character, which only fonts with glyph names can
// have.
class CType2SeacReplacer : public CType2ToType2Converter {
public:
  using CType2ToType2Converter::CType2ToType2Converter;

  // True when the glyph was an accented character; the output then holds its outlines. Otherwise the output means
  // nothing.
  bool Convert(int glyph);

protected:
  void Seac(double asb, double adx, double ady, int base, int accent) override;

private:
  bool m_replaced = false;
};

}  // namespace CFF
