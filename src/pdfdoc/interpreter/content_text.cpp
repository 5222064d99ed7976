// The interpreter's operators for text.
#include <utility>

#include "font/pdf/font.h"
#include "pdf/content/read/text_advance.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {
namespace {

// Of a text rendering mode: the lower two bits say what is painted, the third whether the text clips.
constexpr int FillMode = 0, StrokeMode = 1, FillAndStrokeMode = 2, InvisibleMode = 3, PaintingBits = 3, ClipBit = 4;

}  // namespace

// A stray "ET" does nothing.
int CContentStreamParser::DelimitText(int op) {
  // "BT" starts both matrices anew even inside an open text object.
  if (op == PDF::Op_BT || m_inText) m_textMatrix = m_textLineMatrix = BSE::CMatrix();
  if (op == PDF::Op_BT)
    BeginText();
  else
    EndText();
  return 0;
}

void CContentStreamParser::BeginText() {
  // The exchange passes on only the change from outside to inside, so a second "BT" does not reach
  // the painter. With the same test in EndText, the painter's two calls alternate however the
  // content nests them.
  if (!std::exchange(m_inText, true)) m_painter->BeginText(m_state.GetTextKnockout());
}

void CContentStreamParser::EndText() {
  if (std::exchange(m_inText, false)) m_painter->EndText();
}

int CContentStreamParser::SetTextParameter(int op) {
  if (GetOperandCount() < 1) return Fail(PDF::WrongOperandCount);
  // Operands count back from the operator: in "/F1 12 Tf" the size is operand 1 and the name
  // operand 2.
  const double value = GetOperand(1).real;
  switch (op) {
    case PDF::Op_Tc:
      m_state.SetCharSpacing(value);
      break;
    case PDF::Op_Tw:
      m_state.SetWordSpacing(value);
      break;
    case PDF::Op_Tz:
      m_state.SetHorizontalScaling(value / 100);
      break;
    case PDF::Op_TL:
      m_state.SetLeading(value);
      break;
    case PDF::Op_Ts:
      m_state.SetTextRise(value);
      break;
    default: {
      // Checked as a 64-bit number before the cast, so that a large value cannot shrink into a
      // valid mode. A refused mode leaves the state as it was.
      const int64_t mode = GetOperand(1).GetInteger();
      if (!PDF::IsTextRenderingMode(mode)) return FailWithValue(value);
      m_state.SetRenderMode(static_cast<int>(mode));
    }
  }
  return 1;
}

int CContentStreamParser::SetFont() {
  if (GetOperandCount() < 2) return Fail(PDF::WrongOperandCount);
  const PDF::COperand& name = GetOperand(2);
  if (!name.IsName()) return Fail(PDF::NameExpected);
  PDF::CFont* font = m_resources.GetFont(m_document, name.text);
  // A name that the resources don't have is tried in the interactive form's default resources,
  // then replaced by the document's default font. If that is missing too, the former font and size
  // both stay.
  if (!font && name.length > 0)
    if (PDF::CObjectPtr entry = m_document->GetCatalog()["AcroForm"]["DR"]["Font"][name.text])
      font = PDF::CFont::Create(m_document, entry);
  if (!font) font = m_document->GetDefaultFont();
  if (font) m_state.SetFont(font, GetOperand(1).real);
  return 2;
}

void CContentStreamParser::MoveLine(double x, double y) {
  // The step goes from the start of the line, not from the end of the text shown, since Show
  // advances only m_textMatrix.
  m_textLineMatrix.Translate(x, y);
  m_textMatrix = m_textLineMatrix;
}

