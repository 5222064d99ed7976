// One font of a CFF font set: its Top DICT and Private DICT as fields, its charset, encoding, glyph programs and local
// subroutines. A CID-keyed font has further such records, one for each of its font DICTs.
#pragma once

#include <cstdint>
#include <cstdio>
#include <vector>

#include "font/base/dictionary_values.h"
#include "font/cff/index.h"

namespace PFB {
class CPFB;
}

namespace PFM {
class CPFM;
}

namespace CFF {

class CCFF;
class CData;

class CDictionary : public FONT::SDictionaryValues {
public:
  // The set whose strings and global subroutines the font uses; it outlives the font. May be null.
  explicit CDictionary(CCFF* set) : owner(set) {}

  void Clear() { *this = CDictionary(owner); }

  int GetGlyphCount() const { return CharStrings.GetCount(); }
  bool IsCIDKeyed() const { return Registry != 0; }
  // The record whose Private values and local subroutines hold for a glyph: the font itself, or one of its font DICTs.
  const CDictionary& GetPrivate(int glyph) const { return FDArray.empty() ? *this : FDArray[GetFontDictNumber(glyph)]; }
  uint8_t GetFontDictNumber(int glyph) const { return size_t(glyph) < FDSelect.size() ? FDSelect[glyph] : 0; }
  // The first glyph with a SID (a CID in CID-keyed fonts), or -1.
  int FindGlyph(uint16_t sid) const;
  // The glyph that a code of StandardEncoding names, as accented characters refer to their parts; -1 for none.
  int FindStandardGlyph(int code) const;

  // The record as DICT data. An offset that is 0 is left out.
  void WriteTopDict(CData& output) const;
  void WritePrivateDict(CData& output) const;

  // Reads the operators of a DICT into the fields. A damaged entry costs only itself; repaired is set when values were
  // dropped or corrected.
  void ParseDict(FONT::CBytes data, bool& repaired);

  // Takes over the values and the glyphs of a Type 1 font. Fails as CCFF::CreateFromType1 does.
  bool LoadFromType1(const PFB::CPFB& font);
  // Copies the values and texts of the DICTs into a Type 1 font.
  void ExportToType1(PFB::CPFB& font) const;
  // Makes a Type 1 font of the whole record. It keeps no reference to the set.
  // False when a glyph is damaged; it is converted as far as it can be read. Glyphs of a CID-keyed font get no names.
  bool ConvertToType1(PFB::CPFB& font, PFM::CPFM& metrics) const;
  // Copies the DICT values and the local subroutines of another record; glyphs, charset and encoding end up empty.
  void CopyFrom(const CDictionary& source);

  // Describes the record and all its glyphs as text. False when that can't be written.
  bool Dump(FILE* file) const;
  // Into a file; without a path into one that is named after the font.
  bool Dump(const char* path) const;

  // SID of the glyph name for each character code, 0 for codes without a glyph.
  uint16_t encoding[256] = {};
  // For each glyph its name's SID, or its CID in CID-keyed fonts.
  std::vector<uint16_t> charset;

  uint32_t CharstringType = 2;
  bool hasFontMatrix = false;  // FontMatrix is written only when set
  FONT::SNumbers<16, uint32_t> XUID;

  // Texts by SID, 0 when absent.
  uint16_t version = 0, Notice = 0, Copyright = 0, FullName = 0, FamilyName = 0, Weight = 0;
  uint16_t PostScript = 0;

  // Private values.
  uint32_t initialRandomSeed = 0;
  double defaultWidthX = 0;
  double nominalWidthX = 0;

  // CID-keyed fonts: a Registry makes the font one.
  uint16_t Registry = 0;
  uint16_t Ordering = 0;
  uint32_t Supplement = 0;
  uint32_t CIDFontVersion = 0, CIDFontRevision = 0, CIDFontType = 0;
  uint32_t CIDCount = 8720;
  std::vector<CDictionary> FDArray;
  std::vector<uint8_t> FDSelect;  // font DICT for each glyph
  uint16_t FontName = 0;

  uint32_t SyntheticBase = 0;
  uint16_t BaseFontName = 0;
  FONT::SNumbers<48, int32_t> BaseFontBlend;

  // Positions in the file, as the reader found or the writer computed them; they mean nothing between the two.
  int64_t PrivateOffset = 0, PrivateSize = 0, SubrsOffset = 0;
  int64_t charsetOffset = 0, EncodingOffset = 0, CharStringsOffset = 0, FDArrayOffset = 0, FDSelectOffset = 0;

  CIndex CharStrings;
  CIndex Subrs;
  CCFF* owner;
};

}  // namespace CFF
