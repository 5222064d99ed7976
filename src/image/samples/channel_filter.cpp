/*
 * Converts between two byte counts: the source has m_channels bytes for a pixel, the output one
 * for each selected channel. Seek and Skip round down to a pixel and move source and m_position
 * together; Read fetches blocks of pixels and drops the unwanted bytes. A short block sets
 * m_endOfData, which stops Read until the next Seek.
 */
#include "image/samples/channel_filter.h"

#include <algorithm>

namespace PDF {

CChannelFilter::CChannelFilter(BSE::IStream* source, const std::vector<bool>& selected)
    : CBufferedDecodeFilter(source, nullptr), m_channels(selected.size()) {
  for (size_t channel = 0; channel < m_channels; ++channel)
    if (selected[channel]) m_selected.push_back(channel);
}

int64_t CChannelFilter::GetLength() {
  const int64_t length = IsValid() ? m_stream->GetLength() : -1;
  // -1 must not reach the division, which is unsigned. A broken last pixel is not counted.
  return length < 1 ? length : length / m_channels * m_selected.size();
}

size_t CChannelFilter::GetBufferSize() {
  return IsValid() ? std::max<size_t>(m_stream->GetBufferSize() / m_channels, 1) * m_selected.size() : 1;
}

bool CChannelFilter::Skip(int64_t count) { return count == -1 ? SkipToEnd() : Seek(m_position + count); }

bool CChannelFilter::Seek(int64_t position) {
  if (!IsValid()) return false;
  if (position < 0) return SkipToEnd();
  // With 3 of 4 channels, position 4 lies in pixel 1: the output goes to 3, the source to 4.
  const int64_t pixel = position / m_selected.size();
  m_position = pixel * m_selected.size();
  m_endOfData = false;
  return m_input->Seek(pixel * m_channels);
}

size_t CChannelFilter::Read(unsigned char* buffer, size_t count) {
  constexpr size_t PixelsAtOnce = 4096;
  if (!buffer || !IsValid()) return 0;
  unsigned char* out = buffer;
  for (size_t left = count / m_selected.size(); left > 0 && !m_endOfData;) {
    const size_t pixels = std::min(left, PixelsAtOnce);
    m_pixels.resize(pixels * m_channels);
    const size_t read = m_input->Read(m_pixels.data(), m_pixels.size());
    for (size_t pixel = 0; pixel < read; pixel += m_channels)
      for (size_t channel : m_selected)
        if (pixel + channel < read) *out++ = m_pixels[pixel + channel];
    m_endOfData = read < m_pixels.size();
    left -= pixels;
  }
  m_position += out - buffer;
  return out - buffer;
}

}  // namespace PDF
