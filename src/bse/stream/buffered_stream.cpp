/*
 * Puts a block of memory between a stream and its reader or writer, so that small accesses seldom
 * reach the stream. For input the block is a window on the source: m_position is the place of its
 * first byte, m_cursor the next byte to hand out, and Refill moves the window on. For output,
 * bytes gather from m_position on until Flush writes them in one piece, and Finish tells whether
 * all writing succeeded. CMemoryInputStream lays its window directly over the chunks of a memory
 * stream instead of copying them.
 */
#include "bse/stream/buffered_stream.h"

#include "bse/shield.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/text/print_directive.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <span>

namespace BSE {
namespace {

// The size for a buffer over a stream: its own, unless it has no preference.
size_t ChooseCapacity(IStream* stream, size_t wanted) {
  if (!IsValidStream(stream)) return 0;
  size_t own = stream->GetBufferSize();
  // The stream's own size wins over the wanted one, which counts only when the stream answers
  // AnyBufferSize.
  return own == AnyBufferSize && wanted ? wanted : own;
}

}  // namespace

CBufferedInputStream::CBufferedInputStream(IStream* source, size_t size) : CFilter(source, nullptr) {
  m_capacity = ChooseCapacity(source, size);
  if (m_capacity > 0) m_owned.reset(new (std::nothrow) unsigned char[m_capacity]);
  // When memory is short the stream does not throw: with no capacity Refill finds nothing, and
  // reading ends at once.
  if (!m_owned) m_capacity = 0;
  SetWindow(m_owned.get(), 0);
}

CBufferedInputStream::~CBufferedInputStream() = default;

int CBufferedInputStream::GetUInt16() {
  int first = GetByte(), second = GetByte();
  // Checking the second byte is enough, as a missing first byte has none after it. The bytes 12 34
  // give 0x1234 in big endian order, otherwise 0x3412.
  if (second < 0) return -1;
  return m_byteOrder == EByteOrder::BigEndian ? first << 8 | second : second << 8 | first;
}

uint32_t CBufferedInputStream::ReadUInt32() {
  int first = GetUInt16(), second = GetUInt16();
  // The answer at the end is also the value of four bytes 0xFF.
  if (second < 0) return UINT32_MAX;
  uint32_t high = m_byteOrder == EByteOrder::BigEndian ? first : second,
           low = m_byteOrder == EByteOrder::BigEndian ? second : first;
  return high << 16 | low;
}

// A line ends at LF, CR or CR LF, which is consumed but not stored. What does not fit is read and
// dropped, so the next call starts at the next line. An empty line and the end of the data both
// answer 0.
size_t CBufferedInputStream::ReadLine(char* buffer, size_t size) {
  size_t length = 0;
  for (int c; (c = GetByte()) >= 0 && c != '\n';) {
    if (c == '\r') {
      if (PeekByte() == '\n') ++m_cursor;
      break;
    }
    if (length + 1 < size) buffer[length++] = static_cast<char>(c);
  }
  if (size > 0) buffer[length] = 0;
  return length;
}

bool CBufferedInputStream::Refill() {
  size_t read = 0;
  int64_t next = GetWindowEnd();
  // Seeks before every block, because others may have moved the source in between. A source that
  // cannot seek just reads on.
  if (m_capacity > 0 && (!m_stream->IsSeekable() || m_stream->Seek(next)))
    read = m_stream->Read(m_owned.get(), m_capacity);
  m_isAtEnd = read == 0;
  if (m_isAtEnd) {
    m_cursor = m_end;  // the old block stays, for seeking back
    return false;
  }
  m_position = next;
  SetWindow(m_owned.get(), read);
  return true;
}

bool CBufferedInputStream::Rewind() {
  m_isAtEnd = false;
  m_cursor = m_buffer;
  // With the first block still in memory, even a source that cannot seek gets back to the start.
  if (m_position == 0) return true;
  SetWindow(m_owned.get(), 0);
  m_position = 0;
  // A seekable source is moved by the next Refill; another one has to go back now.
  return m_capacity == 0 || m_stream->IsSeekable() || m_stream->Rewind();
}

bool CBufferedInputStream::Skip(int64_t count) {
  if (count == 0 || count == -1) return true;
  if (count > 0 && count < m_end - m_cursor) {
    m_cursor += count;
    return true;
  }
  // A negative target is refused here, because Seek would count it from the end.
  int64_t target;
  return !__builtin_add_overflow(Tell(), count, &target) && target >= 0 && Seek(target);
}

bool CBufferedInputStream::Seek(int64_t position) {
  if (position == Tell()) return true;
  if (position < 0) return SeekFromEnd(position);
  if (position == 0) return Rewind();
  // Within the window only the cursor moves: with a window from 4000 on, position 4050 is m_buffer
  // + 50.
  if (position >= m_position && position < GetWindowEnd()) {
    m_cursor = m_buffer + (position - m_position);
    m_isAtEnd = false;
    return true;
  }
  // Without seeking, the way forward is reading, and the way back is starting again and reading up
  // to the position.
  if (!IsSeekable()) return (position >= m_position || Rewind()) && ReadUpTo(position);

  // Near the end one block takes in all the rest, for readers that jump about there.
  int64_t capacity = m_capacity, base = position;
  // With length 10000 and capacity 4096, Seek(9000) loads the block from 5904 on and puts the
  // cursor 3096 bytes into it. The length is asked for again, as it may have changed.
  if (m_length >= 0 && position > m_length - capacity) {
    m_length = m_stream->GetLength();
    if (m_length >= 0) base = std::min(base, std::max<int64_t>(0, m_length - capacity));
  }
  // Refill continues at the end of the window, so an empty window at `base` makes it load from
  // there.
  m_position = base;
  SetWindow(m_owned.get(), 0);
  if (!Refill()) return false;
  ReadUpTo(position);  // beyond the data it stays at their end
  return true;
}

bool CBufferedInputStream::SeekFromEnd(int64_t position) {
  m_length = m_capacity > 0 ? m_stream->GetLength() : 0;
  // -1 means the end itself; other values count back from it and stop at 0: -10 with a length of
  // 100 is position 90.
  if (position != -1) return m_length >= 0 && Seek(std::max<int64_t>(0, m_length + position));
  // A source that does not know its length is read until nothing more comes.
  const bool isThere = m_length < 0 || Seek(m_length);
  while (isThere && Refill()) {
  }
  return isThere;
}

// Takes blocks until the window reaches the position, which must not lie before it. False when the data ends before.
bool CBufferedInputStream::ReadUpTo(int64_t position) {
  while (position > GetWindowEnd())
    if (!Refill()) return false;
  m_cursor = m_buffer + (position - m_position);
  return true;
}

size_t CBufferedInputStream::Read(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  size_t done = 0;
  // A new block is fetched only when the window is used up, so a short count means that Refill
  // found no more.
  while (done < count && (m_cursor < m_end || Refill())) {
    size_t part = std::min<size_t>(count - done, m_end - m_cursor);
    memcpy(buffer + done, m_cursor, part);
    m_cursor += part;
    done += part;
  }
  return done;
}

size_t CBufferedInputStream::Write(const unsigned char*, size_t) {
  Trace("E", "Stream", "Writing to input stream.");
  return 0;
}

CBufferedOutputStream::CBufferedOutputStream(IStream* target, size_t size) : CFilter(target, nullptr) {
  m_position = -1;  // unknown until it is needed: others may still move the target
  size_t capacity = ChooseCapacity(target, size);
  if (capacity == 0) return;
  m_owned.reset(new (std::nothrow) unsigned char[capacity]);
  m_buffer = m_cursor = m_owned.get();
  if (m_buffer) m_end = m_buffer + capacity;
}

CBufferedOutputStream::~CBufferedOutputStream() {
  // Nobody learns here whether the last bytes were written; call Finish before to know.
  Shield([this] { CBufferedOutputStream::Flush(); });
}

// Bytes behind the cursor still count after a Seek back: with 10 written, a Seek to 4 and 2 more
// written, the cursor is at 6 but 10 are pending. Call it before moving the cursor back, or the
// mark is lost.
size_t CBufferedOutputStream::GetPending() { return m_highWater = std::max<size_t>(m_highWater, m_cursor - m_buffer); }

int64_t CBufferedOutputStream::GetBase() {
  if (m_position < 0) m_position = std::max<int64_t>(0, GetPos(m_stream));
  return m_position;
}

bool CBufferedOutputStream::Flush() {
  size_t pending = GetPending();
  if (pending == 0) return IsValid();  // without a buffer there is no room either
  int64_t base = GetBase();
  // Returns to the own position first, as others may have moved the target. After a failure the
  // bytes stay in the buffer, and the next Flush tries them again.
  if ((m_stream->IsSeekable() && !m_stream->Seek(base)) || !m_stream->WriteAll(m_buffer, pending)) {
    m_hasFailed = true;
    return false;
  }
  m_position = base + pending;
  m_highWater = 0;
  m_cursor = m_buffer;
  return true;
}

// m_hasFailed is never reset here, so a Flush that failed in the middle of writing still shows,
// even when a later one succeeded.
bool CBufferedOutputStream::Finish() { return IsValid() && Flush() && !m_hasFailed; }

int64_t CBufferedOutputStream::GetLength() {
  int64_t length = IsValid() ? m_stream->GetLength() : 0;
  // With 100 bytes in the target, a base of 90 and 20 pending, the length is 110.
  return std::max<int64_t>(length, GetBase() + GetPending());
}

int64_t CBufferedOutputStream::Tell() { return GetBase() + (m_cursor - m_buffer); }

bool CBufferedOutputStream::Seek(int64_t position) {
  if (position < 0) return false;
  int64_t pending = GetPending(), place = position - GetBase();
  // Moves only within the pending bytes, as going further would leave a gap of undefined bytes.
  // With a base of 100 and 20 pending, 110 just moves the cursor, while 130 flushes first.
  if (place >= 0 && place <= pending && place < m_end - m_buffer) {
    m_cursor = m_buffer + place;
    return true;
  }
  if (!Flush() || !IsSeekable()) return false;
  // The target itself is moved by the next Flush.
  m_position = position;
  return true;
}

bool CBufferedOutputStream::Skip(int64_t count) {
  int64_t target;
  if (count == -1)
    target = GetLength();
  else if (__builtin_add_overflow(Tell(), count, &target))
    return false;
  // Staying in place succeeds even where Seek would not: with a full buffer over a target that
  // cannot seek.
  return target == Tell() || Seek(target);
}

size_t CBufferedOutputStream::Read(unsigned char*, size_t) {
  Trace("E", "Stream", "Reading from output stream.");
  return 0;
}

size_t CBufferedOutputStream::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  size_t done = 0;
  // Bytes count as done once they are in the buffer; a failure to write them may only show in a
  // later Flush or in Finish.
  while (done < count && (m_cursor < m_end || Flush())) {
    size_t part = std::min<size_t>(count - done, m_end - m_cursor);
    memcpy(m_cursor, buffer + done, part);
    m_cursor += part;
    done += part;
  }
  return done;
}

