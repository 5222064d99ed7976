/*
 * Reads integers and symbol numbers in one of two ways, chosen when the decoder is made: through
 * an arithmetic coder over the rest of the reader's data, or through code tables and plain bits
 * taken from the reader itself. Either way all numbers share one stream, so they must be asked for
 * in the order in which they were written. Tables have to be set before the first number that
 * needs them.
 */
#include "bse/filters/jbig2/number_decoder.h"

#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

constexpr int64_t NumberWork = 16;  // in units of the budget

// As many 1 bits as its index choose a range.
struct SRange {
  int bits;
  int base;
};
// Each base follows from the range before it, so no value has two codes. For 25 the prefix 110
// picks the base 20, and six bits add 5.
constexpr SRange Ranges[] = {{2, 0}, {4, 4}, {6, 20}, {8, 84}, {12, 340}, {32, 4436}};

constexpr int64_t LargestNumber = INT32_MAX;

}  // namespace

CNumberDecoder::CNumberDecoder(CSegmentReader& reader, bool usesTables, int symbolBits, CBudget& budget)
    : m_reader(reader), m_budget(budget), m_symbolBits(symbolBits) {
  if (usesTables) return;
  m_coder.emplace(reader.GetRest());
  m_numberContexts.resize(NumberCount * ContextsPerNumber);
  // Counted against the budget before the memory is taken, as the size doubles with each bit.
  budget.Borrow(int64_t(1) << symbolBits);
  m_symbolContexts.resize(size_t(1) << symbolBits);
}

std::optional<int64_t> CNumberDecoder::DecodeArithmetic(EState* contexts) {
  unsigned history = 1;  // the bits so far behind a leading 1, at most the last eight
  auto next = [&] {
    const unsigned bit = m_coder->Decode(contexts[history]);
    history = history << 1 | bit;
    if (history >= ContextsPerNumber) history = history % ContextsPerNumber | ContextsPerNumber / 2;
    return bit;
  };
  const bool isNegative = next();
  const SRange* range = Ranges;
  while (range + 1 != std::end(Ranges) && next()) ++range;
  int64_t value = 0;
  for (int i = 0; i < range->bits; ++i) value = value << 1 | next();
  value += range->base;
  // Minus zero is no number of its own, so it serves as the out-of-band value.
  if (isNegative && value == 0) return std::nullopt;
  return isNegative ? -value : value;
}

std::optional<int64_t> CNumberDecoder::DecodeOrEnd(ENumber number) {
  m_budget.Work(NumberWork);
  const auto index = static_cast<size_t>(number);
  const std::optional<int64_t> value =
      m_coder ? DecodeArithmetic(&m_numberContexts[index * ContextsPerNumber]) : m_tables[index]->Decode(m_reader);
  if (value && std::abs(*value) > LargestNumber) Fail("A number is too large.");
  return value;
}

int64_t CNumberDecoder::Decode(ENumber number) {
  const std::optional<int64_t> value = DecodeOrEnd(number);
  if (!value) Fail("A number is missing.");
  return *value;
}

int64_t CNumberDecoder::DecodeShort(ENumber number, int bits) { return m_coder ? Decode(number) : m_reader.Take(bits); }

size_t CNumberDecoder::DecodeSymbol() {
  m_budget.Work(NumberWork);
  if (m_symbolTable) return static_cast<size_t>(*m_symbolTable->Decode(m_reader));
  if (!m_coder) return m_reader.Take(m_symbolBits);
  size_t history = 1;
  for (int i = 0; i < m_symbolBits; ++i) history = history << 1 | m_coder->Decode(m_symbolContexts[history]);
  // Takes off the leading 1: with three bits, 101 leaves 1101, or 13, and 13 - 8 = 5.
  return history - m_symbolContexts.size();
}

}  // namespace JBIG2
