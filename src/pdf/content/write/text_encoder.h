// Turns characters into the codes of a font, and tells a font which of its glyphs have been shown.
#pragma once

#include <cstdint>

#include "bse/text/cstring.h"

namespace PDF {

class CEncoding;
class CFont;
struct CGraphicsState;

struct SEncodedCharacter {
  uint32_t code;  // a byte, or a CID
  double width;   // in text space, with spacing and scaling
  unsigned char bytes[2];
  int length;  // of the bytes; 0 for a character that is left out
};

class CTextEncoder {
public:
  // The state has a font and outlives the encoder. Strict: the glyph for missing characters must not be shown.
  CTextEncoder(const CGraphicsState& state, bool isStrict);

  // What the font lacks becomes a bullet, a space or a question mark, or else code 0.
  SEncodedCharacter Encode(BSE::WChar unit, bool isUnicode);
  bool HasReplaced() const { return m_hasReplaced; }

private:
  uint32_t FindCode(BSE::WChar unicode) const;
  bool HasGlyph(uint32_t code) const;
  uint32_t GetReplacement() const;
  uint32_t ChooseCode(BSE::WChar unit, bool isUnicode);
  void SetBytes(SEncodedCharacter& character);

  const CGraphicsState& m_state;
  CFont& m_font;
  const CEncoding* m_encoding;
  bool m_isStrict;
  bool m_hasReplaced = false;
};

// Marks a code (a CID) in the font, and its glyph in the embedded program, so that a subset keeps them.
void MarkCodeUsed(CFont& font, uint32_t code);

}  // namespace PDF
