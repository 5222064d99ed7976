/*
 * Runs a glyph procedure through the content parser and notes the type operator and any use of
 * colour. DetermineType drives the base's loop, which calls back ProcessOperator; results reach
 * the caller only after the whole procedure has been read.
 */
#include "pdfdoc/char_proc_type_parser.h"

#include "pdf/content/operand.h"

namespace PDFDOC {

namespace {

constexpr unsigned kInvalidOperandCount = 0x80410503;

}  // namespace

bool CCharProcTypeParser::DetermineType(bool& isColored, double& width, BSE::CRect& box, bool strict) {
  m_hasType = m_usesColors = false;
  // A d0 glyph counted as a shape has no box of its own, so the caller's comes back unchanged.
  m_box = box;
  Reset();
  int token;
  do token = ReadOperands();
  while (token != PDF::kTokenEnd && token != PDF::kTokenInvalid);
  if (token == PDF::kTokenInvalid || !m_hasType) return false;
  // A d0 glyph that uses no colour is coloured normally, but a shape when strict.
  isColored = m_mayHaveColors && (m_usesColors || !strict);
  width = m_width;
  if (!isColored) box = m_box;
  return true;
}

int CCharProcTypeParser::ProcessOperator(int op) {
  switch (PDF::GetOperatorClass(op)) {
    case PDF::kColorOperator:
    case PDF::kShadingOperator:
    case PDF::kXObject: m_usesColors = true; break;
    case PDF::kType3Glyph: {
      double values[6];
      const int count = op == PDF::kOp_d0 ? 2 : 6;
      m_hasType = true;
      if (!GetNumbers(values, count)) {
        Report(kInvalidOperandCount);
        return -1;
      }
      m_mayHaveColors = op == PDF::kOp_d0;
      m_width = values[0];
      if (!m_mayHaveColors) m_box = BSE::CRect(values[2], values[3], values[4], values[5]);
      break;
    }
    default: break;
  }
  return GetOperandCount();
}

}  // namespace PDFDOC
