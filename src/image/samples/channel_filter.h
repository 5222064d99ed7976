// Passes on some of the interleaved channels of an image with one byte for each sample.
#pragma once

#include <vector>

#include "bse/stream/filter.h"

namespace PDF {

class CChannelFilter : public BSE::CBufferedDecodeFilter {
public:
  // One flag for each channel of the source. Invalid when none is set.
  CChannelFilter(BSE::IStream* source, const std::vector<bool>& selected);

  bool IsValid() const override { return CBufferedDecodeFilter::IsValid() && !m_selected.empty(); }
  int64_t GetLength() override;
  size_t GetBufferSize() override;
  // Both stop at the beginning of a pixel.
  bool Skip(int64_t count) override;
  bool Seek(int64_t position) override;
  // Delivers whole pixels only, but for a broken one at the end of the source.
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  size_t m_channels;
  std::vector<size_t> m_selected;  // places within a pixel, ascending
  std::vector<unsigned char> m_pixels;
};

}  // namespace PDF
