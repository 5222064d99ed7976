// Writes the operators of a content stream, each at once. It knows only what the syntax needs: whether a path or a text
// object is open, and which close or clip waits for the painting operator. For a writer that leaves out what is in
// force already, and that names resources, see CContentGeneratorEx.
//
// Operations that need an open path or text object do nothing without one and answer false. Whether all has arrived in
// the stream is told by Close.
#pragma once

#include <initializer_list>
#include <string_view>

#include "bse/geometry.h"
#include "doc/color.h"
#include "pdf/content/read/operand.h"
#include "pdf/object/string.h"
#include "pdf/write/generator.h"

namespace PDF {

class CContentGenerator : public CGenerator {
public:
  static constexpr int DefaultPrecision = -1;  // 12 digits, colours 7 decimals

  // Without a stream nothing is written.
  explicit CContentGenerator(BSE::IStream* stream);
  ~CContentGenerator() override;

  // Ends an open path and text object and lets go of the stream. False when there is none or not all has arrived.
  virtual bool Close();
  BSE::IStream* GetStream() const { return m_stream; }  // null after Close

  // Paths.
  virtual bool MoveTo(double x, double y);
  virtual bool LineTo(double x, double y);
  virtual bool CurveTo(double x1, double y1, double x2, double y2, double x3, double y3);
  virtual bool Rectangle(double x, double y, double width, double height);
  virtual bool ClosePath();
  bool Circle(double x, double y, double radius);  // counter-clockwise, not closed
  bool IsPathOpen() const { return m_isPathOpen; }

  // The rules stay until they are changed. A clip takes effect with the next of the four operations that end the path.
  void SetFillEvenOdd(bool evenOdd) { m_fillsEvenOdd = evenOdd; }
  void SetClipEvenOdd(bool evenOdd) { m_clipsEvenOdd = evenOdd; }
  bool Clip();
  bool Stroke();
  bool Fill();
  bool FillStroke();
  bool EndPath();
  bool PaintPath(bool fill, bool stroke);  // whichever of the four that is

  // The graphics state. A null name and the identity write nothing.
  bool Save();
  bool Restore();
  void ConcatMatrix(const BSE::CMatrix& matrix);
  void WriteLineWidth(double width) { WriteOperator({width}, "w"); }
  void WriteMiterLimit(double limit) { WriteOperator({limit}, "M"); }
  void WriteFlatness(double flatness) { WriteOperator({flatness}, "i"); }
  void WriteLineCap(int cap) { WriteOperator({double(cap)}, "J"); }
  void WriteLineJoin(int join) { WriteOperator({double(join)}, "j"); }
  void WriteDash(const double* values, int count, double phase);
  void WriteRenderingIntent(const char* name) { WriteNamedOperator(name, "ri"); }
  void WriteExtGState(const char* name) { WriteNamedOperator(name, "gs"); }

  // Colours.
  void WriteFillColorSpace(const char* name) { WriteNamedOperator(name, "cs"); }
  void WriteStrokeColorSpace(const char* name) { WriteNamedOperator(name, "CS"); }
  void WriteColorSpace(const char* name, bool stroke);  // null: Pattern
  // Only for the three device families of DOC::EColorFamily.
  void WriteDeviceColor(int family, const double* components, bool stroke);
  void WriteColor(const DOC::CColor& color, const char* pattern, bool stroke);  // the pattern's name may be null
  void WriteStrokeColorN(const DOC::CColor& color, const char* pattern) { WriteColor(color, pattern, true); }
  void WriteFillColorN(const DOC::CColor& color, const char* pattern) { WriteColor(color, pattern, false); }
  static const char* GetColorOperator(int family, bool stroke);  // the plainest one that a family allows

