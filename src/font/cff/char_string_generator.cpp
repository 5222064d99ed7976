#include "font/cff/char_string_generator.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "bse/cstring.h"
#include "bse/trace.h"

namespace CFF {

namespace {

constexpr double Tolerance = 1e-7;

int ToInt(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? int(value) : value <= INT32_MIN ? INT32_MIN : 0;
}

}  // namespace

CCharStringGenerator::CCharStringGenerator(CData& output, EMode mode) : m_output(output), m_mode(mode) {
  output.Reserve(8192);
  m_position = output.GetData();
  m_end = m_position + 8192;
}

void CCharStringGenerator::Grow() {
  const size_t size = GetSize();
  m_output.Reserve(2 * size);
  m_position = m_output.GetData() + size;
  m_end = m_position + size;
}

void CCharStringGenerator::PutOpnd(int v) {
  if (v >= -107 && v <= 107) {
    PutByte(v + 139);
  } else if (v >= 108 && v <= 1131) {
    PutByte(((v - 108) >> 8) + 247);
    PutByte(v - 108);
  } else if (v >= -1131 && v <= -108) {
    PutByte(((-108 - v) >> 8) + 251);
    PutByte(-108 - v);
  } else if (m_mode != Type1 && v >= INT16_MIN && v <= INT16_MAX) {
    PutByte(28);
    PutByte(v >> 8);
    PutByte(v);
  } else if (m_mode == Type2) {
    BSE::Trace("E", "CFF", "PutOpnd() failed.");
    PutOpnd(std::clamp<int>(v, INT16_MIN, INT16_MAX));
  } else {
    PutByte(m_mode == Dict ? 29 : 255);
    for (int shift = 24; shift >= 0; shift -= 8) PutByte(v >> shift);
  }
}

void CCharStringGenerator::PutReal(double v) {
  if (std::abs(v) < 32768 && v == int(v)) return PutOpnd(int(v));  // nearly always
  if (!(std::abs(v) <= 1e300)) v = 0;                              // not a number
  const double r = std::floor(v + 0.5);
  if (std::abs(v - r) < Tolerance && (m_mode != Dict || std::abs(v) <= INT32_MAX)) {
    PutOpnd(ToInt(r));
  } else if (m_mode == Type1) {
    const int factor = ToInt(32000 / std::abs(v));
    if (factor < 2) {
      PutOpnd(ToInt(r));
    } else {
      const int divisor = std::min(factor, 32000);
      PutOpnd(int(divisor * v));
      PutOpnd(divisor);
      PutOperator(0x0C0C);  // div
    }
  } else if (m_mode == Type2) {
    const int32_t fixed = ToInt(std::clamp<double>(v, INT16_MIN, INT16_MAX) * 65536);
    PutByte(255);
    for (int shift = 24; shift >= 0; shift -= 8) PutByte(fixed >> shift);
  } else {
    PutText(v);
  }
}

// A real number of DICT data: its decimal digits, two in a byte.
void CCharStringGenerator::PutText(double value) {
  char text[64];
  const char* p = BSE::FormatReal(text, sizeof(text), 0, 64, value);
  PutByte(30);
  int high = -1;
  auto put = [&](int nibble) {
    if (high < 0) {
      high = nibble;
    } else {
      PutByte(high << 4 | nibble);
      high = -1;
    }
  };
  while (*p == '0') ++p;
  for (; *p; ++p) put(*p == '.' ? 0xA : *p == '-' ? 0xE : *p >= '0' && *p <= '9' ? *p - '0' : 0xF);
  put(0xF);
  if (high >= 0) put(0xF);
}

}  // namespace CFF
