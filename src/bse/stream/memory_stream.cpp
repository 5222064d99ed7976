/*
 * Keeps stream data in memory in two ways: as equal chunks in a store that duplicates share, and
 * as one block in an array. The store holds the bytes and the length, while the position belongs
 * to the single stream, so what one duplicate writes shows up in the others. Reading finds its
 * bytes chunk by chunk through GetChunk; writing reserves a chunk, copies into it and only then
 * raises the length. Reserved memory is not cleared, so content that was skipped over has to go
 * through FillUpTo.
 */
#include "bse/stream/memory_stream.h"

#include <algorithm>
#include <cstring>
#include <new>

namespace BSE {

bool CMemoryStream::SStore::Reserve(int64_t size) {
  try {
    while (static_cast<int64_t>(chunks.size()) * chunkSize < size) {
      // Without memory the chunks gained so far stay, and the length is unchanged, so the store
      // remains consistent.
      std::unique_ptr<unsigned char[]> chunk(new (std::nothrow) unsigned char[chunkSize]);
      if (!chunk) return false;
      chunks.push_back(std::move(chunk));
    }
  } catch (const std::bad_alloc&) {
    return false;
  }
  return true;
}

bool CMemoryStream::SStore::FillUpTo(int64_t size) {
  if (!Reserve(size)) return false;
  while (length < size) {
    // Each round stops at a chunk border. With chunks of 3, going from length 8 to 10 clears one
    // byte at offset 2 of the third chunk, then one at the start of the fourth.
    const int64_t offset = length % chunkSize, part = std::min(size - length, chunkSize - offset);
    memset(chunks[length / chunkSize].get() + offset, 0, part);
    length += part;
  }
  return true;
}

CMemoryStream::CMemoryStream(size_t sizeHint, size_t chunkSize) : m_store(std::make_shared<SStore>()) {
  if (chunkSize > 0) m_store->chunkSize = chunkSize;
  m_store->Reserve(sizeHint);
}

CMemoryStream::CMemoryStream(const void* data, size_t size) : m_store(std::make_shared<SStore>()) {
  m_store->stopsAtEnd = true;
  // The chunk size keeps its standard value here, since it is a divisor everywhere and must not
  // become 0.
  if (size == 0) return;
  m_store->chunkSize = size;
  std::unique_ptr<unsigned char[]> chunk(new (std::nothrow) unsigned char[size]);
  // Without memory the stream is left empty: the length is set only once the bytes are in place.
  if (!chunk) return;
  memcpy(chunk.get(), data, size);
  m_store->chunks.push_back(std::move(chunk));
  m_store->length = size;
}

bool CMemoryStream::Skip(int64_t count) {
  if (count == -1) return Seek(m_store->length);
  int64_t target;
  // A sum that overflows is refused before Seek could take it for a negative position, which
  // counts from the end.
  return !__builtin_add_overflow(m_position, count, &target) && Seek(target);
}

bool CMemoryStream::Seek(int64_t position) {
  // With length 10, -4 leads to 6; anything before the start ends up at 0.
  if (position < 0) position = std::max<int64_t>(0, m_store->length + position);
  if (m_store->stopsAtEnd) position = std::min(position, m_store->length);
  if (position > m_store->length && !m_store->FillUpTo(position)) return false;
  m_position = position;
  return true;
}

std::span<const unsigned char> CMemoryStream::GetChunk(int64_t position) const {
  if (position < 0 || position >= m_store->length) return {};
  int64_t index = position / m_store->chunkSize, begin = index * m_store->chunkSize;
  // The span starts at the chunk's beginning, not at the position, so callers add the offset
  // themselves. With chunks of 3 and length 8, position 7 gives the two bytes from 6 on.
  return {m_store->chunks[index].get(), static_cast<size_t>(std::min(m_store->chunkSize, m_store->length - begin))};
}

size_t CMemoryStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  size_t done = 0;
  while (done < count) {
    std::span<const unsigned char> chunk = GetChunk(m_position);
    if (chunk.empty()) break;
    size_t offset = m_position % m_store->chunkSize, part = std::min(count - done, chunk.size() - offset);
    memcpy(buffer + done, chunk.data() + offset, part);
    done += part;
    m_position += part;
  }
  return done;
}

