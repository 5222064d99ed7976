// Streams for the tests of streams.
#pragma once

#include <gtest/gtest.h>

#include <numeric>
#include <string>

#include "bse/stream/filter.h"
#include "bse/stream/memory_stream.h"

namespace BSE {

// 0, 1, 2 ... 255, 0, 1 ...
inline std::string Counting(size_t count) {
  std::string bytes(count, 0);
  // The running number is an int and is cut to a byte when stored, so 256 becomes 0 again.
  std::iota(bytes.begin(), bytes.end(), 0);
  return bytes;
}

// Reads from the current position, not from the start, and fails the test if the stream reports
// failure.
inline std::string ReadAll(IStream* stream) {
  CByteArray bytes;
  EXPECT_TRUE(stream->ReadToEnd(bytes));
  return std::string(bytes.begin(), bytes.end());
}

inline CObjectPtr<CMemoryStream> Memory(std::string_view text) { return new CMemoryStream(text.data(), text.size()); }
inline const unsigned char* Data(const char* text) { return reinterpret_cast<const unsigned char*>(text); }

// A source like a pipe: no length, no way back, at most three bytes at a time.
class CPipe : public CFilter {
public:
  explicit CPipe(std::string_view text) : CFilter(Memory(text), nullptr) {}
  // An unknown length sends ReadToEnd and SeekToEnd along their paths that read until nothing
  // comes.
  int64_t GetLength() override { return -1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override { return false; }
  bool Seek(int64_t) override { return false; }
  size_t Read(unsigned char* buffer, size_t count) override {
    return m_stream->Read(buffer, std::min<size_t>(count, 3));
  }
  size_t Write(const unsigned char*, size_t) override { return 0; }
};

// Doubles each byte; ends at a '.'.
class CDoubler : public CBufferedDecodeFilter {
public:
  using CBufferedDecodeFilter::CBufferedDecodeFilter;
  bool Rewind() override {
    // A half-delivered pair belongs to the old position and would otherwise come out first after
    // going back.
    m_half = -1;
    return CBufferedDecodeFilter::Rewind();
  }
  size_t Read(unsigned char* buffer, size_t count) override {
    size_t done = 0;
    while (done < count && !m_endOfData) {
      // A new byte is given out and also kept in m_half; the next round gives it out again and
      // clears m_half. As this lasts between calls, a Read of odd size may split a pair.
      int c = m_half >= 0 ? std::exchange(m_half, -1) : (m_half = m_input->GetByte());
      if (c < 0 || c == '.')
        m_endOfData = true;
      else
        buffer[done++] = static_cast<unsigned char>(c);
    }
    // Counts bytes given out, not those taken from the input.
    m_position += done;
    return done;
  }

private:
  int m_half = -1;
};

}  // namespace BSE
