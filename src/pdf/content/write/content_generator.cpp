/*
 * Writes the operators of a content stream as text into a buffer over the given stream. It tracks
 * whether a path or a text object is open and ends them where the next operator could not stand
 * inside. Closing and clipping a path are only noted at first, because their form and place depend
 * on the operator that paints it. Failures to copy data are remembered until Close, which must be
 * called to finish the output and learn whether it is complete.
 */
#include "pdf/content/write/content_generator.h"

#include <algorithm>

#include "bse/stream/buffered_stream.h"
#include "bse/text/cstring.h"
#include "doc/color_space.h"
#include "pdf/content/write/graphics_path.h"

namespace PDF {

CContentGenerator::CContentGenerator(BSE::IStream* stream)
    : CGenerator(stream ? new BSE::CBufferedOutputStream(stream) : nullptr, true), m_stream(stream) {}

CContentGenerator::~CContentGenerator() = default;

bool CContentGenerator::Close() {
  if (!m_stream) return false;
  // This still writes, so it has to come before the buffer is finished.
  EndPathAndText();
  const bool isComplete = m_output->Finish() && !m_hasLostData;
  // With the stream gone, a second Close returns false and does nothing else.
  m_output = nullptr;
  m_stream = nullptr;
  return isComplete;
}

// Pieces of syntax.

void CContentGenerator::WriteLine(std::string_view text) {
  WriteText(text);
  WriteByte('\n');
}

void CContentGenerator::WriteNumber(double value, int digits, int decimals) {
  char text[80];
  WriteText(BSE::FormatReal(text, sizeof text, digits, decimals, value));
}

void CContentGenerator::WriteOperator(std::initializer_list<double> operands, std::string_view name) {
  for (double operand : operands) {
    WriteNumber(operand);
    WriteText(" ");
  }
  WriteLine(name);
}

void CContentGenerator::WriteNamedOperator(const char* operand, std::string_view name) {
  if (!operand) return;
  WriteName(operand);
  WriteText(" ");
  WriteLine(name);
}

void CContentGenerator::WriteData(BSE::IStream* data) {
  // The data is copied from its start, wherever it stood. A failure does not stop the writing but
  // makes Close return false.
  if (m_stream && !(data->Rewind() && m_output->CopyFrom(data, BSE::CopyAll))) m_hasLostData = true;
}

// Paths.

void CContentGenerator::WritePendingClose() {
  // The h is held back because s and b close the path themselves. It is written only when the path
  // goes on, or when the painting operator has no closing form.
  if (std::exchange(m_isClosePending, false)) WriteLine("h");
}

void CContentGenerator::BeginSubpath(double x, double y) {
  // Path operators may not stand between BT and ET.
  EndText();
  WritePendingClose();
  m_isPathOpen = true;
  m_currentPoint = m_subpathStart = {x, y};
}

bool CContentGenerator::MoveTo(double x, double y) {
  BeginSubpath(x, y);
  WriteOperator({x, y}, "m");
  return true;
}

bool CContentGenerator::Rectangle(double x, double y, double width, double height) {
  BeginSubpath(x, y);
  WriteOperator({x, y, width, height}, "re");
  return true;
}

bool CContentGenerator::LineTo(double x, double y) {
  if (!m_isPathOpen) return false;
  // After a closing, the line goes on from the start of the subpath, where ClosePath has put the
  // current point.
  WritePendingClose();
  WriteOperator({x, y}, "l");
  m_currentPoint = {x, y};
  return true;
}

bool CContentGenerator::CurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  if (!m_isPathOpen) return false;
  WritePendingClose();
  // A control point that coincides with an end of the curve can be left out. From 0 0, the curve 0
  // 0 5 5 9 0 becomes "5 5 9 0 v"; y does the same for the second control point and the end point.
  if (m_currentPoint == BSE::CPoint{x1, y1})
    WriteOperator({x2, y2, x3, y3}, "v");
  else if (x2 == x3 && y2 == y3)
    WriteOperator({x1, y1, x3, y3}, "y");
  else
    WriteOperator({x1, y1, x2, y2, x3, y3}, "c");
  m_currentPoint = {x3, y3};
  return true;
}

bool CContentGenerator::ClosePath() {
  m_currentPoint = m_subpathStart;
  // The assignment is also the answer: without an open path nothing is noted, and the result is
  // false.
  return m_isClosePending = m_isPathOpen;
}

