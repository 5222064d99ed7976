// Buffers over slow streams. Everything that parses or writes byte by byte goes through them.
#pragma once

#include "bse/stream/filter_base.h"

#include <cstdarg>
#include <memory>

namespace BSE {

class CMemoryStream;

enum class EByteOrder { LittleEndian, BigEndian };

// Reads its source in blocks. Bytes can also be taken straight from the window: move m_cursor up to m_end, then Refill.
//
//   for (int c; (c = input.GetByte()) >= 0;) ...
class CBufferedInputStream : public CFilter {
public:
  // Holds a reference to the source. The buffer has the source's own size; a source without a preference gets `size`
  // (0: 8192; ask for 64 KB to read a lot).
  explicit CBufferedInputStream(IStream* source, size_t size = 0);
  ~CBufferedInputStream() override;

  // The next byte, or -1 at the end.
  int GetByte() { return m_cursor < m_end || Refill() ? *m_cursor++ : -1; }
  int PeekByte() { return m_cursor < m_end || Refill() ? *m_cursor : -1; }

  // In the chosen byte order, little-endian at first. All ones when the data ends before.
  void SetByteOrder(EByteOrder order) { m_byteOrder = order; }
  EByteOrder GetByteOrder() const { return m_byteOrder; }
  int GetUInt16();
  uint32_t ReadUInt32();

  // Reads a line without its end (LF, CR or both) and terminates it. What exceeds the buffer is dropped. Returns the
  // length.
  size_t ReadLine(char* buffer, size_t size);

  // Loads the next block once the window is used up. False at the end of the data; the window then stays empty.
  virtual bool Refill();

  // Forgets what was read ahead: the source has changed.
  void DropWindow() {
    m_position = Tell();
    SetWindow(m_buffer, 0);
  }

  // Whether the last Refill found nothing more.
  bool IsAtEnd() const { return m_isAtEnd; }

  bool IsValid() const override { return m_capacity > 0; }
  bool Rewind() override;
  bool Skip(int64_t count) override;  // -1 changes nothing
  int64_t Tell() override { return m_position + (m_cursor - m_buffer); }
  bool Seek(int64_t position) override;  // -1 is the end; stops at the end of the data
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  bool IsFile() override { return IsValidStream<unsigned char>(m_stream) && m_stream->IsFile(); }
  const char* GetName() override { return IsNull(m_stream.Get()) ? nullptr : m_stream->GetName(); }

  // The window. m_position (of the base) is the place of m_buffer[0] in the source.
  const unsigned char* m_cursor = nullptr;
  const unsigned char* m_end = nullptr;
  const unsigned char* m_buffer = nullptr;

protected:
  void SetWindow(const unsigned char* buffer, size_t size) {
    m_buffer = m_cursor = buffer;
    m_end = buffer + size;
  }

  int64_t GetWindowEnd() const { return m_position + (m_end - m_buffer); }  // as a place in the source

  size_t m_capacity = 0;
  bool m_isAtEnd = false;

private:
  friend class CMemoryInputStream;
  struct SNoBuffer {};
  CBufferedInputStream(IStream* source, SNoBuffer) : CFilter(source, nullptr) {}

  bool SeekFromEnd(int64_t position);
  bool ReadUpTo(int64_t position);

  EByteOrder m_byteOrder = EByteOrder::LittleEndian;
  std::unique_ptr<unsigned char[]> m_owned;
};

// Collects bytes and writes them to its target in blocks. Seeking back within the current block patches it.
//
// The data is complete in the target after Finish (or Flush) has answered true; the destructor flushes too, but can't
// tell.
class CBufferedOutputStream : public CFilter {
public:
  explicit CBufferedOutputStream(IStream* target, size_t size = 0);
  ~CBufferedOutputStream() override;

  bool PutByte(unsigned char byte) {
    if (m_cursor >= m_end && !Flush()) return false;
    *m_cursor++ = byte;
    return true;
  }

  void SetByteOrder(EByteOrder order) { m_byteOrder = order; }
  bool WriteUInt16(uint16_t value);
  bool WriteUInt32(uint32_t value);
  bool WriteUInt64(uint64_t value);
  bool WriteString(const char* text);  // without the terminator; null writes nothing
  bool WriteLine(const char* text);    // with a line feed

  // printf with plain decimal reals and backslash escapes in the format; widths cut integers. Always true: see Finish.
  bool Printf(const char* format, ...);
  bool VPrintf(const char* format, va_list arguments);

  // Writes what is buffered. On failure the bytes stay in the buffer.
  virtual bool Flush();

  // Flushes, and answers false also when any write before failed.
  [[nodiscard]] bool Finish() override;

  bool IsValid() const override { return m_buffer != nullptr; }
  int64_t GetLength() override;
  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override;  // -1 is the end
  int64_t Tell() override;
  bool Seek(int64_t position) override;
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;
  bool IsFile() override { return IsValidStream<unsigned char>(m_stream) && m_stream->IsFile(); }
  const char* GetName() override { return IsNull(m_stream.Get()) ? nullptr : m_stream->GetName(); }

  // The window: free room is from m_cursor to m_end.
  unsigned char* m_cursor = nullptr;
  unsigned char* m_end = nullptr;
  unsigned char* m_buffer = nullptr;

protected:
  // Bytes of the buffer that wait to be written; the cursor may stand before their end.
  size_t GetPending();
  int64_t GetBase();  // place of m_buffer[0] in the target

  size_t m_highWater = 0;

private:
  std::unique_ptr<unsigned char[]> m_owned;
  EByteOrder m_byteOrder = EByteOrder::LittleEndian;
  bool m_hasFailed = false;
};

// Reads a memory stream without copying: its windows are the stream's own chunks.
class CMemoryInputStream : public CBufferedInputStream {
public:
  explicit CMemoryInputStream(CMemoryStream* source);

  bool IsValid() const override { return CFilter::IsValid(); }
  bool Refill() override;
  bool Rewind() override { return Seek(0); }
  bool Seek(int64_t position) override;
  int64_t GetLength() override;

private:
  CMemoryStream* m_memory;  // held by m_stream
};

}  // namespace BSE
