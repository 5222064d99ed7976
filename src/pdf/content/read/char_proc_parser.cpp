/*
 * Runs a glyph procedure just far enough to meet d0 or d1, and keeps the numbers that the handler
 * of that operator is given.
 */
#include "pdf/content/read/char_proc_parser.h"

#include <algorithm>

namespace PDF {

void CCharProcParser::OnSetCharWidth(double wx, double wy) {
  m_hasMetrics = m_isColored = true;
  m_metrics[0] = wx;
  m_metrics[1] = wy;
}

void CCharProcParser::OnSetCacheDevice(double wx, double wy, double llx, double lly, double urx, double ury) {
  m_hasMetrics = true;
  m_isColored = false;
  const double metrics[] = {wx, wy, llx, lly, urx, ury};
  std::copy(metrics, metrics + 6, m_metrics);
}

bool CCharProcParser::ReadGlyphMetrics() {
  // The loop ends with the first of these; if that is not d0 or d1, m_hasMetrics is still false.
  constexpr int LastTokens[] = {TokEnd, TokInvalid, Op_BI, Op_BT, Op_Do, Op_TJ, Op_Tj, Op_c,
                                Op_d0,  Op_d1,      Op_h,  Op_l,  Op_m,  Op_n,  Op_v,  Op_y};
  CParserContext context(nullptr, nullptr);
  SetContext(&context);
  InitializeState(false);
  while (std::find(std::begin(LastTokens), std::end(LastTokens), ReadOperands()) == std::end(LastTokens)) {
  }
  SetContext(nullptr);
  return m_hasMetrics;
}

}  // namespace PDF
