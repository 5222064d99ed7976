// The prefix codes of JBIG2 data that is not coded arithmetically: the standard ones and those that segments define.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

namespace JBIG2 {

class CBudget;
class CSegmentReader;

class CHuffmanTable {
public:
  // Table B.1 to B.15 of ITU-T T.88.
  static CHuffmanTable GetStandard(int number);
  // From the data of a table segment.
  static CHuffmanTable Read(CSegmentReader& reader, CBudget& budget);
  // The code for the symbols of a text region, which stands before its data.
  static CHuffmanTable ReadSymbolCodes(CSegmentReader& reader, size_t symbolCount);

  // Nothing for the out-of-band code. Fails on bits that are no code.
  std::optional<int64_t> Decode(CSegmentReader& reader) const;

private:
  static constexpr int LongestCode = 32;

  // A code, and how the bits after it make a value.
  struct SLine {
    enum EKind : uint8_t { Upward, Downward, OutOfBand };
    int64_t base;
    uint8_t codeLength;  // 0: the line is not used
    uint8_t valueBits;
    EKind kind = Upward;
  };

  explicit CHuffmanTable(std::vector<SLine> lines);
  // Value i has a code of lengths[i] bits.
  static CHuffmanTable FromLengths(std::span<const uint8_t> lengths);

  std::vector<SLine> m_lines;                        // in the order of their codes
  std::array<uint32_t, LongestCode + 1> m_counts{};  // of the codes of each length
};

using CHuffmanTablePtr = std::shared_ptr<const CHuffmanTable>;

// Hands out the tables that the flags of a segment choose, field by field.
class CTableChooser {
public:
  static constexpr int Custom = -1, Invalid = 0;

  // The tables of the segments that it refers to, in their order.
  explicit CTableChooser(std::span<const CHuffmanTablePtr> custom) : m_custom(custom) {}

  // choices: what each value of the field means: the number of a standard table, Custom or Invalid.
  CHuffmanTablePtr Choose(unsigned field, std::array<int, 4> choices);

private:
  std::span<const CHuffmanTablePtr> m_custom;  // not yet handed out
};

}  // namespace JBIG2
