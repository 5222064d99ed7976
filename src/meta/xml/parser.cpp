#include "meta/xml/parser.h"

#include "bse/memory.h"
#include "bse/memory_watch.h"
#include "meta/xml/document.h"
#include "meta/xml/error_codes.h"

namespace XML {
namespace {

// An attribute as the parser hands it over.
enum { AttributePrefix = 1, AttributeValue = 3, AttributeEnd, AttributeFields };

}  // namespace

CParser::CParser(BSE::IStream* stream, BSE::IErrorContext* errorContext)
    : m_stream(stream), m_errors(errorContext), m_context(LibXML().xmlNewParserCtxt()) {
  if (!m_context) BSE::ThrowOutOfMemory();
}

CParser::~CParser() { LibXML().xmlFreeParserCtxt(m_context); }

xmlDoc* CParser::Parse(CTextRef url, bool keepBlanks, unsigned options) {
  InstallHandlers(options);
  const auto read = [](void* context, char* buffer, int size) {
    int count = 0;
    Call(context, [&](CParser& parser) { count = parser.Read(buffer, size); });
    return count;
  };
  const int flags = XML_PARSE_HUGE | XML_PARSE_NONET | (keepBlanks ? 0 : XML_PARSE_NOBLANKS) |
                    (options & CDocument::IgnoreDeclaredEncoding ? XML_PARSE_IGNORE_ENC : 0);
  xmlDoc* document = LibXML().xmlCtxtReadIO(m_context, read, nullptr, m_context, CUtf8(url).GetChars(), nullptr, flags);
  if (m_isRefused) LibXML().xmlFreeDoc(std::exchange(document, nullptr));
  if (m_thrown) std::rethrow_exception(m_thrown);
  if (!document && !m_isRefused && m_reportCount == 0) BSE::ThrowOutOfMemory();
  return document;
}

template <class Work>
void CParser::Call(void* context, Work work) noexcept {
  CParser& parser = *static_cast<CParser*>(static_cast<xmlParserCtxt*>(context)->_private);
  if (parser.m_isRefused) return;
  try {
    work(parser);
  } catch (...) {
    parser.m_thrown = std::current_exception();
    parser.m_isRefused = true;
  }
}

// Once the document is refused, the handlers build nothing more and the input ends.
void CParser::InstallHandlers(unsigned options) {
  m_context->_private = this;
  m_context->options = 0;  // a new context has taken over the host's defaults
  xmlSAXHandler& handlers = *m_context->sax;
  LibXML().xmlSAXVersion(&handlers, 2);
  handlers.entityDecl = [](auto...) {};
  handlers.unparsedEntityDecl = nullptr;
  handlers.externalSubset = nullptr;
  handlers.resolveEntity = nullptr;
  handlers.serror = [](void* context, auto* error) { Call(context, [&](CParser& parser) { parser.OnError(*error); }); };
  if (options & CDocument::RefuseDocumentType)
    handlers.internalSubset = [](void* context, auto...) {
      Call(context, [](CParser& parser) { parser.Refuse("A document type declaration is not allowed"); });
    };
  handlers.startElementNs = [](void* context, const xmlChar* name, const xmlChar* prefix, const xmlChar* uri,
                               int namespaceCount, const xmlChar** namespaces, int attributeCount, int defaultCount,
                               const xmlChar** attributes) {
    Call(context, [&](CParser& parser) {
      if (parser.AdmitElement(namespaceCount, namespaces, attributeCount, attributes))
        LibXML().xmlSAX2StartElementNs(context, name, prefix, uri, namespaceCount, namespaces, attributeCount,
                                       defaultCount, attributes);
    });
  };
  handlers.comment = Counted<&CLibXML2::xmlSAX2Comment>;
  handlers.cdataBlock = Counted<&CLibXML2::xmlSAX2CDataBlock>;
  handlers.reference = Counted<&CLibXML2::xmlSAX2Reference>;
  handlers.processingInstruction = Counted<&CLibXML2::xmlSAX2ProcessingInstruction>;
}

template <auto Handler, class... Arguments>
void CParser::Counted(void* context, Arguments... arguments) {
  Call(context, [&](CParser& parser) {
    if (parser.Spend(BytesOfNode)) (LibXML().*Handler)(context, arguments...);
  });
}

int CParser::Read(char* buffer, int size) {
  if (!m_context->wellFormed) m_isRefused = true;
  // Asked here, because no handler is called before a start tag has been read to its end. The table grows in doubles.
  if (m_context->maxatts > 2 * AttributeFields * MostAttributes) Refuse("Too many attributes");
  if (m_context->nsNr > 2 * MostNamespaces) Refuse("Too many namespaces");
  if (m_isRefused || !m_stream) return 0;
  const size_t count = m_stream->Read(reinterpret_cast<unsigned char*>(buffer), size);
  return Spend(count) ? count : 0;
}

bool CParser::AdmitElement(int namespaceCount, const xmlChar** namespaces, int attributeCount,
                           const xmlChar** attributes) {
  if (m_context->nodeNr >= MaxElementNesting) {
    Refuse("Elements are nested too deeply");
    return false;
  }
  m_inherited.resize(m_context->nodeNr);
  int64_t inherited = m_inherited.empty() ? 0 : m_inherited.back();
  for (int i = 0; i < attributeCount; ++i, attributes += AttributeFields)
    if (ViewOf(attributes[AttributePrefix]) == "xml")
      inherited += attributes[AttributeEnd] - attributes[AttributeValue];
  m_inherited.push_back(inherited);
  int64_t bytes = (1 + attributeCount + namespaceCount) * (BytesOfNode + inherited);
  for (int i = 0; i < 2 * namespaceCount; ++i) bytes += ViewOf(namespaces[i]).size();  // they may be defaults
  return Spend(bytes);
}

bool CParser::Spend(int64_t bytes) {
  if ((m_spent += bytes) > MostDocumentBytes) Refuse("The document is too large");
  return !m_isRefused;
}

void CParser::Refuse(const char* reason) {
  if (std::exchange(m_isRefused, true)) return;
  m_context->wellFormed = 0;
  m_context->disableSAX = 1;
  const xmlParserInput* input = m_context->input;
  m_errors.Report(Code::FatalError, reason, input ? input->line : 0, input ? input->col : 0);
}

void CParser::OnError(const xmlError& error) {
  if (error.code == XML_ERR_NO_MEMORY) BSE::CMemoryWatch::NoteRefusal();
  const bool isFatal = error.level == XML_ERR_FATAL;
  if (++m_reportCount > MostReports && !isFatal) return;
  m_errors.OnError(error);
  m_isRefused = isFatal && m_reportCount > MostReports;
}

void CLibXML2ErrorHandler::OnError(const xmlError& error) const {
  std::string_view message = error.message ? error.message : "";
  if (message.ends_with('\n')) message.remove_suffix(1);
  Report(error.level == XML_ERR_FATAL   ? Code::FatalError
         : error.level == XML_ERR_ERROR ? Code::Error
                                        : Code::Warning,
         message, error.line, error.int2);
}

void CLibXML2ErrorHandler::Report(unsigned code, std::string_view message, int line, int column) const {
  BSE::ReportError(m_errorContext,
                   new BSE::CError(code, "message", CTextRef(FromUtf8(message)), "line", line, "column", column));
}

}  // namespace XML
