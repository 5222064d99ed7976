// A window: a range of another stream, seen as a stream of its own that begins at 0.
#pragma once

#include "bse/stream/filter_base.h"

namespace BSE {

class CEmbeddedStream : public CFilter {
public:
  // Length 0 means up to the end of the source, -1 an end that only the reader will find (inline images): such a window
  // has no length and asks to be read byte by byte, so that nothing behind its data is taken. For no data at all use an
  // empty memory stream.
  CEmbeddedStream(IStream* source, int64_t offset, int64_t length);

  size_t GetBufferSize() override { return m_length < 0 ? 1 : CFilter::GetBufferSize(); }
  bool Skip(int64_t count) override;
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;  // may extend the window

  int64_t GetOffset() const { return m_offset; }

private:
  bool SeekSource();

  int64_t m_offset;
};

}  // namespace BSE
