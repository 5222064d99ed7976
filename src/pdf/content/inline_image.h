// Images whose data stand in the content stream itself, between ID and EI.
//
// Their length is written nowhere. With filters the data end where decoding ends: the filters read ahead as they like,
// say how much of it they needed, and the content goes on from exactly there. Without a filter the size follows from
// the dictionary.
#pragma once

#include "pdf/content/content_scanner.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;
class CResources;

class CInlineImageReader {
public:
  enum EResult {
    kDone,
    kNoData,       // no "ID" behind the dictionary
    kUndecodable,  // the filters can't be set up
    kNoEnd,        // no "EI" behind the data
  };

  CInlineImageReader(CContentScanner& scanner, CDocument* document, CResources& resources);

  // What stands between BI and ID. ReadObject makes a PDF object of a token.
  template <class ReadObject>
  bool ReadDictionary(ReadObject&& readObject) {
    COperand token;
    while (m_scanner.Next(token) == kTokenName) {
      std::string key(token.GetText());
      m_scanner.Next(token);
      m_image->AddEntry(key.c_str(), readObject(token));
    }
    return IsDataAhead(token);
  }

  // Reads the data, up to behind "EI". The image gets them decoded and without filters, or as they stand in the
  // content.
  EResult ReadData(bool decoded);

  const CObjectPtr& GetImage() const { return m_image; }
  // Decoded bytes: what the dictionary asks for (0 when it doesn't say) and what there were.
  int64_t GetExpectedSize() const { return m_expected; }
  int64_t GetActualSize() const { return m_actual; }

private:
  static bool IsDataAhead(const COperand& token);
  void ResolveColorSpace();
  EResult ReadFiltered(bool decoded);
  void ReadPlain();
  bool SkipEnd();

  CContentScanner& m_scanner;
  CDocument* m_document;
  CResources& m_resources;
  CObjectPtr m_image;
  int64_t m_expected = 0, m_actual = 0;
};

}  // namespace PDF
