// Tells from a glyph procedure of a Type 3 font whether the glyph is a mere shape, how wide it is and what it covers.
#pragma once

#include "bse/geometry.h"
#include "pdf/content/content_parser_base.h"

namespace PDFDOC {

class CCharProcTypeParser : public PDF::CContentParserBase {
public:
  using CContentParserBase::CContentParserBase;

  // False, with nothing changed, when the procedure says nothing of its type (d0 or d1) or is at fault. `strict`: glyphs that
  // may have colours of their own count as coloured only when they use any. The box is that of a shape.
  bool DetermineType(bool& isColored, double& width, BSE::CRect& box, bool strict);

protected:
  int ProcessOperator(int op) override;

private:
  bool m_hasType = false;
  bool m_mayHaveColors = false;
  bool m_usesColors = false;
  double m_width = 0;
  BSE::CRect m_box;
};

}  // namespace PDFDOC
