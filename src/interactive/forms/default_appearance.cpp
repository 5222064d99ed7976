#include "interactive/forms/default_appearance.h"

#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "bse/stream/read_at_most.h"
#include "font/pdf/font.h"
#include "interactive/appearance/da_parser.h"
#include "interactive/forms/form_field_root.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/document/document.h"

namespace PDF {

double CDefaultAppearance::GetFontSize() const {
  CDAParser parser(m_document, m_text);
  parser.Read();  // what it has reached counts
  return *parser.GetFontName() ? parser.GetState().fontSize : 0;
}

bool CDefaultAppearance::SetFontSize(double size) {
  CFormFieldRoot* root = m_document->GetFormFieldRoot(true);
  if (!root) return false;
  CResources resources(root->GetDR(), root->GetObject());
  CDAParser parser(m_document, m_text);
  parser.Read();
  std::string font = parser.GetFontName();
  if (!resources.Lookup("Font", font.c_str())) {
    const CFont* usual = m_document->GetDefaultFont();
    if (!usual) return false;
    font = resources.AddFont(m_document, usual->GetObject());
  }

  const CStreamPtr written = new BSE::CMemoryStream;
  CContentGeneratorEx generator(m_document, &resources, written);
  const CGraphicsState& state = parser.GetState();
  generator.WriteFont(font.c_str(), size);
  generator.SetStrokeColorSpace(state.strokeSpace);
  generator.SetFillColorSpace(state.fillSpace);
  generator.SetStrokeColor(state.strokeColor);
  generator.SetFillColor(state.fillColor);
  generator.WriteGraphicsState();
  if (!generator.Close() || !written->Rewind()) return false;
  std::string text = BSE::ReadAtMost(*written, written->GetLength());
  std::ranges::replace(text, '\n', ' ');
  m_text = CString(text);
  return true;
}

}  // namespace PDF
