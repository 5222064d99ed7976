// A Type 1 font program, from a PFB or PFA file. FreeType gets it as a CFF program.
#pragma once

#include <optional>

#include "font/program/font_program_postscript.h"
#include "font/type1/char_string_parser.h"
#include "font/type1/pfb.h"

namespace PDF {

// Reading methods use m_font directly or through GetFont; whatever changes it should call
// EditFont, or the cached conversion goes stale. Several getters are not const because they fill
// caches on first use.
class CFontProgramType1 : public CFontProgramPostScript {
public:
  int GetProgramType() const override { return Type1Program; }
  const char* GetFileNamePattern() const override { return "fnt%d.pfb"; }
  bool IsCIDKeyed() const override { return GetFont().IsCIDKeyed(); }

  bool Read(const FONT::CFontData& data, const BSE::WChar* faceName, bool checkGlyphs) override;
  bool Write(BSE::IStream* stream) override;
  bool Export(BSE::IStream* stream, CFont* font, const char* fileName, bool installable, bool byUnicode) override;
  // Follows the last successful Write, which updates the length, so it is best asked for after
  // writing.
  int64_t GetLength1() const override { return m_font.clearTextLength; }
  FONT::CFontData GetRenderingData() override;
  bool IsWhole() const override { return m_font.isWhole; }

  int GetGlyphCount() const override { return int(m_font.glyphs.size()); }
  // The count is the same for simple and other uses, as codes are found through glyph names.
  int GetCodeCount(bool simple) const override { return SimpleCodeCount; }
  const std::vector<double>& GetWidths() override;
  const std::vector<const char*>& GetGlyphNames() override;
  // Null for a CID-keyed font, so callers must test the result.
  const char* const* GetEncoding() override { return IsCIDKeyed() ? nullptr : m_font.Encoding; }
  const std::vector<BSE::WChar>& GetUnicodes() override;
  std::vector<uint16_t> GetCodeToGlyphMap(int count, bool symbolic, const char* const* names) override;

  const BSE::WChar* GetFontName() override { return ConvertFontName(m_font.FontName); }
  int GetWeight() const override;
  bool HasGlyphOutline(int glyph) override;
  bool IsGlyphDamaged(int glyph) override;

  bool SetFontName(const BSE::WChar* name) override;
  // Refuses every value and leaves the font unchanged.
  bool SetStretch(const char* stretch) override { return false; }
  bool SetWeight(int weight) override;
  bool Subset(uint32_t uses) override;
  int DuplicateGlyph(int glyph, int code, const char* name) override;

  const PFB::CPFB& GetFont() const override { return m_font; }

protected:
  // Marks the program as changed and drops m_converted, even if the caller then alters nothing.
  PFB::CPFB& EditFont() override;
  bool SetEncoding(const char* const* names) override;
  int MergeProgram(CFontProgram& other, uint32_t uses) override;
  void AddFingerprint(CFingerprint& print) override;
  void AddGlyphFingerprint(CFingerprint& print, int glyph, bool withMetrics) override;
  void MarkParts(std::vector<uint8_t>& usage) override;
  std::unique_ptr<COutline> CreateOutline(int glyph, bool withStems) override;

private:
  // To be called after glyphs are added, removed or replaced, since m_isSound and the glyph caches
  // go by glyph number.
  void OnGlyphsChanged();

  // Declared before m_checker, which keeps its address, so that it is destroyed after it.
  PFB::CPFB m_font;
  // Empty until GetRenderingData is called, and again after each edit.
  FONT::CFontData m_converted;                     // made once, for all fonts that share the program
  PFB::CType1CharStringParser m_checker{&m_font};  // one for all glyphs, so that they share its budget
  // Of each glyph: unset means not tried yet, true that its program could be interpreted, false
  // that it is empty or failed.
  std::vector<std::optional<bool>> m_isSound;
};

}  // namespace PDF
