// Gives samples the length that their dictionary claims: a surplus is cut off, and what lacks is reported and white.
#pragma once

#include "bse/stream/filter.h"

namespace PDF {

class CColorSpace;

class CImageSizeFilter : public BSE::CDecodeFilter {
public:
  // The context must outlive the filter. For a palette, white is its last entry.
  CImageSizeFilter(BSE::IStream* source, BSE::IErrorContext* context, int64_t length, const CColorSpace* space);

  int64_t GetLength() override { return m_length; }
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  unsigned char m_fill = UINT8_MAX;
};

}  // namespace PDF
