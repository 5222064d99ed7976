#include "render/page/bbox_computer.h"

#include <algorithm>
#include <cmath>

#include "bse/limits.h"
#include "bse/path.h"
#include "pdf/document/resources.h"
#include "pdf/object/values.h"
#include "pdfdoc/content_stream_parser.h"
#include "render/page/renderer_document.h"
#include "render/page/text_layout.h"

namespace PDF {

bool CBBoxComputer::Measure(BSE::IStream* content, const CObjectPtr& resources, bool colored) {
  BSE::CNesting level(m_document.GetNesting());
  if (!level || !BSE::IsValidStream(content)) return false;
  CResources names(resources);
  PDFDOC::CContentStreamParser parser(m_document.GetDocument(), content, names, nullptr, colored);
  parser.ParseContent(*this, 0);
  return !m_isUnlimited;
}

void CBBoxComputer::RestoreGraphicsState() {
  if (m_saved.empty()) return;
  m_matrix = m_saved.back();
  m_saved.pop_back();
}

void CBBoxComputer::Add(BSE::CRect box, const BSE::CMatrix& matrix) {
  matrix.TransformRect(box);
  m_box = m_isEmpty ? box
                    : BSE::CRect(std::min(m_box.x1, box.x1), std::min(m_box.y1, box.y1), std::max(m_box.x2, box.x2),
                                 std::max(m_box.y2, box.y2));
  m_isEmpty = false;
}

void CBBoxComputer::AddForm(const CObjectPtr& form) {
  BSE::CMatrix matrix = m_matrix;
  Add(GetRect(form["BBox"]), matrix.Concat(GetMatrix(form["Matrix"])));
}

void CBBoxComputer::PaintPath(CResources&, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill, bool,
                              const PDFDOC::CPaintParameters& stroke, double, double,
                              const PDFDOC::CLineParameters& line, bool, bool, const PDFDOC::CRenderingParameters&) {
  if ((!fill.colorSpace && !stroke.colorSpace) || path.IsEmpty()) return;
  BSE::CRect box;
  path.GetBoundingBox(box, 0, -1);
  double reach = 0;
  if (stroke.colorSpace) reach = line.width * (line.join == 0 ? std::max(1.0, line.miterLimit) : 1);
  Add(BSE::CRect(box.x1 - reach, box.y1 - reach, box.x2 + reach, box.y2 + reach), m_matrix);
}

void CBBoxComputer::ShowText(CResources&, const PDFDOC::CGraphicsState&, const COperand* elements, int count,
                             const BSE::CMatrix& textMatrix, double, double, const PDFDOC::CTextParameters& text,
                             const PDFDOC::CPaintParameters&, const PDFDOC::CPaintParameters&,
                             const PDFDOC::CLineParameters&, bool, const PDFDOC::CRenderingParameters&) {
  if (!text.font || text.horizontalScaling == 0) return;
  m_hasText = true;
  CTextLayout layout(text);
  layout.Walk(elements, count, [](unsigned, double, double) {});
  // An em to each side holds the glyphs of all fonts but the strangest.
  const double em = std::fabs(text.fontSize);
  const BSE::CRect box(std::min(layout.GetX(), 0.0) - em, std::min(layout.GetY(), 0.0) - em + text.rise,
                       std::max(layout.GetX(), 0.0) + em, std::max(layout.GetY(), 0.0) + em + text.rise);
  BSE::CMatrix matrix = m_matrix;
  Add(box, matrix.Concat(textMatrix));
}

}  // namespace PDF
