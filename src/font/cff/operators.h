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

// Operators of DICT data.
namespace Key {

enum : int {
  Version = 0,
  Notice = 1,
  FullName = 2,
  FamilyName = 3,
  Weight = 4,
  FontBBox = 5,
  BlueValues = 6,
  OtherBlues = 7,
  FamilyBlues = 8,
  FamilyOtherBlues = 9,
  StdHW = 10,
  StdVW = 11,
  UniqueID = 13,
  XUID = 14,
  Charset = 15,
  Encoding = 16,
  CharStrings = 17,
  Private = 18,
  Subrs = 19,
  DefaultWidthX = 20,
  NominalWidthX = 21,
  Copyright = Escape(0),
  IsFixedPitch = Escape(1),
  ItalicAngle = Escape(2),
  UnderlinePosition = Escape(3),
  UnderlineThickness = Escape(4),
  PaintType = Escape(5),
  CharstringType = Escape(6),
  FontMatrix = Escape(7),
  StrokeWidth = Escape(8),
  BlueScale = Escape(9),
  BlueShift = Escape(10),
  BlueFuzz = Escape(11),
  StemSnapH = Escape(12),
  StemSnapV = Escape(13),
  ForceBold = Escape(14),
  ForceBoldThreshold = Escape(15),
  LenIV = Escape(16),
  LanguageGroup = Escape(17),
  ExpansionFactor = Escape(18),
  InitialRandomSeed = Escape(19),
  SyntheticBase = Escape(20),
  PostScript = Escape(21),
  BaseFontName = Escape(22),
  BaseFontBlend = Escape(23),
  ROS = Escape(30),
  CIDFontVersion = Escape(31),
  CIDFontRevision = Escape(32),
  CIDFontType = Escape(33),
  CIDCount = Escape(34),
  UIDBase = Escape(35),
  FDArray = Escape(36),
  FDSelect = Escape(37),
  FontName = Escape(38),
};

}  // namespace Key

}  // namespace CFF