bool CContentGenerator::Circle(double x, double y, double radius) {
  TraceCircle(*this, x, y, radius);
  return true;
}

bool CContentGenerator::Clip() { return m_isClipPending = m_isPathOpen; }

// `closed` is the operator that also closes the path; null when there is none.
bool CContentGenerator::Paint(const char* open, const char* closed) {
  // Without an open path nothing is written, so EndPath may be called at any time.
  if (!std::exchange(m_isPathOpen, false)) return false;
  // An h has to precede the W. Where a closing operator exists, it does the work instead: a closed
  // path that clips and is stroked ends in W and s, not in h, W and S.
  if (!closed) WritePendingClose();
  if (std::exchange(m_isClipPending, false)) WriteLine(m_clipsEvenOdd ? "W*" : "W");
  WriteLine(std::exchange(m_isClosePending, false) ? closed : open);
  return true;
}

bool CContentGenerator::Stroke() { return Paint("S", "s"); }
bool CContentGenerator::Fill() { return Paint(m_fillsEvenOdd ? "f*" : "f", nullptr); }
bool CContentGenerator::FillStroke() { return m_fillsEvenOdd ? Paint("B*", "b*") : Paint("B", "b"); }
bool CContentGenerator::EndPath() { return Paint("n", nullptr); }

// With neither fill nor stroke the path is still ended, by n, so that a pending clip takes effect.
bool CContentGenerator::PaintPath(bool fill, bool stroke) {
  if (fill) return stroke ? FillStroke() : Fill();
  return stroke ? Stroke() : EndPath();
}

void CContentGenerator::EndPathAndText() {
  // A path that nobody painted ends in n and leaves no mark, though it may still clip.
  EndPath();
  EndText();
}

// The graphics state.

bool CContentGenerator::Save() {
  EndText();
  WriteLine("q");
  return true;
}

bool CContentGenerator::Restore() {
  EndPathAndText();
  WriteLine("Q");
  return true;
}