size_t CMemoryStream::Write(const unsigned char* buffer, size_t count) {
  // The position can lie beyond the length when MoveTo was called on a duplicate and emptied the
  // shared store. The gap is then filled with zeros.
  if (!buffer || (m_position > m_store->length && !m_store->FillUpTo(m_position))) return 0;
  size_t done = 0;
  // Memory is sought for one chunk at a time, so running out of it yields a short count instead of
  // losing what was already written.
  while (done < count && m_store->Reserve(m_position + 1)) {
    size_t offset = m_position % m_store->chunkSize, part = std::min<size_t>(count - done, m_store->chunkSize - offset);
    memcpy(m_store->chunks[m_position / m_store->chunkSize].get() + offset, buffer + done, part);
    done += part;
    m_position += part;
    m_store->length = std::max(m_store->length, m_position);
  }
  return done;
}

IStream* CMemoryStream::Duplicate() { return new CMemoryStream(m_store); }

int64_t CMemoryStream::Find(const void* pattern, size_t size) const {
  if (!pattern || size == 0) return -1;
  auto sought = static_cast<const unsigned char*>(pattern);
  auto byteAt = [this](int64_t place) {
    return m_store->chunks[place / m_store->chunkSize][place % m_store->chunkSize];
  };
  for (int64_t start = 0; start + static_cast<int64_t>(size) <= m_store->length;) {
    std::span<const unsigned char> chunk = GetChunk(start);
    size_t offset = start % m_store->chunkSize;
    auto first = static_cast<const unsigned char*>(memchr(chunk.data() + offset, sought[0], chunk.size() - offset));
    if (!first) {
      // The first byte doesn't occur in the rest of this chunk, so the search resumes at the next
      // one.
      start += chunk.size() - offset;
      continue;
    }
    start += first - (chunk.data() + offset);
    if (start + static_cast<int64_t>(size) > m_store->length) break;
    // The remaining bytes are compared through byteAt because a match may cross a border: in
    // "abcdefgh" with chunks of 3, "cd" starts in the first chunk and ends in the second.
    size_t matched = 1;
    while (matched < size && byteAt(start + matched) == sought[matched]) ++matched;
    if (matched == size) return start;
    ++start;
  }
  return -1;
}

void CMemoryStream::MoveTo(unsigned char* block, size_t size) {
  // From the back: the heap gives memory back to the system only at its top.
  for (auto& chunks = m_store->chunks; !chunks.empty(); chunks.pop_back()) {
    const size_t begin = (chunks.size() - 1) * m_store->chunkSize;
    // Chunks that begin at or after `size` are dropped without copying. With chunks of 3 and a
    // size of 7, the third chunk begins at 6 and gives one byte.
    if (begin < size) memcpy(block + begin, chunks.back().get(), std::min<size_t>(size - begin, m_store->chunkSize));
  }
  m_store->length = m_position = 0;
}

CBufferStream::CBufferStream(const void* data, size_t size) {
  m_bytes.Append(static_cast<const unsigned char*>(data), size);
}

bool CBufferStream::Skip(int64_t count) {
  if (count == -1) return Seek(GetLength());
  int64_t target;
  return !__builtin_add_overflow(m_position, count, &target) && Seek(target);
}

bool CBufferStream::Seek(int64_t position) {
  if (position < 0) position = std::max<int64_t>(0, GetLength() + position);
  if (position > GetLength()) m_bytes.SetSize(position);
  m_position = position;
  return true;
}

size_t CBufferStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer || m_position >= GetLength()) return 0;
  count = std::min<size_t>(count, GetLength() - m_position);
  memcpy(buffer, m_bytes.GetData() + m_position, count);
  m_position += count;
  return count;
}

size_t CBufferStream::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0) return 0;
  if (m_position > GetLength()) m_bytes.SetSize(m_position);  // a caller has cut the array
  // Overwrites up to the end and appends the rest: 4 bytes at position 3 of 5 replace two and add
  // two.
  size_t inside = std::min<size_t>(count, GetLength() - m_position);
  memcpy(m_bytes.GetData() + m_position, buffer, inside);
  m_bytes.Append(buffer + inside, count - inside);
  m_position += count;
  return count;
}

}  // namespace BSE
