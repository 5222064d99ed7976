// Images whose data stand in the content stream itself, between ID and EI.
//
// Their length is written nowhere. With filters the data end where decoding ends: the filters read ahead as they like,
// say how much of it they needed, and the content goes on from exactly there. Without a filter the size follows from
// the dictionary. Only when no EI stands at that place is one looked for.
#pragma once

#include <optional>

#include "pdf/content/read/content_scanner.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;
class CResources;

class CInlineImageReader {
public:
  enum EForm {
    AsWritten,  // the data as they stand in the content, and the colour space under its name
    ToCopy,     // the same data, and the colour space itself
    ToPaint,    // the data decoded and filled up to their size, unless they are huge; the colour space itself
  };
  enum EResult {
    Done,
    Unreadable,  // no "ID" behind the dictionary, or filters that can't be set up
    NoEnd,       // there is an image, but no "EI" behind it
  };

  // The scanner stands behind "BI". The resources may be null.
  CInlineImageReader(CContentScanner& scanner, CDocument* document, const CResources* resources);

  // Reads up to behind "EI".
  EResult Read(EForm form);

  const CObjectPtr& GetImage() const { return m_image; }
  // Decoded bytes: what the dictionary asks for (0 when it doesn't say) and what there were.
  int64_t GetExpectedSize() const { return m_expected; }
  int64_t GetActualSize() const { return m_actual; }

private:
  // Offsets from the first byte of the data.
  struct SEnd {
    size_t data, keyword;
  };

  bool ReadEntries(const CObjectPtr& dictionary, COperand& token, int depth);
  CObjectPtr ReadValue(const COperand& token, int depth);
  CObjectPtr ResolveColorSpace();
  void SkipSeparator(bool filtered);
  std::optional<size_t> Decode(BSE::CByteArray* samples);
  bool IsEndAt(size_t offset);
  std::optional<SEnd> FindEnd(std::optional<size_t> size);
  void SetData(BSE::CByteArray data, bool fillUp);

  CContentScanner& m_scanner;
  const CResources* m_resources;
  CObjectPtr m_image;
  int m_values = 0;  // read for the dictionary
  int64_t m_expected = 0, m_actual = 0;
};

}  // namespace PDF
