// A font program with TrueType outlines: an embedded one, a .ttf file or a face of a collection.
#pragma once

#include <span>

#include "bse/text/string.h"
#include "font/program/font_program.h"
#include "font/subset/glyph_origins.h"
#include "font/truetype/ttf.h"

namespace PDF {

class CCMapEncoding;
class CEncoding;

class CFontProgramTrueType : public CFontProgram {
public:
  int GetProgramType() const override { return TrueTypeProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.ttf"; }
  bool IsCIDKeyed() const override { return true; }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override { return m_font.Write(stream); }
  int64_t GetLength1() const override { return int64_t(m_font.fontSize); }
  FONT::CFontData GetRenderingData() override;

  int GetGlyphCount() const override { return m_font.maxp.numGlyphs; }
  int GetCodeCount(bool simple) const override { return simple ? SimpleCodeCount : GetGlyphCount(); }
  const std::vector<double>& GetWidths() override;

  // Characters, names and glyphs: font_program_truetype_codes.cpp.
  const std::vector<const char*>& GetGlyphNames() override;
  const char* const* GetEncoding() override;
  const std::vector<BSE::WChar>& GetUnicodes() override;
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;
  std::vector<uint16_t> GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                            const CCharacterOf& characterOf) override;
  std::vector<uint16_t> GetGlyphMap(int count, const uint32_t* unicodes) override;
  std::vector<uint16_t> GetGlyphToCIDMap() override;
  bool GetUnicodeRanges(CRangeArray& codes, CRangeArray& glyphs) override;
  // The subtable of the character map that suits symbolic fonts, or the others, best; null when there is none.
  const TTF::CCMapSubTable* FindCMapSubtable(bool symbolic) const;
  // The first subtable of a platform and an encoding that has format 0, 4 or 6; null when there is none.
  const TTF::CCMapSubTable* FindSubtable(int platform, int encoding) const;

  bool HasWindowsUnicodeMap() const override { return FindSubtable(TTF::Windows, TTF::WindowsUnicode); }
  bool GetCodePageRanges(uint32_t (&ranges)[2]) override;
  const BSE::WChar* GetFontName() override;
  int GetFirstChar() override { return ' '; }
  int GetLastChar() override { return SimpleCodeCount - 1; }
  bool GetFontMatrix(double (&matrix)[6]) const override;
  bool GetFontBBox(double (&box)[4]) const override;
  const char* GetStretch() const override;
  int GetWeight() const override;
  uint32_t GetFlags() const override;
  double GetItalicAngle() const override;
  double GetAscent() const override { return Scale(m_font.hhea.ascender); }
  double GetDescent() const override { return Scale(m_font.hhea.descender); }
  double GetLeading() const override { return Scale(m_font.hhea.lineGap); }
  double GetCapHeight() const override { return HasOS2() ? Scale(m_font.OS_2.sCapHeight) : 0; }
  double GetXHeight() const override { return HasOS2() ? Scale(m_font.OS_2.sxHeight) : 0; }

  // Outlines: font_program_truetype_outlines.cpp.
  bool HasGlyphOutline(int glyph) override;
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override;
  bool IsWhole() const override { return !m_font.isCutOff; }
  bool IsGlyphDamaged(int glyph) override;
  bool IsSafeToHint(int glyph) const override;

  // Names and metrics: font_program_truetype_setters.cpp.
  bool SetFontName(const BSE::WChar* name) override;
  bool SetWeight(int weight) override;
  bool SetFlags(uint32_t flags) override;
  bool SetItalicAngle(double degrees) override;
  bool AddFontBBox(const double (&box)[4]) override;
  bool SetAscent(double ascent) override;
  bool SetDescent(double descent) override;
  bool SetLeading(double leading) override;
  // Renames the font and stretches its glyphs to the widths of their 256 codes. `glyphNames` is null for a symbolic
  // font. Of several codes of a glyph a flagged one counts, and of those beyond the flags the narrowest.
  bool ScaleToWidths(const BSE::WChar* name, const char* const* glyphNames, const double* widths,
                     std::span<const uint8_t> codeFlags);

