// The numbers in symbol dictionaries and text regions, which are coded either arithmetically or with code tables.
#pragma once

#include <array>
#include <optional>

#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/huffman_table.h"

namespace JBIG2 {

// Each has statistics or a table of its own. S runs along a strip of text, T across it.
enum class ENumber {
  HeightStep,
  WidthStep,
  BitmapSize,
  AggregateCount,
  ExportRun,
  StripStep,
  FirstS,
  StepS,
  InstanceT,
  IsRefined,
  RefinedWidth,
  RefinedHeight,
  RefinedX,
  RefinedY,
  RefinementSize,
  Count
};

class CNumberDecoder {
public:
  // Begins where the reader stands. Symbols are numbered with so many bits, unless there is a table for them.
  CNumberDecoder(CSegmentReader& reader, bool usesTables, int symbolBits, CBudget& budget);

  void SetTable(ENumber number, CHuffmanTablePtr table) { m_tables[static_cast<size_t>(number)] = std::move(table); }
  void SetSymbolTable(CHuffmanTable table) { m_symbolTable = std::move(table); }

  bool UsesTables() const { return !m_coder; }
  CSegmentReader& GetReader() { return m_reader; }
  // Only without tables.
  CArithmeticDecoder& GetCoder() { return *m_coder; }

  // Nothing for the out-of-band value, which ends a list. Values fit into 32 bits.
  std::optional<int64_t> DecodeOrEnd(ENumber number);
  // Fails on the out-of-band value.
  int64_t Decode(ENumber number);
  // For the numbers that have no table, but stand in the data with so many plain bits.
  int64_t DecodeShort(ENumber number, int bits);
  size_t DecodeSymbol();

private:
  static constexpr size_t NumberCount = static_cast<size_t>(ENumber::Count);
  static constexpr size_t ContextsPerNumber = 512;

  std::optional<int64_t> DecodeArithmetic(EState* contexts);

  CSegmentReader& m_reader;
  CBudget& m_budget;
  int m_symbolBits;

  std::optional<CArithmeticDecoder> m_coder;
  CContexts m_numberContexts;
  CContexts m_symbolContexts;

  std::array<CHuffmanTablePtr, NumberCount> m_tables;
  std::optional<CHuffmanTable> m_symbolTable;
};

}  // namespace JBIG2
