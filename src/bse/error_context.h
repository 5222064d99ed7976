// Where errors are reported: a context adds what it knows (a file its name) and passes them up to a handler.
#pragma once

#include "bse/error.h"

#include <cstdarg>

namespace BSE {

class CErrorHandler;

class IErrorContext {
public:
  virtual ~IErrorContext() = default;

  // The handler that receives this context's reports in the end, or null.
  virtual CErrorHandler* GetErrorHandler() = 0;

  // Takes ownership of the error. Never throws.
  virtual void Report(IError* error) = 0;

  // Prints a text of the catalog, a printf format, with its arguments.
  virtual void ReportMessage(unsigned code, va_list arguments) = 0;

  // Called before an error leaves this context: the place to set properties of it.
  virtual void OnReport(IError* error) = 0;
};

// A context that passes reports to its parent (may be null, must outlive it).
class CBasicErrorContext : public IErrorContext {
public:
  explicit CBasicErrorContext(IErrorContext* parent = nullptr) : m_parent(parent) {}

  CErrorHandler* GetErrorHandler() override;
  void Report(IError* error) override;
  void ReportMessage(unsigned code, va_list arguments) override;
  void OnReport(IError* error) override {}

  IErrorContext* GetParentContext() const { return m_parent; }
  void SetParentContext(IErrorContext* parent) { m_parent = parent; }

private:
  IErrorContext* m_parent;
};

// While it lives, the reports of a context go elsewhere; with null nowhere, so that not even their codes are
// remembered.
class CErrorDiversion {
public:
  CErrorDiversion(CBasicErrorContext& context, IErrorContext* target) : m_context(context) {
    context.SetParentContext(target);
  }
  ~CErrorDiversion() { m_context.SetParentContext(m_parent); }
  CErrorDiversion(const CErrorDiversion&) = delete;
  CErrorDiversion& operator=(const CErrorDiversion&) = delete;

private:
  CBasicErrorContext& m_context;
  IErrorContext* const m_parent = m_context.GetParentContext();
};

// Reports an error, and takes ownership. Without a context it is traced and deleted.
void ReportError(IErrorContext* context, IError* error);

// Reports a caught error, the shared out-of-memory error too.
void ReportCaught(IErrorContext* context, const CContextError* caught);

void ReportMessage(IErrorContext* context, unsigned code, ...);

// The handler of a context that may be null; traces when there is none.
CErrorHandler* GetErrorHandler(IErrorContext* context);

// Each thread has a last error, which file and network operations replace with every call, success (code 0) included.
// Takes ownership; null means success and costs nothing.
void SetLastError(IError* error);
const IError* GetLastError();  // never null; stays valid until the thread's next SetLastError

}  // namespace BSE
