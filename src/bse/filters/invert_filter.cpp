#include "bse/filters/invert_filter.h"

namespace BSE {

size_t CInvertDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  const size_t read = m_stream->Read(buffer, count);
  InvertBytes(buffer, buffer, read);
  m_position += read;
  return read;
}

void InvertBytes(const unsigned char* source, unsigned char* target, size_t count) {
  for (size_t i = 0; i < count; ++i) target[i] = ~source[i];
}

}  // namespace BSE
