/*
 * Cuts one HTTP body out of a connection, by byte count or by chunks, and writes chunked bodies.
 * Both readers fetch their bytes through ReadOwed, which turns a source that ends too soon into
 * ReadError. The decoder alternates between BeginChunk, which sets m_remaining, and reads that use
 * it up, until the empty chunk sets m_endOfData. The encoder gathers bytes in m_chunk and sends
 * them whenever a chunk is full; finishing sends the rest and the closing chunk.
 */
#include "bse/net/http_body.h"

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/net/http_syntax.h"
#include "bse/system/trace.h"

#include <cstdio>

namespace BSE {
namespace {

constexpr size_t LongestChunkLine = 127;

// Reads some of the `remaining` bytes that the source owes.
size_t ReadOwed(IStream& source, unsigned char* buffer, size_t count, int64_t remaining) {
  size_t read = source.ReadRaw(buffer, std::min<uint64_t>(count, remaining));
  if (read != 0) return read;
  SetLastError(new CError(Code::UnexpectedEnd));
  return ReadError;
}

}  // namespace

// With a source of 10 bytes, offset -1 becomes 10, its end, and offset 0 with length -1 gives -1 +
// 10 - 0 + 1 = 10 bytes. A positive length is not compared with the source, so a shortage shows
// only when reading.
CHttpBodyFilter::CHttpBodyFilter(IStream* source, int64_t offset, int64_t length)
    : CFilter(source, nullptr), m_offset(offset) {
  const int64_t whole = m_length;
  bool fits = offset >= -1 && length >= -1;
  if (whole >= 0) {
    if (offset < 0) m_offset += whole + 1;
    fits = m_offset >= 0 && m_offset <= whole;
    if (fits && length < 0) fits = (length += whole - m_offset + 1) >= 0;
  }
  m_offset = std::max<int64_t>(m_offset, 0);
  m_length = length;
  if (!fits) m_stream = nullptr;
}

// A seekable source may have been moved by somebody else, so its place is set anew before each
// access.
bool CHttpBodyFilter::PlaceSource() { return IsValid() && (!IsSeekable() || m_stream->Seek(m_offset + m_position)); }

size_t CHttpBodyFilter::ReadRaw(unsigned char* buffer, size_t count) {
  if (!PlaceSource()) return ReadError;
  if (count == 0 || (m_length >= 0 && m_position >= m_length)) return 0;
  // Without a known length the end of the source is a regular end; with one it is an error.
  size_t read =
      m_length < 0 ? m_stream->ReadRaw(buffer, count) : ReadOwed(*m_stream, buffer, count, m_length - m_position);
  if (read != ReadError) m_position += read;
  return read;
}

size_t CHttpBodyFilter::Write(const unsigned char* buffer, size_t count) {
  size_t written = PlaceSource() ? m_stream->Write(buffer, count) : 0;
  m_position += written;
  if (m_length >= 0) m_length = std::max(m_length, m_position);
  return written;
}

CChunkedDecodeFilter::~CChunkedDecodeFilter() {
  if (m_remaining > 0) Trace("E", m_module, "Data left on stream close.\n");
}

bool CChunkedDecodeFilter::Rewind() {
  m_remaining = 0;
  return CDecodeFilter::Rewind();
}

bool CChunkedDecodeFilter::SkipToEnd() {
  unsigned char scratch[8192];
  // ReadRaw gives 0 only once the trailer has been read too, which leaves the connection at the
  // next message.
  while (!m_endOfData)
    if (ReadRaw(scratch, sizeof scratch) == ReadError) return false;
  return true;
}

bool CChunkedDecodeFilter::ReadLine(std::string& line) {
  if (m_input->ReadLine(line, LongestChunkLine)) return true;
  if (!m_input->HasFailed()) SetLastError(new CError(Code::UnexpectedEnd));
  return false;
}

// Reads the size of the next chunk and, after the last one, the trailer.
bool CChunkedDecodeFilter::BeginChunk() {
  std::string line;
  if (!ReadLine(line)) return false;
  std::optional<int64_t> size = ReadHttpSize(line, 16);
  if (!size) {
    Trace("E", m_module, "Invalid chunk.");
    SetLastError(new CError(Code::InvalidChunk));
    return false;
  }
  m_remaining = *size;
  if (m_remaining > 0) return true;
  // The line still holds the size, so at least one more is read: "0", "T: t" and "" end at the
  // third.
  while (!line.empty())
    if (!ReadLine(line)) return false;
  return m_endOfData = true;
}

size_t CChunkedDecodeFilter::ReadRaw(unsigned char* buffer, size_t count) {
  if (count == 0 || m_endOfData) return 0;
  if (!IsValid() || (m_remaining == 0 && !BeginChunk())) return ReadError;
  if (m_endOfData) return 0;
  size_t read = ReadOwed(*m_input, buffer, count, m_remaining);
  if (read == ReadError) return ReadError;
  m_position += read;
  m_remaining -= read;
  std::string rest;
  // The line end after the data belongs to the chunk. It is taken with the chunk's last byte, so
  // that the next call starts at a size line.
  return m_remaining > 0 || ReadLine(rest) ? read : ReadError;
}

size_t CChunkedEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  for (size_t done = 0; done < count;) {
    size_t part = std::min(count - done, m_chunkSize - m_chunk.size());
    m_chunk.insert(m_chunk.end(), buffer + done, buffer + done + part);
    done += part;
    if (m_chunk.size() == m_chunkSize && !WriteChunk()) return 0;
  }
  m_position += count;
  return count;
}

// An empty chunk is the last one, and its line end that of the empty trailer.
bool CChunkedEncodeFilter::WriteChunk() {
  char size[20];
  // The size is printed before anything is inserted, so it counts the data alone: 8192 bytes get
  // "2000" in front.
  m_chunk.insert(m_chunk.begin(), size, size + snprintf(size, sizeof size, "%zX\r\n", m_chunk.size()));
  m_chunk.insert(m_chunk.end(), {'\r', '\n'});
  // A failure sticks, since a chunk after a lost one would make a broken body look whole.
  m_hasFailed = m_hasFailed || !IsValid() || !m_stream->WriteAll(m_chunk.data(), m_chunk.size());
  m_chunk.clear();
  return !m_hasFailed;
}

bool CChunkedEncodeFilter::OnFinish() { return (m_chunk.empty() || WriteChunk()) && WriteChunk(); }

}  // namespace BSE
