// The content of a stream that may be of any length, within a bound.
#pragma once

#include <algorithm>
#include <string>

#include "bse/stream/stream.h"
#include "bse/work_limit.h"

namespace BSE {

// From the stream's position up to its end, its first failure or the limit. Memory grows with what really comes.
inline std::string ReadAtMost(IStream& stream, size_t limit) {
  constexpr int ByteWork = 8;  // most of it for the first touch of ever new memory
  std::string bytes;
  unsigned char block[16384];
  while (bytes.size() < limit) {
    const size_t read = stream.Read(block, std::min(sizeof block, limit - bytes.size()));
    if (read == 0) break;
    CWorkLimit::Spend(read * ByteWork);
    bytes.append(reinterpret_cast<const char*>(block), read);
  }
  return bytes;
}

}  // namespace BSE
