// A font of the document as it is drawn: its face, embedded or a substitute, and the way from its codes to the glyphs.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "bse/object.h"
#include "render/text/substitute_font.h"

namespace PDF {

class CFont;
class CRendererFonts;

class CImageRendererFont {
public:
  CImageRendererFont(CRendererFonts& fonts, CFont* font, uint64_t id);
  ~CImageRendererFont();

  CFont& GetFont() const { return *m_font; }
  uint64_t GetId() const { return m_id; }  // never given to another font
  bool IsType3() const { return m_isType3; }
  // Null for Type 3 fonts, and when neither the document nor the machine has a program for the font.
  const CFontFace* GetFace() const { return m_face.get(); }

  // The glyph of a byte or CID, for fonts with a face.
  SGlyph DrawBitmap(unsigned code, const SGlyphStyle& style) const;
  SGlyph GetOutline(unsigned code) const;

private:
  bool OpenEmbedded();
  CSubstituteFont& GetSubstitute() const;
  SFaceGlyph FindGlyph(unsigned code) const;
  // Its number in the embedded program, 0 for none.
  unsigned FindEmbeddedGlyph(unsigned code) const;
  // Whether the program is damaged where that glyph lies, so that a substitute shows more of the text.
  bool IsLost(unsigned glyph) const;

  CRendererFonts& m_fonts;
  BSE::CObjectPtr<CFont> m_font;
  uint64_t m_id;
  std::shared_ptr<CFontFace> m_face;
  std::vector<uint16_t> m_cids;  // of each glyph, for programs whose glyphs FreeType numbers by them
  mutable std::optional<CSubstituteFont> m_substitute;  // for fonts that are not embedded, and for lost glyphs
  bool m_isEmbedded = false;
  bool m_isType3;
};

}  // namespace PDF
