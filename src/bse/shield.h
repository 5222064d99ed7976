// For places that nothing may be thrown from: destructors, the last steps of saving, and exported functions that have
// nobody to report to.
#pragma once

#include <new>

#include "bse/error.h"
#include "bse/error_context.h"

namespace BSE {

// What the work answers, or `failure` when it throws.
template <class Result, class Work>
Result Shield(Result failure, Work work) noexcept {
  try {
    return work();
  } catch (const IError* error) {
    DeleteError(error);
  } catch (...) {
  }
  return failure;
}

template <class Work>
void Shield(Work work) noexcept {
  Shield(false, [&] {
    work();
    return true;
  });
}

// What the work answers; or `failure`, after a report to the context, when it throws an error or runs out of memory.
template <class Result, class Work>
Result ShieldAndReport(IErrorContext* context, Result failure, Work work) {
  try {
    return work();
  } catch (const CContextError* error) {
    ReportCaught(context, error);
  } catch (const std::bad_alloc&) {
    ReportCaught(context, GetOutOfMemoryError());
  }
  return failure;
}

}  // namespace BSE
