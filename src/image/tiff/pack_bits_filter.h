// Runs of literal and of repeated bytes, each after a length byte: compression 32773 of TIFF files.
#pragma once

#include "bse/shield.h"
#include "bse/stream/filter.h"

namespace TIFF {

class CPackBitsDecodeFilter : public BSE::CBufferedDecodeFilter {
public:
  explicit CPackBitsDecodeFilter(BSE::IStream* source) : CBufferedDecodeFilter(source, nullptr) {}

  bool Rewind() override;
  // What is missing of a run at the end of the data reads as 255.
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  bool StartRun();

  size_t m_left = 0;  // of the current run
  bool m_isLiteral = false;
  unsigned char m_repeated = 0;
};

// Takes whole rows and codes each by itself. The data is complete after Finish().
class CPackBitsEncodeFilter : public BSE::CBufferedEncodeFilter {
public:
  CPackBitsEncodeFilter(BSE::IStream* target, size_t rowSize)
      : CBufferedEncodeFilter(target, nullptr), m_rowSize(rowSize) {}
  ~CPackBitsEncodeFilter() override {
    BSE::Shield([this] { (void)Finish(); });
  }

  bool IsValid() const override { return CBufferedEncodeFilter::IsValid() && m_rowSize > 0; }
  size_t GetBufferSize() override { return m_rowSize; }
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool WriteRow(const unsigned char* row);

  size_t m_rowSize;
};

}  // namespace TIFF
