// A Unicode map for a font that tells little about its text. What the font does tell comes first; the rest is guessed
// from the names of its glyphs or from an installed font of the same name, or made up in the private area.
#pragma once

#include "bse/text/string.h"
#include "font/cmap/to_unicode.h"

namespace PDF {

class CToUnicodeGuesser : public CToUnicode {
public:
  // The font has an encoding, and outlives the map.
  explicit CToUnicodeGuesser(const CFont& font);

  // False when all it has is made up.
  bool HasUnicode() const override;
  int GetUnicode(uint32_t code, BSE::WChar* units, int capacity) const override;
  bool GetUnicodeTable(uint32_t* values, int count) const override;
  void GetUnicodeRanges(CUnicodeRangeBits& bits) const override;
  uint32_t GetCode(BSE::WChar unicode) const override;

  // For the codes that the font has no text for. The names of a symbolic TrueType font need not mean anything.
  void GuessFromGlyphNames(const CEncoding& encoding, bool isSymbolicTrueType);
  // Replaces all guesses. Glyphs are matched by their numbers or codes, or by their outlines. False when none is.
  bool GuessFromInstalledFont(bool compareOutlines);
  // Give the codes that are left a private character each.
  void FillPrivateUseCIDs();
  void FillPrivateUseCodes();

private:
  const IToUnicode& GetKnown() const;
  void FillGaps(uint16_t firstCharacter, int codeCount);

  const CFont& m_font;
};

// The SHA-1 digest of a glyph's fingerprint, in small hexadecimal digits.
BSE::CWString GetGlyphFingerprint(CFontProgram& program, int glyph);

}  // namespace PDF
