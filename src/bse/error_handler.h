// The handlers in which reports end: they remember the last code, drop what lies below their threshold, and print or
// keep the rest.
#pragma once

#include "bse/error_context.h"
#include "bse/object.h"

#include <cstdio>
#include <memory>
#include <string>
#include <vector>

namespace BSE {

class CTextOutputStream;
template <class T>
class IBasicStream;

// Sees the errors of a handler before the handler does, and takes ownership of them.
class IErrorObserver {
public:
  virtual ~IErrorObserver() = default;
  virtual void OnError(IError* error) = 0;
};

class CErrorHandler : public IErrorContext {
public:
  CErrorHandler* GetErrorHandler() override { return this; }
  void Report(IError* error) override;
  void OnReport(IError* error) override;  // asks the nested contexts, the innermost first

  // Receives what passed the threshold. `keep` comes in true; leave it so to take ownership.
  virtual void HandleError(IError* error, bool& keep) = 0;

  // Code of the last report, dropped ones included; 0 when nothing was reported.
  unsigned GetLastCode() const { return m_lastCode; }
  void SetLastCode(unsigned code) { m_lastCode = code; }
  // Takes note of an error that is not there to be reported.
  void SetFailure(unsigned code) {
    m_lastCode = code;
    m_codeBits |= code;
  }
  unsigned GetCodeBits() const { return m_codeBits; }  // all codes since the last ClearCodes, or-ed
  void ClearCodes() { m_lastCode = m_codeBits = 0; }

  // Reports pass when their severity bits (ErrorBit, WarningBit) reach this value; at first only errors do.
  void SetThreshold(unsigned threshold) { m_threshold = threshold; }
  unsigned GetThreshold() const { return m_threshold; }

protected:
  static constexpr size_t MessageSize = 512;  // units

  std::string GetIndentation() const { return std::string(2 * m_indentation, ' '); }

  bool m_atLineStart = true;

private:
  friend class CErrorObserverGuard;
  friend class CDynamicContextGuard;
  friend class CErrorIndentation;

  unsigned m_lastCode = 0;
  unsigned m_threshold = ErrorBit;
  unsigned m_codeBits = 0;
  IErrorObserver* m_observer = nullptr;
  std::vector<IErrorContext*> m_nestedContexts;
  int m_indentation = 0;
};

// Prints errors to a byte stream, if it has one.
class CStreamErrorHandler : public CErrorHandler {
public:
  // Encodings are those of CTextOutputStream. The stream may be null.
  CStreamErrorHandler(IBasicStream<unsigned char>* stream, int encoding);
  ~CStreamErrorHandler() override;

  void ReportMessage(unsigned code, va_list arguments) override;
  void HandleError(IError* error, bool& keep) override;

protected:
  void SetStream(IBasicStream<unsigned char>* stream, int encoding);

private:
  // Calls print(text stream) if there is one. Failures of the stream may come back as reports; those are not printed.
  template <class Print>
  void PrintWith(Print print);

  CObjectPtr<CTextOutputStream> m_text;
  bool m_isPrinting = false;
};

// Prints errors to a file that it creates anew; an empty name means standard error.
class CFileLogErrorHandler : public CStreamErrorHandler {
public:
  CFileLogErrorHandler(const char* fileName, int encoding);
};

// Prints errors to standard output (1) or standard error (any other number).
class CConsoleErrorHandler : public CErrorHandler {
public:
  explicit CConsoleErrorHandler(int stream, bool printProperties = true);

  void ReportMessage(unsigned code, va_list arguments) override;
  void HandleError(IError* error, bool& keep) override;

private:
  FILE* m_file;
  bool m_printProperties;
};

// Keeps the last error, for callers that ask for its code and message.
class CAPIErrorHandler : public CStreamErrorHandler {
public:
  CAPIErrorHandler() : CStreamErrorHandler(nullptr, 1) {}

  void HandleError(IError* error, bool& keep) override;

  // The message of the last code, or null when there is none or it has gaps. Valid until the next call.
  const char16_t* GetErrorMessage();

private:
  std::unique_ptr<IError> m_lastError;
  char16_t m_message[MessageSize];
};

// Installs an observer (not owned) for a scope.
class CErrorObserverGuard {
public:
  CErrorObserverGuard(IErrorContext* context, IErrorObserver* observer);
  ~CErrorObserverGuard();
  CErrorObserverGuard(const CErrorObserverGuard&) = delete;
  CErrorObserverGuard& operator=(const CErrorObserverGuard&) = delete;

private:
  CErrorHandler* m_handler;
  IErrorObserver* m_previous = nullptr;
};

// While it lives, errors reported to the context's handler are deleted unseen. Their codes are still remembered.
class CErrorSuppressor : public IErrorObserver {
public:
  explicit CErrorSuppressor(IErrorContext* context) : m_guard(context, this) {}
  void OnError(IError* error) override { DeleteError(error); }

private:
  CErrorObserverGuard m_guard;
};

// While it lives, the context may add properties to every error that its handler receives.
class CDynamicContextGuard {
public:
  explicit CDynamicContextGuard(IErrorContext* context);
  ~CDynamicContextGuard();
  CDynamicContextGuard(const CDynamicContextGuard&) = delete;
  CDynamicContextGuard& operator=(const CDynamicContextGuard&) = delete;

private:
  CErrorHandler* m_handler;
  IErrorContext* m_context;
};

// Indents what the handler prints by one more level.
class CErrorIndentation {
public:
  explicit CErrorIndentation(CErrorHandler& handler) : m_handler(handler) { ++m_handler.m_indentation; }
  ~CErrorIndentation() { --m_handler.m_indentation; }
  CErrorIndentation(const CErrorIndentation&) = delete;
  CErrorIndentation& operator=(const CErrorIndentation&) = delete;

private:
  CErrorHandler& m_handler;
};

}  // namespace BSE