void CContentGenerator::ConcatMatrix(const BSE::CMatrix& m) {
  // An identity matrix changes nothing, so it does not interrupt an open path or text object
  // either.
  if (m.IsIdentity()) return;
  EndPathAndText();
  WriteOperator({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
}

void CContentGenerator::WriteDash(const double* values, int count, double phase) {
  WriteText("[");
  for (int i = 0; i < count; ++i) {
    WriteNumber(values[i]);
    WriteText(" ");
  }
  // The blank after each value also precedes the bracket: 3 and 2 with phase 0 give "[3 2 ] 0 d".
  WriteText("] ");
  WriteOperator({phase}, "d");
}

// Colours.

void CContentGenerator::WriteComponents(const double* components, int count) {
  // Any precision but the default one allows at most three decimals: 2 stays 2, and 5 becomes 3.
  const int decimals = precision == DefaultPrecision ? 7 : std::min(precision, 3);
  for (int i = 0; i < count; ++i) {
    WriteNumber(components[i], precision, decimals);
    WriteText(" ");
  }
}

void CContentGenerator::WriteColorSpace(const char* name, bool stroke) {
  WriteNamedOperator(name ? name : "Pattern", stroke ? "CS" : "cs");
}

void CContentGenerator::WriteDeviceColor(int family, const double* components, bool stroke) {
  // The family is the index into Counts, so the device families must be numbered from 0 in the
  // order gray, RGB, CMYK. Others write nothing.
  if (family < DOC::DeviceGray || family > DOC::DeviceCMYK) return;
  constexpr int Counts[] = {1, 3, 4};
  WriteComponents(components, Counts[family]);
  WriteLine(GetColorOperator(family, stroke));
}

void CContentGenerator::WriteColor(const DOC::CColor& color, const char* pattern, bool stroke) {
  WriteComponents(color.GetComponents(), color.GetCount());
  // Asking for the pattern family yields SCN or scn, which take components, a pattern name or
  // both.
  const char* name = GetColorOperator(DOC::Pattern, stroke);
  pattern ? WriteNamedOperator(pattern, name) : WriteLine(name);
}

const char* CContentGenerator::GetColorOperator(int family, bool stroke) {
  switch (family) {
    case DOC::DeviceGray:
      return stroke ? "G" : "g";
    case DOC::DeviceRGB:
      return stroke ? "RG" : "rg";
    case DOC::DeviceCMYK:
      return stroke ? "K" : "k";
    case DOC::CalGray:
    case DOC::CalRGB:
    case DOC::Lab:
    case DOC::Indexed:
      return stroke ? "SC" : "sc";
    default:
      return stroke ? "SCN" : "scn";
  }
}

// Text.

void CContentGenerator::BeginTextObject() {
  // Text objects do not nest, so one that is open ends before the next begins.
  EndPathAndText();
  WriteLine("BT");
  m_isInText = true;
}

bool CContentGenerator::EndText() {
  if (!std::exchange(m_isInText, false)) return false;
  WriteLine("ET");
  return true;
}

int CContentGenerator::GetRenderMode(bool fill, bool stroke, bool clip) {
  enum { FillText, StrokeText, FillAndStrokeText, InvisibleText, ClippingText };
  const int painting = fill ? (stroke ? FillAndStrokeText : FillText) : (stroke ? StrokeText : InvisibleText);
  // The clipping modes repeat the four others in the same order, 4 higher: filling with clipping
  // is 4, and clipping alone is 3 + 4 = 7.
  return painting + (clip ? ClippingText : 0);
}

void CContentGenerator::WriteFont(const char* name, double size) {
  WriteName(name);
  WriteText(" ");
  WriteOperator({size}, "Tf");
}

bool CContentGenerator::ShowWith(const CString& codes, std::string_view operatorText) {
  if (!m_isInText) return false;
  WriteString(codes);
  WriteLine(operatorText);
  return true;
}

bool CContentGenerator::ShowStringSpaced(double wordSpacing, double charSpacing, const CString& codes) {
  // ShowWith checks this too, but by then the two numbers would already stand in the output
  // without an operator.
  if (!m_isInText) return false;
  WriteNumber(wordSpacing);
  WriteText(" ");
  WriteNumber(charSpacing);
  return ShowWith(codes, "\"");
}

// Named objects.

bool CContentGenerator::PaintShading(const char* name) {
  // This happens even when the name is null; only the sh is left out then.
  EndPathAndText();
  WriteNamedOperator(name, "sh");
  return name != nullptr;
}

bool CContentGenerator::PaintXObject(const char* name) {
  if (!name) return false;
  EndPathAndText();
  WriteNamedOperator(name, "Do");
  return true;
}

// Marked content.

void CContentGenerator::WriteOperand(const COperand& operand) {
  // Strings and brackets delimit themselves and return at once. Numbers and names leave the switch
  // for the blank that keeps them apart from what follows; kinds not listed write nothing.
  switch (operand.kind) {
    case TokNull:
      return WriteText("null ");
    case TokFalse:
      return WriteText("false ");
    case TokTrue:
      return WriteText("true ");
    case TokString:
      return WriteString(operand.GetText());
    case TokArrayBegin:
      return WriteText("[");
    case TokArrayEnd:
      return WriteText("]");
    case TokDictBegin:
      return WriteText("<<");
    case TokDictEnd:
      return WriteText(">>");
    case TokInteger:
      WriteInteger(operand.integer);
      break;
    case TokReal:
      WriteNumber(operand.real);
      break;
    case TokName:
      WriteName(operand.text);
      break;
    default:
      return;
  }
  WriteText(" ");
}

void CContentGenerator::WriteTag(const char* tag, const COperand* properties, int count) {
  WriteName(tag);
  WriteText(" ");
  for (int i = 0; i < count; ++i) WriteOperand(properties[i]);
}

void CContentGenerator::BeginMarkedContent(const char* tag, const COperand* properties, int count) {
  WriteTag(tag, properties, count);
  // With properties the operator is BDC, without them BMC, which takes the tag alone.
  WriteLine(count > 0 ? "BDC" : "BMC");
}

void CContentGenerator::MarkedContentPoint(const char* tag, const COperand* properties, int count) {
  WriteTag(tag, properties, count);
  WriteLine(count > 0 ? "DP" : "MP");
}

void CContentGenerator::BeginMarkedContent(const char* tag, const CObjectPtr& properties) {
  WriteTag(tag, nullptr, 0);
  if (!properties) return WriteLine("BMC");
  WriteContentObject(GetDirect(properties));
  WriteLine(properties->IsDictionary() ? "BDC" : " BDC");  // a name must not run into the operator
}

}  // namespace PDF
