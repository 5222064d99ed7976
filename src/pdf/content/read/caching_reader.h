// Reads a stream and leaves a copy of what was read in another.
#pragma once

#include "bse/stream/stream.h"

namespace PDF {

class CCachingReader : public BSE::CObject, public BSE::IStream {
public:
  CCachingReader(BSE::IStream* source, BSE::IStream* cache) : m_source(source), m_cache(cache) {}

  bool IsValid() const override { return m_source && m_source->IsValid() && m_cache && m_cache->IsValid(); }
  int64_t GetLength() override { return m_source ? m_source->GetLength() : 0; }
  int64_t Tell() override { return m_source ? m_source->Tell() : 0; }
  // A filter that read ahead would put more into the cache than its own data.
  size_t GetBufferSize() override { return 1; }
  bool IsSeekable() override { return false; }
  bool Rewind() override { return IsValid() && m_source->Rewind() && m_cache->Rewind(); }
  bool Skip(int64_t count) override { return IsValid() && m_source->Skip(count) && m_cache->Skip(count); }
  bool Seek(int64_t position) override { return IsValid() && m_source->Seek(position) && m_cache->Seek(position); }
  size_t Read(unsigned char* buffer, size_t count) override {
    const size_t read = m_source ? m_source->Read(buffer, count) : 0;
    if (read && m_cache) m_cache->WriteAll(buffer, read);
    return read;
  }
  size_t Write(const unsigned char*, size_t) override { return 0; }

private:
  BSE::CObjectPtr<BSE::IStream> m_source, m_cache;
};

}  // namespace PDF
