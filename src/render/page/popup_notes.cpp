#include "render/page/popup_notes.h"

#include <cmath>
#include <cstdio>
#include <string>

#include "bse/path.h"
#include "font/encoding/encoding.h"
#include "font/font.h"
#include "interactive/annotations/markup_annotation.h"
#include "pdf/color/color_space.h"
#include "pdf/content/operand.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr double kTitleAlpha = 234 / 255.0, kBodyAlpha = 224 / 255.0;
constexpr double kLineHeight = 12, FontSize = 10;

// The bytes of a text in an encoding, without the characters that it lacks.
std::string Encode(const BSE::WChar* text, const CEncoding& encoding) {
  std::string bytes;
  for (; text && *text; ++text) {
    const uint32_t code = encoding.GetCode(*text);
    if (code < 256) bytes += static_cast<char>(code);
  }
  return bytes;
}

// The ends of the shortest way from one range to the other, taken from their borders.
void FindNearest(const double (&a)[2], const double (&b)[2], double& fromA, double& fromB) {
  fromA = a[0];
  fromB = b[0];
  for (double x : a)
    for (double y : b)
      if (std::fabs(x - y) < std::fabs(fromA - fromB)) fromA = x, fromB = y;
}

}  // namespace

CColorSpace* CPopupNotePainter::GetColorSpace(const DOC::CColor& color) const {
  return m_renderer.GetDocument().GetDeviceColorSpace(color.GetCount());
}

void CPopupNotePainter::FillRect(double x, double y, double width, double height, const DOC::CColor& color,
                                 double alpha) {
  BSE::CPath path;
  path.AddRect(x, y, width, height);
  PDFDOC::CPaintParameters fill;
  fill.colorSpace = GetColorSpace(color);
  fill.color = color;
  fill.alpha = alpha;
  CResources none;
  m_renderer.PaintPath(none, path, fill, false, {}, 1, -1, {}, false, false, {});
}

void CPopupNotePainter::StrokePath(const BSE::CPath& path, const DOC::CColor& color, double width) {
  PDFDOC::CPaintParameters stroke;
  stroke.colorSpace = GetColorSpace(color);
  stroke.color = color;
  stroke.alpha = kBodyAlpha;
  PDFDOC::CLineParameters line;
  line.width = width;
  CResources none;
  m_renderer.PaintPath(none, path, {}, false, stroke, 1, -1, line, false, false, {});
}

void CPopupNotePainter::ShowLine(const CTextString& text, const char16_t* font, double x, double y) {
  PDFDOC::CTextParameters parameters;
  parameters.font = m_renderer.GetDocument().GetDocument()->CreateStandardFont(
      reinterpret_cast<const BSE::WChar*>(font), "WinAnsiEncoding");
  if (!parameters.font || !parameters.font->GetEncoding()) return;
  parameters.fontSize = FontSize;
  const std::string bytes = Encode(text.GetUnicode(), *parameters.font->GetEncoding());
  if (bytes.empty()) return;
  COperand element;
  element.kind = TokenString;
  element.length = static_cast<uint32_t>(bytes.size());
  element.text = bytes.c_str();
  PDFDOC::CPaintParameters fill;
  fill.colorSpace = GetColorSpace(m_textColor);
  fill.color = m_textColor;
  CResources none;
  m_renderer.BeginText(true);
  m_renderer.ShowText(none, PDFDOC::CGraphicsState(), &element, 1, BSE::CMatrix(1, 0, 0, 1, x, y), 1, -1, parameters,
                      fill, {}, {}, false, {});
  m_renderer.EndText();
}

void CPopupNotePainter::Paint(const CPopupAnnotation& popup) {
  BSE::CObjectPtr<CMarkupAnnotation> parent = popup.GetParent();
  DOC::CColor color = parent ? parent->GetColor() : DOC::CColor();
  CColorSpace* colorSpace = GetColorSpace(color);
  if (!colorSpace) {
    color = DOC::CColor{1, 1, 0};
    colorSpace = GetColorSpace(color);
  }
  double gray = 0.5;
  colorSpace->ToGray(color.GetComponents(), &gray);
  m_textColor = DOC::CColor{gray > 0.2 ? 0.0 : 1.0};

  // The window hangs down from its upper left corner, about which it is turned.
  const BSE::CRect rect = popup.GetRect();
  const double left = rect.x1, top = rect.y2, width = rect.GetWidth(), height = -rect.GetHeight();
  BSE::CMatrix matrix(1, 0, 0, 1, left, top);
  matrix.RotateDegrees(m_rotation).Translate(-left, -top);

  m_renderer.SaveGraphicsState();
  m_renderer.ConcatMatrix(matrix);
  FillRect(left, top, width, -2 * kLineHeight, color, kTitleAlpha);
  if (parent) {
    ShowLine(parent->GetSubject(), u"Times-Bold", left + 2, top - kLineHeight + 2);
    CTextString author = parent->GetTitle();
    if (const BSE::CDate date = parent->GetModDate(); date.IsSet()) {
      char text[40];
      std::snprintf(text, sizeof(text), "    %04d-%02d-%02d %02d:%02d", date.year, date.month, date.day, date.hour,
                    date.minute);
      author.Append(text);
    }
    ShowLine(author, u"Times-Roman", left + 2, top - 2 * kLineHeight + 3);
  }
  DOC::CColor white;
  white.SetCount(color.GetCount());
  for (int i = 0; i < white.GetCount(); ++i) white.Set(i, color.GetCount() == 4 ? 0 : 1);
  FillRect(left, top - 2 * kLineHeight, width, height + 2 * kLineHeight, white, kBodyAlpha);
  if (parent) ShowLine(parent->GetContents(), u"Times-Roman", left + 2, top - 3 * kLineHeight + 3);
  const DOC::CColor frame = gray > 0.9 ? DOC::CColor{224 / 255.0, 224 / 255.0, 224 / 255.0} : color;
  BSE::CPath border;
  border.AddRect(left, top, width, height);
  StrokePath(border, frame, 2);
  m_renderer.RestoreGraphicsState();
  if (parent) Connect(rect, matrix, parent->GetRect(), frame);
}

// A line from the window to the annotation that it belongs to.
void CPopupNotePainter::Connect(const BSE::CRect& note, const BSE::CMatrix& noteMatrix, const BSE::CRect& parent,
                                const DOC::CColor& color) {
  BSE::CRect window = note;
  noteMatrix.TransformRect(window);
  BSE::CPoint from, to;
  FindNearest({window.x1, window.x2}, {parent.x1, parent.x2}, from.x, to.x);
  FindNearest({window.y1, window.y2}, {parent.y1, parent.y2}, from.y, to.y);
  BSE::CPath line;
  line.MoveTo(from.x, from.y);
  line.LineTo(to.x, to.y);
  StrokePath(line, color, 1);
}

}  // namespace PDF
