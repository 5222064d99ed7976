// Rewrites glyph programs of CFF fonts as Type 1 programs, without subroutines but those of flex.
#pragma once

#include <optional>

#include "font/cff/path_writer.h"
#include "font/cff/type2_parser.h"

namespace CFF {

class CType2ToType1Converter : public CType2Parser {
public:
  explicit CType2ToType1Converter(const CDictionary* pFont) : CType2Parser(pFont), m_widths(pFont) {}

  // Replaces the output. False for a damaged glyph, which is converted as far as it can be read.
  bool Convert(int glyph, CData& output);
  // Gives a font without subroutines the ones that converted glyphs call.
  static void AddFlexSubrs(PFB::CPFB& font);

protected:
  void VStem(double x, double dx) override { m_writer->Put(Op::VStem, {x, dx}); }
  void HStem(double y, double dy) override { m_writer->Put(Op::HStem, {y, dy}); }
  void LineTo(double dx, double dy) override { m_writer->Line(dx, dy); }
  void MoveTo(double dx, double dy) override { m_writer->Move(dx, dy); }
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override {
    m_writer->Curve(dx1, dy1, dx2, dy2, dx3, dy3);
  }
  void ClosePath() override { m_writer->PutOperator(Op::ClosePath); }
  void EndChar() override { m_writer->PutOperator(Op::EndChar); }
  void Seac(double asb, double adx, double ady, int base, int accent) override {
    m_writer->Put(Op::Seac, {asb, adx, ady, double(base), double(accent)});
  }
  void Flex(const double (&deltas)[12], double depth) override;

private:
  CType2WidthParser m_widths;
  std::optional<CPathWriter> m_writer;
};

}  // namespace CFF
