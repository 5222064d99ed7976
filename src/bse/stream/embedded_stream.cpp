/*
 * Shows a range of a source as a stream of its own. The position counts from the window's start,
 * and SeekSource adds the offset before each read, and before each write to a seekable source.
 * m_length bounds reading, while writing can push it out.
 */
#include "bse/stream/embedded_stream.h"

#include <algorithm>

namespace BSE {

CEmbeddedStream::CEmbeddedStream(IStream* source, int64_t offset, int64_t length)
    : CFilter(source, nullptr), m_offset(std::max<int64_t>(offset, 0)) {
  if (!IsValid()) return;
  // In a source of 120, offset 100 leaves 20, so a length of 50 becomes 20; offset 200 leaves 0.
  int64_t rest = m_length < 0 ? -1 : std::max<int64_t>(0, m_length - m_offset);  // the base knows the source's length
  if (length < 0)
    m_length = -1;
  else if (length == 0)
    m_length = rest;
  else
    m_length = rest < 0 ? length : std::min(rest, length);
}

// The base class takes -1 for the end, which a window of unknown length doesn't have.
bool CEmbeddedStream::Skip(int64_t count) {
  if (m_length < 0) return count == -1 || CFilter::Skip(count);
  if (count == -1) return CFilter::Skip(count);
  int64_t target;
  // Held at 0, since Seek would count a negative target from the window's end.
  return !__builtin_add_overflow(m_position, count, &target) && Seek(std::max<int64_t>(target, 0));
}

// Others may have moved the source.
bool CEmbeddedStream::SeekSource() {
  int64_t place;
  return !__builtin_add_overflow(m_offset, m_position, &place) && m_stream->Seek(place);
}

size_t CEmbeddedStream::Read(unsigned char* buffer, size_t count) { return ZeroOnError(ReadRaw(buffer, count)); }

size_t CEmbeddedStream::ReadRaw(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  if (m_length >= 0) count = std::min<size_t>(count, std::max<int64_t>(0, m_length - m_position));
  if (count == 0) return 0;
  // Failure differs from the end here; Read turns both into 0.
  if (!IsValid() || !SeekSource()) return ReadError;
  size_t read = m_stream->ReadRaw(buffer, count);
  if (read != ReadError) m_position += read;
  return read;
}

size_t CEmbeddedStream::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0 || !IsValid()) return 0;
  // A target that can't seek is written where it stands.
  if (m_stream->IsSeekable() && !SeekSource()) return 0;
  size_t written = m_stream->Write(buffer, count);
  m_position += written;
  if (m_length >= 0) m_length = std::max(m_length, m_position);
  return written;
}

}  // namespace BSE
