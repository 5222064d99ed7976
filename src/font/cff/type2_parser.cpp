#include "font/cff/type2_parser.h"

#include <algorithm>
#include <cmath>

#include "bse/trace.h"
#include "font/cff/cff.h"

namespace CFF {

namespace {

// Operators between one and the next glyph that a font may use on top of what it has saved up.
constexpr int OperatorsPerGlyph = 10'000;

int GetBias(int count) { return count <= 1239 ? 107 : count <= 33899 ? 1131 : 32768; }

int ToInt(double value) { return int(std::floor(value)); }  // operands have 16 bits before the point

}  // namespace

int CType2Parser::ParseGlyph(int glyph) {
  m_glyph = glyph;
  m_width = m_font->GetPrivate(glyph).defaultWidthX;
  return Run(m_font->CharStrings[glyph]);
}

int CType2Parser::ParseGlobalSubr(int number) {
  m_glyph = number;
  return Run(m_font->owner->globalSubrs[number]);
}

int CType2Parser::Run(FONT::CBytes program) {
  m_error = None;
  m_stopped = m_pathOpen = false;
  m_count = m_first = m_depth = m_stemCount = 0;
  m_x = m_y = 0;
  m_operators = std::max(m_operators - OperatorsPerGlyph, 0);
  Interpret(program);
  return m_error ? 0 : m_count;
}

void CType2Parser::Fail(int error, const char* message) {
  BSE::Trace("E", "CFF", "%s", message);
  Stop(error);
}

void CType2Parser::Interpret(FONT::CBytes program) {
  const unsigned char* p = program.data();
  const unsigned char* const end = p + program.size();
  while (p != end) {
    const int b = *p++;
    if (b >= 32 || b == 28) {
      const int more = b == 28 ? 2 : b < 247 ? 0 : b < 255 ? 1 : 4;
      if (end - p < more) return Fail(EndOfData, "Parser error");
      if (m_count == MaxOperands) return Fail(StackOverflow, "Stack overflow");
      double& value = m_stack[m_count++];
      if (b == 28)
        value = int16_t(p[0] << 8 | p[1]);
      else if (b < 247)
        value = b - 139;
      else if (b < 251)
        value = (b - 247) * 256 + p[0] + 108;
      else if (b < 255)
        value = -(b - 251) * 256 - p[0] - 108;
      else
        value = int32_t(uint32_t(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3]) / 65536.0;
      p += more;
      continue;
    }
    if (++m_operators > MaxOperators) return Fail(TooComplex, "Glyph too complex");
    switch (b) {
      case 1:
      case 18:
        Stems(false);
        break;
      case 3:
      case 23:
        Stems(true);
        break;
      case 19:
      case 20:
        p = Mask(b, p, end);
        break;
      case 4:
      case 21:
      case 22:
        Move(b);
        break;
      case 5:
      case 6:
      case 7:
        Lines(b);
        break;
      case 8:
      case 24:
      case 25:
      case 26:
      case 27:
      case 30:
      case 31:
        Curves(b);
        break;
      case 10:
      case 29:
        Call(b);
        if (m_stopped) return;
        continue;  // the other operands stay for what follows
      case 11:
        continue;  // a subroutine ends with its data
      case 12: {
        if (p == end) return Fail(EndOfData, "Parser error");
        const int escape = *p++;
        if (escape >= 34 && escape <= 37)
          Flexes(escape);
        else if (escape)
          BSE::Trace("I", "CFF", "Operator not supported: 12 %8d", escape);
        break;
      }
      case 14:
        End();
        break;
      default:
        BSE::Trace("I", "CFF", "Operator not supported: %8d", b);
    }
    if (m_stopped) return;
    m_count = m_first = 0;
  }
}

void CType2Parser::Width(double w) { m_width = m_font->GetPrivate(m_glyph).nominalWidthX + w; }

void CType2Parser::Stems(bool vertical) {
  if ((m_count - m_first) % 2) TakeWidth();
  double edge = 0;
  for (int i = m_first; i + 1 < m_count; i += 2) {
    edge += m_stack[i];
    if (m_stopped) return;
    vertical ? VStem(edge, m_stack[i + 1]) : HStem(edge, m_stack[i + 1]);
    edge += m_stack[i + 1];
    ++m_stemCount;
  }
}

// The first mask may follow vertical stems without an operator of their own.
const unsigned char* CType2Parser::Mask(int op, const unsigned char* p, const unsigned char* end) {
  Stems(true);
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
  op == 19 ? HintMask(p, size) : CntrMask(p, size);
  return p + size;
}

void CType2Parser::Move(int op) {
  const int needed = op == 21 ? 2 : 1;
  if (m_count > needed) TakeWidth();
  if (m_stopped) return;
  if (m_count - m_first < needed) return Fail(StackUnderflow, "Stack underflow");
  const double* s = m_stack + m_first;
  const double dx = op == 4 ? 0 : s[0], dy = op == 21 ? s[1] : op == 4 ? s[0] : 0;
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
  if (op == 5) {
    for (int i = 0; i + 1 < m_count; i += 2) Line(s[i], s[i + 1]);
    return;
  }
  bool horizontal = op == 6;
  for (int i = 0; i < m_count; ++i, horizontal = !horizontal) horizontal ? Line(s[i], 0) : Line(0, s[i]);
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
    case 8:  // rrcurveto
      while (end - s >= 6) curve();
      break;
    case 24:  // rcurveline
      while (end - s >= 8) curve();
      if (end - s >= 2) line();
      break;
    case 25:  // rlinecurve
      while (end - s >= 8) line();
      if (end - s >= 6) curve();
      break;
    case 26:
    case 27: {  // vvcurveto, hhcurveto
      double across = m_count % 2 ? *s++ : 0;
      for (; end - s >= 4; s += 4, across = 0)
        op == 26 ? Curve(across, s[0], s[1], s[2], 0, s[3]) : Curve(s[0], across, s[1], s[2], s[3], 0);
      break;
    }
    default: {  // vhcurveto, hvcurveto
      bool horizontal = op == 31;
      for (; end - s >= 4; s += 4, horizontal = !horizontal) {
        const double last = end - s == 5 ? s[4] : 0;
        horizontal ? Curve(s[0], 0, s[1], s[2], last, s[3]) : Curve(0, s[0], s[1], s[2], s[3], last);
      }
    }
  }
}

