/*
 * Reads a glyph program byte by byte: operands gather on a stack, and an operator turns them into
 * relative steps for the virtual operations. Run resets the state and starts Interpret, which
 * comes back to itself through Call for subroutines; the levels share the stack, the stem count
 * and the step budget. A width may precede the operands of a stem, mask, move or end operator,
 * where a surplus operand gives it away. Handlers can stop the glyph, so m_stopped is checked
 * before the next operator.
 */
#include "font/cff/type2_parser.h"

#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "font/cff/cff.h"
#include "font/cff/failure.h"
#include "font/cff/operators.h"

namespace CFF {

namespace {

// Programs store subroutine numbers less this bias, so that short operands reach more of them.
// Among 100 subroutines the operand -107 calls number 0 and -8 calls number 99.
int GetBias(int count) { return count <= 1239 ? 107 : count <= 33899 ? 1131 : 32768; }

void TraceSkippedOperator(int op) {
  // Must stay in ascending order for the binary search.
  constexpr int ArithmeticAndStorage[] = {3, 4, 5, 9, 10, 11, 12, 14, 15, 18, 20, 21, 22, 23, 24, 26, 27, 28, 29, 30};
  const int last = op & 0xFF;
  BSE::Trace("I", "CFF",
             op < Escape(0)                                           ? "Operator not supported: %8d"
             : std::ranges::binary_search(ArithmeticAndStorage, last) ? "Operator not supported: 12 %8d"
                                                                      : "Unknown operator: 12 %8d",
             last);
}

}  // namespace

int CType2Parser::ParseGlyph(int glyph) {
  m_glyph = glyph;
  // Holds unless the program gives a width of its own.
  m_width = m_font->GetPrivate(glyph).defaultWidthX;
  return Run(m_font->CharStrings[glyph]);
}

int CType2Parser::ParseGlobalSubr(int number) {
  m_glyph = number;
  return Run(m_font->owner->globalSubrs[number]);
}

int CType2Parser::Run(FONT::CBytes program) {
  m_error = None;
  m_stopped = m_pathOpen = m_hasCalculated = m_hasMissedParts = false;
  m_count = m_first = m_depth = m_stemCount = 0;
  m_x = m_y = 0;
  m_budget.BeginGlyph();
  Interpret(program);
  return m_error ? 0 : m_count;
}

void CType2Parser::Fail(int error, const char* message) {
  Reject(message);
  Stop(error);
}

void CType2Parser::Interpret(FONT::CBytes program) {
  const unsigned char* p = program.data();
  const unsigned char* const end = p + program.size();
  while (p != end && !m_stopped) {
    // The budget is renewed in Run only, not for a subroutine, so it also bounds programs whose
    // nested calls multiply the work.
    if (!m_budget.Step()) return Fail(TooComplex, "Glyph too complex");
    int op = *p++;
    if (op >= FirstOperandByte || op == ShortByte) {
      const int tail = GetOperandTail(op);
      if (end - p < tail) return Fail(EndOfData, "Parser error");
      if (m_count == MaxOperands) return Fail(StackOverflow, "Stack overflow");
      // The long form is a 16.16 fixed-point number: the bytes 00 01 80 00 mean 1.5.
      m_stack[m_count++] = op == LongByte ? DecodeOperand(op, p) / FixedOne : DecodeOperand(op, p);
      p += tail;
      continue;
    }
    if (op == Op::Return) return;
    if (op == Op::CallSubr || op == Op::CallGSubr) {
      Call(op);
      continue;  // the other operands stay for what follows
    }
    if (op == EscapeByte) {
      if (p == end) return Fail(EndOfData, "Parser error");
      op = Escape(*p++);
    }
    if (op == Op::HintMask || op == Op::CntrMask)
      p = Mask(op, p, end);
    else
      Operator(op);
    m_count = m_first = 0;
  }
  // A Return leaves the function earlier, so bytes behind it don't count as missed. Stopping in a
  // subroutine does count when its caller has bytes left.
  m_hasMissedParts |= p != end || program.empty();
}

void CType2Parser::Operator(int op) {
  switch (op) {
    case Op::HStem:
    case Op::HStemHM:
      return Stems(false);
    case Op::VStem:
    case Op::VStemHM:
      return Stems(true);
    case Op::VMoveTo:
    case Op::RMoveTo:
    case Op::HMoveTo:
      return Move(op);
    case Op::RLineTo:
    case Op::HLineTo:
    case Op::VLineTo:
      return Lines(op);
    case Op::RRCurveTo:
    case Op::RCurveLine:
    case Op::RLineCurve:
    case Op::VVCurveTo:
    case Op::HHCurveTo:
    case Op::VHCurveTo:
    case Op::HVCurveTo:
      return Curves(op);
    case Op::HFlex:
    case Op::Flex:
    case Op::HFlex1:
    case Op::Flex1:
      return Flexes(op);
    case Op::EndChar:
      return End();
    case Op::DotSection:
      return;
    default:
      // The operator's operands are dropped and no result takes their place, so later operators
      // may find too few.
      m_hasCalculated = true;
      TraceSkippedOperator(op);
  }
}

void CType2Parser::Width(double w) { m_width = m_font->GetPrivate(m_glyph).nominalWidthX + w; }

void CType2Parser::Stems(bool vertical) {
  // Stems come in pairs, so an odd count means that a width stands in front.
  if ((m_count - m_first) % 2) TakeWidth();
  double edge = 0;
  for (int i = m_first; i + 1 < m_count; i += 2) {
    // Each edge is relative to the end of the stem before. The operands 10 20 30 40 give a stem at
    // 10 of width 20 and one at 60 of width 40.
    edge += m_stack[i];
    if (m_stopped) return;
    if (vertical)
      VStem(edge, m_stack[i + 1]);
    else
      HStem(edge, m_stack[i + 1]);
    edge += m_stack[i + 1];
    ++m_stemCount;
  }
}

// The first mask may follow vertical stems without an operator of their own.
const unsigned char* CType2Parser::Mask(int op, const unsigned char* p, const unsigned char* end) {
  Stems(true);
  // The mask has one bit for each stem declared so far, rounded up to bytes: 9 stems take 2. A
  // wrong stem count would make mask bytes be read as operators.
  const int size = (m_stemCount + 7) / 8;
  if (m_stopped) return end;
  if (m_stemCount > MaxStems) {
    Fail(TooComplex, "Too many stems");
    return end;
  }
  if (end - p < size) {
    Fail(EndOfData, "Parser error");
    return end;
  }
  // Whoever fits the outline to its stems does it anew for each mask.
  for (int stem = 0; stem < m_stemCount; ++stem) {
    if (m_budget.Step()) continue;
    Fail(TooComplex, "Glyph too complex");
    return end;
  }
  if (op == Op::HintMask)
    HintMask(p, size);
  else
    CntrMask(p, size);
  return p + size;
}

void CType2Parser::Move(int op) {
  const int needed = op == Op::RMoveTo ? 2 : 1;
  // An HMoveTo with the operands 30 100 has the width 30 and moves by 100.
  if (m_count > needed) TakeWidth();
  if (m_stopped) return;
  if (m_count - m_first < needed) return Fail(StackUnderflow, "Stack underflow");
  const double* s = m_stack + m_first;
  const double dx = op == Op::VMoveTo ? 0 : s[0], dy = op == Op::RMoveTo ? s[1] : op == Op::VMoveTo ? s[0] : 0;
  // Type 2 has no operator for closing; a contour ends at the next move or at the end of the
  // glyph. The first move finds nothing open.
  if (m_pathOpen) ClosePath();
  m_pathOpen = false;
  MoveTo(dx, dy);
  m_x += dx;
  m_y += dy;
}

void CType2Parser::Line(double dx, double dy) {
  LineTo(dx, dy);
  m_x += dx;
  m_y += dy;
}

void CType2Parser::Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  CurveTo(dx1, dy1, dx2, dy2, dx3, dy3);
  m_x += dx1 + dx2 + dx3;
  m_y += dy1 + dy2 + dy3;
}

