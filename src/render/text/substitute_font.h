// The faces that stand in for a font which the document does not bring with it, and the way from its codes to their
// glyphs.
#pragma once

#include <cstdint>
#include <memory>

#include "render/text/font_face.h"

namespace PDF {

class CFont;
class CRendererFonts;
class CSimpleEncoding;

// A glyph and the face that draws it; no face when nothing is drawn.
struct SFaceGlyph {
  CFontFace* face = nullptr;
  SGlyphRequest request;
};

class CSubstituteFont {
public:
  // Both outlive it.
  CSubstituteFont(CRendererFonts& fonts, const CFont& font);
  ~CSubstituteFont();

  // Null when FreeType can open none at all.
  const std::shared_ptr<CFontFace>& GetFace() const { return m_face; }
  // Nothing for a character that no face has: the mark for a missing one would only disturb. But it stands for a glyph
  // of which only the number is known, or whole texts would vanish without a trace.
  SFaceGlyph FindGlyph(unsigned code);

private:
  unsigned GetGlyphNumber(unsigned cid) const;
  unsigned GetCharacter(unsigned code) const;
  unsigned FindOwnGlyph(unsigned code) const;
  unsigned FindStandardSymbol(unsigned code) const;
  unsigned FindVerticalForm(unsigned code) const;
  bool IsRotated(unsigned code) const;
  bool IsUnknownGlyph(unsigned code) const;
  const std::shared_ptr<CFontFace>& GetReserve();

  CRendererFonts& m_fonts;
  const CFont& m_font;
  std::shared_ptr<CFontFace> m_face;
  std::shared_ptr<CFontFace> m_reserve;        // for letters that the face lacks, as some for East Asian text do
  std::unique_ptr<CSimpleEncoding> m_symbols;  // the built-in encoding of Symbol and ZapfDingbats
  uint32_t m_flags = 0;                        // CInstalledFontCollection::ESubstitution
  bool m_isStandard = false;                   // one of the 14 fonts, whose substitutes have the same widths
  bool m_isStandardText = false;               // one of them that has letters
  bool m_hasGlyphNumbers = false;              // the CIDs are all that is known of the glyphs
  bool m_isTheFontItself = false;              // and the face is the one that they count in
  unsigned (*m_characterOfGlyph)(unsigned) = nullptr;  // where the order of those glyphs is known
  bool m_isMadeToMeasure = false;                      // the face has a glyph for each code
};

}  // namespace PDF