bool CBufferedOutputStream::WriteUInt16(uint16_t value) {
  bool isBig = m_byteOrder == EByteOrder::BigEndian;
  return PutByte(isBig ? value >> 8 : value) && PutByte(isBig ? value : value >> 8);
}

bool CBufferedOutputStream::WriteUInt32(uint32_t value) {
  bool isBig = m_byteOrder == EByteOrder::BigEndian;
  // The parameter type cuts off the upper half: 0x11223344 goes out in big endian order as 0x1122,
  // then 0x3344.
  return WriteUInt16(isBig ? value >> 16 : value) && WriteUInt16(isBig ? value : value >> 16);
}

bool CBufferedOutputStream::WriteUInt64(uint64_t value) {
  bool isBig = m_byteOrder == EByteOrder::BigEndian;
  return WriteUInt32(isBig ? value >> 32 : value) && WriteUInt32(isBig ? value : value >> 32);
}

bool CBufferedOutputStream::WriteString(const char* text) {
  if (!text) return true;
  size_t length = strlen(text);
  return Write(reinterpret_cast<const unsigned char*>(text), length) == length;
}

bool CBufferedOutputStream::WriteLine(const char* text) { return WriteString(text) && PutByte('\n'); }

bool CBufferedOutputStream::Printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  VPrintf(format, arguments);
  va_end(arguments);
  // True whatever happened to the text; Finish tells whether it was written.
  return true;
}

