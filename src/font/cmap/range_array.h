// Ranges of 16-bit codes that run in step with ranges of 16-bit values (CIDs, glyphs or Unicode), and the two things
// done to all sorted lists of ranges: finding a code and laying a new range over them.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <span>
#include <vector>

#include "bse/work_limit.h"

namespace PDF {

struct SCodeRange {
  uint16_t first, last, value;  // code c stands for value + (c - first)

  uint16_t GetValue(uint32_t code) const { return uint16_t(value + (code - first)); }
  bool Contains(uint32_t code) const { return code >= first && code <= last; }
  // Whether the range that begins at `code` with `v` goes on where this one ends.
  bool IsContinuedBy(uint32_t code, uint16_t v) const { return code == last + 1u && v == GetValue(code); }
  SCodeRange From(uint16_t code) const { return {code, last, GetValue(code)}; }
  bool operator==(const SCodeRange&) const = default;
};

using CCodeRanges = std::span<const SCodeRange>;

// Of ranges that are sorted and do not overlap, the one that holds a code; null for none.
template <class Ranges>
auto FindRange(const Ranges& ranges, uint32_t code) {
  const auto found = std::ranges::partition_point(ranges, [code](const auto& range) { return range.last < code; });
  return found != std::ranges::end(ranges) && found->first <= code ? &*found : nullptr;
}

// Adds a range to ranges that are sorted and do not overlap, and keeps them so: what it covers of the others is cut
// away. from(range, code) gives the part of a range from a code on.
template <class Range, class From = decltype(&Range::From)>
void OverlayRange(std::vector<Range>& ranges, const Range& range, From from = &Range::From) {
  if (ranges.empty() || ranges.back().last < range.first) return ranges.push_back(range);
  const auto begin = std::ranges::partition_point(ranges, [&](const Range& r) { return r.last < range.first; });
  const auto end = std::partition_point(begin, ranges.end(), [&](const Range& r) { return r.first <= range.last; });
  BSE::CWorkLimit::Spend(ranges.end() - end);  // they are moved
  Range pieces[3];
  int count = 0;
  if (begin != end && begin->first < range.first) {
    pieces[count] = *begin;
    pieces[count++].last = range.first - 1;
  }
  pieces[count++] = range;
  if (begin != end && end[-1].last > range.last) pieces[count++] = std::invoke(from, end[-1], range.last + 1);
  const auto reused = std::min<ptrdiff_t>(count, end - begin);
  ranges.insert(ranges.erase(std::copy_n(pieces, reused, begin), end), pieces + reused, pieces + count);
}

// The first code that stands for a value; NoCode for none.
uint32_t FindCodeOfValue(CCodeRanges ranges, uint32_t value);

class CRangeArray {
public:
  void Clear() { *this = {}; }
  // Adds a range as it is, even next to one that it continues.
  void Append(uint16_t first, uint16_t last, uint16_t value);
  // Adds a range or extends the last one. With `replace` the array is kept sorted, and earlier ranges give way. False
  // when one of those said something else.
  bool AddRange(uint16_t first, uint16_t last, uint16_t value, bool replace = false);

  // Sorts by first code, then by last code.
  void Sort();
  // Sorts, joins what continues and cuts what overlaps: the longer range wins. False when ranges contradicted each
  // other.
  bool Normalize();
  // The range that holds a code; null for none. Only for sorted arrays without overlaps.
  const SCodeRange* Find(uint32_t code) const { return FindRange(m_ranges, code); }

  size_t GetCount() const { return m_ranges.size(); }
  bool IsEmpty() const { return m_ranges.empty(); }
  const SCodeRange& operator[](size_t index) const { return m_ranges[index]; }
  const SCodeRange* begin() const { return m_ranges.data(); }
  const SCodeRange* end() const { return m_ranges.data() + m_ranges.size(); }
  // For callers that rewrite the ranges; the order is in doubt afterwards.
  std::vector<SCodeRange>& Edit() {
    m_isOrdered = false;
    return m_ranges;
  }

private:
  bool Contradicts(const SCodeRange& range) const;

  std::vector<SCodeRange> m_ranges;
  bool m_isOrdered = true;  // known to be sorted and without overlaps
};

}  // namespace PDF
