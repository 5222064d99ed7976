// The zlib format (deflate data with a header and a check value) as a source and as a target.
#pragma once

#include <memory>

#include "bse/error.h"
#include "bse/stream/filter.h"

struct z_stream_s;

namespace BSE {

// A failure of the compression library. The code is 0x8A110000 with the low 15 bits of the library's status.
class CFlateError : public CError {
public:
  explicit CFlateError(int status) : CError(0x8A110000u | (static_cast<unsigned>(status) & 0x7FFFu)) {}
  CFlateError* Clone() const override { return new CFlateError(*this); }
};

// Inflates straight into the reader's buffer.
//
// Damaged or truncated data yields everything that could be decoded, and a report; after damage, decoding goes on at
// the next point where the writer flushed its state, if there is one.
class CFlateDecodeFilter : public CDecodeFilter {
public:
  // raw: bare deflate data without header and check value.
  CFlateDecodeFilter(IStream* source, IErrorContext* errorContext, bool raw = false);
  ~CFlateDecodeFilter() override;

  bool IsValid() const override;
  bool Rewind() override;
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  size_t ReadRaw(unsigned char* buffer, size_t count) override;
  bool SkipToEnd() override;
  int64_t GetSourceUsed() override;

private:
  bool Refill();
  bool BreaksOff();
  void Inflate();
  void Fail(int status);

  std::unique_ptr<z_stream_s> m_zlib;  // null without a valid source
  std::unique_ptr<unsigned char[]> m_input;
  size_t m_inputSize = 0;
  int64_t m_lastRead = 0;        // bytes of the last read of the source, -1 after a failure
  int64_t m_sourceRead = 0;      // bytes taken from the source since its start
  int m_status = 0;              // of the last call to the library
  bool m_outputWaiting = false;  // the last call filled the reader's buffer, so more may come without new input
};

// Whether the quality of an image (1 to 100) asks for speed rather than for small files.
constexpr bool IsHastyQuality(int quality) { return quality < 60; }

// Deflates what is written. The data is complete after Finish().
class CFlateEncodeFilter : public CEncodeFilter {
public:
  CFlateEncodeFilter(IStream* target, IErrorContext* errorContext, bool raw = false, bool fast = false);
  ~CFlateEncodeFilter() override;

  bool IsValid() const override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  bool Deflate(int flush);
  bool FlushOutput();
  void Fail(int status);

  std::unique_ptr<z_stream_s> m_zlib;
  std::unique_ptr<unsigned char[]> m_output;
  size_t m_outputSize = 0;
  int m_status = 0;
  bool m_isComplete = true;  // no byte was refused so far
};

}  // namespace BSE
