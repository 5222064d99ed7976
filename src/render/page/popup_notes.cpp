/*
 * Draws a popup note as a half-transparent window with a title bar, text and frame, and a line to
 * the annotation it belongs to. Paint derives the text and frame colours from the note's colour,
 * then draws the window in a turned coordinate system and the line in the unturned one. Everything
 * goes through the renderer's PaintPath and ShowText. ShowLine takes its colour from m_textColor,
 * so Paint has to set that before any text is drawn.
 */
#include "render/page/popup_notes.h"

#include <cmath>
#include <cstdio>
#include <string>
#include <tuple>

#include "bse/path.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "interactive/annotations/markup_annotation.h"
#include "interactive/appearance/device_color.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/operand.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr double TitleAlpha = 234 / 255.0, BodyAlpha = 224 / 255.0;
constexpr double LineHeight = 12, FontSize = 10, TitleHeight = 2 * LineHeight, Margin = 2, FrameWidth = 2;
// Grays of a note's colour: on darker ones the text is white, around lighter ones the frame is gray.
constexpr double DarkNote = 0.2, LightNote = 0.9, FrameGray = 224 / 255.0;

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
  // Starts with the first pair and replaces it only by a strictly shorter one. For {100, 300} and
  // {320, 340} the distance falls from 220 to 20, with 300 and 320 as the ends. Ranges that
  // overlap still give two borders, not a common point.
  fromA = a[0];
  fromB = b[0];
  for (double x : a)
    for (double y : b)
      if (std::fabs(x - y) < std::fabs(fromA - fromB)) std::tie(fromA, fromB) = std::pair(x, y);
}

// Yellow stands in when there is no note or its colour is not a device colour. Paint and HasColor
// both ask here, so they judge the same colour.
DOC::CColor GetNoteColor(const CMarkupAnnotation* note) {
  const DOC::CColor color = note ? note->GetColor() : DOC::CColor();
  return IsDeviceColor(color) ? color : DOC::CColor{1, 1, 0};
}

CTextString GetAuthorLine(const CMarkupAnnotation& note) {
  CTextString line = note.GetTitle();
  // Without a modification date the line is the title alone.
  if (const BSE::CDate date = note.GetModDate(); date.IsSet()) {
    char text[40];
    std::snprintf(text, sizeof(text), "    %04d-%02d-%02d %02d:%02d", date.year, date.month, date.day, date.hour,
                  date.minute);
    line.Append(text);
  }
  return line;
}

}  // namespace

// The number of components alone selects the space, so a colour must be a device colour by the
// time it gets here.
CColorSpace* CPopupNotePainter::GetColorSpace(const DOC::CColor& color) const {
  return m_renderer.GetDocument().GetDeviceColorSpace(color.GetCount());
}

// Width and height may be negative: PaintWindow passes the upper edge and a negative height to
// fill downwards.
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
  stroke.alpha = BodyAlpha;
  PDFDOC::CLineParameters line;
  line.width = width;
  CResources none;
  m_renderer.PaintPath(none, path, {}, false, stroke, 1, -1, line, false, false, {});
}

