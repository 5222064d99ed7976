// For places that nothing may be thrown from: destructors, and exported functions that have nobody to report to.
#pragma once

#include "bse/error.h"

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

}  // namespace BSE
