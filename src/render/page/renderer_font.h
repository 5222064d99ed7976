// A font of the document as FreeType draws it: the face, the way from codes to its glyphs, and the glyphs drawn so far.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "bse/object.h"
#include "bse/stream/stream.h"
#include "font/font_data.h"
#include "render/raster/surface.h"
#include "render/raster/vertex_source.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

class CFont;
class CImageRendererDocument;
class CInstalledFont;

// An open FreeType face. Fonts that are replaced by the same installed one share it.
class CFontFace {
public:
  // The member of a collection; 0 for other files.
  CFontFace(FT_Library library, const FONT::CFontData& data, int index);
  static std::shared_ptr<CFontFace> Open(FT_Library library, const CInstalledFont& font, BSE::IErrorContext* context);
  ~CFontFace();
  CFontFace(const CFontFace&) = delete;
  CFontFace& operator=(const CFontFace&) = delete;

  FT_Face Get() const { return m_face; }  // null when FreeType cannot open it

  // For the glyphs that are loaded next. Costs nothing when nothing changes.
  void SetSize(int pixels, const FT_Matrix& matrix);

private:
  FONT::CFontData m_data;
  FT_Face m_face = nullptr;
  int m_pixels = 0;
  FT_Matrix m_matrix{};
};

// A glyph drawn in one size: coverage bytes, the first of them at (x, y) as seen from the glyph's origin. Without a
// bitmap there is nothing to draw.
struct SGlyphBitmap {
  BSE::CObjectPtr<REN::CSurface> bitmap;
  int x = 0;
  int y = 0;
};

// How glyphs are drawn: the whole key of a set of bitmaps.
struct SGlyphStyle {
  int pixels = 0;  // per em, before the matrix
  FT_Matrix matrix{};
  bool isGray = true;
  bool isHinted = true;

  friend bool operator==(const SGlyphStyle& a, const SGlyphStyle& b) {
    return a.pixels == b.pixels && a.matrix.xx == b.matrix.xx && a.matrix.xy == b.matrix.xy &&
           a.matrix.yx == b.matrix.yx && a.matrix.yy == b.matrix.yy && a.isGray == b.isGray && a.isHinted == b.isHinted;
  }
};

class CGlyphSet {
public:
  explicit CGlyphSet(const SGlyphStyle& style) : m_style(style) {}
  const SGlyphStyle& GetStyle() const { return m_style; }

private:
  friend class CImageRendererFont;
  SGlyphStyle m_style;
  std::unordered_map<unsigned, SGlyphBitmap> m_glyphs;
};

class CImageRendererFont {
public:
  // Null when neither the document nor the machine has a program for the font.
  static std::unique_ptr<CImageRendererFont> Create(CImageRendererDocument& document, CFont* font);
  ~CImageRendererFont();

  CFont& GetFont() const { return *m_font; }
  bool IsType3() const { return m_isType3; }
  FT_Face GetFace() const { return m_face ? m_face->Get() : nullptr; }

  // The glyph of a byte or CID. -1: nothing is to be drawn.
  int GetGlyph(unsigned code) const;
  // The code stands upright in the font that replaces a Japanese one, but lies on its side in the original.
  bool IsRotated(unsigned code) const;

  // The glyphs of one style, made as they are asked for. Valid until the next call.
  CGlyphSet& GetGlyphSet(const SGlyphStyle& style);
  const SGlyphBitmap& GetBitmap(CGlyphSet& set, unsigned glyph, bool isRotated);

  // The outline with the em as unit, null when there is none.
  REN::CPathStream* GetOutline(unsigned glyph);

  // Type 3 glyphs, by code and by the matrix they were drawn under, without its translation.
  struct SType3Key {
    double a, b, c, d;
    unsigned code;
    friend bool operator==(const SType3Key&, const SType3Key&) = default;
  };
  struct SType3Glyph : SGlyphBitmap {
    bool isDirect = false;  // it has colours of its own, or is too large: to be painted from its procedure each time
  };
  // Null when the glyph was not drawn so far.
  const SType3Glyph* FindType3Glyph(const SType3Key& key) const;
  const SType3Glyph& AddType3Glyph(const SType3Key& key, SType3Glyph glyph);
  // The codes whose procedures are being run, so that no glyph shows itself.
  std::vector<unsigned>& GetCodesInProgress() { return m_codesInProgress; }

  // Bytes that the drawn glyphs take, and dropping them: not while text is being painted.
  size_t GetByteCount() const { return m_bytes; }
  void DropGlyphs();

  unsigned lastPage = 0;  // on which the font was used

private:
  explicit CImageRendererFont(CFont* font);

  bool OpenEmbedded(CImageRendererDocument& document);
  bool OpenInstalled(CImageRendererDocument& document);
  BSE::CObjectPtr<CInstalledFont> FindInstalled(CImageRendererDocument& document);
  void MapSimpleCodes();
  unsigned FindCharacter(unsigned code) const;
  bool LoadGlyph(unsigned glyph, int flags) const;
  SGlyphBitmap Draw(const SGlyphStyle& style, unsigned glyph, bool isRotated);

  BSE::CObjectPtr<CFont> m_font;
  std::shared_ptr<CFontFace> m_face;
  std::vector<uint16_t> m_ownGlyphs;   // by code, when the font has no table that fits the face
  const uint16_t* m_glyphs = nullptr;  // by code; null: CIDs are glyph numbers, or characters are looked up
  unsigned m_glyphCount = 0;
  bool m_isType3 = false;
  bool m_isEmbedded = false;
  bool m_isJapanese = false;  // a Japanese composite font that is not embedded
  bool m_addsBold = false;    // what the replacement lacks
  bool m_addsItalic = false;

  std::vector<std::unique_ptr<CGlyphSet>> m_sets;  // the latest first
  std::unordered_map<unsigned, std::unique_ptr<REN::CPathStream>> m_outlines;
  struct SType3Hash {
    size_t operator()(const SType3Key& key) const;
  };
  std::unordered_map<SType3Key, SType3Glyph, SType3Hash> m_type3Glyphs;
  std::vector<unsigned> m_codesInProgress;
  size_t m_bytes = 0;
};

}  // namespace PDF
