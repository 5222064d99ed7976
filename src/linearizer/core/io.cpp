/*
 * Moves bytes to and from a C stream or a block of memory. Without an open stream, reads and
 * writes move 0 bytes.
 */
#include "linearizer/core/io.h"

#include <algorithm>
#include <utility>

int PDFIO::GetChar() {
  char c;
  return Read(&c, 1) == 1 ? static_cast<unsigned char>(c) : EOF;
}

int PDF_STDIO::Open(const char* path, const char* mode) {
  Close();
  m_stream = fopen(path, mode);
  return m_stream ? 0 : errno;
}

int PDF_STDIO::Close() {
  FILE* stream = std::exchange(m_stream, nullptr);
  if (!stream) return 0;
  // Asked before fclose, after which the stream may not be touched. It brings up an earlier failed
  // write.
  const bool hadFailed = ferror(stream);
  if ((stream == stdout ? fflush(stream) : fclose(stream)) != 0) return errno;
  return hadFailed ? EIO : 0;
}

void PDF_STDIO::UseStdout() {
  Close();
  m_stream = stdout;
}

int64_t PDF_STDIO::Read(char* buffer, int64_t count) { return m_stream ? fread(buffer, 1, count, m_stream) : 0; }

int64_t PDF_STDIO::Write(const char* bytes, int64_t count) { return m_stream ? fwrite(bytes, 1, count, m_stream) : 0; }

void PDF_STDIO::Flush() {
  if (m_stream) fflush(m_stream);
}

int64_t PDMemoryIO::Read(char* buffer, int64_t count) {
  count = m_bytes.copy(buffer, count, m_position);
  m_position += count;
  return count;
}

int64_t PDMemoryIO::Write(const char* bytes, int64_t count) {
  if (m_bytes.data() != m_owned.data()) return 0;
  // Overwrites and, at the end, extends: XYZ at 4 in abcdef gives abcdXYZ. The view is set again
  // because the string may have moved.
  m_bytes = m_owned.replace(m_position, count, bytes, count);
  m_position += count;
  return count;
}

int PDMemoryIO::Seek(int64_t offset, int origin) {
  const int64_t length = std::ssize(m_bytes);
  const int64_t base = origin == SEEK_SET ? 0 : origin == SEEK_CUR ? m_position : length;
  // With length 10 and position 4, going 9 on stops at 10 and answers -1.
  m_position = base + std::clamp(offset, -base, length - base);
  return offset > length - base ? -1 : 0;
}