  // Changing the character map: font_program_truetype_cmap.cpp.
  bool Clean(uint32_t uses) override;
  bool RepairCharMap() override;
  // Makes a symbolic character map of the one for text. The other way round is only traced.
  bool SetSymbolic(bool symbolic);

  // In font/subset.
  bool Subset(uint32_t uses) override;
  int DuplicateGlyph(int glyph, int code, const char* name) override;
  // For the tables around a CFF program: keeps the flagged glyphs and numbers them anew.
  bool SubsetRenumbered(const std::vector<uint8_t>& kept);
  // Merge; with `origins` for the tables around a CFF program, which has decided where each glyph comes from.
  int MergeTrueType(CFontProgramTrueType& other, uint32_t uses, const CGlyphOrigins* origins);

  // In font/export.
  bool Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable, bool byUnicode) override;
  // Give each code a character that no code of another glyph has, 0 for none. Where that takes more than the font
  // tells, its Unicode map is rewritten. Without an encoding, and for the other kind of font, they do nothing.
  static void AssignSimpleFontUnicodes(const CEncoding* encoding, CFont& font, std::span<uint32_t> unicodes);
  static void AssignCIDFontUnicodes(const CCMapEncoding* encoding, CFont& font, std::span<uint32_t> unicodes);

  const TTF::CTTF& GetTables() const { return m_font; }
  // The tables, to be changed; the caller marks them.
  TTF::CTTF& EditTables();

protected:
  int MergeProgram(CFontProgram& other, uint32_t uses) override;
  void AddFingerprint(CFingerprint& print) override;
  void AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) override;
  void MarkParts(std::vector<uint8_t>& usage) override;

private:
  // Thousandths of an em in whole font units.
  int16_t ToUnits(double value) const;
  // As FindCMapSubtable, with format 2 converted.
  TTF::CCMapSubTable* EditCMapSubtable(bool symbolic);
  void OnGlyphsChanged();
  bool AdaptToFont(TTF::CTTF& tables, const CFont& font);
  // Font units in whole thousandths of an em.
  double Scale(int value) const;
  bool HasOS2() const { return m_font.OS_2.GetLength() >= TTF::COS_2::MinSize; }
  bool HasPost() const { return m_font.post.GetLength() >= TTF::CPost::HeaderSize; }
  const TTF::CCMapSubTable* FindUnicodeSubtable() const;
  // The glyph itself when the font has it and it is not the one for missing characters, else NoGlyph.
  uint16_t Checked(uint16_t glyph) const { return glyph && glyph < GetGlyphCount() ? glyph : NoGlyph; }
  const TTF::CCMapSubTable* FindSubtableOfCodes() const;
  std::vector<uint16_t> MapThrough(const TTF::CCMapSubTable* map, int count, bool symbolic, const char* const* names);
  // The Map functions fill the entries that are still NoGlyph.
  void MapByCode(std::vector<uint16_t>& glyphs, const TTF::CCMapSubTable* map) const;
  void MapByName(std::vector<uint16_t>& glyphs, const TTF::CCMapSubTable* map, const char* const* names) const;
  void MapByPostNames(std::vector<uint16_t>& glyphs, const char* const* names);
  // MapByCharacter is for codes with made-up names. With `replaces` it drops what their mere codes have led to.
  void MapByCharacter(std::vector<uint16_t>& glyphs, const char* const* names, const CCharacterOf& characterOf,
                      bool replaces) const;
  // Decodes a glyph into the glyf table's fields. False for one without contours.
  bool ParseGlyph(int glyph);
  bool IsNestedTooDeeply(int glyph);

  TTF::CTTF m_font;
  FONT::CFontData m_file;  // of a repaired font and of a collection's face none until it is asked for
  BSE::CWString m_fontName;
};

}  // namespace PDF
