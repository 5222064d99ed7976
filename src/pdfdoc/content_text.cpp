// The interpreter's operators for text.
#include "font/font.h"
#include "pdf/content/text_advance.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/content_stream_parser.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {

// Neither this nor EndText looks at m_inText first. Two Tj in a row call the painter's BeginText
// twice, and a path painted outside text calls its EndText, so a painter has to accept repeated
// calls.
void CContentStreamParser::BeginText() {
  m_inText = true;
  m_painter->BeginText(m_state.GetTextKnockout());
}

void CContentStreamParser::EndText() {
  m_inText = false;
  m_painter->EndText();
}

int CContentStreamParser::SetTextParameter(int op) {
  if (GetOperandCount() < 1) return Fail(0x80410503);
  const double value = GetOperand(1).real;
  switch (op) {
    case PDF::kOpTc:
      m_state.SetCharSpacing(value);
      break;
    case PDF::kOpTw:
      m_state.SetWordSpacing(value);
      break;
    case PDF::kOpTz:
      // The operand is a percentage, the state holds a factor: 50 becomes 0.5.
      m_state.SetHorizontalScaling(value / 100);
      break;
    case PDF::kOpTL:
      m_state.SetLeading(value);
      break;
    case PDF::kOpTs:
      m_state.SetTextRise(value);
      break;
    default: {
      const int64_t mode = GetOperand(1).GetInteger();
      if (mode < 0 || mode > 7) return FailWithValue(value);
      m_state.SetRenderMode(static_cast<int>(mode));
    }
  }
  return 1;
}

// The size is the last operand and the name the one before it. The font is looked up in the
// resources, then, if the name is not empty, in the default resources of the form, and at last the
// document's default font is taken. If even that is missing, the old font and size stay.
int CContentStreamParser::SetFont() {
  if (GetOperandCount() < 2) return Fail(0x80410503);
  const PDF::COperand& name = GetOperand(2);
  if (!name.IsName()) return Fail(0x80410507);
  PDF::CFont* font = m_resources.GetFont(m_document, name.text);
  if (!font && name.length > 0)
    if (PDF::CObjectPtr entry = m_document->GetCatalog()["AcroForm"]["DR"]["Font"][name.text])
      font = PDF::CFont::Create(m_document, entry);
  if (!font) font = m_document->GetDefaultFont();
  if (font) m_state.SetFont(font, GetOperand(1).real);
  return 2;
}

// Moves from the start of the current line, not from the end of the text shown. With an unscaled
// matrix and a line begun at (72, 700), "0 -14 Td" leads to (72, 686) however much text was shown.
void CContentStreamParser::MoveLine(double x, double y) {
  m_textLineMatrix.Translate(x, y);
  m_textMatrix = m_textLineMatrix;
}

int CContentStreamParser::MoveText(int op) {
  if (op == PDF::kOpTStar) {
    MoveLine(0, -m_state.GetLeading());
    return 0;
  }
  const int count = op == PDF::kOpTm ? 6 : 2;
  BSE::CMatrix values;
  // The numbers go straight into the matrix from its member a on, which relies on the members
  // lying in order. For Td and TD, a and b then hold the x and y of the move.
  if (!GetNumbers(&values.a, count)) return Fail(0x80410503);
  if (op == PDF::kOpTm) {
    m_textMatrix = m_textLineMatrix = values;
  } else {
    // TD also sets the leading: after "0 -14 TD" it is 14, and a later T* moves down by 14 again.
    if (op == PDF::kOpTD) m_state.SetLeading(-values.b);
    MoveLine(values.a, values.b);
  }
  return count;
}

int CContentStreamParser::ShowText(int op) {
  const int count = GetOperandCount();
  if (count < (op == PDF::kOpNextLineShowSpaced ? 3 : 1)) return Fail(0x80410503);
  const PDF::COperand& top = GetOperand(1);
  if (op == PDF::kOpTJ) {
    // The closing bracket holds the number of entries the array takes up, both brackets included.
    // For "[(A) -120 (B)] TJ" that is 5, so there are 3 elements, and the first is operand 4. The
    // others follow it in memory.
    if (top.kind != PDF::kTokenArrayEnd || top.integer > count) return Fail(0x80410508);
    const int elements = static_cast<int>(top.integer) - 2;
    if (elements > 0) Show(&GetOperand(elements + 1), elements);
    return 1;
  }
  // The string is checked before the spacing or the line changes, so a failing operator leaves
  // both as they were.
  if (!top.IsString()) return Fail(0x80410506);
  if (op == PDF::kOpNextLineShowSpaced) {
    m_state.SetWordSpacing(GetOperand(3).real);
    m_state.SetCharSpacing(GetOperand(2).real);
  }
  if (op != PDF::kOpTj) MoveLine(0, -m_state.GetLeading());
  Show(&top, 1);
  return op == PDF::kOpNextLineShowSpaced ? 3 : 1;
}

void CContentStreamParser::Show(const PDF::COperand* elements, int count) {
  if (!IsVisible() || !m_state.HasUsableFont()) return;
  const CTextParameters& text = m_state.GetText();
  const int mode = m_state.GetRenderMode();
  const bool type3 = text.font->GetFontType() == -1;
  // Modes 0 to 3 mean fill, stroke, both and neither; 4 to 7 are the same with clipping added.
  // Mode 6, for instance, sets all three flags.
  bool fill = mode == 0 || mode == 2 || mode == 4 || mode == 6;
  bool stroke = mode == 1 || mode == 2 || mode == 5 || mode == 6;
  bool clip = mode >= 4;
  if (type3) {
    // Glyph procedures paint as they like; only invisible text stays away.
    fill = mode != 3 && !(mode == 7 && m_document->GetVersion().GetCode() >= 0x2000);
    stroke = clip = false;
  }
  const CGraphicsState* state = &m_state;
  // Without the option the painter gets the current state, with everything in it marked as used.
  // With it, Type 3 text gets a default state, made on first need and kept for later calls.
  if (!(m_options & kFreshTextState)) {
    m_state.MarkAllUsed();
  } else if (type3) {
    if (!m_freshState) m_freshState = std::make_unique<CGraphicsState>(m_document);
    state = m_freshState.get();
  }
  const CPaintParameters &fillPaint = GetPaint(false, fill), &strokePaint = GetPaint(true, stroke);
  m_painter->ShowText(m_resources, *state, elements, count, m_textMatrix, m_state.GetFlatness(),
                      GetSmoothness(fillPaint, strokePaint), text, fillPaint, strokePaint, GetLine(stroke), clip,
                      m_state.GetRendering());
  const PDF::CTextSpacing spacing = {text.fontSize, text.charSpacing, text.wordSpacing, text.horizontalScaling};
  // This comes after painting because the painter needs the position where the text starts. The
  // line matrix stays, so that the next line still begins below this one.
  PDF::AdvanceText(m_textMatrix, *text.font, spacing, elements, count);
}

}  // namespace PDFDOC
