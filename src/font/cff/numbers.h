// Numbers in glyph programs and DICT data.
#pragma once

#include <cstdint>

#include "bse/big_endian.h"
#include "bse/work_limit.h"

namespace CFF {

// First bytes of operands. Those from FirstOperandByte on mean the same in all three languages, but for LongByte:
// Type 1 takes its 32 bits for an integer, the others for 16.16.
inline constexpr int ShortByte = 28, DictLongByte = 29, DictRealByte = 30, FirstOperandByte = 32, PositiveByte = 247,
                     NegativeByte = 251, LongByte = 255;
inline constexpr int ZeroByte = 139, MaxOneByte = 107, MaxTwoBytes = 1131;
// What the half bytes of a real number in DICT data mean, beside the ten digits.
enum ENibble {
  PointNibble = 0xA,
  ExponentNibble = 0xB,
  NegativeExponentNibble = 0xC,
  MinusNibble = 0xE,
  EndNibble = 0xF
};
inline constexpr double FixedOne = 0x10000;

// How many bytes follow the first one of an operand.
inline int GetOperandTail(int first) {
  if (first < FirstOperandByte) return first == ShortByte ? 2 : 4;
  return first < PositiveByte ? 0 : first < LongByte ? 1 : 4;
}

// The operand as an integer, from its first byte and those that follow.
inline int32_t DecodeOperand(int first, const unsigned char* tail) {
  if (first == ShortByte) return int16_t(BSE::GetUInt16(tail));
  if (first == DictLongByte || first == LongByte) return int32_t(BSE::GetUInt32(tail));
  if (first < PositiveByte) return first - ZeroByte;
  if (first < NegativeByte) return (first - PositiveByte) * 256 + tail[0] + MaxOneByte + 1;
  return -((first - NegativeByte) * 256 + tail[0] + MaxOneByte + 1);
}

// Cuts off the fraction. What is too large gives the nearest integer there is, what is no number 0.
inline int32_t ToInt(double value) {
  return value >= INT32_MAX ? INT32_MAX : value > INT32_MIN ? int32_t(value) : value <= INT32_MIN ? INT32_MIN : 0;
}

// Bounds the work on a font's glyphs, as subroutines let a few bytes stand for any number of steps. One glyph may be
// very long, but not every one.
class CStepBudget {
public:
  void BeginGlyph() { m_left = m_left < MaxSteps - StepsPerGlyph ? m_left + StepsPerGlyph : MaxSteps; }
  // Counts an operand or operator, or one of the stems that a hint mask chooses from. False when nothing is left.
  bool Step() {
    if (m_left <= 0) return false;
    return --m_left % StepsAtOnce || BSE::CWorkLimit::Spend(StepsAtOnce * StepWork);
  }

private:
  static constexpr int StepsAtOnce = 1024, StepWork = 10;
  static constexpr int MaxSteps = 20'000'000, StepsPerGlyph = 2'000;
  int m_left = MaxSteps;
};

}  // namespace CFF
