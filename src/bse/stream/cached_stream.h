// Makes a stream seekable that can only be read from front to back, by keeping everything read so far in memory.
#pragma once

#include "bse/stream/memory_stream.h"

namespace BSE {

class CCachedInputStream : public CObject, public IStream {
public:
  explicit CCachedInputStream(IStream* source);

  bool IsValid() const override { return IsValidStream<unsigned char>(m_source); }
  int64_t GetLength() override { return m_length; }  // known at the latest when the source has ended
  bool IsSeekable() override { return true; }
  bool Rewind() override;
  bool Skip(int64_t count) override;
  int64_t Tell() override { return m_position; }
  bool Seek(int64_t position) override;  // false at and beyond the end, where it then stands
  size_t GetBufferSize() override { return m_chunkSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  void Fill(int64_t size);  // reads until that much is kept, or the source ends

  CObjectPtr<IStream> m_source;
  CObjectPtr<CMemoryStream> m_cache;
  size_t m_chunkSize;
  int64_t m_position = 0;
  int64_t m_length;
  std::vector<unsigned char> m_chunk;  // on its way into the cache
  bool m_hasEnded = false;
};

}  // namespace BSE
