// The fonts of a document that have been drawn with, their faces and their glyphs.
#pragma once

#include <memory>
#include <unordered_map>

#include "font/installed/installed_font.h"
#include "render/text/font_face.h"
#include "render/text/glyph_cache.h"
#include "render/text/renderer_font.h"

namespace PDF {

class CDocument;

class CRendererFonts {
public:
  // Valid until the next Trim.
  const CImageRendererFont& Get(CFont* font);

  CGlyphCache& GetGlyphCache() { return m_glyphs; }
  FONT::CFontEngine& GetEngine() { return m_engine; }
  // Null when the font's file cannot be read.
  std::shared_ptr<CFontFace> GetInstalledFace(const CInstalledFontPtr& font);

  // Lets go of the fonts that have not been used longest when there are many, and of all when their programs take much
  // memory. Between pages only.
  void Trim(CDocument* document);
  void Clear();

private:
  struct SFont {
    std::unique_ptr<CImageRendererFont> font;
    uint64_t lastUse = 0;
  };
  struct SInstalledFace {
    CInstalledFontPtr font;  // keeps its address from being given to another one
    std::shared_ptr<CFontFace> face;
  };

  FONT::CFontEngine m_engine;
  std::unordered_map<const CFont*, SFont> m_fonts;
  std::unordered_map<const CInstalledFont*, SInstalledFace> m_installedFaces;
  CGlyphCache m_glyphs;
  uint64_t m_uses = 0;
};

}  // namespace PDF
