// An OpenType font program: glyphs in a CFF table, names, metrics and character maps in TrueType tables. A file without
// the CFF table is its TrueType part alone.
#pragma once

#include "font/program/font_program_truetype.h"
#include "font/program/font_program_type1c.h"
#include "font/program/outline.h"

namespace PDF {

// Answers each question from one of two programs held by value, or from the second when the first
// has no answer. Questions about outlines, encoding and glyph names go to the part m_glyphs points
// to, those about characters and font-wide metrics to the tables first. Changes to shared values
// are made in both, so that the two don't contradict each other when written.
class CFontProgramOpenType : public CFontProgram {
public:
  int GetProgramType() const override { return m_glyphs->GetProgramType(); }
  // This stays the same for a file without a CFF table, whereas GetProgramType follows the part
  // with the outlines.
  int GetFontFileType() const override { return CFFProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.otf"; }
  bool IsCIDKeyed() const override { return m_glyphs->IsCIDKeyed(); }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override;
  bool Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable, bool byUnicode) override;
  // The CFF program, or the TrueType one, by itself and with the usage flags. Null when it can't be written.
  std::unique_ptr<CFontProgram> ExtractInnerProgram();
  FONT::CFontData GetRenderingData() override;

  // The count decides how long the widths and usage flags are, so it has to come from the part
  // that has the outlines.
  int GetGlyphCount() const override { return m_glyphs->GetGlyphCount(); }
  int GetCodeCount(bool simple) const override { return m_glyphs->GetCodeCount(simple); }
  const std::vector<double>& GetWidths() override;
  const std::vector<const char*>& GetGlyphNames() override { return m_glyphs->GetGlyphNames(); }
  const char* const* GetEncoding() override { return m_glyphs->GetEncoding(); }
  // Characters are taken from the tables even if the glyphs are in the CFF font; both parts number
  // the glyphs alike.
  const std::vector<BSE::WChar>& GetUnicodes() override { return m_tables.GetUnicodes(); }
  // A CID-keyed CFF font has no glyph names to look up. Given names and a fitting character map,
  // the tables answer instead.
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override {
    return GetMapper(symbolic, names).GetCodeToGlyphMap(count, symbolic, names);
  }
  // The same choice of part as in GetCodeToGlyphMap, so that a guess starts from the same mapping.
  std::vector<uint16_t> GuessCodeToGlyphMap(int count, bool symbolic, const char* const* names,
                                            const CCharacterOf& characterOf) override {
    return GetMapper(symbolic, names).GuessCodeToGlyphMap(count, symbolic, names, characterOf);
  }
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
  // The CFF font is asked only if the tables return false, and its result is then the result of
  // the whole.
  bool GetFontMatrix(double (&matrix)[6]) const override {
    return m_tables.GetFontMatrix(matrix) || m_cff.GetFontMatrix(matrix);
  }
  // This has to agree with GetRenderingData. When that hands out the bare CFF font, the matrix is
  // the CFF font's own for this glyph; otherwise one matrix serves all glyphs.
  bool GetGlyphMatrix(int glyph, double (&matrix)[6]) const override {
    return OutlinesStandAlone() ? m_cff.GetGlyphMatrix(glyph, matrix) : GetFontMatrix(matrix);
  }
  bool GetFontBBox(double (&box)[4]) const override { return m_tables.GetFontBBox(box) || m_cff.GetFontBBox(box); }
  const char* GetStretch() const override { return m_tables.GetStretch(); }
  int GetWeight() const override { return m_tables.GetWeight(); }
  uint32_t GetFlags() const override { return m_tables.GetFlags(); }
  double GetItalicAngle() const override { return m_tables.GetItalicAngle(); }
  // Zero counts as not given: tables with an ascent of 0 and a CFF font with 710 yield 710. The
  // descent below follows the same rule.
  double GetAscent() const override { return m_tables.GetAscent() ? m_tables.GetAscent() : m_cff.GetAscent(); }
  double GetDescent() const override { return m_tables.GetDescent() ? m_tables.GetDescent() : m_cff.GetDescent(); }
  double GetLeading() const override { return m_tables.GetLeading(); }
  double GetCapHeight() const override { return m_tables.GetCapHeight(); }
  double GetXHeight() const override { return m_tables.GetXHeight(); }

