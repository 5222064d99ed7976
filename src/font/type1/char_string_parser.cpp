#include "font/type1/char_string_parser.h"

#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "font/cff/operators.h"

namespace PFB {

namespace {

namespace Op = CFF::Op;
using CFF::Escape;
using CFF::ToInt;

// Operands that an operator takes from the stack; -1 for operators that don't exist.
int GetOperandCount(int op) {
  switch (op) {
    case Op::ClosePath:
    case Op::Return:
    case Op::EndChar:
    case Op::DotSection:
    case Op::Pop:
      return 0;
    case Op::VMoveTo:
    case Op::HLineTo:
    case Op::VLineTo:
    case Op::CallSubr:
    case Op::HMoveTo:
      return 1;
    case Op::HStem:
    case Op::VStem:
    case Op::RLineTo:
    case Op::HSbw:
    case Op::MoveTo:
    case Op::RMoveTo:
    case Op::Div:
    case Op::CallOtherSubr:
    case Op::SetCurrentPoint:
      return 2;
    case Op::VHCurveTo:
    case Op::HVCurveTo:
    case Op::Sbw:
      return 4;
    case Op::Seac:
      return 5;
    case Op::RRCurveTo:
    case Op::VStem3:
    case Op::HStem3:
      return 6;
    default:
      return -1;
  }
}

}  // namespace

int CType1CharStringParser::ParseCharString(FONT::CBytes program) {
  m_x = m_y = 0;
  m_count = m_postScriptCount = m_flexCount = m_depth = 0;
  m_inFlex = m_inSeac = m_stopped = m_tooComplex = false;
  m_budget.BeginGlyph();
  return Parse(program);
}

int CType1CharStringParser::Parse(FONT::CBytes program) {
  const unsigned char* p = program.data();
  const unsigned char* const end = p + program.size();
  while (p < end && !m_stopped) {
    if (!m_budget.Step()) return GiveUp("Glyph too complex");
    int op = *p++;
    if (op >= CFF::FirstOperandByte) {
      if (!PushOperand(op, p, end)) return Damaged;
      continue;
    }
    if (op == CFF::EscapeByte) {
      if (p == end) BSE::Trace("E", "PFB", "Parser error");
      op = Escape(p < end ? *p++ : 0);
    }
    const int result = Operator(op);
    if (result == Ended) break;
    if (result < 0) return result;
    m_count -= result;
  }
  return m_count;
}

inline bool CType1CharStringParser::PushOperand(int first, const unsigned char*& p, const unsigned char* end) {
  if (m_count == MaxOperands) {
    BSE::Trace("E", "PFB", "Stack overflow");
    return false;
  }
  if (const int tail = CFF::GetOperandTail(first); end - p >= tail) {
    m_stack[m_count++] = CFF::DecodeOperand(first, p);
    p += tail;
  } else {
    BSE::Trace("E", "PFB", "Parser error");
    p = end;
  }
  return true;
}

int CType1CharStringParser::GiveUp(const char* message) {
  BSE::Trace("E", "PFB", "%s", message);
  m_stopped = m_tooComplex = true;
  return Damaged;
}

int CType1CharStringParser::Underflow() {
  BSE::Trace("E", "PFB", "Stack underflow");
  m_count = 0;
  return Damaged;
}

// Returns the number of operands used, or a negative result that ends the program.
int CType1CharStringParser::Operator(int op) {
  const int count = GetOperandCount(op);
  if (count < 0) {
    if (op >= Escape(0))
      BSE::Trace("I", "PFB", "Unknown operator (%d, %d)", 12, op - Escape(0));
    else
      BSE::Trace("I", "PFB", "Unknown operator %d.", op);
    return Damaged;
  }
  if (m_count < count) return Underflow();
  double* s = m_stack + m_count - count;
  switch (op) {
    case Op::CallSubr:
      return CallSubr();
    case Op::Return:
      return Ended;
    case Op::Seac:
      m_count = 0;
      Seac(ToInt(s[3]), ToInt(s[4]), s[0], s[1], s[2]);
      return 0;
    case Op::Div:
      s[0] = s[1] != 0 ? s[0] / s[1] : 0;
      return 1;
    case Op::CallOtherSubr:
      if (!(s[0] >= 0 && s[0] <= m_count - 2)) return Underflow();
      CallOtherSubr();
      return 0;
    case Op::Pop:
      if (m_postScriptCount && m_count < MaxOperands) m_stack[m_count++] = m_postScript[--m_postScriptCount];
      Pop();
      return 0;
    default:
      Draw(op, s);
      return count;
  }
}

// The operators that only use their operands.
void CType1CharStringParser::Draw(int op, const double* s) {
  switch (op) {
    case Op::HStem:
      return HStem(s[0], s[1]);
    case Op::VStem:
      return VStem(s[0], s[1]);
    case Op::HStem3:
      return HStem3({s[0], s[1], s[2], s[3], s[4], s[5]});
    case Op::VStem3:
      return VStem3({s[0], s[1], s[2], s[3], s[4], s[5]});
    case Op::RMoveTo:
      return Move(s[0], s[1]);
    case Op::HMoveTo:
      return Move(s[0], 0);
    case Op::VMoveTo:
      return Move(0, s[0]);
    case Op::MoveTo:
      BSE::Trace("I", "PFB", "Deprecated absolute moveto operator.");
      return Move(s[0] - m_x, s[1] - m_y);
    case Op::RLineTo:
      return Line(s[0], s[1]);
    case Op::HLineTo:
      return Line(s[0], 0);
    case Op::VLineTo:
      return Line(0, s[0]);
    case Op::RRCurveTo:
      return Curve(s[0], s[1], s[2], s[3], s[4], s[5]);
    case Op::VHCurveTo:
      return Curve(0, s[0], s[1], s[2], s[3], 0);
    case Op::HVCurveTo:
      return Curve(s[0], 0, s[1], s[2], 0, s[3]);
    case Op::ClosePath:
      return ClosePath();
    case Op::HSbw:
      return SetMetrics(s[0], 0, s[1], 0);
    case Op::Sbw:
      return SetMetrics(s[0], s[1], s[2], s[3]);
    case Op::EndChar:
      return EndChar();
    case Op::DotSection:
      return DotSection();
    case Op::SetCurrentPoint:
      m_x = s[0];
      m_y = s[1];
      return SetCurrentPoint(m_x, m_y);
  }
}

void CType1CharStringParser::Line(double dx, double dy) {
  LineTo(dx, dy);
  m_x += dx;
  m_y += dy;
}

void CType1CharStringParser::Move(double dx, double dy) {
  if (!m_inFlex) MoveTo(dx, dy);
  m_x += dx;
  m_y += dy;
}

void CType1CharStringParser::Curve(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  CurveTo(dx1, dy1, dx2, dy2, dx3, dy3);
  m_x += dx1 + dx2 + dx3;
  m_y += dy1 + dy2 + dy3;
}

void CType1CharStringParser::SetMetrics(double sbx, double sby, double wx, double wy) {
  m_sbx = m_x = sbx;
  m_sby = m_y = sby;
  m_wx = wx;
  m_wy = wy;
  Sbw(sbx, sby, wx, wy);
}

int CType1CharStringParser::CallSubr() {
  const int number = ToInt(m_stack[--m_count]);
  if (number < 0 || size_t(number) >= m_font->Subrs.size()) {
    BSE::Trace("E", "PFB", "Invalid subr no. %d", number);
    return BadSubr;
  }
  if (m_depth == MaxDepth) return GiveUp("Subroutines nested too deeply");
  ++m_depth;
  Parse(m_font->Subrs[number]);  // an error ends the subroutine only
  --m_depth;
  return m_tooComplex ? Damaged : 0;
}

void CType1CharStringParser::CallOtherSubr() {
  const int number = ToInt(m_stack[m_count - 1]);
  const int count = ToInt(m_stack[m_count - 2]);
  m_count -= count + 2;
  m_postScriptCount = std::min<int>(count, std::size(m_postScript));
  std::copy_n(m_stack + m_count, m_postScriptCount, m_postScript);
  OtherSubr(number, count);
  if (number == EndFlex) {
    m_postScript[0] = m_y;
    m_postScript[1] = m_x;
    m_postScriptCount = 2;
  } else if (number >= FirstBlend && number <= LastBlend) {
    BlendValues(number == LastBlend ? 6 : number - FirstBlend + 1);
  }
}

// Base values, then for each of them its differences in the other masters.
void CType1CharStringParser::BlendValues(int count) {
  const int masterCount = int(m_font->WeightVector.size());
  if (!masterCount || m_postScriptCount < count * masterCount) return;
  double results[6], values[CPFB::MaxMasters];
  for (int i = 0; i < count; ++i) {
    const double* deltas = m_postScript + count + i * (masterCount - 1);
    values[0] = m_postScript[i];
    for (int j = 1; j < masterCount; ++j) values[j] = values[0] + deltas[j - 1];
    results[i] = m_font->Blend(values);
  }
  std::reverse_copy(results, results + count, m_postScript);
  m_postScriptCount = count;
}

void CType1CharStringParser::OtherSubr(int number, int count) {
  switch (number) {
    case BeginFlex:
      m_inFlex = true;
      m_flexCount = 0;
      [[fallthrough]];
    case FlexPoint:
      if (m_flexCount < 8) {
        m_flex[m_flexCount][0] = m_x;
        m_flex[m_flexCount++][1] = m_y;
      }
      break;
    case ReplaceHints:
      // Hints are not replaced: subroutine 3 does nothing.
      if (m_postScriptCount && m_font->Subrs.size() > 3) m_postScript[0] = 3;
      break;
    case EndFlex: {
      m_inFlex = false;
      if (m_flexCount < 8) break;
      double vectors[14];
      for (int i = 0; i < 14; ++i) vectors[i] = m_flex[i / 2 + 1][i % 2] - m_flex[i / 2][i % 2];
      m_x = m_flex[0][0];
      m_y = m_flex[0][1];
      Flex(vectors);
      m_x = m_flex[7][0];
      m_y = m_flex[7][1];
      m_flexCount = 0;
      break;
    }
  }
}

void CType1CharStringParser::Flex(const double (&v)[14]) {
  CurveTo(v[0] + v[2], v[1] + v[3], v[4], v[5], v[6], v[7]);
  m_x = m_flex[4][0];
  m_y = m_flex[4][1];
  CurveTo(v[8], v[9], v[10], v[11], v[12], v[13]);
}

void CType1CharStringParser::HStem3(const double (&s)[6]) {
  for (int i = 0; i < 6; i += 2) HStem(s[i], s[i + 1]);
}

void CType1CharStringParser::VStem3(const double (&s)[6]) {
  for (int i = 0; i < 6; i += 2) VStem(s[i], s[i + 1]);
}

void CType1CharStringParser::Seac(int base, int accent, double asb, double adx, double ady) {
  if (m_inSeac) return;  // the parts of an accented character are plain glyphs
  m_inSeac = true;
  auto parse = [&](int code, double x, double y) {
    m_x = x;
    m_y = y;
    const int glyph = m_font->FindStandardGlyph(code);
    if (glyph >= 0) Parse(m_font->glyphs[glyph].program);
  };
  parse(base, 0, 0);
  m_sbx += asb;
  parse(accent, adx, ady);
  m_inSeac = false;
}

}  // namespace PFB
