// Widths and vertical metrics of a font's glyphs, as ranges of codes or CIDs. In thousandths of the font size.
#pragma once

#include <algorithm>
#include <cstdint>
#include <span>
#include <vector>

namespace DOC {

// Ranges keep the order in which they were added; where they overlap, the first one holds.
template <class T>
class CMetricsTable {
public:
  enum EKind : uint32_t { Constant = 0, Explicit = 1 };
  struct SRange {
    bool Contains(uint64_t code) const { return code >= first && code - first < count; }
    uint64_t GetEnd() const { return count > UINT64_MAX - first ? UINT64_MAX : first + count; }

    EKind kind;
    uint64_t first, count;
    T value;                // of all codes of a constant range
    std::vector<T> values;  // of each code of an explicit one
  };

  CMetricsTable() = default;
  explicit CMetricsTable(const T& defaultValue) : m_default(defaultValue) {}

  // For codes in no range.
  const T& GetDefault() const { return m_default; }
  void SetDefault(const T& value) { m_default = value; }
  const std::vector<SRange>& GetRanges() const { return m_ranges; }

  void AddRange(uint64_t first, uint64_t count, const T& value) { Append({Constant, first, count, value, {}}); }
  void AddWidths(uint64_t first, std::span<const T> values) {
    Append({Explicit, first, values.size(), {}, {values.begin(), values.end()}});
  }
  // Extends the range that ends at the code where that keeps runs of equal and of differing values together.
  void AddWidth(uint64_t code, const T& value);

  // Whether the table says anything but 0.
  bool HasWidths() const { return m_default != T() || !m_ranges.empty(); }
  const T& GetWidth(uint64_t code) const;

private:
  void Append(SRange range) {
    m_isSorted = m_isSorted && (m_ranges.empty() || m_ranges.back().GetEnd() <= range.first);
    m_ranges.push_back(std::move(range));
  }

  T m_default{};
  std::vector<SRange> m_ranges;
  bool m_isSorted = true;  // each range begins where the one before it ends, or later
};

template <class T>
void CMetricsTable<T>::AddWidth(uint64_t code, const T& value) {
  const auto range = m_isSorted ? std::ranges::lower_bound(m_ranges, code, {}, &SRange::GetEnd)
                                : std::ranges::find(m_ranges, code, &SRange::GetEnd);
  if (range == m_ranges.end() || range->GetEnd() != code) return AddRange(code, 1, value);
  if (range->kind == Constant && range->value != value) {
    if (range->count != 1) return AddRange(code, 1, value);
    range->kind = Explicit;
    range->values = {range->value};
  }
  if (range->kind == Explicit) range->values.push_back(value);
  ++range->count;
  if (range + 1 != m_ranges.end() && range[1].first <= code) m_isSorted = false;
}

template <class T>
const T& CMetricsTable<T>::GetWidth(uint64_t code) const {
  const auto range = m_isSorted ? std::ranges::upper_bound(m_ranges, code, {}, &SRange::GetEnd)
                                : std::ranges::find_if(m_ranges, [=](const SRange& r) { return r.Contains(code); });
  if (range == m_ranges.end() || !range->Contains(code)) return m_default;
  return range->kind == Constant ? range->value : range->values[code - range->first];
}

class CWidthTable : public CMetricsTable<double> {
public:
  using CMetricsTable::CMetricsTable;

  bool isAssumed = false;  // the font itself states none
};

struct SVerticalMetrics {
  double w1y = 0;         // the advance; downwards is negative
  double vx = 0, vy = 0;  // from the glyph's horizontal origin to its vertical one
  friend bool operator==(const SVerticalMetrics&, const SVerticalMetrics&) = default;
};

class CVerticalMetricsTable : public CMetricsTable<SVerticalMetrics> {
public:
  // What a font has that says nothing. The default's vx is not used: it is half the glyph's width.
  static constexpr SVerticalMetrics Usual{-1000, 0, 880};

  explicit CVerticalMetricsTable(const SVerticalMetrics& defaultMetrics = Usual) : CMetricsTable(defaultMetrics) {}
};

}  // namespace DOC
