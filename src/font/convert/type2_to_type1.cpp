#include "font/convert/type2_to_type1.h"

#include <cmath>

#include "font/type1/pfb.h"

namespace CFF {

namespace {

// Each of these subroutines calls the PostScript procedure of its own number.
constexpr double EndFlex = 0, BeginFlex = 1, FlexPoint = 2;

}  // namespace

bool CType2ToType1Converter::Convert(int glyph) {
  CPathWriter writer(m_output, CCharStringGenerator::Type1);
  writer.Put(Op::HSbw, {0, m_widths.Parse(glyph)});
  ConvertInto(writer, glyph);
  return !GetError();
}

void CType2ToType1Converter::AddFlexSubrs(PFB::CPFB& font) {
  CData program;
  for (double number : {EndFlex, BeginFlex, FlexPoint}) {
    CPathWriter writer(program, CCharStringGenerator::Type1);
    writer.Put(Op::CallOtherSubr, {number == EndFlex ? 3.0 : 0.0, number});
    if (number == EndFlex)
      for (int op : {Op::Pop, Op::Pop, Op::SetCurrentPoint}) writer.PutOperator(op);
    writer.PutOperator(Op::Return);
    writer.Finish();
    font.Subrs.push_back(font.InternProgram(program.GetBytes()));
  }
}

// The six points follow a point of reference, half way between the ends.
void CType2ToType1Converter::Flex(const double (&d)[12], double depth) {
  const double x = d[0] + d[2] + d[4] + d[6] + d[8] + d[10], y = d[1] + d[3] + d[5] + d[7] + d[9] + d[11];
  auto putPoint = [&](double dx, double dy) {
    m_writer->Put(Op::RMoveTo, {dx, dy});
    m_writer->Put(Op::CallSubr, {FlexPoint});
  };
  m_writer->Put(Op::CallSubr, {BeginFlex});
  const double middleX = std::trunc(x / 2), middleY = std::trunc(y / 2);  // readers round fractions, and the pen drifts
  putPoint(middleX, middleY);
  putPoint(d[0] - middleX, d[1] - middleY);
  for (int i = 2; i < 12; i += 2) putPoint(d[i], d[i + 1]);
  m_writer->Put(Op::CallSubr, {DefaultFlexDepth, m_x + x, m_y + y, EndFlex});
}

}  // namespace CFF
