// Writes the dictionaries of the fonts that the library itself sets text in. None of them is embedded.
#pragma once

#include "bse/text/cstring.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;
class CFont;
class CFontProgram;
struct SStandardFont;

// Everything that is written becomes a new numbered object of the document.
class CFontDictionaryWriter {
public:
  explicit CFontDictionaryWriter(CDocument& document) : m_document(document) {}

  // A Type 1 font that is known by its name alone. The name of the encoding may be null.
  CObjectPtr WriteNamedFont(const BSE::WChar* name, const char* encoding);
  // Adds the widths and the descriptor to such a font.
  void AddMetrics(const CFont& font, const SStandardFont& metrics);

  // Fonts with the metrics of a program: with one-byte codes, and with glyph numbers for codes (Identity-H).
  CObjectPtr WriteSimpleFont(CFontProgram& program, const char* encoding);
  CObjectPtr WriteCompositeFont(CFontProgram& program);

private:
  CObjectPtr WriteDictionary(const char* type);
  CObjectPtr WriteFont(const char* subtype, const BSE::WChar* name);
  CObjectPtr GetEncodingEntry(const char* name);
  CObjectPtr WriteDescriptor(CFontProgram& program);
  CObjectPtr WriteToUnicode(CFontProgram& program);

  CDocument& m_document;
};

}  // namespace PDF
