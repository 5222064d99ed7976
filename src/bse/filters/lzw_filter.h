// LZW data with codes of 9 to 12 bits, as in PDF and TIFF files.
#pragma once

#include <array>
#include <vector>

#include "bse/stream/filter.h"

namespace BSE {

struct SLZWParameters {
  int earlyChange = 1;  // 1: codes grow one code early, 0: on time
  int codeSize = 8;     // bits per symbol; everybody uses 8
  bool lowBitFirst = false;
};

void InitLZWParameters(SLZWParameters* parameters);

// Recognises the old form of TIFF files, packed from the lowest bit, by its first two bytes.
class CLZWDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters may be null; otherwise it receives the early change and the bit order that the data turned out to have.
  CLZWDecodeFilter(IStream* source, SLZWParameters* parameters, IErrorContext* errorContext);

  bool Rewind() override;
  size_t GetBufferSize() override { return 8192; }
  size_t Read(unsigned char* buffer, size_t count) override;
  bool SkipToEnd() override;

private:
  static constexpr int TableSize = 4096;
  static constexpr int NoCode = -1;

  void Clear();
  // Writes the string of a code and returns where it ends.
  unsigned char* Expand(int code, unsigned char* out) const;

  SLZWParameters m_parameters;
  int m_clear;
  int m_width = 0;
  int m_nextFree = 0;
  int m_previous = NoCode;
  uint32_t m_bits = 0;  // the lowest m_bitCount bits are still to be read
  int m_bitCount = 0;

  // A string is that of its prefix and one more byte.
  std::array<uint16_t, TableSize> m_prefix{};
  std::array<uint16_t, TableSize> m_length{};
  std::array<unsigned char, TableSize> m_first{};
  std::array<unsigned char, TableSize> m_last{};

  std::array<unsigned char, TableSize> m_rest;  // a string that did not fit into the reader's buffer
  int m_restBegin = 0;
  int m_restEnd = 0;
};

// The data is complete after Finish().
class CLZWEncodeFilter : public CBufferedEncodeFilter {
public:
  // parameters may be null. The bit order is ignored: codes are always packed from the highest bit.
  CLZWEncodeFilter(IStream* target, const SLZWParameters* parameters);
  ~CLZWEncodeFilter() override;

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  void Clear();
  void PutCode(int code);
  // Makes room for the next free code, as the reader does after each code.
  void WidenCode();

  struct SSlot {
    uint32_t key;
    int16_t code;
  };

  SLZWParameters m_parameters;
  int m_clear;
  int m_width = 0;
  int m_nextFree = 0;
  int m_prefix = -1;
  uint32_t m_bits = 0;
  int m_bitCount = 0;
  std::vector<SSlot> m_slots;
};

}  // namespace BSE
