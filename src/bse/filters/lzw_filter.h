// LZW data with codes of 9 to 12 bits, as in PDF, TIFF and GIF files.
#pragma once

#include <array>
#include <vector>

#include "bse/stream/filter.h"

namespace BSE {

class CByteCursor;

inline constexpr int WidestLZWCode = 12;  // bits

struct SLZWParameters {
  int earlyChange = 1;  // 1: codes grow one code early, 0: on time
  int codeSize = 8;     // bits per symbol; only GIF files have fewer than 8
  bool lowBitFirst = false;
};

void InitLZWParameters(SLZWParameters* parameters);

// Recognises the old form of TIFF files, packed from the lowest bit, by its first two bytes.
class CLZWDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters may be null; otherwise it receives the early change and the bit order that the data turned out to have.
  CLZWDecodeFilter(IStream* source, SLZWParameters* parameters, IErrorContext* errorContext);

  bool Rewind() override;
  size_t GetBufferSize() override { return AnyBufferSize; }
  size_t Read(unsigned char* buffer, size_t count) override;
  bool SkipToEnd() override;

private:
  static constexpr int TableSize = 4096;
  static constexpr int NoCode = -1;

  void Clear();
  int ReadCode(CByteCursor& in);  // NoCode at the end of the source
  // Adds the string that the code completes to the table. False for a code that stands for nothing.
  bool Learn(int code);
  // The code of the next string; NoCode when the data has ended.
  int ReadString(CByteCursor& in);
  unsigned char* DeliverRest(unsigned char* out, unsigned char* end);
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
  std::array<uint16_t, TableSize> m_lengths{};
  std::array<unsigned char, TableSize> m_first{};
  std::array<unsigned char, TableSize> m_last{};

  std::array<unsigned char, TableSize> m_rest;  // a string that did not fit into the reader's buffer
  int m_restBegin = 0;
  int m_restEnd = 0;
};

// The data is complete after Finish().
class CLZWEncodeFilter : public CBufferedEncodeFilter {
public:
  // parameters may be null.
  CLZWEncodeFilter(IStream* target, const SLZWParameters* parameters);
  ~CLZWEncodeFilter() override;

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  // A string is known by its slot in a hash table; those of single bytes lie behind the table. The slot of a longer
  // string follows from that of its prefix by arithmetic alone, so no look-up has to wait for the one before.
  static constexpr uint32_t SlotCount = 16384;
  static constexpr uint32_t NoString = ~0u;

  bool OnFinish() override;
  void Clear();
  const unsigned char* FollowRun(const unsigned char* next, const unsigned char* end);
  void BeginString(unsigned char byte);
  void EndString(unsigned char byte, uint32_t freeSlot);
  void PutCode(int code);
  // Makes room for the next free code, as the reader does after each code.
  void WidenCode();

  SLZWParameters m_parameters;
  int m_clear;
  int m_width = 0;
  int m_nextFree = 0;
  uint64_t m_bits = 0;
  int m_bitCount = 0;

  std::vector<uint32_t> m_keys;   // by slot: the prefix's slot and the last byte
  std::vector<uint16_t> m_codes;  // by slot
  uint32_t m_string = NoString;   // the bytes that have no code yet

  // Paper is long runs of one byte. For each byte the slots of its known runs, from length 2 on, are listed, so that a
  // run is measured in place of being looked up byte by byte.
  std::array<std::vector<uint16_t>, 256> m_runs;
  unsigned char m_runByte = 0;
  size_t m_runLength = 0;  // of the current string when it is such a run, else 0
};

}  // namespace BSE