  // Text. With CContentGeneratorEx, use its BeginText.
  void BeginTextObject();
  bool IsInText() const { return m_isInText; }
  bool EndText();
  void WriteCharSpacing(double spacing) { WriteOperator({spacing}, "Tc"); }
  void WriteWordSpacing(double spacing) { WriteOperator({spacing}, "Tw"); }
  void WriteLeading(double leading) { WriteOperator({leading}, "TL"); }
  void WriteRise(double rise) { WriteOperator({rise}, "Ts"); }
  void WriteHorizontalScaling(double fraction) { WriteOperator({fraction * 100}, "Tz"); }
  void WriteRenderMode(int mode) { WriteOperator({double(mode)}, "Tr"); }
  static int GetRenderMode(bool fill, bool stroke, bool clip);
  void WriteFont(const char* name, double size);
  void WriteTextMove(double x, double y) { WriteOperator({x, y}, "Td"); }
  void WriteTextMatrix(const BSE::CMatrix& m) { WriteOperator({m.a, m.b, m.c, m.d, m.e, m.f}, "Tm"); }
  bool ShowString(const CString& codes) { return ShowWith(codes, " Tj"); }
  bool ShowStringNextLine(const CString& codes) { return ShowWith(codes, "'"); }
  bool ShowStringSpaced(double wordSpacing, double charSpacing, const CString& codes);
  // What a glyph of a Type 3 font begins with.
  void WriteGlyphWidth(double wx, double wy) { WriteOperator({wx, wy}, "d0"); }
  void WriteGlyphWidthAndBox(double wx, double wy, double llx, double lly, double urx, double ury) {
    WriteOperator({wx, wy, llx, lly, urx, ury}, "d1");
  }

  // False for a null name.
  bool PaintShading(const char* name);
  bool PaintXObject(const char* name);
  // The entries as they are; `data` are encoded as those say.
  void WriteInlineImage(const CObjectPtr& entries, BSE::IStream* data);

  // Marked content. Properties are operands as the parser collects them, or an object, or nothing.
  void BeginMarkedContent(const char* tag, const COperand* properties, int count);
  void BeginMarkedContent(const char* tag, const CObjectPtr& properties = nullptr);
  void MarkedContentPoint(const char* tag, const COperand* properties, int count);
  void EndMarkedContent() { WriteLine("EMC"); }

  // Pieces of syntax; they look at no state. An operator is followed by a line feed, an operand by nothing.
  void WriteOperator(std::initializer_list<double> operands, std::string_view name);
  void WriteNamedOperator(const char* operand, std::string_view name);
  void WriteNumber(double value) { WriteNumber(value, precision, -1); }
  void WriteLine(std::string_view text);

  // Significant digits of numbers; colours then have at most as many decimals, and no more than 3.
  int precision = DefaultPrecision;

protected:
  void WriteNumber(double value, int digits, int decimals);
  void WritePendingClose();
  void EndPathAndText();
  // Copies a stream from its start. What fails shows at Close.
  void WriteData(BSE::IStream* data);

private:
  void BeginSubpath(double x, double y);
  bool Paint(const char* open, const char* closed);
  void WriteComponents(const double* components, int count);
  bool ShowWith(const CString& codes, std::string_view operatorText);
  void WriteTag(const char* tag, const COperand* properties, int count);
  void WriteOperand(const COperand& operand);

  CStreamPtr m_stream;
  BSE::CPoint m_currentPoint, m_subpathStart;
  bool m_fillsEvenOdd = false, m_clipsEvenOdd = false;
  bool m_isClosePending = false, m_isClipPending = false;
  bool m_isPathOpen = false, m_isInText = false;
  bool m_hasLostData = false;
};

// False for an image XObject with what content can't hold: masks, JBIG2, JPEG 2000.
bool CanStandInline(const CObjectPtr& image);

// The object that a run of operands spells, such as the inline properties of marked content. A malformed run is
// reported and gives null; operands that are left over are reported too. The context may be null.
CObjectPtr ObjectFromOperands(BSE::IErrorContext* context, const COperand* operands, int count);

}  // namespace PDF
