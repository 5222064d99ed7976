/*
 * Builds tables of prefix codes and decodes values with them. Whatever the source, a list of lines
 * with code lengths goes through the constructor, which sorts it and counts the lengths; the codes
 * themselves are not stored, as Decode works them out from the counts. Among codes of one length
 * the order of the lines decides which is which, so the order in which they are added matters.
 * ReadSymbolCodes first builds a small table, with which it reads the lengths for the real one.
 */
#include "bse/filters/jbig2/huffman_table.h"

#include <algorithm>

#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

// Ranges that follow each other from the lowest value on, and the lengths of the codes for everything else (0: none).
struct SStandardTable {
  int lowest;
  uint8_t below, above, outOfBand;
  struct SRange {
    uint8_t codeLength, valueBits;
  } ranges[20];  // ended by a length of 0
};

// clang-format off
constexpr SStandardTable StandardTables[] = {
    {0, 0, 3, 0, {{1, 4}, {2, 8}, {3, 16}}},
    {0, 0, 6, 6, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}},
    {-256, 8, 7, 6, {{8, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}},
    {1, 0, 5, 0, {{1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}},
    {-255, 7, 6, 0, {{7, 8}, {1, 0}, {2, 0}, {3, 0}, {4, 3}, {5, 6}}},
    {-2048, 6, 6, 0, {{5, 10}, {4, 9}, {4, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {2, 7}, {3, 7}, {3, 8}, {4, 9}, {4, 10}}},
    {-1024, 5, 5, 0, {{4, 9}, {3, 8}, {4, 7}, {5, 6}, {5, 5}, {4, 5}, {4, 5}, {5, 5}, {5, 6}, {4, 7}, {3, 8}, {3, 9},
                      {3, 10}}},
    {-15, 9, 9, 2, {{9, 3}, {8, 1}, {8, 1}, {9, 0}, {7, 0}, {4, 0}, {2, 1}, {5, 0}, {6, 0}, {3, 4}, {6, 1}, {4, 4},
                    {4, 5}, {5, 6}, {5, 7}, {6, 7}, {7, 8}, {6, 10}}},
    {-31, 9, 9, 2, {{8, 4}, {9, 2}, {8, 2}, {9, 1}, {7, 1}, {4, 1}, {3, 1}, {3, 1}, {5, 1}, {6, 1}, {3, 5}, {6, 2},
                    {4, 5}, {4, 6}, {5, 7}, {5, 8}, {6, 8}, {7, 9}, {6, 11}}},
    {-21, 8, 8, 2, {{7, 4}, {8, 0}, {7, 0}, {5, 0}, {2, 2}, {5, 0}, {6, 0}, {7, 0}, {8, 0}, {2, 6}, {5, 5}, {6, 5},
                    {6, 6}, {6, 7}, {6, 8}, {6, 9}, {6, 10}, {7, 11}}},
    {1, 0, 7, 0, {{1, 0}, {2, 1}, {4, 0}, {4, 1}, {5, 1}, {5, 2}, {6, 2}, {7, 2}, {7, 3}, {7, 4}, {7, 5}, {7, 6}}},
    {1, 0, 8, 0, {{1, 0}, {2, 0}, {3, 1}, {5, 0}, {5, 1}, {6, 1}, {7, 0}, {7, 1}, {7, 2}, {7, 3}, {7, 4}, {8, 5}}},
    {1, 0, 7, 0, {{1, 0}, {3, 0}, {4, 0}, {5, 0}, {4, 1}, {3, 3}, {6, 1}, {6, 2}, {6, 3}, {6, 4}, {6, 5}, {7, 6}}},
    {-2, 0, 0, 0, {{3, 0}, {3, 0}, {1, 0}, {3, 0}, {3, 0}}},
    {-24, 7, 7, 0, {{7, 4}, {6, 2}, {5, 1}, {4, 0}, {3, 0}, {1, 0}, {3, 0}, {4, 0}, {5, 1}, {6, 2}, {7, 4}}},
};
// clang-format on

// No bits are left over in any of the tables, and none stand for two things.
static_assert(std::ranges::all_of(StandardTables, [](const SStandardTable& table) {
  // A code of n bits takes 1024 >> n of the code space. The first table has lengths 1, 2, 3 and 3,
  // which give 512 + 256 + 128 + 128 = 1024.
  auto share = [](int length) { return length ? 1024 >> length : 0; };
  int sum = share(table.below) + share(table.above) + share(table.outOfBand);
  for (const auto& range : table.ranges) sum += share(range.codeLength);
  return sum == 1024;
}));

constexpr uint8_t OpenRangeBits = 32;

[[noreturn]] void FailTable() { Fail("A code table is invalid."); }

}  // namespace

CHuffmanTable::CHuffmanTable(std::vector<SLine> lines) : m_lines(std::move(lines)) {
  // Unused lines have no code. Decode counts positions from length 1 on, so leaving them in would
  // shift its indices.
  std::erase_if(m_lines, [](const SLine& line) { return line.codeLength == 0; });
  std::ranges::stable_sort(m_lines, {}, &SLine::codeLength);
  for (const SLine& line : m_lines) {
    // Lengths read from a segment can have up to eight bits, so this also guards the index into
    // m_counts.
    if (line.codeLength > LongestCode) FailTable();
    ++m_counts[line.codeLength];
  }
}

CHuffmanTable CHuffmanTable::GetStandard(int number) {
  const SStandardTable& table = StandardTables[number - 1];
  std::vector<SLine> lines;
  int64_t base = table.lowest;
  // The first table yields 0 to 15, 16 to 271 and 272 to 65807, so its upper open range starts at
  // 65808.
  for (const auto* range = table.ranges; range->codeLength; ++range) {
    lines.push_back({base, range->codeLength, range->valueBits});
    base += 1 << range->valueBits;
  }
  lines.push_back({table.lowest - 1, table.below, OpenRangeBits, SLine::Downward});
  lines.push_back({base, table.above, OpenRangeBits});
  lines.push_back({0, table.outOfBand, 0, SLine::OutOfBand});
  return CHuffmanTable(std::move(lines));
}

CHuffmanTable CHuffmanTable::Read(CSegmentReader& reader, CBudget& budget) {
  const uint32_t flags = reader.Take(8);
  const int64_t lowest = static_cast<int32_t>(reader.Take(32)), limit = static_cast<int32_t>(reader.Take(32));
  // Flags of 0x42 mean that code lengths take 2 bits and value lengths 5.
  auto takeCodeLength = [&] { return static_cast<uint8_t>(reader.Take(GetBits(flags, 1, 3) + 1)); };
  std::vector<SLine> lines;
  int64_t base = lowest;
  while (base < limit) {
    const uint8_t codeLength = takeCodeLength();
    const auto valueBits = static_cast<uint8_t>(reader.Take(GetBits(flags, 4, 3) + 1));
    // Keeps the shift below within 64 bits, and what Decode takes for a value within 32.
    if (valueBits > OpenRangeBits) FailTable();
    // Charged line by line, since ranges of a single value could ask for billions of them.
    budget.Keep(sizeof(SLine));
    lines.push_back({base, codeLength, valueBits});
    base += int64_t(1) << valueBits;
  }
  lines.push_back({lowest - 1, takeCodeLength(), OpenRangeBits, SLine::Downward});
  lines.push_back({limit, takeCodeLength(), OpenRangeBits});
  if (GetBits(flags, 0)) lines.push_back({0, takeCodeLength(), 0, SLine::OutOfBand});
  return CHuffmanTable(std::move(lines));
}

CHuffmanTable CHuffmanTable::FromLengths(std::span<const uint8_t> lengths) {
  std::vector<SLine> lines;
  for (size_t i = 0; i < lengths.size(); ++i)
    if (lengths[i]) lines.push_back({static_cast<int64_t>(i), lengths[i], 0});
  return CHuffmanTable(std::move(lines));
}

// The lengths of the codes are coded themselves: as they are, or as runs.
CHuffmanTable CHuffmanTable::ReadSymbolCodes(CSegmentReader& reader, size_t symbolCount) {
  enum { RepeatLast = 32, FewZeros, ManyZeros, RunCodeCount };
  std::array<uint8_t, RunCodeCount> runLengths;
  for (uint8_t& length : runLengths) length = static_cast<uint8_t>(reader.Take(4));
  const CHuffmanTable runCodes = FromLengths(runLengths);
  std::vector<uint8_t> lengths;
  while (lengths.size() < symbolCount) {
    // FromLengths makes no out-of-band line, so Decode either returns a value or fails.
    const int64_t code = *runCodes.Decode(reader);
    if (code < RepeatLast) {
      lengths.push_back(static_cast<uint8_t>(code));
    } else if (code == RepeatLast) {
      if (lengths.empty()) FailTable();
      // Three to six copies. The value is copied out first because insert must not get a reference
      // into the vector that it changes.
      lengths.insert(lengths.end(), reader.Take(2) + 3, uint8_t{lengths.back()});
    } else {
      // Three to ten zeros, or 11 to 138.
      lengths.insert(lengths.end(), code == FewZeros ? reader.Take(3) + 3 : reader.Take(7) + 11, 0);
    }
  }
  reader.Align();
  // The last run may go beyond the symbols; the surplus is dropped.
  return FromLengths(std::span(lengths).first(symbolCount));
}

std::optional<int64_t> CHuffmanTable::Decode(CSegmentReader& reader) const {
  // In the first standard table the bits 10 00000101 miss at length 1, where the index is 1 and
  // there is one code. Then firstCode becomes (0 + 1) * 2 = 2, so length 2 gives index 0: the line
  // with base 16, and the next eight bits make it 21.
  const uint64_t bits = reader.Peek(LongestCode);
  uint64_t firstCode = 0;
  size_t firstLine = 0;
  for (int length = 1; length <= LongestCode; ++length) {
    // A prefix below firstCode wraps round to a huge index and so counts as a miss.
    const uint64_t index = (bits >> (LongestCode - length)) - firstCode;
    if (index < m_counts[length]) {
      const SLine& line = m_lines[firstLine + index];
      reader.Take(length);
      if (line.kind == SLine::OutOfBand) return std::nullopt;
      const int64_t distance = reader.Take(line.valueBits);
      return line.kind == SLine::Upward ? line.base + distance : line.base - distance;
    }
    firstLine += m_counts[length];
    firstCode = (firstCode + m_counts[length]) * 2;
  }
  Fail("A code is not in its table.");
}

// Custom tables go out in the order of the calls, so the fields must be asked for in the order in
// which the segment refers to their tables. A field must be 0 to 3.
CHuffmanTablePtr CTableChooser::Choose(unsigned field, std::array<int, 4> choices) {
  const int choice = choices[field];
  if (choice > 0) return std::make_shared<CHuffmanTable>(CHuffmanTable::GetStandard(choice));
  if (choice == Invalid || m_custom.empty()) Fail("A code table is missing.");
  CHuffmanTablePtr table = m_custom.front();
  m_custom = m_custom.subspan(1);
  return table;
}

}  // namespace JBIG2
