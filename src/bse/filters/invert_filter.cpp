/*
 * Complements bytes on their way through a stream filter, in either direction. Reading gathers
 * bytes in the caller's buffer and inverts them there; writing inverts straight into the free part
 * of the output buffer, so neither needs an intermediate copy.
 */
#include "bse/filters/invert_filter.h"

#include <algorithm>

namespace BSE {

size_t CInvertDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  size_t done = 0;
  // Short reads are gathered until the buffer is full; a read of 0 bytes marks the end of the
  // data.
  while (done < count && !m_endOfData) {
    const size_t read = m_stream->Read(buffer + done, count - done);
    m_endOfData = read == 0;
    done += read;
  }
  InvertBytes(buffer, buffer, done);
  m_position += done;
  return done;
}

bool CInvertDecodeFilter::SkipToEnd() { return m_endOfData || Skip(INT64_MAX); }

size_t CInvertEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  size_t done = 0;
  while (done < count && (m_output->m_cursor < m_output->m_end || m_output->Flush())) {
    const size_t part = std::min<size_t>(count - done, m_output->m_end - m_output->m_cursor);
    InvertBytes(buffer + done, m_output->m_cursor, part);
    m_output->m_cursor += part;
    done += part;
  }
  m_position += done;
  return done;
}

void InvertBytes(const unsigned char* source, unsigned char* target, size_t count) {
  for (size_t i = 0; i < count; ++i) target[i] = ~source[i];
}

}  // namespace BSE
