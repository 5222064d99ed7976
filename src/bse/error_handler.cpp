#include "bse/error_handler.h"

#include "bse/error_catalog.h"
#include "bse/file/file_stream.h"
#include "bse/stream/text_stream.h"
#include "bse/string.h"

#include <algorithm>

namespace BSE {
namespace {

constexpr size_t MessageSize = 512;

char SeverityLetter(const IError& error) { return "IWE"[error.GetSeverity()]; }

// Calls print(name, text) for each property that no message has shown.
template <class Print>
void ForUnusedProperties(const IError& error, Print print) {
  auto context = dynamic_cast<const CContextError*>(&error);
  if (!context) return;
  for (const auto& entry : context->GetProperties().GetEntries())
    if (!entry.value->m_used) print(entry.name.c_str(), entry.value->GetText());
}

}  // namespace

void CErrorHandler::Report(IError* error) {
  if (!error) return;
  m_lastCode = error->GetCode();
  bool isErrno = m_lastCode >= 1 && m_lastCode <= 32767;
  m_codeBits |= isErrno ? 0x80000000 : m_lastCode;
  bool isDropped = isErrno ? m_threshold >= 0xF0000000 : (m_lastCode & 0x80008000) < m_threshold;
  if (isDropped) return DeleteError(error);

  OnReport(error);
  if (m_observer) return m_observer->OnError(error);
  bool keep = true;
  HandleError(error, keep);
  if (!keep) DeleteError(error);
}

void CErrorHandler::OnReport(IError* error) {
  for (size_t i = m_nestedContexts.size(); i-- > 0;) m_nestedContexts[i]->OnReport(error);
}

CStreamErrorHandler::CStreamErrorHandler(IStream* stream, int encoding) { SetStream(stream, encoding); }

CStreamErrorHandler::~CStreamErrorHandler() {
  if (m_text) m_text->Release();
}

void CStreamErrorHandler::SetStream(IStream* stream, int encoding) {
  if (m_text) m_text->Release();
  m_text = nullptr;
  if (!stream || !stream->IsValid()) return;
  m_text = new CTextOutputStream(stream, encoding, true, CTextOutputStream::LF);
  m_text->AddRef();
}

void CStreamErrorHandler::HandleError(IError* error, bool& keep) {
  keep = false;
  if (!m_text || !m_text->IsValid()) return;
  unsigned short message[MessageSize] = {};
  error->GetMessage(message, MessageSize);
  if (m_atLineStart) m_text->Printf("%s", GetIndentation().c_str());
  m_text->Printf("0x%08X - %c - %S\n", error->GetCode(), SeverityLetter(*error), message);
  ForUnusedProperties(*error, [this](const char* name, const unsigned short* text) {
    m_text->Printf("%s    - %s: %S\n", GetIndentation().c_str(), name, text);
  });
  m_atLineStart = true;
  m_text->Flush();
}

void CStreamErrorHandler::ReportMessage(unsigned code, va_list arguments) {
  const unsigned short* text = m_text && m_text->IsValid() ? FindMessage(code) : nullptr;
  if (!text) return;
  if (m_atLineStart) m_text->Printf("%s", GetIndentation().c_str());
  m_text->VPrintf(text, arguments);
  size_t length = StrLen(text);
  m_atLineStart = length && text[length - 1] == '\n';
  m_text->Flush();
}

CFileLogErrorHandler::CFileLogErrorHandler(const char* fileName, int encoding)
    : CStreamErrorHandler(nullptr, encoding) {
  SetStream(new CFileStream(fileName, CFileStream::ForLog, this), encoding);
}

CConsoleErrorHandler::CConsoleErrorHandler(int stream, bool printProperties)
    : m_file(stream == 1 ? stdout : stderr), m_printProperties(printProperties) {}

void CConsoleErrorHandler::HandleError(IError* error, bool& keep) {
  keep = false;
  unsigned short message[MessageSize] = {};
  error->GetMessage(message, MessageSize);
  std::string indentation = GetIndentation().substr(0, 20);
  fprintf(m_file, "%s0x%08X - %c - %s\n", m_atLineStart ? indentation.c_str() : "", error->GetCode(),
          SeverityLetter(*error), ToNarrow(message).GetData());
  m_atLineStart = true;
  if (!m_printProperties) return;
  ForUnusedProperties(*error, [&](const char* name, const unsigned short* text) {
    fprintf(m_file, "%s    - %s: %s\n", indentation.c_str(), name, ToNarrow(text).GetData());
  });
}

void CConsoleErrorHandler::ReportMessage(unsigned code, va_list arguments) {
  const unsigned short* format = FindMessage(code);
  if (!format) return;
  unsigned short text[1024 + 1];
  text[VSNPrintF(text, 1024, format, arguments)] = 0;
  fprintf(m_file, "%s%s", m_atLineStart ? GetIndentation().substr(0, 20).c_str() : "", ToNarrow(text).GetData());
  size_t length = StrLen(format);
  m_atLineStart = length && format[length - 1] == '\n';
}

void CAPIErrorHandler::HandleError(IError* error, bool& keep) {
  CStreamErrorHandler::HandleError(error, keep);
  m_lastError.reset(error);
  keep = true;
}

const unsigned short* CAPIErrorHandler::GetErrorMessage() {
  m_message[0] = 0;
  if (m_lastError && m_lastError->GetCode() == GetLastCode()) {
    m_lastError->GetMessage(m_message, MessageSize);
    return m_message;
  }
  if (!BSE::GetErrorMessage(GetLastCode(), m_message, MessageSize) || StrChr(m_message, '%')) return nullptr;
  return m_message;
}

CErrorSuppressor::CErrorSuppressor(IErrorContext* context) : m_handler(GetErrorHandler(context)) {
  if (m_handler) m_previous = std::exchange(m_handler->m_observer, this);
}

CErrorSuppressor::~CErrorSuppressor() {
  if (m_handler) m_handler->m_observer = m_previous;
}

CErrorObserverGuard::CErrorObserverGuard(IErrorContext* context, IErrorObserver* observer)
    : m_handler(GetErrorHandler(context)) {
  if (m_handler) m_previous = std::exchange(m_handler->m_observer, observer);
}

CErrorObserverGuard::~CErrorObserverGuard() {
  if (m_handler) m_handler->m_observer = m_previous;
}

CDynamicContextGuard::CDynamicContextGuard(IErrorContext* context)
    : m_handler(GetErrorHandler(context)), m_context(context) {
  if (m_handler) m_handler->m_nestedContexts.push_back(context);
}

CDynamicContextGuard::~CDynamicContextGuard() {
  if (!m_handler) return;
  auto& contexts = m_handler->m_nestedContexts;
  auto found = std::find(contexts.begin(), contexts.end(), m_context);
  if (found != contexts.end()) contexts.erase(found);
}

}  // namespace BSE
