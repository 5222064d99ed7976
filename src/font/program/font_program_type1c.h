// A bare CFF font program, with glyph names or CID-keyed: the first font of its set.
#pragma once

#include <functional>
#include <optional>

#include "font/cff/cff.h"
#include "font/cff/type2_parser.h"
#include "font/encoding/unicode.h"
#include "font/program/font_program_postscript.h"
#include "font/subset/glyph_origins.h"

namespace PDF {

class CFontProgramType1C : public CFontProgramPostScript {
public:
  CFontProgramType1C();  // a font without glyphs

  int GetProgramType() const override { return CFFProgram; }
  const char* GetFileNamePattern() const override { return "fnt%d.cff"; }
  bool IsCIDKeyed() const override { return GetFont().IsCIDKeyed(); }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override { return m_set.Write(stream); }
  bool Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable, bool byUnicode) override;
  FONT::CFontData GetRenderingData() override;

  int GetGlyphCount() const override { return GetFont().GetGlyphCount(); }
  int GetCodeCount(bool simple) const override;
  int GetCodeOffset() const override { return IsCIDKeyed() ? 0x8000 : Unicode::SymbolArea; }
  const std::vector<double>& GetWidths() override;
  const std::vector<const char*>& GetGlyphNames() override;
  const char* const* GetEncoding() override;
  const std::vector<BSE::WChar>& GetUnicodes() override;
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;
  std::vector<uint16_t> GetGlyphMap(int count, const uint32_t* unicodes) override;
  std::vector<uint16_t> GetGlyphToCIDMap() override;

  const BSE::WChar* GetFontName() override { return ConvertFontName(m_set.names.GetText(0)); }
  int GetWeight() const override { return RegularWeight; }
  bool IsSafeToDraw(int glyph) override;
  bool IsGlyphDamaged(int glyph) override;
  bool HasGlyphOutline(int glyph) override;
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override;

  bool GetGlyphMatrix(int glyph, double (&matrix)[6]) const override;
  // Ems in a horizontal unit of a glyph's space.
  double GetGlyphScale(int glyph) const;

  bool SetFontName(const BSE::WChar* name) override;
  bool SetGlyphNames(const char* const* names) override;
  bool SetWeight(int weight) override;
  // Makes a CID of the number of each glyph: in place of its name, or of the CID that it has.
  void ConvertToCIDKeyed();
  void UseGlyphNumbersAsCIDs();

  // Named glyphs can't serve a CID font and a simple one at once.
  bool CanServe(uint32_t uses) const {
    return IsCIDKeyed() || !(uses & ForCIDFont) || !(uses & (ForUnicodeFont | ForSymbolicFont));
  }
  bool Subset(uint32_t uses) override;
  // Leaves the glyphs that are not flagged blank; only those behind the last flag go.
  void SubsetInPlace(const std::vector<uint8_t>& needed);
  bool CanDuplicate(int glyph, int code, const char* name) const;
  int DuplicateGlyph(int glyph, int code, const char* name) override;
  // Merge for a program that is part of a larger one. `accept` is told where each glyph will come from before anything
  // is changed, and can refuse.
  int MergeCFF(const CFontProgramType1C& other, uint32_t uses, const std::function<bool(const CGlyphOrigins&)>& accept);

  const CFF::CDictionary& GetFont() const override { return *m_set.GetFont(0); }

protected:
  CFF::CDictionary& EditFont() override;
  bool SetEncoding(const char* const* names) override;
  int MergeProgram(CFontProgram& other, uint32_t uses) override;
  void AddFingerprint(CFingerprint& print) override;
  void AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) override;
  void MarkParts(std::vector<uint8_t>& usage) override;

private:
  enum class ECondition : uint8_t { Unknown, Sound, Broken, Unsafe };

  void OnGlyphsChanged();
  ECondition Check(int glyph);
  bool BreaksOff(int glyph) const;
  uint16_t GetNameOfCopy(int glyph);

  CFF::CCFF m_set;                             // always has a first font
  FONT::CFontData m_file;                      // of a repaired program none until it is asked for
  std::optional<CFF::CType2Parser> m_checker;  // one for all glyphs, so that they share its budget
  std::vector<ECondition> m_conditions;        // of each glyph
};

}  // namespace PDF
