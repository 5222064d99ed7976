#include "font/type1/char_string_parser.h"

#include <algorithm>
#include <cmath>

#include "bse/trace.h"

namespace PFB {

namespace {

// Operators that a glyph may use on top of what the font has saved up.
constexpr int OperatorsPerGlyph = 10'000;

constexpr int Escape(int op) { return 0x0C00 + op; }

int ToInt(double value) { return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? int(value) : INT32_MIN; }

// Operands that an operator takes from the stack; -1 for operators that don't exist.
int GetOperandCount(int op) {
  switch (op) {
    case 9:
    case 11:
    case 14:
    case Escape(0):
    case Escape(17):
      return 0;
    case 4:
    case 6:
    case 7:
    case 10:
    case 22:
      return 1;
    case 1:
    case 3:
    case 5:
    case 13:
    case 15:
    case 21:
    case Escape(12):
    case Escape(16):
    case Escape(33):
      return 2;
    case 30:
    case 31:
    case Escape(7):
      return 4;
    case Escape(6):
      return 5;
    case 8:
    case Escape(1):
    case Escape(2):
      return 6;
    default:
      return -1;
  }
}

}  // namespace

int CType1CharStringParser::ParseCharString(FONT::CBytes program) {
  m_x = m_y = 0;
  m_count = m_postScriptCount = m_flexCount = m_depth = 0;
  m_inFlex = m_inSeac = m_stopped = false;
  m_operators = std::max(m_operators - OperatorsPerGlyph, 0);
  return Parse(program);
}

int CType1CharStringParser::Parse(FONT::CBytes program) {
  const unsigned char* p = program.data();
  const unsigned char* const end = p + program.size();
  while (p < end) {
    const int b = *p++;
    if (b >= 32) {
      const int more = b < 247 ? 0 : b < 255 ? 1 : 4;
      unsigned char bytes[4] = {};
      if (end - p < more) BSE::Trace("E", "PFB", "Parser error");
      for (int i = 0; i < more && p < end; ++i) bytes[i] = *p++;
      if (m_count == MaxOperands) {
        BSE::Trace("E", "PFB", "Stack overflow");
        return Damaged;
      }
      double& value = m_stack[m_count++];
      if (b < 247)
        value = b - 139;
      else if (b < 251)
        value = (b - 247) * 256 + bytes[0] + 108;
      else if (b < 255)
        value = -(b - 251) * 256 - bytes[0] - 108;
      else
        value = int32_t(uint32_t(bytes[0]) << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3]);
      continue;
    }
    int op = b;
    if (b == 12) {
      if (p == end) BSE::Trace("E", "PFB", "Parser error");
      op = Escape(p < end ? *p++ : 0);
    }
    if (++m_operators > MaxOperators) {
      BSE::Trace("E", "PFB", "Glyph too complex");
      m_stopped = true;
      return Damaged;
    }
    const int result = Operator(op);
    if (result == Ended) break;
    if (result < 0) return result;
    m_count -= result;
    if (m_stopped) break;
  }
  return m_count;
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

  auto line = [&](double dx, double dy) {
    LineTo(dx, dy);
    m_x += dx;
    m_y += dy;
    return count;
  };
  auto move = [&](double dx, double dy) {
    if (!m_inFlex) MoveTo(dx, dy);
    m_x += dx;
    m_y += dy;
    return count;
  };
  auto curve = [&](double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
    CurveTo(dx1, dy1, dx2, dy2, dx3, dy3);
    m_x += dx1 + dx2 + dx3;
    m_y += dy1 + dy2 + dy3;
    return count;
  };
  auto sideBearing = [&](double sbx, double sby, double wx, double wy) {
    m_sbx = m_x = sbx;
    m_sby = m_y = sby;
    m_wx = wx;
    m_wy = wy;
    Sbw(sbx, sby, wx, wy);
    return count;
  };

