#include "font/cmap/to_unicode.h"
#include "font/program/font_program.h"

namespace PDF {

void CToUnicode::SetFromFontProgram(CFontProgram& program) {
  Clear();
  program.GetUnicodeRanges(m_codes, m_characters);
  m_codes.Normalize();
  Compact();
}

}  // namespace PDF
