// How the JPEG library's errors reach an error context. For the filters of this room only.
#pragma once

#include <csetjmp>

#include "bse/filters/dct_library.h"
// The codes of the messages depend on what the header above defines.
#include <jerror.h>

namespace BSE {

class IErrorContext;

// The library's error manager. Every call of the library that can fail goes through Guard; errors jump back there, so
// nothing with a destructor may live between.
struct SDCTErrors {
  jpeg_error_mgr manager;  // first: the library hands out its address
  std::jmp_buf back;
  IErrorContext* context;
  bool additionalWarnings;
  int lastWarning;  // the library's number; damaged data repeats one many times
  int markers;      // that the header had so far
  // For a frame header that leaves its height open, as scanners write it before they know; 0: such data is in error.
  JDIMENSION knownHeight;

  // For cinfo->err.
  jpeg_error_mgr* Init(IErrorContext* errorContext, bool withAdditionalWarnings);
  // Reports the error that made Guard fail.
  void Report(j_common_ptr cinfo);

  template <class Step>
  bool Guard(Step&& step) {
    if (setjmp(back)) return false;
    step();
    return true;
  }
};

}  // namespace BSE
