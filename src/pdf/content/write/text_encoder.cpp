/*
 * Turns one character at a time into a font code, the bytes to write for it and the advance it
 * causes. Encode first lets ChooseCode settle on a code, by way of a replacement if the font lacks
 * the character, then has SetBytes spell it out, and last computes the width from the graphics
 * state. A flag shared by these steps records replacements and is never cleared during the life of
 * an encoder. MarkCodeUsed stands apart: it sets the usage flags that HasGlyph consults for fonts
 * already cut down.
 */
#include "pdf/content/write/text_encoder.h"

#include "bse/system/trace.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "font/program/font_program.h"
#include "pdf/content/read/graphics_state.h"

namespace PDF {

namespace {

constexpr char GeneratorTrace[] = "PDF Content Generator";

// For a font with a program.
uint32_t GetGlyphOfCode(const CFont& font, uint32_t code) {
  const uint16_t* glyphs = font.GetGlyphIndexTable();
  // Without a table the codes of a composite font are its glyph indices, while a simple font
  // offers no way to tell.
  if (!glyphs) return font.IsComposite() ? code : NoGlyph;
  return code < font.GetCodeCount() ? glyphs[code] : NoGlyph;
}

void MarkIn(std::vector<uint8_t>& flags, uint32_t index) {
  if (index < flags.size()) flags[index] = 1;
}

}  // namespace

void MarkCodeUsed(CFont& font, uint32_t code) {
  // In a font already cut down the flags tell which codes are left, so marking more would make
  // HasGlyph find glyphs that are gone.
  if (font.flags & CFont::CutDown) return;
  MarkIn(font.GetUsageFlags(), code);
  if (CFontProgram* program = font.GetFontProgram()) MarkIn(program->GetGlyphUsage(), GetGlyphOfCode(font, code));
}

CTextEncoder::CTextEncoder(const CGraphicsState& state, bool isStrict)
    : m_state(state), m_font(*state.font), m_encoding(m_font.GetEncoding()), m_isStrict(isStrict) {}

// Tries the encoding of a simple font first, then the reverse Unicode map. The subtraction for
// symbolic fonts wraps round in 16 bits: U+0041 becomes U+F041.
uint32_t CTextEncoder::FindCode(BSE::WChar unicode) const {
  if (!m_encoding) return NoCode;
  const IToUnicode& map = *m_font.GetToUnicode();
  uint32_t code = m_font.IsComposite() ? NoCode : CEncoding::FindCode(*m_encoding, unicode);
  if (code == NoCode) code = map.GetCode(unicode);
  // Symbolic fonts keep their characters in the private area, from U+F000 on.
  if (code == NoCode && m_font.IsSymbolic()) code = map.GetCode(BSE::WChar(unicode - 0x1000));
  return code;
}

bool CTextEncoder::HasGlyph(uint32_t code) const {
  if (m_font.flags & CFont::CutDown) return code < m_font.GetUsageFlags().size() && m_font.GetUsageFlags()[code];
  const CFontProgram* program = m_font.GetFontProgram();
  // There is nothing to look the glyph up in here, so a code counts as present, except 0 when
  // strict.
  if (!program || !(m_font.IsComposite() || m_font.GetGlyphIndexTable())) return code != 0 || !m_isStrict;
  const uint32_t glyph = GetGlyphOfCode(m_font, code);
  return glyph < uint32_t(program->GetGlyphCount()) && (glyph != 0 || !m_isStrict);
}

uint32_t CTextEncoder::GetReplacement() const {
  for (char16_t unicode : {u'\u2022', u' ', u'?'})
    if (const uint32_t code = FindCode(unicode); code != NoCode && HasGlyph(code)) return code;
  // When strict, SetBytes gives code 0 no bytes, so the character is left out.
  return 0;
}

uint32_t CTextEncoder::ChooseCode(BSE::WChar unit, bool isUnicode) {
  const bool isComposite = m_font.IsComposite();
  const uint32_t code = isUnicode ? FindCode(unit) : unit;
  if (code > (isComposite ? MaxCID : UINT8_MAX)) {
    BSE::Trace("D", GeneratorTrace,
               isComposite ? "Font encoding does not contain Unicode U+%04X"
                           : "Font's encoding does not contain Unicode U+%04X",
               unit);
    m_hasReplaced = true;
    return GetReplacement();
  }
  if (HasGlyph(code)) {
    // The sign for missing characters is shown as it is, but it is not the character.
    m_hasReplaced |= isUnicode && unit > ' ' && m_font.GetFontProgram() && GetGlyphOfCode(m_font, code) == 0;
    return code;
  }
  // Code 0 passes without a trace and without setting m_hasReplaced.
  if (code == 0) return m_isStrict ? GetReplacement() : 0;
  BSE::Trace("D", GeneratorTrace, "Font program does not contain glyph for %s U+%04X", isUnicode ? "Unicode" : "code",
             unit);
  m_hasReplaced = true;
  return isComposite && !m_isStrict ? 0 : GetReplacement();
}

void CTextEncoder::SetBytes(SEncodedCharacter& character) {
  const uint32_t code = character.code;
  if (code == 0 && m_isStrict) return;
  character.length = m_encoding ? m_encoding->GetCodeBytes(code, character.bytes) : 0;
  // Two-byte codes are written in the reverse of the order GetCodeBytes gives: 34 12 becomes 12
  // 34.
  if (character.length == 2) std::swap(character.bytes[0], character.bytes[1]);
  if (character.length > 0) return;
  BSE::Trace("D", GeneratorTrace, "No encoding found for cid 0x%04X", code);
  m_hasReplaced = true;
}

SEncodedCharacter CTextEncoder::Encode(BSE::WChar unit, bool isUnicode) {
  SEncodedCharacter character{ChooseCode(unit, isUnicode), 0, {}, 0};
  SetBytes(character);
  const bool isVertical = m_state.verticalWriting;
  const double advance = isVertical ? m_font.GetVerticalAdvance(character.code) : m_font.GetWidth(character.code);
  // With advance 500, glyph scale 0.001, size 12 and character spacing 1 this is 7; horizontal
  // scaling of 0.5 then makes it 3.5, as it covers the spacing too.
  character.width = advance * m_font.GetGlyphScale() * m_state.fontSize + m_state.charSpacing;
  // Word spacing belongs to the single byte 32 only, not to a space with a two-byte code.
  if (character.length == 1 && character.bytes[0] == ' ') character.width += m_state.wordSpacing;
  if (!isVertical) character.width *= m_state.horizontalScaling;
  return character;
}

}  // namespace PDF
