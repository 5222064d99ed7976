// The bit of content, such as "/Helv 0 Tf 0 g", that sets font, size and colours for the text of a field.
#pragma once

#include "bse/object.h"
#include "pdf/object/string.h"

namespace PDF {

class CDocument;

// The text stays byte for byte as it is until something is set. The document must be open for all but GetString.
class CDefaultAppearance : public BSE::CObject {
public:
  CDefaultAppearance(const CString& text, CDocument* document) : m_text(text), m_document(document) {}

  const CString& GetString() const { return m_text; }
  double GetFontSize() const;
  // Writes the text anew. One that names no font of the form's resources gets the document's default font.
  bool SetFontSize(double size);

private:
  CString m_text;
  CDocument* m_document;
};

}  // namespace PDF
