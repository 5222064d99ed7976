// An OpenType font program: glyphs in a CFF table, names, metrics and character maps in TrueType tables. A file without
// the CFF table is its TrueType part alone.
#pragma once

#include "font/program/font_program_truetype.h"
#include "font/program/font_program_type1c.h"

namespace PDF {

class CFontProgramOpenType : public CFontProgram {
public:
  int GetProgramType() const override { return m_Glyphs->GetProgramType(); }
  int GetFontFileType() const override { return CFFProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.otf"; }
  bool IsCIDKeyed() const override { return m_Glyphs->IsCIDKeyed(); }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override;
  FONT::CFontData GetRenderingData() override;

  int GetGlyphCount() const override { return m_Glyphs->GetGlyphCount(); }
  int GetCodeCount(bool simple) const override { return m_Glyphs->GetCodeCount(simple); }
  const std::vector<double>& GetWidths() override;
  const std::vector<const char*>& GetGlyphNames() override { return m_Glyphs->GetGlyphNames(); }
  const char* const* GetEncoding() override { return m_Glyphs->GetEncoding(); }
  const std::vector<uint16_t>& GetUnicodes() override { return m_Tables.GetUnicodes(); }
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;
  std::vector<uint16_t> GetGlyphMap(int count, const uint32_t* unicodes) override {
    return m_Tables.GetGlyphMap(count, unicodes);
  }
  std::vector<uint16_t> GetGlyphToCIDMap() override { return m_Glyphs->GetGlyphToCIDMap(); }
  bool GetUnicodeRanges(CRangeArray& codes, CRangeArray& glyphs) override {
    return m_Tables.GetUnicodeRanges(codes, glyphs);
  }
  bool GetCodePageRanges(uint32_t (&ranges)[2]) override { return m_Tables.GetCodePageRanges(ranges); }

  const BSE::WChar* GetFontName() override { return m_Tables.GetFontName(); }
  int GetFirstChar() override { return m_Tables.GetFirstChar(); }
  int GetLastChar() override { return m_Tables.GetLastChar(); }
  bool GetFontMatrix(double (&matrix)[6]) const override {
    return m_Tables.GetFontMatrix(matrix) || m_CFF.GetFontMatrix(matrix);
  }
  bool GetFontBBox(double (&box)[4]) const override { return m_Tables.GetFontBBox(box) || m_CFF.GetFontBBox(box); }
  const char* GetStretch() const override { return m_Tables.GetStretch(); }
  int GetWeight() const override { return m_Tables.GetWeight(); }
  uint32_t GetFlags() const override { return m_Tables.GetFlags(); }
  double GetItalicAngle() const override { return m_Tables.GetItalicAngle(); }
  double GetAscent() const override { return m_Tables.GetAscent() ? m_Tables.GetAscent() : m_CFF.GetAscent(); }
  double GetDescent() const override { return m_Tables.GetDescent() ? m_Tables.GetDescent() : m_CFF.GetDescent(); }
  double GetLeading() const override { return m_Tables.GetLeading(); }
  double GetCapHeight() const override { return m_Tables.GetCapHeight(); }
  double GetXHeight() const override { return m_Tables.GetXHeight(); }

  bool IsSafeToDraw(int glyph) override { return m_Glyphs->IsSafeToDraw(glyph); }
  bool HasGlyphOutline(int glyph) override { return m_Glyphs->HasGlyphOutline(glyph); }

protected:
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override {
    return HasCFF() ? m_CFF.CreateOutline(glyph, withStems) : m_Tables.CreateOutline(glyph, withStems);
  }

private:
  bool HasCFF() const { return m_Glyphs == &m_CFF; }

  CFontProgramTrueType m_Tables;
  CFontProgramType1C m_CFF;
  CFontProgram* m_Glyphs = &m_Tables;  // the part that has the outlines
};

}  // namespace PDF
