/*
 * Adds up the area that content would paint. Measure runs a parser that calls back as it meets
 * operators; the callbacks take the extent of a path, image, form or text, bring it through the
 * current matrix and widen m_box. Saving and restoring concern just the matrix, the one part of
 * the graphics state kept here. Results are not cleared between calls, so a separate measurement
 * needs a new object.
 */
#include "render/page/bbox_computer.h"

#include <algorithm>
#include <cmath>

#include "bse/path.h"
#include "font/pdf/font.h"
#include "pdf/document/resources.h"
#include "pdf/object/values.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "render/page/renderer_document.h"
#include "render/page/stroke_reach.h"
#include "render/text/text_run.h"

namespace PDF {

namespace {

// The box around two others, which count even when they have no area.
BSE::CRect Span(const BSE::CRect& a, const BSE::CRect& b) {
  return BSE::CRect(std::min(a.x1, b.x1), std::min(a.y1, b.y1), std::max(a.x2, b.x2), std::max(a.y2, b.y2));
}

}  // namespace

bool CBBoxComputer::Measure(BSE::IStream* content, const CObjectPtr& resources, bool colored) {
  if (!BSE::IsValidStream(content)) return false;
  CResources names(resources);
  PDFDOC::CContentStreamParser parser(m_document.GetDocument(), content, names, nullptr, colored);
  parser.ParseContent(*this, 0);
  return !m_isUnlimited;
}

void CBBoxComputer::RestoreGraphicsState() {
  // A restore without a save changes nothing.
  if (m_saved.empty()) return;
  m_matrix = m_saved.back();
  m_saved.pop_back();
}

void CBBoxComputer::Add(BSE::CRect box, const BSE::CMatrix& matrix) {
  matrix.TransformRect(box);
  // The first box replaces m_box, or else its starting value would count as painted area.
  m_box = m_isEmpty ? box : Span(m_box, box);
  m_isEmpty = false;
}

void CBBoxComputer::AddForm(const CObjectPtr& form) {
  // A copy, because Concat changes the matrix it is called on and later content needs m_matrix as
  // it was.
  BSE::CMatrix matrix = m_matrix;
  Add(GetRect(form["BBox"]), matrix.Concat(GetMatrix(form["Matrix"])));
}

void CBBoxComputer::PaintPath(CResources&, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill, bool,
                              const PDFDOC::CPaintParameters& stroke, double, double,
                              const PDFDOC::CLineParameters& line, bool, bool, const PDFDOC::CRenderingParameters&) {
  if ((!fill.colorSpace && !stroke.colorSpace) || path.IsEmpty()) return;
  BSE::CRect box;
  path.GetBoundingBox(box, nullptr);
  // The reach is added before the transformation, so that the line width is scaled along with the
  // path.
  Add(Grow(box, stroke.colorSpace ? GetStrokeReach(line, line.width) : 0), m_matrix);
}

void CBBoxComputer::ShowText(CResources&, const PDFDOC::CGraphicsState&, const COperand* elements, int count,
                             const BSE::CMatrix& textMatrix, double, double, const PDFDOC::CTextParameters& text,
                             const PDFDOC::CPaintParameters&, const PDFDOC::CPaintParameters&,
                             const PDFDOC::CLineParameters&, bool, const PDFDOC::CRenderingParameters&) {
  if (!text.font || text.horizontalScaling == 0) return;
  m_hasText = true;
  if (text.font->GetFontType() == CFont::Type3) m_isUnlimited = true;  // such glyphs have any size
  CTextLayout layout = MakeLayout(text);
  BSE::CRect line;
  layout.Walk(elements, count, [&](unsigned, double x, double y) { line = Span(line, BSE::CRect(x, y, x, y)); });
  line = Span(line, BSE::CRect(0, 0, layout.GetX(), layout.GetY()));
  // An em to each side holds the glyphs of all fonts but the strangest.
  const double em = std::fabs(text.fontSize) * std::max(1.0, std::fabs(text.horizontalScaling));
  // Font size 12 gives an em of 12 at half width and 24 at double width. The rise is applied
  // inside textMatrix, so it is scaled and turned with the text.
  Add(Grow(line, em), BSE::CMatrix(m_matrix).Concat(textMatrix).Translate(0, text.rise));
}

}  // namespace PDF