  switch (op) {
    case 1:
      HStem(s[0], s[1]);
      break;
    case 3:
      VStem(s[0], s[1]);
      break;
    case 4:
      return move(0, s[0]);
    case 5:
      return line(s[0], s[1]);
    case 6:
      return line(s[0], 0);
    case 7:
      return line(0, s[0]);
    case 8:
      return curve(s[0], s[1], s[2], s[3], s[4], s[5]);
    case 9:
      ClosePath();
      break;
    case 10:
      return CallSubr();
    case 11:
      return Ended;
    case 13:
      return sideBearing(s[0], 0, s[1], 0);
    case 14:
      EndChar();
      break;
    case 15:
      BSE::Trace("I", "PFB", "Deprecated absolute moveto operator.");
      return move(s[0] - m_x, s[1] - m_y);
    case 21:
      return move(s[0], s[1]);
    case 22:
      return move(s[0], 0);
    case 30:
      return curve(0, s[0], s[1], s[2], s[3], 0);
    case 31:
      return curve(s[0], 0, s[1], s[2], 0, s[3]);
    case Escape(0):
      DotSection();
      break;
    case Escape(1):
      VStem3({s[0], s[1], s[2], s[3], s[4], s[5]});
      break;
    case Escape(2):
      HStem3({s[0], s[1], s[2], s[3], s[4], s[5]});
      break;
    case Escape(6): {
      const double asb = s[0], adx = s[1], ady = s[2];
      const int base = ToInt(s[3]), accent = ToInt(s[4]);
      m_count = 0;
      Seac(base, accent, asb, adx, ady);
      return 0;
    }
    case Escape(7):
      return sideBearing(s[0], s[1], s[2], s[3]);
    case Escape(12):
      s[0] = s[1] != 0 ? s[0] / s[1] : 0;
      return 1;
    case Escape(16):
      if (s[0] < 0 || s[0] > m_count - 2) return Underflow();
      CallOtherSubr();
      return 0;
    case Escape(17):
      if (m_postScriptCount && m_count < MaxOperands) m_stack[m_count++] = m_postScript[--m_postScriptCount];
      Pop();
      break;
    case Escape(33):
      m_x = s[0];
      m_y = s[1];
      SetCurrentPoint(m_x, m_y);
      break;
  }
  return count;
}

int CType1CharStringParser::CallSubr() {
  const int number = ToInt(m_stack[--m_count]);
  if (number < 0 || size_t(number) >= m_font->Subrs.size()) {
    BSE::Trace("E", "PFB", "Invalid subr no. %d", number);
    return BadSubr;
  }
  if (m_depth == MaxDepth) {
    BSE::Trace("E", "PFB", "Subroutines nested too deeply");
    m_stopped = true;
    return Damaged;
  }
  ++m_depth;
  Parse(m_font->Subrs[number]);  // an error ends the subroutine only
  --m_depth;
  return m_stopped && m_operators > MaxOperators ? Damaged : 0;
}

void CType1CharStringParser::CallOtherSubr() {
  const int number = ToInt(m_stack[m_count - 1]);
  const int count = ToInt(m_stack[m_count - 2]);
  m_count -= count + 2;
  m_postScriptCount = std::min<int>(count, std::size(m_postScript));
  std::copy_n(m_stack + m_count, m_postScriptCount, m_postScript);
  OtherSubr(number, count);
  switch (number) {
    case 0:
      m_postScript[0] = m_y;
      m_postScript[1] = m_x;
      m_postScriptCount = 2;
      break;
    case 14:
    case 15:
    case 16:
    case 17:
      BlendValues(number - 13);
      break;
    case 18:
      BlendValues(6);
      break;
  }
}

// Base values, then for each of them its differences in the other masters.
void CType1CharStringParser::BlendValues(int count) {
  const int masterCount = int(m_font->masters.size());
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
    case 1:
      m_inFlex = true;
      m_flexCount = 0;
      [[fallthrough]];
    case 2:
      if (m_flexCount < 8) {
        m_flex[m_flexCount][0] = m_x;
        m_flex[m_flexCount++][1] = m_y;
      }
      break;
    case 3:
      // Hints are not replaced: subroutine 3 does nothing.
      if (m_postScriptCount && m_font->Subrs.size() > 3) m_postScript[0] = 3;
      break;
    case 0: {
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
