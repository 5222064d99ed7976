// Reads a default appearance, the bit of content such as "/Helv 12 Tf 0 g" by which fields and free texts ask for a
// font, a size and colours.
#pragma once

#include <optional>
#include <string>

#include "font/pdf/standard_fonts.h"
#include "pdf/content/read/content_parser.h"
#include "pdf/object/string.h"

namespace PDF {

class CDAParser : private CContentParser {
public:
  // Names are looked up in the default resources of the document's form. The document may be null.
  CDAParser(CDocument* document, const CString& text);

  // False when it is not read to its end; the state then is what was reached, and the font Helvetica.
  bool Read();

  // The standard font that is most like the one asked for; Helvetica when nothing is known of that.
  EStandardFont GetStandardFont() const { return m_standardFont.value_or(Helvetica); }
  const char* GetFontName() const { return m_fontName.c_str(); }  // as it stands in the text
  using CContentParser::GetState;                                 // has the size, but no font

private:
  void OnSetFont(const char* name, double size) override;
  EStandardFont ResolveFont();

  CParserContext m_defaults;
  std::optional<EStandardFont> m_standardFont;
  std::string m_fontName;
};

}  // namespace PDF
