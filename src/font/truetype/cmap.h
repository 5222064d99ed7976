// The character map of a TrueType font: characters to glyphs in one or more subtables.
#pragma once

#include <cstdint>
#include <vector>

#include "font/truetype/table.h"

namespace TTF {

// An encoding record with its subtable, decoded for the formats 0, 2, 4 and 6. Others keep their bytes and are written
// back unchanged.
class CCMapSubTable {
public:
  uint16_t platformID = 0, encodingID = 0;
  uint32_t offset = 0;
  uint16_t format = 0, length = 0, language = 0;
  // Format 0: glyphs of the 256 codes; 2 and 4: glyphIdArray; 6: glyphs from firstCode on.
  std::vector<uint16_t> glyphs;

  // Format 2.
  struct CSubHeader {
    uint16_t firstCode, entryCount;
    int16_t idDelta;
    uint16_t idRangeOffset;
  };
  std::vector<uint16_t> subHeaderKeys;
  std::vector<CSubHeader> subHeaders;

  // Format 4. The last segment is always the one of 0xFFFF.
  struct CSegment {
    uint16_t endCode, startCode;
    int16_t idDelta;
    uint16_t idRangeOffset;
  };
  std::vector<CSegment> segments;
  uint16_t reservedPad = 0;

  // Format 6.
  uint16_t firstCode = 0;

  FONT::CFontData bytes;  // of other formats
};

class CCMap : public CTable {
public:
  using CSubTable = CCMapSubTable;

  bool Parse(CTTF* pFont) override;
  bool Serialize(CTTF* pFont) override;

  uint16_t version = 0;
  std::vector<CSubTable> subTables;

private:
  bool ParseSubTable(CSubTable& subTable);
  void ParseFormat2(CSubTable& subTable);
  void ParseFormat4(CSubTable& subTable);
};

}  // namespace TTF
