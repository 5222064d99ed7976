// Finds out whether compressed data is sound enough to be passed on as it is.
#pragma once

#include "bse/error_handler.h"
#include "bse/stream/stream.h"

namespace PDF {

// The error context to make the decoder with.
class CTrialDecoding : public BSE::CStreamErrorHandler {
public:
  CTrialDecoding() : CStreamErrorHandler(nullptr, 1) {}

  // Whether the decoder delivers at least so many bytes, without an error or a warning.
  bool Passes(BSE::IStream& decoder, int64_t size);
};

}  // namespace PDF
