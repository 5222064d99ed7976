// The character map of a TrueType font: characters to glyphs in one or more subtables.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <vector>

#include "font/truetype/platforms.h"
#include "font/truetype/table.h"

namespace TTF {

// An encoding record with its subtable, decoded for the formats 0, 2, 4 and 6. Others keep their bytes and are written
// back unchanged.
class CCMapSubTable {
public:
  bool Is(int platform, int encoding) const { return platformID == platform && encodingID == encoding; }
  bool HasCommonFormat() const { return format == 0 || format == 4 || format == 6; }
  bool CanLookUp() const { return HasCommonFormat() || format == 2 || format == 12; }
  // The glyph of a character; 0 for none.
  uint16_t GetGlyph(uint32_t code) const;
  // Calls visit(code, glyph) for the characters up to 0xFFFF that have a glyph, in the order of the subtable.
  void ForEachCode(const std::function<void(uint16_t, uint16_t)>& visit) const;

  // What the codes are.
  enum class ECodes { Unicode, WinAnsi, MacRoman, Symbol };
  ECodes GetCodes() const;
  // The character that a code stands for; 0 for none.
  static uint16_t GetCharacter(ECodes codes, uint16_t code);
  uint16_t GetCharacter(uint16_t code) const { return GetCharacter(GetCodes(), code); }
  std::optional<uint32_t> FindCode(uint32_t character) const;
  uint16_t GetGlyphOfCharacter(uint32_t character) const;  // 0 for none

  // Building. One without codes in the place of this one, and one of format 4 for Windows.
  CCMapSubTable MakeEmpty(int newFormat) const;
  static CCMapSubTable MakeWindows(int encoding);
  // A subtable for Windows that is complete with one run of codes.
  static CCMapSubTable MakeWindows(int encoding, uint16_t first, std::span<const uint16_t> runGlyphs);
  // Segments of format 4 are added in the order of their codes, with glyphs that count up or are listed; then ended.
  void AddSegment(uint16_t first, uint16_t last, uint16_t firstGlyph);
  void AddSegment(uint16_t first, std::span<const uint16_t> runGlyphs);
  void EndSegments();
  // Whether the 16 bits of its length and offsets are enough for it.
  bool Fits() const;

  uint16_t platformID = 0, encodingID = 0;
  uint32_t offset = 0;
  uint16_t format = 0, length = 0, language = 0;
  // Format 0: glyphs of the 256 codes; 2 and 4: glyphIdArray; 6: glyphs from firstCode on.
  std::vector<uint16_t> glyphs;

  // Format 2.
  struct SSubHeader {
    uint16_t firstCode, entryCount;
    int16_t idDelta;
    uint16_t idRangeOffset;
  };
  std::vector<uint16_t> subHeaderKeys;
  std::vector<SSubHeader> subHeaders;

  // Format 4. The last segment is always the one of 0xFFFF.
  struct SSegment {
    uint16_t endCode, startCode;
    int16_t idDelta;
    uint16_t idRangeOffset;
  };
  std::vector<SSegment> segments;
  bool sorted = false;  // each segment is known to lie behind the one before
  uint16_t reservedPad = 0;

  // Format 6.
  uint16_t firstCode = 0;

  FONT::CFontData bytes;  // of other formats

private:
  uint16_t GetFormat2Glyph(uint32_t code) const;
  uint16_t GetFormat4Glyph(uint32_t code) const;
  uint16_t GetFormat12Glyph(uint32_t code) const;
  uint16_t LookupGlyph(size_t segment, uint32_t code) const;
  uint16_t GetFromArray(int64_t index, int delta) const;
};

class CCMap : public CTable {
public:
  using CSubTable = CCMapSubTable;

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;

  uint16_t version = 0;
  std::vector<CSubTable> subTables;

private:
  bool ParseSubTable(CSubTable& subTable);
  void ParseFormat2(CSubTable& subTable);
  void ParseFormat4(CSubTable& subTable);
  void SerializeSubTable(const CSubTable& subTable);
  void SerializeFormat0(const CSubTable& subTable);
  void SerializeFormat2(const CSubTable& subTable);
  void SerializeFormat4(const CSubTable& subTable);
};

}  // namespace TTF
