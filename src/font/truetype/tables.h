// The decoded tables of TrueType and OpenType fonts, but for the character map and the glyphs. Fields are named as in
// the OpenType specification. Missing bytes of short tables read as zeros.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "bse/big_endian.h"
#include "font/truetype/platforms.h"
#include "font/truetype/table.h"

namespace BSE {
template <class T>
class CBasicString;
using CWString = CBasicString<char16_t>;
}  // namespace BSE

namespace TTF {

// Rounds to the nearest value that the fields can hold.
int16_t RoundToUnits(double value);
uint16_t RoundToAdvance(double value);

struct SBox {
  int16_t xMin, yMin, xMax, yMax;

  SBox Union(const SBox& other) const;
};

// One advance and side bearing for each glyph of the font.
struct SMetric {
  uint16_t advance = 0;
  int16_t sideBearing = 0;
  bool operator==(const SMetric&) const = default;
};

enum EMacStyle { BoldStyle = 0x01, ItalicStyle = 0x02, CondensedStyle = 0x20, ExtendedStyle = 0x40 };

// Is written from its fields in any case, and need not be marked.
class CHead : public CTable {
public:
  static constexpr uint32_t Size = 54, MagicNumber = 0x5F0F3CF5;

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;
  SBox GetBox() const { return {xMin, yMin, xMax, yMax}; }
  void SetBox(const SBox& box);
  void Include(const SBox& box) { SetBox(GetBox().Union(box)); }

  uint32_t version = 0, fontRevision = 0, checkSumAdjustment = 0, magicNumber = 0;
  uint16_t flags = 0, unitsPerEm = 0;
  uint32_t created[2] = {}, modified[2] = {};
  int16_t xMin = 0, yMin = 0, xMax = 0, yMax = 0;
  uint16_t macStyle = 0, lowestRecPPEM = 0;
  int16_t fontDirectionHint = 0, indexToLocFormat = 0, glyphDataFormat = 0;
};

class Chhea : public CTable {
public:
  static constexpr uint32_t Size = 36;

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;
  // Widens the extremes by those of a glyph; an empty one has no box. The caller marks the table.
  void Include(const SMetric& metric, const std::optional<SBox>& box);

  uint32_t version = 0x00010000;
  int16_t ascender = 0, descender = 0, lineGap = 0;
  uint16_t advanceWidthMax = 0;
  int16_t minLeftSideBearing = 0, minRightSideBearing = 0, xMaxExtent = 0;
  int16_t caretSlopeRise = 0, caretSlopeRun = 0, caretOffset = 0, reserved[4] = {}, metricDataFormat = 0;
  uint16_t numberOfHMetrics = 0;
};

class Cvhea : public CTable {
public:
  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;

  uint32_t version = 0x00010000;
  int16_t ascender = 0, descender = 0, lineGap = 0;
  uint16_t advanceHeightMax = 0;
  int16_t minTopSideBearing = 0, minBottomSideBearing = 0, yMaxExtent = 0;
  int16_t caretSlopeRise = 0, caretSlopeRun = 0, caretOffset = 0, reserved[4] = {}, metricDataFormat = 0;
  uint16_t numOfLongVerMetrics = 0;
};

class Cmaxp : public CTable {
public:
  static constexpr uint32_t MinSize = 6, FullSize = 32;
  static constexpr uint32_t ShortVersion = 0x00005000, FullVersion = 0x00010000;

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;

  uint32_t version = 0x00010000;
  uint16_t numGlyphs = 0;
  // Only in version 1.0.
  uint16_t maxPoints = 0, maxContours = 0, maxCompositePoints = 0, maxCompositeContours = 0, maxZones = 0;
  uint16_t maxTwilightPoints = 0, maxStorage = 0, maxFunctionDefs = 0, maxInstructionDefs = 0, maxStackElements = 0;
  uint16_t maxSizeOfInstructions = 0, maxComponentElements = 0, maxComponentDepth = 0;
};

class CCMapSubTable;

class COS_2 : public CTable {
public:
  static constexpr uint32_t MinSize = 68;
  static constexpr uint32_t Sizes[] = {78, 86, 96};  // by version

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;
  // Takes first and last character from a map of format 0, 4 or 6. The caller marks the table.
  void SetCharIndexRange(const CCMapSubTable& map);

  uint16_t version = 0;
  int16_t xAvgCharWidth = 0;
  uint16_t usWeightClass = 0, usWidthClass = 0, fsType = 0;
  int16_t ySubscriptXSize = 0, ySubscriptYSize = 0, ySubscriptXOffset = 0, ySubscriptYOffset = 0;
  int16_t ySuperscriptXSize = 0, ySuperscriptYSize = 0, ySuperscriptXOffset = 0, ySuperscriptYOffset = 0;
  int16_t yStrikeoutSize = 0, yStrikeoutPosition = 0, sFamilyClass = 0;
  uint8_t panose[10] = {};
  uint32_t ulUnicodeRange[4] = {};
  char achVendID[4] = {};
  uint16_t fsSelection = 0, usFirstCharIndex = 0, usLastCharIndex = 0;
  int16_t sTypoAscender = 0, sTypoDescender = 0, sTypoLineGap = 0;
  uint16_t usWinAscent = 0, usWinDescent = 0;
  uint32_t ulCodePageRange1 = 0, ulCodePageRange2 = 0;
  int16_t sxHeight = 0, sCapHeight = 0;
  uint16_t usDefaultChar = 0, usBreakChar = 0, usMaxContext = 0;
};

class CPost : public CTable {
public:
  static constexpr uint32_t HeaderSize = 32;
  static constexpr uint32_t Version1 = 0x00010000, Version2 = 0x00020000, Version25 = 0x00025000, Version3 = 0x00030000;

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;

