// Ranges of 16-bit codes that run in step with ranges of 16-bit values (CIDs, glyphs or Unicode).
#pragma once

#include <cstdint>
#include <vector>

namespace PDF {

struct CCodeRange {
  uint16_t first, last, value;  // code c stands for value + (c - first)

  uint16_t GetValue(uint32_t code) const { return uint16_t(value + (code - first)); }
  bool Contains(uint32_t code) const { return code >= first && code <= last; }
  // Whether the range that begins at `code` with `v` goes on where this one ends.
  bool IsContinuedBy(uint32_t code, uint16_t v) const {
    return code == last + 1u && v == uint16_t(value + (last - first) + 1);
  }
};

class CRangeArray {
public:
  void Clear() { m_Ranges.clear(), m_nHighest = -1; }
  // Adds a range as it is, even next to one that it continues.
  void Append(uint16_t first, uint16_t last, uint16_t value);
  // Adds a range or extends the last one. With `replace` earlier ranges give way where they say something else. False
  // when one had to.
  bool AddRange(uint16_t first, uint16_t last, uint16_t value, bool replace = false);

  // By first code, then by last code.
  void Sort();
  // Sorts, joins what continues and cuts what overlaps: the longer range wins. False when ranges contradicted each
  // other.
  bool Normalize();
  // The range that holds a code; null for none. Only for sorted arrays without overlaps.
  const CCodeRange* Find(uint32_t code) const;

  size_t GetCount() const { return m_Ranges.size(); }
  bool IsEmpty() const { return m_Ranges.empty(); }
  const CCodeRange& operator[](size_t index) const { return m_Ranges[index]; }
  const CCodeRange* begin() const { return m_Ranges.data(); }
  const CCodeRange* end() const { return m_Ranges.data() + m_Ranges.size(); }
  // For whoever rewrites the ranges himself.
  std::vector<CCodeRange>& Edit() { return m_nHighest = 0xFFFF, m_Ranges; }

private:
  std::vector<CCodeRange> m_Ranges;
  int m_nHighest = -1;  // no code above it is in the array
};

// The range of a sorted array that holds a code, or null.
const CCodeRange* FindRange(const CCodeRange* ranges, size_t count, uint32_t code);

}  // namespace PDF
