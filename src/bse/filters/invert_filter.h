// Replaces every byte by its complement, which turns an image into its negative.
#pragma once

#include "bse/stream/filter.h"

namespace BSE {

// Works in the reader's buffer, so it takes reads of the sizes that its source takes.
class CInvertDecodeFilter : public CDecodeFilter {
public:
  explicit CInvertDecodeFilter(IStream* source) : CDecodeFilter(source, nullptr) {}

  size_t Read(unsigned char* buffer, size_t count) override;
  bool SkipToEnd() override;  // false: there is no marker that could be found
};

class CInvertEncodeFilter : public CBufferedEncodeFilter {
public:
  explicit CInvertEncodeFilter(IStream* target) : CBufferedEncodeFilter(target, nullptr) {}

  size_t Write(const unsigned char* buffer, size_t count) override;
};

// Source and target may be the same.
void InvertBytes(const unsigned char* source, unsigned char* target, size_t count);

}  // namespace BSE
