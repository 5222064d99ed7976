/*
 * Runs glyph procedures to measure them: paths, forms and shown text each add a box, taken through
 * the current matrix, to the box of the glyph. The Type 3 font runs one such computer for each
 * procedure, unites the results and keeps them.
 */
#include "pdf/content/read/char_proc_bbox_computer.h"

#include <utility>

#include "font/pdf/type3_font.h"
#include "pdf/content/read/text.h"
#include "pdf/object/values.h"

namespace PDF {

void CCharProcBBoxComputer::AddBox(BSE::CRect box, bool isStroked) {
  // Added before the matrix, so it scales with the path: a horizontal line at y = 5 of width 2
  // covers 4 to 6.
  const double margin = isStroked ? m_state.lineWidth / 2 : 0;
  box = {box.x1 - margin, box.y1 - margin, box.x2 + margin, box.y2 + margin};
  m_state.matrix.TransformRect(box);
  if (!box.IsEmpty()) m_glyphBox = m_glyphBox.Union(box);
}

void CCharProcBBoxComputer::AddPath(bool isStroked) {
  if (m_path.IsEmpty()) return;
  BSE::CRect box;
  m_path.GetBoundingBox(box, nullptr);
  AddBox(box, isStroked);
  m_path.ClearVertices();
}

void CCharProcBBoxComputer::OnForm(const char* name) {
  // The form is not interpreted; its stated box stands for its content.
  const CObjectPtr form = m_context->resources.GetXObject(name);
  BSE::CRect box = GetRect(form["BBox"]);
  GetMatrix(form["Matrix"]).TransformRect(box);
  AddBox(box, false);
}

void CCharProcBBoxComputer::OnShowString(const COperand& string) {
  if (!m_state.font || !string.IsString()) return CContentParser::OnShowString(string);
  const BSE::CMatrix matrix = std::exchange(m_state.matrix, {});  // for the run to be measured in user space
  CText run(m_state);
  // AddBox applies the matrix itself, so it must be back by then.
  m_state.matrix = matrix;
  run.AddCodes(m_state, string.GetText());
  // Modes 5 and 6 stroke like 1 and 2 and also clip. Invisible text still adds its box, without a
  // margin.
  const int painting = m_state.textRenderingMode % 4;
  AddBox(run.GetBBox(), painting == 1 || painting == 2);
}

// A glyph that shows text in its own font sees the stated box meanwhile.
bool CType3Font::GetFontBBox(BSE::CRect& box) const {
  if (!m_box) {
    // Being set already, it also stops a nested call from starting the loop again.
    m_box = GetRect(Get("FontBBox"));
    BSE::CRect all;
    const PDF::CObjectPtr procedures = Get("CharProcs");
    for (int i = procedures->GetBegin(); i != procedures->GetEnd(); i = procedures->GetNext(i)) {
      const CStreamPtr content = GetCharProc(procedures->GetKey(i));
      if (!content) continue;
      CParserContext context(m_document, Get("Resources"));
      CCharProcBBoxComputer computer(m_document, content);
      computer.Parse(&context, false);
      all = all.Union(computer.GetGlyphBox());
    }
    m_box = all;
  }
  box = *m_box;
  return !box.IsEmpty();
}

}  // namespace PDF
