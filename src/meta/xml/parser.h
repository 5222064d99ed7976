// One run of libxml2's parser over bytes that nobody vouches for; only CDocument uses it.
//
// Everything is set on the parser's own context. libxml2's limits on the length of texts are lifted, since metadata
// holds whole pictures, and those below stand in for them.
#pragma once

#include <exception>
#include <vector>

#include "bse/error_context.h"
#include "bse/stream/stream.h"
#include "meta/xml/libxml.h"

namespace XML {

// Turns what libxml2 has to say of one document into reports to an error context.
class CLibXML2ErrorHandler {
public:
  explicit CLibXML2ErrorHandler(BSE::IErrorContext* errorContext) : m_errorContext(errorContext) {}

  void OnError(const xmlError& error) const;
  void Report(unsigned code, std::string_view message, int line, int column) const;

private:
  BSE::IErrorContext* m_errorContext;
};

class CParser {
public:
  CParser(BSE::IStream* stream, BSE::IErrorContext* errorContext);
  ~CParser();
  CParser(const CParser&) = delete;
  CParser& operator=(const CParser&) = delete;

  // The caller owns the result; null after a report. Options are those of CDocument.
  xmlDoc* Parse(CTextRef url, bool keepBlanks, unsigned options);

private:
  static constexpr int64_t BytesOfNode = 256;
  // Of one element, and in scope at one: libxml2 compares each with each.
  static constexpr int MostAttributes = 2048, MostNamespaces = 1024;
  static constexpr int MostReports = 100;

  template <class Work>
  static void Call(void* context, Work work) noexcept;
  template <auto Handler, class... Arguments>
  static void Counted(void* context, Arguments... arguments);
  void InstallHandlers(unsigned options);
  int Read(char* buffer, int size);
  bool AdmitElement(int namespaceCount, const xmlChar** namespaces, int attributeCount, const xmlChar** attributes);
  bool Spend(int64_t bytes);
  void Refuse(const char* reason);
  void OnError(const xmlError& error);

  BSE::IStream* m_stream;
  const CLibXML2ErrorHandler m_errors;
  xmlParserCtxt* m_context;
  std::exception_ptr m_thrown;       // can't pass through libxml2
  std::vector<int64_t> m_inherited;  // bytes of xml:lang and xml:base in force at each open element
  int64_t m_spent = 0;
  int m_reportCount = 0;
  bool m_isRefused = false;
};

}  // namespace XML