int CContentStreamParser::MoveText(int op) {
  if (op == PDF::Op_TStar) {
    MoveLine(0, -m_state.GetLeading());
    return 0;
  }
  const int count = op == PDF::Op_Tm ? 6 : 2;
  double v[6];
  if (!GetNumbers(v, count)) return Fail(PDF::WrongOperandCount);
  if (op == PDF::Op_Tm) {
    m_textMatrix = m_textLineMatrix = {v[0], v[1], v[2], v[3], v[4], v[5]};
  } else {
    // "0 -14 TD" sets the leading to 14 and moves by (0, -14); a "T*" after it moves by (0, -14)
    // again.
    if (op == PDF::Op_TD) m_state.SetLeading(-v[1]);
    MoveLine(v[0], v[1]);
  }
  return count;
}

int CContentStreamParser::ShowText(int op) {
  const int count = GetOperandCount();
  if (count < (op == PDF::Op_DoubleQuote ? 3 : 1)) return Fail(PDF::WrongOperandCount);
  const PDF::COperand& top = GetOperand(1);
  if (op == PDF::Op_TJ) {
    const auto elements = GetArray(1);
    if (!elements) return Fail(PDF::ArrayExpected);
    if (!elements->empty()) Show(elements->data(), static_cast<int>(elements->size()));
    return 1;
  }
  // Tested before the spacings and the line change, so an operand of the wrong type changes
  // neither.
  if (!top.IsString()) return Fail(PDF::StringExpected);
  if (op == PDF::Op_DoubleQuote) {
    m_state.SetWordSpacing(GetOperand(3).real);
    m_state.SetCharSpacing(GetOperand(2).real);
  }
  if (op != PDF::Op_Tj) MoveLine(0, -m_state.GetLeading());
  Show(&top, 1);
  return op == PDF::Op_DoubleQuote ? 3 : 1;
}

// Hidden text takes its room too: what follows it stands where it does when the layer is shown.
void CContentStreamParser::Show(const PDF::COperand* elements, int count) {
  // The font is dereferenced below, so text without a usable one is neither painted nor advanced
  // over.
  if (!m_state.HasUsableFont()) return;
  // Painting comes first because the painter needs the matrix where the text starts, which
  // AdvanceText then moves on.
  if (IsVisible()) PaintText(elements, count);
  const CTextParameters& text = m_state.GetText();
  PDF::AdvanceText(m_textMatrix, *text.font,
                   {text.fontSize, text.charSpacing, text.wordSpacing, text.horizontalScaling}, elements, count);
}

void CContentStreamParser::PaintText(const PDF::COperand* elements, int count) {
  const CTextParameters& text = m_state.GetText();
  // Mode 6 gives painting 2, fill and stroke, with the clip bit set; mode 7 gives 3, so it only
  // clips.
  const int mode = m_state.GetRenderMode(), painting = mode & PaintingBits;
  const bool type3 = text.font->GetFontType() == PDF::CFont::Type3;
  bool fill = painting == FillMode || painting == FillAndStrokeMode;
  bool stroke = painting == StrokeMode || painting == FillAndStrokeMode;
  bool clip = mode & ClipBit;
  if (type3) {
    // Glyph procedures paint as they like; only invisible text stays away.
    fill = painting != InvisibleMode || (clip && !m_document->IsPdf20());
    stroke = clip = false;
  }
  const CGraphicsState* state = &m_state;
  // Without FreshTextState the painter gets the content's own state, and everything in it counts
  // as used, since glyph procedures could read any of it. With the option, Type 3 glyphs start
  // from a default record, made at first need and kept.
  if (!(m_options & FreshTextState)) {
    m_state.MarkAllUsed();
  } else if (type3) {
    if (!m_freshState) m_freshState = std::make_unique<CGraphicsState>(m_document);
    state = m_freshState.get();
  }
  const CPaintParameters &fillPaint = GetPaint(false, fill), &strokePaint = GetPaint(true, stroke);
  m_painter->ShowText(m_resources, *state, elements, count, m_textMatrix, m_state.GetFlatness(),
                      GetSmoothness(fillPaint, strokePaint), text, fillPaint, strokePaint, GetLine(stroke), clip,
                      m_state.GetRendering());
}

}  // namespace PDFDOC
