/*
 * Keeps lists of code ranges, finds the code of a value and settles overlaps. The flag m_isOrdered
 * ties the methods together: Append and Edit can leave the list out of order, and Normalize
 * restores the order that Find and OverlayRange need. AddRange with `replace` sees to that itself
 * and lets the newest range win, whereas Normalize lets the longer one win.
 */
#include "font/cmap/range_array.h"

#include <utility>

#include "bse/system/trace.h"
#include "font/encoding/encoding.h"

namespace PDF {

namespace {

// Adds a range that begins within the last one of the result and gives other values. The longer one keeps what both
// claim.
void ResolveConflict(std::vector<SCodeRange>& result, const SCodeRange& range) {
  SCodeRange& previous = result.back();
  BSE::Trace("D", "Ranges", "Conflicting range 0x%04X - 0x%04X: 0x%04X vs. 0x%04X", range.first,
             std::min(previous.last, range.last), previous.GetValue(range.first), range.value);
  // At equal length the earlier one stays: 10-20 against 15-25 keeps 10-20 and adds only 21-25.
  if (previous.last - previous.first >= range.last - range.first) {
    if (range.last > previous.last) result.push_back(range.From(previous.last + 1));
  } else if (previous.first == range.first) {
    previous = range;
  } else {
    previous.last = range.first - 1;
    result.push_back(range);
  }
}

}  // namespace

uint32_t FindCodeOfValue(CCodeRanges ranges, uint32_t value) {
  for (const SCodeRange& range : ranges) {
    // The first test keeps the unsigned difference from wrapping.
    if (value >= range.value && range.Contains(range.first + (value - range.value)))
      return range.first + (value - range.value);
  }
  return NoCode;
}

void CRangeArray::Append(uint16_t first, uint16_t last, uint16_t value) {
  if (!m_ranges.empty() && first <= m_ranges.back().last) m_isOrdered = false;
  m_ranges.push_back({first, last, value});
}

bool CRangeArray::AddRange(uint16_t first, uint16_t last, uint16_t value, bool replace) {
  if (replace && !m_isOrdered) Normalize();
  if (!m_ranges.empty() && m_ranges.back().IsContinuedBy(first, value)) {
    m_ranges.back().last = last;
  } else if (replace) {
    // Has to be asked before OverlayRange cuts away the ranges to compare with.
    const bool contradicts = Contradicts({first, last, value});
    OverlayRange(m_ranges, {first, last, value});
    return !contradicts;
  } else {
    Append(first, last, value);
  }
  return true;
}

bool CRangeArray::Contradicts(const SCodeRange& range) const {
  auto other = std::ranges::lower_bound(m_ranges, range.first, {}, &SCodeRange::last);
  for (; other != m_ranges.end() && other->first <= range.last; ++other) {
    // Both values rise by one per code, so agreeing at one code means agreeing at all, even if
    // range.first lies before `other`.
    if (other->GetValue(range.first) != range.value) return true;
  }
  return false;
}

void CRangeArray::Sort() {
  // The flag stays false, as overlaps may remain. Being stable, the sort keeps ranges with the
  // same ends in order of arrival, and ResolveConflict then favours the earliest.
  if (!m_isOrdered) std::ranges::stable_sort(m_ranges, {}, [](auto& r) { return std::pair(r.first, r.last); });
}

bool CRangeArray::Normalize() {
  Sort();
  std::vector<SCodeRange> result;
  bool agreed = true;
  for (SCodeRange range : m_ranges) {
    if (result.empty()) {
      result.push_back(range);
      continue;
    }
    SCodeRange& previous = result.back();
    if (range.first < previous.first) {  // that one was cut, and the codes before it are settled
      agreed = false;
      if (range.last < previous.first) continue;
      // Once 10-20 and 15-25 have become 10-20 and 21-25, a range 16-30 goes on as 21-30.
      range = range.From(previous.first);
    }
    // 10-12 from value 5 and 13-15 from value 8 join to 10-15, since 5 + 3 is 8.
    if (range.first <= previous.last + 1 && previous.GetValue(range.first) == range.value) {
      previous.last = std::max(previous.last, range.last);
    } else if (range.first > previous.last) {
      result.push_back(range);
    } else {
      ResolveConflict(result, range);
      agreed = false;
    }
  }
  m_ranges = std::move(result);
  m_isOrdered = true;
  return agreed;
}

}  // namespace PDF
