/*
 * Keeps all bytes read from the source in m_cache and answers seeks and reads from there. Both
 * first call Fill, which adds chunks until enough is kept or the source ends. m_position is the
 * caller's place; the cache's own position is moved for appending and reading and means nothing
 * between calls.
 */
#include "bse/stream/cached_stream.h"

#include <algorithm>
#include <vector>

namespace BSE {

CCachedInputStream::CCachedInputStream(IStream* source)
    : m_source(source),
      m_chunkSize(BSE::GetBufferSize(source)),
      m_length(IsValidStream(source) ? source->GetLength() : 0) {
  m_cache = new CMemoryStream;
}

void CCachedInputStream::Fill(int64_t size) {
  if (!IsValid() || m_hasEnded || m_cache->GetLength() >= size) return;
  // Others may have moved the source.
  bool isThere = true;
  // A seekable source continues behind the last byte kept. Others are rewound only while nothing
  // is kept, as a later rewind would append the same bytes again.
  if (m_source->IsSeekable())
    isThere = m_source->Seek(m_cache->GetLength());
  else if (m_cache->GetLength() == 0)
    m_source->Rewind();
  m_chunk.resize(std::max<size_t>(m_chunkSize, 1));
  m_cache->Seek(m_cache->GetLength());
  while (!m_hasEnded && m_cache->GetLength() < size) {
    const size_t read = isThere ? m_source->Read(m_chunk.data(), m_chunk.size()) : 0;
    if (!m_cache->WriteAll(m_chunk.data(), read)) ThrowOutOfMemory();
    m_hasEnded = read == 0;
  }
  // The count of bytes received replaces whatever length the source had claimed.
  if (m_hasEnded) m_length = m_cache->GetLength();
}

bool CCachedInputStream::Rewind() {
  m_position = 0;
  return true;
}

bool CCachedInputStream::Skip(int64_t count) {
  if (count == -1) {
    if (m_length < 0) return false;
    m_position = m_length;
    return true;
  }
  int64_t target;
  return !__builtin_add_overflow(m_position, count, &target) && Seek(target);
}

bool CCachedInputStream::Seek(int64_t position) {
  if (!IsValid()) return false;
  if (m_length >= 0) position = position < 0 ? std::max<int64_t>(0, m_length + position) : std::min(position, m_length);
  if (position < 0) return false;
  // One byte more than the position, so that the result can tell whether a byte is there.
  // INT64_MAX has no successor.
  Fill(position == INT64_MAX ? position : position + 1);
  m_position = std::min(position, m_cache->GetLength());
  return position < m_cache->GetLength();
}

size_t CCachedInputStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  Fill(m_position + std::min<size_t>(count, INT64_MAX - m_position));
  m_cache->Seek(std::min(m_position, m_cache->GetLength()));
  size_t read = m_cache->Read(buffer, count);
  m_position += read;
  return read;
}

}  // namespace BSE
