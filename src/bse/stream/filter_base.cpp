/*
 * Keeps the position and the length for streams on top of another, without moving that other
 * stream.
 */
#include "bse/stream/filter_base.h"

#include <algorithm>

namespace BSE {

CFilter::CFilter(IStream* stream, IErrorContext* context)
    : m_stream(stream), m_length(IsValidStream(stream) ? stream->GetLength() : 0), m_errorContext(context) {}

bool CFilter::Rewind() {
  m_position = 0;
  return true;
}

bool CFilter::Skip(int64_t count) {
  if (count == -1) {
    if (m_length < 0) return false;
    m_position = m_length;
    return true;
  }
  int64_t target;
  if (__builtin_add_overflow(m_position, count, &target) || target < 0) return false;
  m_position = target;
  return true;
}

bool CFilter::Seek(int64_t position) {
  // With a length of 20, -5 gives 15, -30 gives 0 and 30 gives 20.
  if (m_length >= 0) position = position < 0 ? std::max<int64_t>(0, m_length + position) : std::min(position, m_length);
  if (position < 0) return false;
  m_position = position;
  return true;
}

}  // namespace BSE
