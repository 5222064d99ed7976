// The operators of glyph programs and DICT data by number. Type 1 and Type 2 programs share many of theirs.
#pragma once

namespace CFF {

// The byte that announces an operator of two bytes, and the number that stands for such an operator.
inline constexpr int EscapeByte = 12;
constexpr int Escape(int second) { return EscapeByte << 8 | second; }

namespace Op {

enum : int {
  HStem = 1,
  VStem = 3,
  VMoveTo = 4,
  RLineTo = 5,
  HLineTo = 6,
  VLineTo = 7,
  RRCurveTo = 8,
  CallSubr = 10,
  Return = 11,
  EndChar = 14,
  RMoveTo = 21,
  HMoveTo = 22,
  VHCurveTo = 30,
  HVCurveTo = 31,
  DotSection = Escape(0),
  Div = Escape(12),

  // Type 1 only.
  ClosePath = 9,
  HSbw = 13,
  MoveTo = 15,
  VStem3 = Escape(1),
  HStem3 = Escape(2),
  Seac = Escape(6),
  Sbw = Escape(7),
  CallOtherSubr = Escape(16),
  Pop = Escape(17),
  SetCurrentPoint = Escape(33),

  // Type 2 only.
  HStemHM = 18,
  HintMask = 19,
  CntrMask = 20,
  VStemHM = 23,
  RCurveLine = 24,
  RLineCurve = 25,
  VVCurveTo = 26,
  HHCurveTo = 27,
  CallGSubr = 29,
  HFlex = Escape(34),
  Flex = Escape(35),
  HFlex1 = Escape(36),
  Flex1 = Escape(37),
};

}  // namespace Op

}  // namespace CFF
