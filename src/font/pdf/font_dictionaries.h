// Writes the dictionaries of the fonts that the library itself sets text in. Embedding a program is the creator's work.
#pragma once

#include <array>
#include <functional>

#include "bse/text/cstring.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;
class CFont;
class CFontProgram;
class CToUnicode;
struct SPredefinedCMap;
struct SStandardFont;

const BSE::WChar* GetNameOfProgram(CFontProgram& program);  // never null
// That of glyph 0 for a glyph that the program lacks.
int64_t GetRoundedWidth(CFontProgram& program, size_t glyph);
// A /W entry for the CIDs below `count`: runs of those that do not have the default width.
CObjectPtr MakeWidthRuns(int count, int64_t defaultWidth, const std::function<int64_t(int cid)>& widthOf);
// A /Differences entry of the codes for which a name is answered; and the name objects of such an entry, by code.
CObjectPtr MakeDifferences(const std::function<const char*(int code)>& nameOf);
std::array<CObjectPtr, 256> ReadDifferences(const CObjectPtr& differences);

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

  // Parts for fonts of other kinds. The descriptor has the metrics of the program, but no widths.
  CObjectPtr WriteFont(const char* subtype, const BSE::WChar* name);
  CObjectPtr WriteDescriptor(CFontProgram& program, const BSE::WChar* name);
  CObjectPtr WriteCompositeFont(CFontProgram& program, const BSE::WChar* name, const SPredefinedCMap& cmap,
                                const CObjectPtr& descriptor, int64_t defaultWidth, const CObjectPtr& widths);
  // Null when the stream can't be written, and for a table (by code, 0 for none) without any character.
  CObjectPtr WriteToUnicode(const CToUnicode& map, const BSE::WChar* name, std::span<const uint8_t> usedCodes = {},
                            bool skipPlaceholders = false);
  CObjectPtr WriteToUnicode(std::span<const BSE::WChar> unicodes, bool twoBytes, const BSE::WChar* name);

private:
  CObjectPtr WriteDictionary(const char* type);
  CObjectPtr GetEncodingEntry(const char* name);
  CObjectPtr WriteDescriptorWithWidths(CFontProgram& program);

  CDocument& m_document;
};

}  // namespace PDF
