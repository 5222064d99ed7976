// The glyphs that have been drawn for a document, by font and style, within a bound.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <unordered_set>

#include "bse/object.h"
#include "render/path/vertex_source.h"
#include "render/raster/surface.h"

namespace PDF {

// All that the look of a font's glyphs depends on. With nothing but the font it stands for their outlines.
struct SGlyphStyle {
  uint64_t font = 0;                  // CImageRendererFont::GetId
  double a = 0, b = 0, c = 0, d = 0;  // applied to the scaled em; for Type 3 fonts from glyph space to the device
  int pixels = 0;                     // for each em
  bool isGray = true;
  bool isHinted = false;

  bool operator==(const SGlyphStyle&) const = default;
};

// One of the three, or nothing when the glyph paints nothing.
struct SGlyph {
  BSE::CObjectPtr<REN::CSurface> bitmap;  // coverage; its first pixel lies at (x, y) as seen from the origin
  int x = 0, y = 0;
  std::unique_ptr<REN::CPathStream> outline;  // with the em as unit
  bool isDirect = false;                      // a Type 3 glyph that is painted by its procedure each time
};

class CGlyphCache {
public:
  struct SGlyphs {
    std::unordered_map<unsigned, SGlyph> byCode;  // byte or CID
    size_t bytes = 0;
  };

  // The glyphs of a style. They stay valid for whoever holds them, even when the cache has had to forget them.
  std::shared_ptr<SGlyphs> GetGlyphs(const SGlyphStyle& style);

  // The glyph of a code; draw() makes it when it is not there.
  template <class Draw>
  const SGlyph& Get(SGlyphs& glyphs, unsigned code, Draw&& draw) {
    const auto known = glyphs.byCode.find(code);
    return known != glyphs.byCode.end() ? known->second : Add(glyphs, code, draw());
  }

  // Forgets the glyphs of all fonts but these.
  void KeepOnly(const std::unordered_set<uint64_t>& fonts);
  void Clear();

private:
  struct SHash {
    size_t operator()(const SGlyphStyle& style) const;
  };

  const SGlyph& Add(SGlyphs& glyphs, unsigned code, SGlyph glyph);

  std::unordered_map<SGlyphStyle, std::shared_ptr<SGlyphs>, SHash> m_styles;
  size_t m_bytes = 0;
};

}  // namespace PDF
