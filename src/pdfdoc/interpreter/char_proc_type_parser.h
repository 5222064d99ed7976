// Tells what kind of glyph a procedure of a Type 3 font draws: one with colours of its own (d0) or a mere shape that
// takes the colour of the text (d1), and how wide it is.
#pragma once

#include "bse/geometry.h"
#include "pdf/content/read/content_parser_base.h"

namespace PDFDOC {

class CCharProcTypeParser : public PDF::CContentParserBase {
public:
  using CContentParserBase::CContentParserBase;

  // Sets the type and the width, and the box for shapes. False, and nothing changed, when the procedure gives no
  // metrics. `strict`: a d0 glyph only counts as coloured if it also sets a colour, or paints an image, a shading or an
  // XObject.
  bool DetermineType(bool& colored, double& width, BSE::CRect& box, bool strict);

protected:
  int ProcessOperator(int op) override;

private:
  void SkipInlineImage();
  bool IsKnown(bool strict) const { return m_hasMetrics && (!m_isColored || !strict || m_usesColors); }

  bool m_hasMetrics = false;
  bool m_isColored = false;  // the metrics came with d0
  bool m_usesColors = false;
  double m_width = 0.0;
  BSE::CRect m_box;
};

}  // namespace PDFDOC
