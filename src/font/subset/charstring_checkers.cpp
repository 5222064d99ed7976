/*
 * Flags the glyphs that an accented character is put together from, finding each by its code in
 * the standard encoding.
 */
#include "font/subset/charstring_checkers.h"

#include "font/base/text_bytes.h"

namespace PDF {

void CType1SeacChecker::Seac(int base, int accent, double asb, double adx, double ady) {
  for (int code : {base, accent}) {
    const int first = m_font->FindStandardGlyph(code);
    // A negative first turns into a huge size_t, which ends the loop at once.
    for (size_t glyph = first; glyph < m_usage.size(); ++glyph)
      if (FONT::ToText(m_font->glyphs[glyph].name) == m_font->glyphs[first].name) m_usage[glyph] = 1;
  }
  Stop();
}

void CType2SeacChecker::Seac(double asb, double adx, double ady, int base, int accent) {
  for (int code : {base, accent})
    if (const size_t glyph = m_font->FindStandardGlyph(code); glyph < m_usage.size()) m_usage[glyph] = 1;
}

}  // namespace PDF
