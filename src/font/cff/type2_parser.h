// Interpreter of Type 2 glyph programs, the ones of CFF fonts.
//
// It draws nothing itself: it calls a virtual operation for what it finds (width, stems, moves, lines, curves, the
// end), and a derived class gives that a meaning. All coordinates are relative to the current point, which moves on
// after the call.
#pragma once

#include <cstdint>

#include "font/cff/dictionary.h"
#include "font/cff/numbers.h"

namespace CFF {

class CType2Parser {
public:
  // The font outlives the parser, which may be used for many glyphs.
  explicit CType2Parser(const CDictionary* font) : m_font(font) {}
  virtual ~CType2Parser() = default;

  enum EError {
    None,
    EndOfData = 1,
    StackUnderflow = 2,
    BadOperand = 3,
    StackOverflow = 4,
    BadSubr = 5,
    TooComplex = 6
  };

  // Interprets a glyph and returns the number of operands left over, 0 after an error.
  int ParseGlyph(int glyph);
  // Interprets a global subroutine by itself. The width stays.
  int ParseGlobalSubr(int number);

  // Of the last glyph: the advance width (the font's default when the program gives none) and what went wrong.
  double GetWidth() const { return m_width; }
  int GetError() const { return m_error; }
  // Whether it has calculated, which is left out here: an error may then be due to the missing results.
  bool HasCalculated() const { return m_hasCalculated; }
  // Whether a subroutine was empty, or the glyph ended before its program did.
  bool HasMissedParts() const { return m_hasMissedParts; }

protected:
  static constexpr double DefaultFlexDepth = 50;

  virtual void Width(double w);  // w as written, without the nominal width; the base version computes the width
  virtual void VStem(double x, double dx) {}
  virtual void HStem(double y, double dy) {}
  virtual void HintMask(const unsigned char* mask, int size) {}
  virtual void CntrMask(const unsigned char* mask, int size) {}
  virtual void LineTo(double dx, double dy) {}
  virtual void MoveTo(double dx, double dy) {}
  virtual void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {}
  virtual void ClosePath() {}
  virtual void CallGSubr(int number) {}
  virtual void CallSubr(int number) {}
  virtual void EndChar() {}
  // An accented character: base and accent by their codes in StandardEncoding, the accent moved by (adx, ady).
  virtual void Seac(double asb, double adx, double ady, int base, int accent) {}
  // Six points, each relative to the one before. The base version makes two curves of them.
  virtual void Flex(const double (&deltas)[12], double depth);

  // Ends the glyph after the current operation, without an error unless a code is given.
  void Stop(int error = None) {
    m_stopped = true;
    m_error = error;
  }

  const CDictionary* m_font;
  int m_glyph = 0;
  double m_x = 0, m_y = 0;  // the current point
  double m_width = 0;
  int m_stemCount = 0;
  bool m_pathOpen = false;

private:
  static constexpr int MaxOperands = 48;
  static constexpr int MaxStems = 256;
  static constexpr int MaxDepth = 10;

  int Run(FONT::CBytes program);
  void Interpret(FONT::CBytes program);
  void Operator(int op);
  void Fail(int error, const char* message);
  void Stems(bool vertical);
  const unsigned char* Mask(int op, const unsigned char* p, const unsigned char* end);
  void Move(int op);
  void Lines(int op);
  void Curves(int op);
  void ParallelCurves(bool horizontal);
  void AlternatingCurves(bool horizontal);
  void Flexes(int op);
  void DrawFlex(const double (&deltas)[12], double depth = DefaultFlexDepth);
  void End();
  void Call(int op);
  void TakeWidth() { Width(m_stack[m_first++]); }
  void Line(double dx, double dy);
  void Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3);

  double m_stack[MaxOperands];
  int m_count = 0;  // operands on the stack
  int m_first = 0;  // first one that belongs to the current operator
  int m_depth = 0;
  CStepBudget m_budget;
  int m_error = None;
  bool m_stopped = false;
  bool m_hasCalculated = false, m_hasMissedParts = false;
};

// Finds a glyph's advance width without interpreting more of it than needed.
class CType2WidthParser : public CType2Parser {
public:
  using CType2Parser::CType2Parser;
  // The width in glyph space units, the font's default and nominal widths applied.
  double Parse(int glyph) {
    ParseGlyph(glyph);
    return GetWidth();
  }

protected:
  void Width(double w) override {
    CType2Parser::Width(w);
    Stop();
  }
  void VStem(double, double) override { Stop(); }
  void HStem(double, double) override { Stop(); }
  void HintMask(const unsigned char*, int) override { Stop(); }
  void CntrMask(const unsigned char*, int) override { Stop(); }
  void MoveTo(double, double) override { Stop(); }
  void EndChar() override { Stop(); }
  void Seac(double, double, double, int, int) override { Stop(); }
};

}  // namespace CFF
