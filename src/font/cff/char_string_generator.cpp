/*
 * Turns numbers and operators into the bytes of DICT data or glyph programs, where the mode
 * decides which encodings are allowed. Bytes go through raw pointers into the block of an output
 * that the caller owns, so its size is stale until Finish or Detach sets it. PutReal hands whole
 * numbers to PutOpnd and picks a form for fractions: a quotient in Type 1, fixed point in Type 2,
 * decimal text in a DICT.
 */
#include "font/cff/char_string_generator.h"

#include <algorithm>
#include <cmath>
#include <cstdint>

#include "bse/system/trace.h"
#include "bse/text/cstring.h"
#include "bse/text/digits.h"
#include "font/cff/numbers.h"

namespace CFF {

namespace {

constexpr double Tolerance = 1e-7;
constexpr size_t FirstCapacity = 1024;
constexpr int MaxDivisor = 32000;  // Type 1 writes fractions as quotients of numbers up to this

int ToNibble(char c) {
  if (c == '.') return PointNibble;
  if (c == '-') return MinusNibble;
  return BSE::IsDigit(c) ? c - '0' : EndNibble;
}

}  // namespace

CCharStringGenerator::CCharStringGenerator(CData& output, EMode mode) : m_output(output), m_mode(mode) {
  output.Reserve(FirstCapacity);
  m_position = output.GetData();
  m_end = m_position + FirstCapacity;
}

void CCharStringGenerator::Reserve(size_t capacity) {
  const size_t size = GetSize();
  if (capacity <= size_t(m_end - m_output.GetData())) return;
  m_output.Reserve(capacity);
  // The block may have moved, so both pointers are rebuilt from the size taken before.
  m_position = m_output.GetData() + size;
  m_end = m_output.GetData() + capacity;
}

void CCharStringGenerator::Grow() { Reserve(std::max(2 * GetSize(), FirstCapacity)); }

CData CCharStringGenerator::Detach() {
  Finish();
  // With both pointers equal, the next PutByte calls Grow, which gives the emptied output a new
  // block.
  m_position = m_end = nullptr;
  return std::move(m_output);
}

void CCharStringGenerator::PutOpnd(int v) {
  if (v >= -MaxOneByte && v <= MaxOneByte) {
    PutByte(v + ZeroByte);
  } else if (v >= -MaxTwoBytes && v <= MaxTwoBytes) {
    const int rest = std::abs(v) - MaxOneByte - 1;
    PutByte((rest >> 8) + (v > 0 ? PositiveByte : NegativeByte));
    PutByte(rest);
  } else if (m_mode != Type1 && v >= INT16_MIN && v <= INT16_MAX) {
    PutByte(ShortByte);
    PutByte(v >> 8);
    PutByte(v);
  } else if (m_mode == Type2) {
    BSE::Trace("E", "CFF", "PutOpnd() failed.");
    // The clamped value fits the branch above, so this recursion ends after one step.
    PutOpnd(std::clamp<int>(v, INT16_MIN, INT16_MAX));
  } else {
    PutLong(m_mode == Dict ? DictLongByte : LongByte, v);
  }
}

void CCharStringGenerator::PutLong(int first, int32_t value) {
  PutByte(first);
  for (int shift = 24; shift >= 0; shift -= 8) PutByte(value >> shift);
}

void CCharStringGenerator::PutReal(double v) {
  if (std::abs(v) < 32768 && v == int(v)) return PutOpnd(int(v));  // nearly always
  if (!(std::abs(v) <= 1e300)) v = 0;                              // not a number
  const double r = std::floor(v + 0.5);
  if (std::abs(v - r) < Tolerance && (m_mode != Dict || std::abs(v) <= INT32_MAX)) {
    PutOpnd(ToInt(r));
  } else if (m_mode == Type1) {
    // The tolerance test has taken 0 already, so the division is defined. 2.5 gives the divisor
    // 12800 and is written as 32000 12800 div.
    const int factor = ToInt(MaxDivisor / std::abs(v));
    if (factor < 2) {
      PutOpnd(ToInt(r));
    } else {
      const int divisor = std::min(factor, MaxDivisor);
      PutOpnd(int(divisor * v));
      PutOpnd(divisor);
      PutOperator(Op::Div);
    }
  } else if (m_mode == Type2) {
    PutLong(LongByte, ToInt(std::clamp<double>(v, INT16_MIN, INT16_MAX) * FixedOne));
  } else {
    PutText(v);
  }
}

// A real number of DICT data: its decimal digits, two in a byte.
void CCharStringGenerator::PutText(double value) {
  char text[64];
  const char* p = BSE::FormatReal(text, sizeof(text), 0, 64, value);
  PutByte(DictRealByte);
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
  for (; *p; ++p) put(ToNibble(*p));
  put(EndNibble);
  // The nibbles must fill whole bytes: ".5" becomes A5 FF, with a second end nibble as filler.
  if (high >= 0) put(EndNibble);
}

}  // namespace CFF
