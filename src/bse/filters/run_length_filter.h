// Runs of literal and of repeated bytes, each after a length byte; the length byte 128 ends the data.
#pragma once

#include <array>

#include "bse/shield.h"
#include "bse/stream/filter.h"

namespace BSE {

class CRunLengthDecodeFilter : public CBufferedDecodeFilter {
public:
  CRunLengthDecodeFilter(IStream* source, IErrorContext* errorContext) : CBufferedDecodeFilter(source, errorContext) {}

  bool Rewind() override;
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  // True when the end mark was found.
  bool SkipToEnd() override;

private:
  size_t m_left = 0;  // bytes of the current run still to deliver
  bool m_literal = false;
  unsigned char m_byte = 0;  // what the current run repeats
};

// The data is complete after Finish().
class CRunLengthEncodeFilter : public CBufferedEncodeFilter {
public:
  explicit CRunLengthEncodeFilter(IStream* target) : CBufferedEncodeFilter(target, nullptr) {}
  ~CRunLengthEncodeFilter() override {
    Shield([this] { (void)Finish(); });
  }

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  static constexpr int LongestRun = 128;

  bool OnFinish() override;
  bool PutLiteral(int count);
  bool PutRepeat(int count);
  bool PutRun() { return m_count == 1 || m_literal ? PutLiteral(m_count) : PutRepeat(m_count); }
  bool Add(unsigned char byte);

  std::array<unsigned char, LongestRun> m_run;
  int m_count = 0;
  bool m_literal = false;
};

}  // namespace BSE
