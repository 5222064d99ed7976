// Interpreter of Type 1 glyph programs.
//
// It draws nothing itself: it calls a virtual operation for what it finds, and a derived class gives that a meaning.
// All coordinates are relative to the current point, which moves on after the call. Flex, hint replacement and the
// blending of multiple-master fonts are resolved here.
#pragma once

#include <cstdint>

#include "font/cff/numbers.h"
#include "font/type1/pfb.h"

namespace PFB {

class CType1CharStringParser {
public:
  // The font outlives the parser.
  explicit CType1CharStringParser(const CPFB* font) : m_font(font) {}
  virtual ~CType1CharStringParser() = default;

  enum EResult { Ended = -1, Damaged = -2, BadSubr = -3 };

  // Interprets a program with the state as it is: subroutines and composites share it. Returns the number of operands
  // left, or Damaged or BadSubr.
  int Parse(FONT::CBytes program);
  // Interprets a whole glyph: current point and stacks start anew. The result is that of Parse.
  int ParseCharString(FONT::CBytes program);

  // The advance width, as the last hsbw or sbw gave it.
  double GetWidth() const { return m_wx; }

protected:
  // Procedures of the font's OtherSubrs by number. The five from FirstBlend on blend 1, 2, 3, 4 and 6 values.
  enum EOtherSubr { EndFlex = 0, BeginFlex = 1, FlexPoint = 2, ReplaceHints = 3, FirstBlend = 14, LastBlend = 18 };

  virtual void Sbw(double sbx, double sby, double wx, double wy) {}
  virtual void SetCurrentPoint(double x, double y) {}
  virtual void HStem(double y, double dy) {}
  virtual void VStem(double x, double dx) {}
  virtual void HStem3(const double (&stems)[6]);  // three pairs; the base version calls HStem for each
  virtual void VStem3(const double (&stems)[6]);
  virtual void LineTo(double dx, double dy) {}
  virtual void MoveTo(double dx, double dy) {}
  virtual void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {}
  virtual void ClosePath() {}
  virtual void DotSection() {}
  virtual void OtherSubr(int number, int count);  // the arguments lie on the PostScript stack
  virtual void Pop() {}
  virtual void EndChar() {}
  // Codes in StandardEncoding. The base version interprets both glyphs, the accent from (adx, ady) on.
  virtual void Seac(int base, int accent, double asb, double adx, double ady);
  // Seven relative vectors, the first to the reference point. The base version makes two curves of them.
  virtual void Flex(const double (&vectors)[14]);

  // Ends the whole glyph after the current operation.
  void Stop() { m_stopped = true; }

  const CPFB* m_font;
  double m_x = 0, m_y = 0;  // the current point
  double m_sbx = 0, m_sby = 0, m_wx = 0, m_wy = 0;
  double m_postScript[96];  // what callothersubr was given, the last argument on top
  int m_postScriptCount = 0;

private:
  static constexpr int MaxOperands = 120;
  static constexpr int MaxDepth = 16;

  bool PushOperand(int first, const unsigned char*& p, const unsigned char* end);
  int Operator(int op);
  void Draw(int op, const double* operands);
  int CallSubr();
  void CallOtherSubr();
  void BlendValues(int count);
  int Underflow();
  int GiveUp(const char* message);
  void Line(double dx, double dy);
  void Move(double dx, double dy);
  void Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3);
  void SetMetrics(double sbx, double sby, double wx, double wy);

  double m_stack[MaxOperands];
  int m_count = 0;
  double m_flex[8][2];
  int m_flexCount = 0;
  bool m_inFlex = false;
  int m_depth = 0;
  CFF::CStepBudget m_budget;
  bool m_inSeac = false;
  bool m_stopped = false;
  bool m_tooComplex = false;  // unlike other errors of a subroutine, this one ends the glyph
};

// Finds a glyph's width and side bearing without interpreting more of it than needed.
class CType1CharWidthParser : public CType1CharStringParser {
public:
  using CType1CharStringParser::CType1CharStringParser;
  double Parse(FONT::CBytes program) {
    m_sbx = m_wx = 0;
    ParseCharString(program);
    return m_wx;
  }

protected:
  void Sbw(double, double, double, double) override { Stop(); }
};

}  // namespace PFB
