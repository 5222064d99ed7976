/*
 * Runs a default appearance through the content parser, which collects size and colours in its
 * state while OnSetFont notes the font's name. After the parse, Read turns that name into a
 * standard font.
 */
#include "interactive/appearance/da_parser.h"

#include "bse/stream/memory_stream.h"
#include "font/pdf/font.h"
#include "pdf/document/document.h"

namespace PDF {

CDAParser::CDAParser(CDocument* document, const CString& text)
    : CContentParser(document, BSE::MakeObject<BSE::CBufferStream>(text.GetData(), text.GetLength()), {}, 0),
      m_defaults(document, document ? document->GetCatalog()["AcroForm"]["DR"] : nullptr) {}

bool CDAParser::Read() {
  if (!Parse(&m_defaults, false)) {
    m_standardFont = Helvetica;
    return false;
  }
  if (!m_standardFont) m_standardFont = ResolveFont();
  return true;
}

// Each further Tf overwrites the one before, so the last one counts.
void CDAParser::OnSetFont(const char* name, double size) {
  m_fontName = name;
  m_state.fontSize = size;
}

// The form's resources go first, so a document can give a familiar short name another font.
EStandardFont CDAParser::ResolveFont() {
  if (m_fontName.empty()) return Helvetica;
  if (const CFont* font = m_defaults.resources.GetFont(m_document, GetFontName())) return font->FindStandardFont();
  for (int i = 0; i < CStandardFontTable::Count; ++i)
    if (m_fontName == CStandardFontTable::Get(i).shortName) return EStandardFont(i);
  const int alias = CStandardFontTable::Find(BSE::Utf8ToWide(m_fontName));
  return alias < 0 ? Helvetica : EStandardFont(alias);
}

}  // namespace PDF
