/*
 * Reads a glyph procedure only as far as needed to tell its type. DetermineType clears the flags
 * and keeps reading operands, while ProcessOperator notes metrics and uses of colour in the
 * members that IsKnown tests after each step.
 */
#include "pdfdoc/interpreter/char_proc_type_parser.h"

#include "image/pdf/image.h"
#include "pdf/content/read/inline_image.h"

namespace PDFDOC {

bool CCharProcTypeParser::DetermineType(bool& colored, double& width, BSE::CRect& box, bool strict) {
  m_hasMetrics = m_isColored = m_usesColors = false;
  // A d0 operator gives no box. If strict makes such a glyph a shape, the caller gets its own box
  // back.
  m_box = box;
  Reset();
  // The rest of the procedure doesn't matter once the answer is known.
  while (!IsKnown(strict)) {
    int result = ReadOperands();
    if (result == PDF::TokInvalid) return false;
    if (result == PDF::TokEnd) break;
  }
  if (!m_hasMetrics) return false;
  colored = m_isColored && (!strict || m_usesColors);
  width = m_width;
  if (!colored) box = m_box;
  return true;
}

// The data must not be read as operators.
void CCharProcTypeParser::SkipInlineImage() {
  PDF::CInlineImageReader reader(m_scanner, m_document, nullptr);
  reader.Read(PDF::CInlineImageReader::AsWritten);
  // A stencil mask takes the current colour, so it doesn't count as a use of colour.
  m_usesColors |= !PDF::CImage(reader.GetImage()).GetImageMask();
}

int CCharProcTypeParser::ProcessOperator(int op) {
  switch (PDF::GetOperatorClass(op)) {
    case PDF::Type3Glyph: {
      double values[6];
      const int count = PDF::GetMetricsCount(op);
      if (!GetNumbers(values, count)) {
        Report(PDF::WrongOperandCount);
        // With no earlier metrics, DetermineType then answers false.
        return StopReading;
      }
      m_hasMetrics = true;
      m_isColored = op == PDF::Op_d0;
      m_width = values[0];
      if (!m_isColored) m_box = BSE::CRect(values[2], values[3], values[4], values[5]);
      return count;
    }
    case PDF::ColorOperator:
    case PDF::ShadingOperator:
    case PDF::XObject:
      m_usesColors = true;
      break;
    case PDF::InlineImage:
      if (op == PDF::Op_BI) SkipInlineImage();
      break;
    default:
      break;
  }
  return AllOperands;
}

}  // namespace PDFDOC
