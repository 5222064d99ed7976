// The bilevel images that JBIG2 pages are made of: regions, symbols and patterns.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "bse/memory.h"

namespace JBIG2 {

class CBudget;

// In the numbering of the segments.
enum class ECombination { Or, And, Xor, XNor, Replace };

// Fails on a number that stands for none.
ECombination GetCombination(unsigned number);

struct SOffset {
  int x = 0;
  int y = 0;
  bool operator==(const SOffset&) const = default;
};

// Rows of bits from the highest on, 1 for black. The bits behind the last column are 0, and so are the byte before and
// the byte after each row, which may be read.
class CBitmap {
public:
  CBitmap() = default;
  // White. Fails on a negative size and on one that the budget doesn't allow.
  CBitmap(int64_t width, int64_t height, CBudget& budget);

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }
  bool IsEmpty() const { return !m_width || !m_height; }
  size_t GetRowSize() const { return (static_cast<size_t>(m_width) + 7) / 8; }
  int64_t GetMemory() const { return GetMemory(m_width, m_height); }

  // Rows -1 and -2 are white ones that may be read.
  uint8_t* GetRow(int y) { return m_bytes.get() + 1 + (y + ptrdiff_t(RowsAbove)) * (GetRowSize() + 1); }
  const uint8_t* GetRow(int y) const { return const_cast<CBitmap*>(this)->GetRow(y); }

  static unsigned GetBit(const uint8_t* row, int64_t x) { return row[x >> 3] >> (~x & 7) & 1; }
  static void SetBit(uint8_t* row, int x) { row[x >> 3] |= 0x80 >> (x & 7); }
  // 0 outside.
  unsigned GetPixel(int64_t x, int64_t y) const {
    return x >= 0 && x < m_width && y >= 0 && y < m_height ? GetBit(GetRow(static_cast<int>(y)), x) : 0;
  }

  // Copies GetRowSize() bytes, whatever stands behind the last column.
  void SetRow(int y, const uint8_t* bytes);
  void FillBlack();
  // Combines the source with what is there, its top left corner at x, y. What lies outside is left out.
  void Draw(const CBitmap& source, int64_t x, int64_t y, ECombination combination, CBudget& budget);
  // A part, white where it lies outside.
  CBitmap Cut(int64_t x, int64_t y, int64_t width, int64_t height, CBudget& budget) const;

private:
  static constexpr int RowsAbove = 2;

  static int64_t GetMemory(int64_t width, int64_t height);
  void ClearPadding(uint8_t* row) const;

  struct SFree {
    void operator()(uint8_t* bytes) const { BSE::Free(bytes); }
  };
  std::unique_ptr<uint8_t[], SFree> m_bytes;
  int m_width = 0;
  int m_height = 0;
};

// Symbols and patterns are shared by all dictionaries that export them.
using CBitmapList = std::vector<std::shared_ptr<const CBitmap>>;

// Appends to a list at the cost of the budget.
void AddBitmap(CBitmapList& list, CBitmap bitmap, CBudget& budget);

}  // namespace JBIG2