  // Null for a glyph without a name. Valid until names are changed.
  const char* GetGlyphName(int glyph) const;
  // Turns a table with the standard names into one of version 2.0 when needed. The caller marks the table.
  void SetGlyphName(CTTF* font, int glyph, const char* name);
  // Keeps the names of the flagged glyphs, and as many glyphs as there are flags. The caller marks the table.
  void KeepGlyphNames(const std::vector<uint8_t>& kept);
  bool ListsGlyphs() const { return version == Version2 || version == Version25; }
  bool HasKnownVersion() const { return version == Version1 || ListsGlyphs() || version == Version3; }

  uint32_t version = Version3;
  int32_t italicAngle = 0;  // 16.16
  int16_t underlinePosition = 0, underlineThickness = 0;
  uint32_t isFixedPitch = 0, minMemType42 = 0, maxMemType42 = 0, minMemType1 = 0, maxMemType1 = 0;
  // Versions 2.0 and 2.5: below 258 a standard name, above an entry of names.
  std::vector<uint16_t> glyphNameIndex;
  std::vector<std::string> names;
};

class CName : public CTable {
public:
  enum ENameID { FamilyID = 1, SubfamilyID = 2, FullNameID = 4, PostScriptNameID = 6 };

  struct CRecord {
    uint16_t platformID = 0, encodingID = 0, languageID = 0, nameID = 0;
    uint16_t length = 0, offset = 0;  // bytes in the table, from stringOffset on
    std::vector<char16_t> text;       // of added records; others are decoded from the table when asked for

    bool IsMacintosh() const { return platformID == Macintosh; }  // one byte for each character, not two
    bool IsEnglish() const {
      return IsMacintosh() ? languageID == MacintoshEnglish : platformID == Windows && languageID == WindowsEnglish;
    }
  };

  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;

  // The text of the first WindowsEnglish record of a name and platform; empty without one.
  BSE::CWString FindName(int nameID, int platformID) const;
  // The record's text in Unicode. False when it is empty or its encoding is unknown.
  bool GetRecordText(BSE::CWString& text, const CRecord& record) const;
  // A Macintosh or Windows record in English. A null text adds nothing. The caller marks the table.
  void AddName(int platformID, int nameID, const char16_t* text);

  // Makes a Windows record in English of a Macintosh one. The caller marks the table.
  void MoveToWindows(CRecord& record, int encodingID) const;

  // The names a font is known by: family and subfamily in English, the primary name, and every other name, sorted.
  // False without a primary name.
  bool GetNames(BSE::CWString& family, BSE::CWString& subfamily, BSE::CWString& primary,
                std::vector<BSE::CWString>& alternatives) const;

  uint16_t format = 0;
  std::vector<CRecord> records;

private:
  void WriteText(const CRecord& record);
  std::vector<char16_t> GetUnits(const CRecord& record, size_t maxLength = SIZE_MAX) const;

  FONT::CFontData m_strings;  // the table as it was parsed, kept for the records' texts
  uint16_t m_stringOffset = 0;
};

class Chmtx : public CTable {
public:
  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;
  void SetCount(int n) { metrics.resize(n > 0 ? n : 0); }

  std::vector<SMetric> metrics;
};

class Cvmtx : public CTable {
public:
  bool Parse(CTTF* font) override;
  bool Serialize(CTTF* font) override;
  void SetCount(int n) { metrics.resize(n > 0 ? n : 0); }

  std::vector<SMetric> metrics;
};

// Offsets of the glyphs: entry i at byte 2i (halved) or 4i.
class CTTF_loca : public CTable {
public:
  // Where a glyph's data begin; an entry past the table reads its last whole one.
  uint32_t GetOffset(uint32_t index, bool longOffsets) const {
    const uint32_t size = longOffsets ? 4 : 2, count = GetLength() / size;
    if (!count) return 0;
    const unsigned char* p = GetData() + size * (index < count ? index : count - 1);
    return longOffsets ? BSE::GetUInt32(p) : 2 * BSE::GetUInt16(p);
  }

  // Filled by the font's check: the bytes that each glyph's data really take, whether they are damaged or missing, and
  // whether the glyph is so large that its hints may take seconds.
  std::vector<uint32_t> glyphLengths;
  std::vector<bool> areLost, areHuge;
};

}  // namespace TTF