void CType2Parser::Lines(int op) {
  m_pathOpen = true;
  const double* s = m_stack;
  if (op == Op::RLineTo) {
    for (int i = 0; i + 1 < m_count; i += 2) Line(s[i], s[i + 1]);
    return;
  }
  bool horizontal = op == Op::HLineTo;
  // Directions alternate: HLineTo with 10 20 30 goes 10 across, 20 up and 30 across.
  for (int i = 0; i < m_count; ++i, horizontal = !horizontal) Line(horizontal ? s[i] : 0, horizontal ? 0 : s[i]);
}

void CType2Parser::Curves(int op) {
  m_pathOpen = true;
  const double* s = m_stack;
  const double* const end = s + m_count;
  auto curve = [&] {
    Curve(s[0], s[1], s[2], s[3], s[4], s[5]);
    s += 6;
  };
  auto line = [&] {
    Line(s[0], s[1]);
    s += 2;
  };
  switch (op) {
    case Op::RRCurveTo:
      while (end - s >= 6) curve();
      break;
    case Op::RCurveLine:
      while (end - s >= 8) curve();
      // The loop asks for 8 operands, not 6, to keep the last two for the line: of 14, two curves
      // take 12.
      if (end - s >= 2) line();
      break;
    case Op::RLineCurve:
      while (end - s >= 8) line();
      if (end - s >= 6) curve();
      break;
    case Op::VVCurveTo:
    case Op::HHCurveTo:
      return ParallelCurves(op == Op::HHCurveTo);
    default:
      return AlternatingCurves(op == Op::HVCurveTo);
  }
}

// Each curve begins and ends in the same direction; an odd operand slants the beginning of the first.
void CType2Parser::ParallelCurves(bool horizontal) {
  const double* s = m_stack;
  // HHCurveTo with 5 10 20 30 40 gives the curve (10, 5), (20, 30), (40, 0). Later curves start
  // without a slant.
  for (double across = m_count % 2 ? *s++ : 0; m_stack + m_count - s >= 4; s += 4, across = 0) {
    if (horizontal)
      Curve(s[0], across, s[1], s[2], s[3], 0);
    else
      Curve(across, s[0], s[1], s[2], 0, s[3]);
  }
}

