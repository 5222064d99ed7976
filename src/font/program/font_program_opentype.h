// An OpenType font program: glyphs in a CFF table, names, metrics and character maps in TrueType tables. A file without
// the CFF table is its TrueType part alone.
#pragma once

#include "font/program/font_program_truetype.h"
#include "font/program/font_program_type1c.h"

namespace PDF {

class CFontProgramOpenType : public CFontProgram {
public:
  int GetProgramType() const override { return m_glyphs->GetProgramType(); }
  int GetFontFileType() const override { return CFFProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.otf"; }
  bool IsCIDKeyed() const override { return m_glyphs->IsCIDKeyed(); }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override;
  FONT::CFontData GetRenderingData() override;

  int GetGlyphCount() const override { return m_glyphs->GetGlyphCount(); }
  int GetCodeCount(bool simple) const override { return m_glyphs->GetCodeCount(simple); }
  const std::vector<double>& GetWidths() override;
  const std::vector<const char*>& GetGlyphNames() override { return m_glyphs->GetGlyphNames(); }
  const char* const* GetEncoding() override { return m_glyphs->GetEncoding(); }
  const std::vector<uint16_t>& GetUnicodes() override { return m_tables.GetUnicodes(); }
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;
  std::vector<uint16_t> GetGlyphMap(int count, const uint32_t* unicodes) override {
    return m_tables.GetGlyphMap(count, unicodes);
  }
  std::vector<uint16_t> GetGlyphToCIDMap() override { return m_glyphs->GetGlyphToCIDMap(); }
  bool GetUnicodeRanges(CRangeArray& codes, CRangeArray& glyphs) override {
    return m_tables.GetUnicodeRanges(codes, glyphs);
  }
  bool GetCodePageRanges(uint32_t (&ranges)[2]) override { return m_tables.GetCodePageRanges(ranges); }

  const BSE::WChar* GetFontName() override { return m_tables.GetFontName(); }
  int GetFirstChar() override { return m_tables.GetFirstChar(); }
  int GetLastChar() override { return m_tables.GetLastChar(); }
  bool GetFontMatrix(double (&matrix)[6]) const override {
    return m_tables.GetFontMatrix(matrix) || m_cff.GetFontMatrix(matrix);
  }
  bool GetFontBBox(double (&box)[4]) const override { return m_tables.GetFontBBox(box) || m_cff.GetFontBBox(box); }
  const char* GetStretch() const override { return m_tables.GetStretch(); }
  int GetWeight() const override { return m_tables.GetWeight(); }
  uint32_t GetFlags() const override { return m_tables.GetFlags(); }
  double GetItalicAngle() const override { return m_tables.GetItalicAngle(); }
  double GetAscent() const override { return m_tables.GetAscent() ? m_tables.GetAscent() : m_cff.GetAscent(); }
  double GetDescent() const override { return m_tables.GetDescent() ? m_tables.GetDescent() : m_cff.GetDescent(); }
  double GetLeading() const override { return m_tables.GetLeading(); }
  double GetCapHeight() const override { return m_tables.GetCapHeight(); }
  double GetXHeight() const override { return m_tables.GetXHeight(); }

  bool IsSafeToDraw(int glyph) override { return m_glyphs->IsSafeToDraw(glyph); }
  bool HasGlyphOutline(int glyph) override { return m_glyphs->HasGlyphOutline(glyph); }

protected:
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override {
    return HasCFF() ? m_cff.CreateOutline(glyph, withStems) : m_tables.CreateOutline(glyph, withStems);
  }

private:
  bool HasCFF() const { return m_glyphs == &m_cff; }

  CFontProgramTrueType m_tables;
  CFontProgramType1C m_cff;
  CFontProgram* m_glyphs = &m_tables;  // the part that has the outlines
};

}  // namespace PDF
