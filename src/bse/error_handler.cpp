#include "bse/error_handler.h"

#include "bse/error_catalog.h"
#include "bse/file/file_stream.h"
#include "bse/scoped_value.h"
#include "bse/stream/text_stream.h"
#include "bse/text/string.h"

#include <algorithm>

namespace BSE {
namespace {

constexpr unsigned DropsSystemErrors = 0xF0000000;  // the threshold from which errno values are dropped too
constexpr size_t DeepestConsoleIndentation = 20;
constexpr size_t LongestConsoleText = 1024;

char SeverityLetter(const IError& error) { return "IWE"[error.GetSeverity()]; }

bool EndsLine(const char16_t* text) { return *text && text[StrLen(text) - 1] == '\n'; }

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
  const bool isErrno = IsErrnoCode(m_lastCode);
  m_codeBits |= isErrno ? ErrorBit : m_lastCode;
  const bool isDropped = isErrno ? m_threshold >= DropsSystemErrors : (m_lastCode & SeverityBits) < m_threshold;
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

// The stream goes first: its last words may be a report.
CStreamErrorHandler::~CStreamErrorHandler() { m_text = nullptr; }

void CStreamErrorHandler::SetStream(IStream* stream, int encoding) {
  m_text = IsValidStream(stream) ? new CTextOutputStream(stream, encoding, true, CTextOutputStream::LF) : nullptr;
}

template <class Print>
void CStreamErrorHandler::PrintWith(Print print) {
  if (!m_text || !m_text->IsValid() || m_isPrinting) return;
  const CScopedValue printing(m_isPrinting, true);
  if (m_atLineStart) m_text->Printf("%s", GetIndentation().c_str());
  print(*m_text);
  m_text->Flush();
}

void CStreamErrorHandler::HandleError(IError* error, bool& keep) {
  keep = false;
  PrintWith([&](CTextOutputStream& output) {
    char16_t message[MessageSize] = {};
    error->GetMessage(message, MessageSize);
    output.Printf("0x%08X - %c - %S\n", error->GetCode(), SeverityLetter(*error), message);
    ForUnusedProperties(*error, [&](const char* name, const char16_t* text) {
      output.Printf("%s    - %s: %S\n", GetIndentation().c_str(), name, text);
    });
    m_atLineStart = true;
  });
}

void CStreamErrorHandler::ReportMessage(unsigned code, va_list arguments) {
  const char16_t* format = FindMessage(code);
  if (!format) return;
  PrintWith([&](CTextOutputStream& output) {
    output.VPrintf(format, arguments);
    m_atLineStart = EndsLine(format);
  });
}

CFileLogErrorHandler::CFileLogErrorHandler(const char* fileName, int encoding)
    : CStreamErrorHandler(nullptr, encoding) {
  SetStream(MakeObject<CFileStream>(fileName, CFileStream::ForLog, this), encoding);
}

CConsoleErrorHandler::CConsoleErrorHandler(int stream, bool printProperties)
    : m_file(stream == 1 ? stdout : stderr), m_printProperties(printProperties) {}

void CConsoleErrorHandler::HandleError(IError* error, bool& keep) {
  keep = false;
  char16_t message[MessageSize] = {};
  error->GetMessage(message, MessageSize);
  std::string indentation = GetIndentation().substr(0, DeepestConsoleIndentation);
  fprintf(m_file, "%s0x%08X - %c - %s\n", m_atLineStart ? indentation.c_str() : "", error->GetCode(),
          SeverityLetter(*error), ToNarrow(message).GetData());
  m_atLineStart = true;
  if (!m_printProperties) return;
  ForUnusedProperties(*error, [&](const char* name, const char16_t* text) {
    fprintf(m_file, "%s    - %s: %s\n", indentation.c_str(), name, ToNarrow(text).GetData());
  });
}

void CConsoleErrorHandler::ReportMessage(unsigned code, va_list arguments) {
  const char16_t* format = FindMessage(code);
  if (!format) return;
  char16_t text[LongestConsoleText + 1];
  text[VSNPrintF(text, LongestConsoleText, format, arguments)] = 0;
  fprintf(m_file, "%s%s", m_atLineStart ? GetIndentation().substr(0, DeepestConsoleIndentation).c_str() : "",
          ToNarrow(text).GetData());
  m_atLineStart = EndsLine(format);
}

void CAPIErrorHandler::HandleError(IError* error, bool& keep) {
  CStreamErrorHandler::HandleError(error, keep);
  m_lastError.reset(error);
  keep = true;
}

const char16_t* CAPIErrorHandler::GetErrorMessage() {
  m_message[0] = 0;
  if (m_lastError && m_lastError->GetCode() == GetLastCode()) {
    m_lastError->GetMessage(m_message, MessageSize);
    return m_message;
  }
  if (!BSE::GetErrorMessage(GetLastCode(), m_message, MessageSize) || StrChr(m_message, '%')) return nullptr;
  return m_message;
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