// The point x, y is where the text matrix puts the start of the line. Nothing is drawn if the font
// or its encoding is unavailable, or if no character of the text can be encoded.
void CPopupNotePainter::ShowLine(const CTextString& text, const char16_t* font, double x, double y) {
  PDFDOC::CTextParameters parameters;
  parameters.font = m_renderer.GetDocument().GetDocument()->CreateStandardFont(font, "WinAnsiEncoding");
  if (!parameters.font || !parameters.font->GetEncoding()) return;
  parameters.fontSize = FontSize;
  const std::string bytes = Encode(text.GetUnicode(), *parameters.font->GetEncoding());
  if (bytes.empty()) return;
  COperand element;
  element.kind = TokString;
  element.length = static_cast<uint32_t>(bytes.size());
  // The operand only points into the string, so bytes must live until ShowText has returned.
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

// A title bar of two lines in the note's colour, and its text below.
void CPopupNotePainter::PaintWindow(const BSE::CRect& rect, const CMarkupAnnotation* note, const DOC::CColor& color) {
  // Heights are measured down from the top edge. With the top at 700 and a height of 100, the
  // title bar covers 700 to 676 and the body 676 to 600; the lines of text start at 690, 679 and
  // 667.
  const double left = rect.x1, top = rect.y2;
  FillRect(left, top, rect.GetWidth(), -TitleHeight, color, TitleAlpha);
  if (note) {
    ShowLine(note->GetSubject(), u"Times-Bold", left + Margin, top - LineHeight + 2);
    ShowLine(GetAuthorLine(*note), u"Times-Roman", left + Margin, top - TitleHeight + 3);
  }
  FillRect(left, top - TitleHeight, rect.GetWidth(), TitleHeight - rect.GetHeight(), GetWhiteLike(color), BodyAlpha);
  if (note) ShowLine(note->GetContents(), u"Times-Roman", left + Margin, top - TitleHeight - LineHeight + 3);
}

// A single component is gray by nature, and three equal ones are gray too. A popup without a note
// counts as coloured because of the yellow default.
bool CPopupNotePainter::HasColor(const CPopupAnnotation* popup) {
  const DOC::CColor color = GetNoteColor(popup->GetParent());
  return color.GetCount() > 1 && (color[0] != color[1] || color[0] != color[2]);
}

void CPopupNotePainter::Paint(const CPopupAnnotation& popup) {
  const BSE::CObjectPtr<CMarkupAnnotation> note = popup.GetParent();
  const DOC::CColor color = GetNoteColor(note);
  // The starting value lies between DarkNote and LightNote, which stands for black text and a
  // frame in the note's own colour.
  double gray = 0.5;
  GetColorSpace(color)->ToGray(color.GetComponents(), &gray);
  m_textColor = DOC::CColor{gray > DarkNote ? 0.0 : 1.0};
  const DOC::CColor frameColor = gray > LightNote ? DOC::CColor{FrameGray, FrameGray, FrameGray} : color;

  // The window hangs down from its upper left corner, about which it is turned.
  const BSE::CRect rect = popup.GetRect();
  BSE::CMatrix matrix(1, 0, 0, 1, rect.x1, rect.y2);
  // Brings the corner to the origin, turns there and moves back, so a rotation of 0 leaves the
  // identity.
  matrix.RotateDegrees(m_rotation).Translate(-rect.x1, -rect.y2);
  BSE::CPath frame;
  frame.AddRect(rect.x1, rect.y2, rect.GetWidth(), -rect.GetHeight());

  m_renderer.SaveGraphicsState();
  m_renderer.ConcatMatrix(matrix);
  PaintWindow(rect, note, color);
  // The frame comes after the fills, as its inner half lies over them.
  StrokePath(frame, frameColor, FrameWidth);
  m_renderer.RestoreGraphicsState();
  // The parent's rectangle is not turned with the window, so the line is drawn after the matrix
  // has been restored. Connect gets the matrix to work out where the window ended up.
  if (note) Connect(rect, matrix, note->GetRect(), frameColor);
}

// A line from the window to the annotation that it belongs to.
void CPopupNotePainter::Connect(const BSE::CRect& note, const BSE::CMatrix& noteMatrix, const BSE::CRect& parent,
                                const DOC::CColor& color) {
  // A copy, since TransformRect changes its argument.
  BSE::CRect window = note;
  noteMatrix.TransformRect(window);
  BSE::CPoint from, to;
  // Each axis is settled on its own, so the line runs from a corner of the window's rectangle to a
  // corner of the annotation's, never from the middle of a side.
  FindNearest({window.x1, window.x2}, {parent.x1, parent.x2}, from.x, to.x);
  FindNearest({window.y1, window.y2}, {parent.y1, parent.y2}, from.y, to.y);
  BSE::CPath line;
  line.MoveTo(from.x, from.y);
  line.LineTo(to.x, to.y);
  StrokePath(line, color, 1);
}

}  // namespace PDF