void CType2Parser::Flexes(int op) {
  m_pathOpen = true;
  const double* s = m_stack;
  double d[12] = {};
  double depth = 50;
  switch (op) {
    case 34:  // hflex
      if (m_count < 7) return;
      d[0] = s[0], d[2] = s[1], d[3] = s[2], d[4] = s[3], d[6] = s[4], d[8] = s[5], d[9] = -s[2], d[10] = s[6];
      break;
    case 35:  // flex
      if (m_count < 13) return;
      std::copy(s, s + 12, d);
      depth = s[12];
      break;
    case 36:  // hflex1
      if (m_count < 9) return;
      d[0] = s[0], d[1] = s[1], d[2] = s[2], d[3] = s[3], d[4] = s[4], d[6] = s[5], d[8] = s[6], d[9] = s[7],
      d[10] = s[8];
      d[11] = -(s[1] + s[3] + s[7]);
      break;
    default: {  // flex1
      if (m_count < 11) return;
      std::copy(s, s + 10, d);
      const double dx = s[0] + s[2] + s[4] + s[6] + s[8], dy = s[1] + s[3] + s[5] + s[7] + s[9];
      const bool horizontal = std::abs(dx) > std::abs(dy);
      d[10] = horizontal ? s[10] : -dx;
      d[11] = horizontal ? -dy : s[10];
    }
  }
  Flex(d, depth);
  for (int i = 0; i < 12; i += 2) m_x += d[i], m_y += d[i + 1];
}

void CType2Parser::Flex(const double (&d)[12], double depth) {
  const double x = m_x, y = m_y;
  Curve(d[0], d[1], d[2], d[3], d[4], d[5]);
  CurveTo(d[6], d[7], d[8], d[9], d[10], d[11]);
  m_x = x;
  m_y = y;
}

void CType2Parser::End() {
  if (m_count && m_count != 4) TakeWidth();
  if (m_stopped) return;
  if (m_count - m_first >= 4) {
    const double* s = m_stack + m_first;
    Seac(0, s[0], s[1], ToInt(s[2]), ToInt(s[3]));
    return;
  }
  if (m_pathOpen) ClosePath();
  m_pathOpen = false;
  EndChar();
}

void CType2Parser::Call(int op) {
  if (!m_count) return Fail(StackUnderflow, "Stack underflow");
  const bool global = op == 29;
  static const CIndex empty;
  const CIndex& subrs = !global         ? m_font->GetPrivate(m_glyph).Subrs
                        : m_font->owner ? m_font->owner->globalSubrs
                                        : empty;
  const int number = ToInt(m_stack[--m_count]) + GetBias(subrs.GetCount());
  if (number < 0 || number >= subrs.GetCount()) {
    BSE::Trace("E", "CFF", "Invalid subr no. %8d", number);
    return Stop(BadSubr);
  }
  if (m_depth == MaxDepth) return Fail(TooComplex, "Subroutines nested too deeply");
  global ? CallGSubr(number) : CallSubr(number);
  if (m_stopped) return;
  ++m_depth;
  Interpret(subrs[number]);
  --m_depth;
}

}  // namespace CFF
