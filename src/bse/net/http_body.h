// The body of an HTTP message as a stream of its own: so many bytes of a connection, or chunks.
//
// The readers never take a byte of the message that follows. A body that ends early or is broken gives ReadError, with
// the reason as the thread's last error.
#pragma once

#include "bse/net/tcp.h"
#include "bse/stream/filter.h"

#include <vector>

namespace BSE {

// `length` bytes of the source from `offset` on; those of a source that cannot seek are its next ones. A negative
// offset or length counts from the source's end, which is -1. Invalid when the source has no such part.
class CHttpBodyFilter : public CFilter {
public:
  CHttpBodyFilter(IStream* source, int64_t offset, int64_t length);

  bool Rewind() override { return Seek(0); }
  bool Skip(int64_t count) override { return IsSeekable() ? CFilter::Skip(count) : count == 0; }
  bool Seek(int64_t position) override { return IsSeekable() ? CFilter::Seek(position) : position == m_position; }
  size_t Read(unsigned char* buffer, size_t count) override { return ReadBlock(buffer, count); }
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool PlaceSource();

  int64_t m_offset;
};

class CChunkedDecodeFilter : public CDecodeFilter {
public:
  // Broken chunks are traced under the name of the module.
  explicit CChunkedDecodeFilter(CTCPInputStream* source, const char* module = "HTTP Chunk Decoder")
      : CDecodeFilter(source, nullptr), m_input(source), m_module(module) {}
  ~CChunkedDecodeFilter() override;

  bool Rewind() override;
  size_t GetBufferSize() override { return 8192; }
  bool SkipToEnd() override;
  size_t Read(unsigned char* buffer, size_t count) override { return ReadBlock(buffer, count); }
  size_t ReadRaw(unsigned char* buffer, size_t count) override;

private:
  bool ReadLine(std::string& line);
  bool BeginChunk();

  CTCPInputStream* m_input;  // held by m_stream
  const char* m_module;
  int64_t m_remaining = 0;  // in the current chunk; 0 between chunks
};

// Finish() writes the last chunk, which tells the peer that the body is whole. Nothing else does.
class CChunkedEncodeFilter : public CEncodeFilter {
public:
  CChunkedEncodeFilter(IStream* target, size_t chunkSize) : CEncodeFilter(target, nullptr), m_chunkSize(chunkSize) {}

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  bool WriteChunk();

  size_t m_chunkSize;
  std::vector<unsigned char> m_chunk;
  bool m_hasFailed = false;
};

}  // namespace BSE
