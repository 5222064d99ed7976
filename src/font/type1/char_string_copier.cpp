#include "font/type1/char_string_copier.h"

#include <utility>

namespace PFB {

int CType1CharStringCopier::Copy(FONT::CBytes program, CFF::CData& output) {
  m_out.emplace();
  const int result = ParseCharString(program);
  output.Assign(m_out->GetBytes());
  return result;
}

CType1CharStringGenerator& CType1CharStringCopier::FromOrigin() {
  m_out->SetCurrentPoint(0, 0);
  return *m_out;
}

void CType1CharStringCopier::PutStems(int op, const double (&stems)[6]) {
  for (double value : stems) m_out->PutReal(value);
  m_out->Put(op);
}

void CType1CharStringCopier::CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  FromOrigin().CurveTo(dx1, dy1, dx1 + dx2, dy1 + dy2, dx1 + dx2 + dx3, dy1 + dy2 + dy3);
}

// Only flex needs its procedures. What the others return is known here and goes into the operands that follow.
void CType1CharStringCopier::OtherSubr(int number, int count) {
  if (number != BeginFlex && number != FlexPoint && number != EndFlex) return;
  for (int i = 0; i < m_postScriptCount; ++i) m_out->PutReal(m_postScript[i]);
  m_out->Put(CFF::Op::CallOtherSubr, {double(m_postScriptCount), double(number)});
  m_flexEnded = number == EndFlex;
}

void CType1CharStringCopier::SetCurrentPoint(double x, double y) {
  if (!std::exchange(m_flexEnded, false)) return m_out->Put(CFF::Op::SetCurrentPoint, {x, y});
  for (int op : {CFF::Op::Pop, CFF::Op::Pop, CFF::Op::SetCurrentPoint}) m_out->Put(op);
}

}  // namespace PFB