// Each curve ends at a right angle to its beginning; an odd operand slants the end of the last.
void CType2Parser::AlternatingCurves(bool horizontal) {
  const double* const end = m_stack + m_count;
  for (const double* s = m_stack; end - s >= 4; s += 4, horizontal = !horizontal) {
    // Five operands left mean the last curve with its extra one. HVCurveTo with 10 20 30 40 5
    // gives (10, 0), (20, 30), (5, 40).
    const double across = end - s == 5 ? s[4] : 0;
    if (horizontal)
      Curve(s[0], 0, s[1], s[2], across, s[3]);
    else
      Curve(0, s[0], s[1], s[2], s[3], across);
  }
}

// The three short forms leave out what keeps both ends of the curve on one line.
void CType2Parser::Flexes(int op) {
  m_pathOpen = true;
  const double* s = m_stack;
  if (op == Op::Flex && m_count >= 13) {
    DrawFlex({s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7], s[8], s[9], s[10], s[11]}, s[12]);
  } else if (op == Op::HFlex && m_count >= 7) {
    DrawFlex({s[0], 0, s[1], s[2], s[3], 0, s[4], 0, s[5], -s[2], s[6], 0});
  } else if (op == Op::HFlex1 && m_count >= 9) {
    DrawFlex({s[0], s[1], s[2], s[3], s[4], 0, s[5], 0, s[6], s[7], s[8], -(s[1] + s[3] + s[7])});
  } else if (op == Op::Flex1 && m_count >= 11) {
    const double dx = s[0] + s[2] + s[4] + s[6] + s[8], dy = s[1] + s[3] + s[5] + s[7] + s[9];
    const bool horizontal = std::abs(dx) > std::abs(dy);
    // The last operand goes along the longer direction, and the other coordinate returns to where
    // the flex began. If the first five points add up to (100, 8) and the operand is 20, the last
    // step is (20, -8).
    const double lastX = horizontal ? s[10] : -dx, lastY = horizontal ? -dy : s[10];
    DrawFlex({s[0], s[1], s[2], s[3], s[4], s[5], s[6], s[7], s[8], s[9], lastX, lastY});
  }
}

void CType2Parser::DrawFlex(const double (&deltas)[12], double depth) {
  Flex(deltas, depth);
  // The point moves on here, whatever an override of Flex does, so overrides must leave it where
  // it was.
  for (int i = 0; i < 12; i += 2) {
    m_x += deltas[i];
    m_y += deltas[i + 1];
  }
}

void CType2Parser::Flex(const double (&d)[12], double depth) {
  const double x = m_x, y = m_y;
  Curve(d[0], d[1], d[2], d[3], d[4], d[5]);
  // The first curve has moved the point, so that this one is reported from its true start.
  // Afterwards the point goes back, because DrawFlex adds all six steps itself.
  CurveTo(d[6], d[7], d[8], d[9], d[10], d[11]);
  m_x = x;
  m_y = y;
}

void CType2Parser::End() {
  // Without a width there are either no operands or the four of an accented character; 1 or 5 mean
  // a width in front.
  if (m_count && m_count != 4) TakeWidth();
  if (m_stopped) return;
  if (m_count - m_first >= 4) {
    const double* s = m_stack + m_first;
    Seac(0, s[0], s[1], ToInt(s[2]), ToInt(s[3]));
  } else {
    if (m_pathOpen) ClosePath();
    m_pathOpen = false;
    EndChar();
  }
  // Set directly, because Stop() without a code would clear an error that Seac has just reported.
  m_stopped = true;
}

void CType2Parser::Call(int op) {
  if (!m_count) return Fail(StackUnderflow, "Stack underflow");
  const bool global = op == Op::CallGSubr;
  // Serves fonts without an owner: with a count of 0 every number is out of range.
  static const CIndex empty;
  const CIndex& subrs = !global         ? m_font->GetPrivate(m_glyph).Subrs
                        : m_font->owner ? m_font->owner->globalSubrs
                                        : empty;
  // Only the number is popped; the operands below it are for the subroutine or for what follows
  // the call.
  const int number = ToInt(m_stack[--m_count]) + GetBias(subrs.GetCount());
  if (number < 0 || number >= subrs.GetCount()) {
    BSE::Trace("E", "CFF", "Invalid subr no. %8d", number);
    return Stop(BadSubr);
  }
  // Ten levels may be open at once, which also ends subroutines that call themselves.
  if (m_depth == MaxDepth) return Fail(TooComplex, "Subroutines nested too deeply");
  if (global)
    CallGSubr(number);
  else
    CallSubr(number);
  if (m_stopped) return;
  ++m_depth;
  Interpret(subrs[number]);
  --m_depth;
}

}  // namespace CFF