  // What concerns a single outline is known only to the part that holds it, so these go through
  // m_glyphs.
  bool IsSafeToDraw(int glyph) override { return m_glyphs->IsSafeToDraw(glyph); }
  bool IsSafeToHint(int glyph) const override { return m_glyphs->IsSafeToHint(glyph); }
  bool IsWhole() const override { return m_glyphs->IsWhole(); }
  bool IsGlyphDamaged(int glyph) override { return m_glyphs->IsGlyphDamaged(glyph); }
  bool HasGlyphOutline(int glyph) override { return m_glyphs->HasGlyphOutline(glyph); }

  bool SetFontName(const BSE::WChar* name) override { return SetInBoth(&CFontProgram::SetFontName, name); }
  bool SetStretch(const char* stretch) override { return SetInBoth(&CFontProgram::SetStretch, stretch); }
  bool SetWeight(int weight) override { return SetInBoth(&CFontProgram::SetWeight, weight); }
  bool SetFlags(uint32_t flags) override { return SetInBoth(&CFontProgram::SetFlags, flags); }
  bool SetItalicAngle(double degrees) override { return SetInBoth(&CFontProgram::SetItalicAngle, degrees); }
  bool AddFontBBox(const double (&box)[4]) override { return SetInBoth(&CFontProgram::AddFontBBox, box); }
  bool SetAscent(double ascent) override { return SetInBoth(&CFontProgram::SetAscent, ascent); }
  bool SetDescent(double descent) override { return SetInBoth(&CFontProgram::SetDescent, descent); }
  bool SetLeading(double leading) override { return SetInBoth(&CFontProgram::SetLeading, leading); }
  bool SetStemV(double width) override { return SetInBoth(&CFontProgram::SetStemV, width); }
  bool SetStemH(double width) override { return SetInBoth(&CFontProgram::SetStemH, width); }
  // Without a CFF font this fails and leaves the tables as they are.
  bool SetGlyphNames(const char* const* names) override { return HasCFF() && m_cff.SetGlyphNames(names); }
  bool Clean(uint32_t uses) override { return m_tables.Clean(uses); }
  bool RepairCharMap() override;

  // Either part can be changed on its own, and the base class keeps a state of its own, so all
  // three are asked.
  bool IsChanged() const override { return CFontProgram::IsChanged() || m_tables.IsChanged() || m_cff.IsChanged(); }
  // False for a font with vertical origins too.
  bool CompleteGlyphUsage() override { return !HasVerticalOrigins() && CFontProgram::CompleteGlyphUsage(); }
  bool Subset(uint32_t uses) override;
  int DuplicateGlyph(int glyph, int code, const char* name) override;

protected:
  bool SetEncoding(const char* const* names) override { return m_glyphs->ReplaceEncoding(names); }
  int MergeProgram(CFontProgram& other, uint32_t uses) override;
  void AddFingerprint(CFingerprint& print) override;
  void AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) override;
  void MarkParts(std::vector<uint8_t>& usage) override { m_glyphs->MarkParts(usage); }
  // Builds the outline from the CFF charstrings or from the TrueType glyph, whichever Read settled
  // on.
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override {
    return HasCFF() ? m_cff.CreateOutline(glyph, withStems) : m_tables.CreateOutline(glyph, withStems);
  }

private:
  // Being nested, this class may use the private members here once it is defined.
  class CUsageLoan;

  // Read moves m_glyphs before it reads the CFF font, so this can be true although that reading
  // failed.
  bool HasCFF() const { return m_glyphs == &m_cff; }
  bool HasVerticalOrigins() const { return m_tables.GetTables().FindTable(TTF::Tag("VORG")); }
  bool OutlinesStandAlone() const;
  bool SubsetInPlace();
  bool CanMerge(const CFontProgramOpenType& other, uint32_t uses) const;
  // Puts the CFF program as it is now into its table. False when it can't be written.
  bool StoreOutlines();
  // The part that knows the way from codes to glyphs.
  CFontProgram& GetMapper(bool symbolic, const char* const* names);
  // Takes a pointer to a setter of the base class, and the virtual call reaches the override of
  // each part. The CFF font goes first; if it refuses, the tables aren't touched and the result is
  // false.
  bool SetInBoth(auto set, const auto& value) { return (m_cff.*set)(value) && (m_tables.*set)(value); }

  CFontProgramTrueType m_tables;
  CFontProgramType1C m_cff;
  // It points into this very object. A memberwise copy or move would leave it aimed at the source.
  CFontProgram* m_glyphs = &m_tables;  // the part that has the outlines
};

}  // namespace PDF
