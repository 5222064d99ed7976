// A font program with TrueType outlines: an embedded one, a .ttf file or a face of a collection.
#pragma once

#include "bse/text/string.h"
#include "font/program/font_program.h"
#include "font/truetype/ttf.h"

namespace PDF {

class CFontProgramTrueType : public CFontProgram {
public:
  int GetProgramType() const override { return TrueTypeProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.ttf"; }
  bool IsCIDKeyed() const override { return true; }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override { return m_font.Write(stream); }
  FONT::CFontData GetRenderingData() override;

  int GetGlyphCount() const override { return m_font.maxp.numGlyphs; }
  int GetCodeCount(bool simple) const override { return simple ? SimpleCodeCount : GetGlyphCount(); }
  const std::vector<double>& GetWidths() override;

  // Characters, names and glyphs: font_program_truetype_codes.cpp.
  const std::vector<const char*>& GetGlyphNames() override;
  const char* const* GetEncoding() override;
  const std::vector<uint16_t>& GetUnicodes() override;
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;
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

  TTF::CTTF& GetTables() { return m_font; }

private:
  // Font units in whole thousandths of an em.
  double Scale(int value) const;
  bool HasOS2() const { return m_font.OS_2.GetLength() >= TTF::COS_2::MinSize; }
  bool HasPost() const { return m_font.post.GetLength() >= TTF::CPost::HeaderSize; }
  const TTF::CCMapSubTable* FindUnicodeSubtable() const;
  // The glyph itself when the font has it and it is not the one for missing characters, else NoGlyph.
  uint16_t Checked(uint16_t glyph) const { return glyph && glyph < GetGlyphCount() ? glyph : NoGlyph; }
  void MapByPostNames(std::vector<uint16_t>& glyphs, const char* const* names);
  // Decodes a glyph into the glyf table's fields. False for one without contours.
  bool ParseGlyph(int glyph);

  TTF::CTTF m_font;
  FONT::CFontData m_file;  // of a repaired font and of a collection's face none until it is asked for
  BSE::CWString m_fontName;
};

}  // namespace PDF
