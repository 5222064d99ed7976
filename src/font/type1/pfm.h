// A Printer Font Metrics file: what Windows needs beside a PFB file to install a Type 1 font. No kerning is kept.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "font/base/font_data.h"

namespace PFM {

// The fields are named as in the format. Of each number the file gets as many low bytes as it has room for.
class CPFM {
public:
  static constexpr size_t MaxDeviceLength = 59, MaxNameLength = 255;

  CPFM() { widths.fill(500); }

  // Sets the size and the offsets. False when the stream does not take all of it.
  bool Write(BSE::IStream* stream);
  // Reads from the start of the stream; false when it can't get there. Numbers are read without a sign; those that are
  // missing become -1.
  bool Read(BSE::IStream* stream);

  int32_t dfVersion = 256, dfSize = -1, dfType = 129, dfPoints = 10;
  int32_t dfVertRes = 300, dfHorizRes = 300, dfAscent = -1, dfInternalLeading = -1;
  int32_t dfExternalLeading = 196, dfItalic = 0, dfUnderline = 0, dfStrikeOut = 0;
  int32_t dfWeight = 400, dfCharSet = 1, dfPixWidth = 0, dfPixHeight = 1000;
  int32_t dfPitchAndFamily = 16, dfAvgWidth = 500, dfMaxWidth = 1000, dfFirstChar = 32;
  int32_t dfLastChar = 255, dfDefaultChar = 0, dfBreakChar = 0, dfWidthBytes = 0;
  int32_t dfDevice = 199, dfFace = 210, dfBitsPointer = 0, dfBitsOffset = 0;
  int32_t dfSizeFields = 30, dfExtMetricsOffset = 147, dfExtentTable = -1, dfOriginTable = 0;
  int32_t dfPairKernTable = 0, dfTrackKernTable = 0, dfDriverInfo = -1, dfReserved = 0;
  unsigned char notice[60] = {};

  int32_t etmSize = 52, etmPointSize = 240, etmOrientation = 0, etmMasterHeight = 1000;
  int32_t etmMinScale = 3, etmMaxScale = 1000, etmMasterUnits = 1000, etmCapHeight = -1;
  int32_t etmXHeight = -1, etmLowerCaseAscent = -1, etmLowerCaseDescent = -1, etmSlant = 0;
  int32_t etmSuperScript = -500, etmSubScript = 250, etmSuperScriptSize = 500, etmSubScriptSize = 500;
  int32_t etmUnderlineOffset = 100, etmUnderlineWidth = 50, etmDoubleUpperUnderlineOffset = 50,
          etmDoubleLowerUnderlineOffset = 100;
  int32_t etmDoubleUpperUnderlineWidth = 25, etmDoubleLowerUnderlineWidth = 25, etmStrikeOutOffset = 405,
          etmStrikeOutWidth = 50;
  int32_t etmKernPairs = 0, etmKernTracks = 0;

  std::string deviceName = "PostScript", faceName;
  std::string driverInfo;           // the PostScript name of the font
  std::array<int32_t, 256> widths;  // by code
};

}  // namespace PFM
