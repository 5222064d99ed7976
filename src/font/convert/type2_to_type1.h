// Rewrites glyph programs of CFF fonts as Type 1 programs, without subroutines but those of flex.
#pragma once

#include "font/cff/type2_converters.h"

namespace CFF {

// Stems, moves, lines and curves have the same operators in both languages.
class CType2ToType1Converter : public CType2ToType2Converter {
public:
  CType2ToType1Converter(const CDictionary* font, CData& output)
      : CType2ToType2Converter(font, output), m_widths(font) {}

  // Replaces the output. False for a damaged glyph, which is converted as far as it can be read.
  bool Convert(int glyph);
  // Gives a font without subroutines the ones that converted glyphs call.
  static void AddFlexSubrs(PFB::CPFB& font);

protected:
  void Width(double w) override {}
  void ClosePath() override { m_writer->PutOperator(Op::ClosePath); }
  void Seac(double asb, double adx, double ady, int base, int accent) override {
    m_writer->Put(Op::Seac, {asb, adx, ady, double(base), double(accent)});
  }
  void Flex(const double (&deltas)[12], double depth) override;

private:
  CType2WidthParser m_widths;
};

}  // namespace CFF
