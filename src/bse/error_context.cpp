/*
 * Hands errors and messages up a chain of contexts and keeps the last error of each thread.
 * Whoever receives an error owns it: a basic context passes it on to its parent, and where no
 * context is left it is traced and released.
 */
#include "bse/error_context.h"

#include "bse/memory.h"
#include "bse/system/trace.h"

namespace BSE {
namespace {

void Discard(IError* error) {
  if (!error) return;
  Trace("I", "BSE Reporting", "Error 0x%08X not reported.", error->GetCode());
  DeleteError(error);
}

void DiscardMessage(unsigned code) { Trace("I", "BSE Reporting", "Message %d not reported.", code); }

// The last error of a thread. Success is stored as null and becomes an object only when somebody asks.
constinit thread_local IError* LastError = nullptr;

// Only threads that have had an error need something done when they end.
void ClearLastErrorWithThread() {
  thread_local struct SClearer {
    ~SClearer() { SetLastError(nullptr); }
  } clearer;
}

}  // namespace

CErrorHandler* CBasicErrorContext::GetErrorHandler() { return BSE::GetErrorHandler(m_parent); }

void CBasicErrorContext::Report(IError* error) {
  if (!error) return;
  // OnReport comes first, since the error belongs to the parent afterwards and may be gone.
  OnReport(error);
  ReportError(m_parent, error);
}

void CBasicErrorContext::ReportMessage(unsigned code, va_list arguments) {
  if (!IsNull(m_parent))
    m_parent->ReportMessage(code, arguments);
  else
    DiscardMessage(code);
}

void ReportError(IErrorContext* context, IError* error) {
  if (!IsNull(context))
    context->Report(error);
  else
    Discard(error);
}

void ReportCaught(IErrorContext* context, const CContextError* caught) {
  // The shared error can't be handed over, as its receiver would own it, so a clone goes in its
  // place.
  bool isShared = caught == GetOutOfMemoryError();
  ReportError(context, isShared ? caught->Clone() : const_cast<CContextError*>(caught));
}

void ReportMessage(IErrorContext* context, unsigned code, ...) {
  if (IsNull(context)) return DiscardMessage(code);
  va_list arguments;
  va_start(arguments, code);
  context->ReportMessage(code, arguments);
  va_end(arguments);
}

CErrorHandler* GetErrorHandler(IErrorContext* context) {
  if (!IsNull(context)) return context->GetErrorHandler();
  Trace("I", "BSE Reporting", "No error context.");
  return nullptr;
}

void SetLastError(IError* error) {
  // Storing the same pointer again must end here, or the exchange below would delete the error
  // that it keeps.
  if (error == LastError) return;
  // Null skips this, so the clearer's destructor doesn't reach for the clearer again while the
  // thread ends.
  if (error) ClearLastErrorWithThread();
  DeleteError(std::exchange(LastError, error));
}

const IError* GetLastError() {
  if (!LastError) SetLastError(new CError(0));
  return LastError;
}

}  // namespace BSE
