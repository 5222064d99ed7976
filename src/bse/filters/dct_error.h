// How the JPEG library's errors reach an error context. For the filters of this room only.
#pragma once

#include <csetjmp>
#include <cstddef>
#include <cstdio>

#include <jpeglib.h>

namespace BSE {

class IErrorContext;

// The library's error manager. Every call of the library that can fail goes through Guard; errors jump back there, so
// nothing with a destructor may live between.
struct SDCTErrors {
  jpeg_error_mgr manager;  // first: the library hands out its address
  std::jmp_buf back;
  IErrorContext* context;
  bool additionalWarnings;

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

// The number of the message in the error catalog, which counts them differently from the library; -1 without one.
int FindDCTMessage(const char* text);

inline constexpr int TooFewLines = 0x45;

}  // namespace BSE
