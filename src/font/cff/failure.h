// How the readers of CFF programs give up on something.
#pragma once

#include "bse/system/trace.h"

namespace CFF {

// Traces the message as an error. Always false.
inline bool Reject(const char* message) {
  BSE::Trace("E", "CFF", "%s", message);
  return false;
}

}  // namespace CFF