bool CBufferedOutputStream::VPrintf(const char* format, va_list list) {
  auto put = [this](char c) { PutByte(static_cast<unsigned char>(c)); };
  WriteFormatted(format, list, EBackslash::Escapes, put, [&](const SDirective& directive, CFormatArguments& arguments) {
    // A char is passed as an int in variable arguments, so it has to be fetched as one.
    if (directive.IsCharacter()) return put(static_cast<char>(va_arg(arguments.list, int)));
    // The argument is fetched for %S too, or the directives after it would get the wrong ones.
    const char* text = va_arg(arguments.list, const char*);
    WriteString(directive.letter == 'S' ? "%S" : text ? text : "(null)");  // UTF-16 texts are not known here
  });
  return true;
}

CMemoryInputStream::CMemoryInputStream(CMemoryStream* source)
    : CBufferedInputStream(source, SNoBuffer()), m_memory(source) {
  m_length = -1;
}

int64_t CMemoryInputStream::GetLength() { return IsValid() ? m_memory->GetLength() : 0; }

// Seeking to the end of the window brings in the chunk that follows; at the end of the data the
// window is empty.
bool CMemoryInputStream::Refill() { return Seek(GetWindowEnd()) && m_cursor < m_end; }

bool CMemoryInputStream::Seek(int64_t position) {
  if (!IsValid()) return false;
  int64_t length = m_memory->GetLength();
  if (position < 0) position = position == -1 ? length : std::max<int64_t>(0, length + position);
  // A position beyond the end stops at the end and still succeeds.
  position = std::min(position, length);
  std::span<const unsigned char> chunk = m_memory->GetChunk(position);  // with the position in it, empty at the end
  m_isAtEnd = chunk.empty();
  if (m_isAtEnd) {
    // Keeping the position with an empty window lets a later Refill look again from here and find
    // bytes added since.
    m_position = position;
    SetWindow(nullptr, 0);
    return true;
  }
  int64_t begin = m_memory->GetChunkBegin(position);
  m_position = begin;
  // The window points into the chunk itself, so it holds only as long as that memory stays in
  // place.
  SetWindow(chunk.data(), chunk.size());
  // For position 5000 in a chunk that begins at 4096 the cursor moves 904 bytes in.
  m_cursor += position - begin;
  return true;
}

}  // namespace BSE
