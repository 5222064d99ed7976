// A font program opened by FreeType, which draws its glyphs. Fonts that one installed font stands in for share it.
#pragma once

#include <memory>

#include "font/base/font_data.h"
#include "font/base/font_engine.h"
#include "render/text/glyph_cache.h"

struct FT_FaceRec_;

namespace PDF {

// A glyph of a face, and what is done to it because the face only stands in for the real one.
struct SGlyphRequest {
  unsigned index = 0;
  bool addsBold = false;
  bool addsItalic = false;
  bool isRotated = false;   // a quarter turn clockwise within its em
  bool isUnhinted = false;  // even where the style asks for hints
  double room = 0;          // in ems: a glyph that is wider is narrowed to it, unless it is 0
  int fontNumber = 0;       // of the dictionary, for the trace
};

class CFontFace {
public:
  // `member` picks the face in a collection. Null when FreeType cannot read the program. The engine must outlive
  // the face.
  static std::shared_ptr<CFontFace> Open(FONT::CFontEngine& engine, const FONT::CFontData& program, int member = 0);
  CFontFace(FT_FaceRec_* face, const FONT::CFontData& program) : m_program(program), m_face(face) {}
  ~CFontFace();
  CFontFace(const CFontFace&) = delete;
  CFontFace& operator=(const CFontFace&) = delete;

  // Glyph numbers; 0 for none.
  unsigned FindCharacter(unsigned character) const;
  unsigned FindName(const char* name) const;
  unsigned FindSymbol(unsigned code) const;  // in a face whose character map holds codes instead of characters

  // Pixels for each em below which the designer does not trust the hints; 0 when the face does not tell.
  int GetSmallestReadableSize() const;

  // Both give an empty glyph when it cannot be loaded.
  SGlyph DrawBitmap(const SGlyphRequest& request, const SGlyphStyle& style);
  SGlyph GetOutline(const SGlyphRequest& request);

private:
  bool Load(const SGlyphRequest& request, const SGlyphStyle& style);

  FONT::CFontData m_program;
  FT_FaceRec_* m_face;
  int m_pixels = 0;  // the size that the face has been set to
};

}  // namespace PDF
