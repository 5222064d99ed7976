/*
 * Keeps bilevel images as packed rows of bits and combines them at any offset. Draw cuts the
 * source to the target and hands the overlap to DrawRows, which works a byte at a time; Cut is a
 * Draw into a new white image. DrawRows reads one byte past either end of a source row without a
 * check, so code that writes rows must leave the zero bytes between them and the cleared bits
 * behind the last column intact.
 */
#include "bse/filters/jbig2/bitmap.h"

#include <algorithm>
#include <cstring>

#include "bse/filters/jbig2/failure.h"
#include "bse/heap.h"

namespace JBIG2 {

namespace {

constexpr int64_t LongestSide = 1 << 30;  // leaves room for offsets within an int
constexpr int64_t Overhead = 96;          // bytes of a bitmap besides its pixels, and the work of making it

// The part of a target that a source covers.
struct SOverlap {
  int64_t x, y;  // of the source's corner in the target
  int left, right, top, bottom;
};

// Each target byte is put together from two neighbouring source bytes. With x = 3, firstBit is -3,
// so `from` starts at byte -1 and shift is 3: target bits 3 to 7 get source columns 0 to 4. The
// masks keep the target's pixels outside the area in the first and last byte, which may be the
// same one. Source and target must be different bitmaps, as __restrict promises.
template <class Combine>
void DrawRows(CBitmap& target, const CBitmap& source, const SOverlap& area, Combine combine) {
  const int firstByte = area.left / 8, last = (area.right - 1) / 8 - firstByte;
  const unsigned firstMask = 0xFFu >> area.left % 8, lastMask = 0xFF80u >> (area.right - 1) % 8 & 0xFF;
  const int64_t firstBit = firstByte * int64_t(8) - area.x;  // from -7 on
  const int shift = 8 - static_cast<int>(firstBit & 7);
  for (int y = area.top; y < area.bottom; ++y) {
    const uint8_t* __restrict from = source.GetRow(static_cast<int>(y - area.y)) + (firstBit >> 3);
    uint8_t* __restrict to = target.GetRow(y) + firstByte;
    auto combined = [&](int i) { return static_cast<uint8_t>(combine(to[i], (from[i] << 8 | from[i + 1]) >> shift)); };
    auto drawPart = [&](int i, unsigned mask) { to[i] ^= (to[i] ^ combined(i)) & mask; };
    drawPart(0, last ? firstMask : firstMask & lastMask);
    for (int i = 1; i < last; ++i) to[i] = combined(i);
    if (last) drawPart(last, lastMask);
  }
}

}  // namespace

ECombination GetCombination(unsigned number) {
  if (number > static_cast<unsigned>(ECombination::Replace)) Fail("A combination operator is unknown.");
  return static_cast<ECombination>(number);
}

CBitmap::CBitmap(int64_t width, int64_t height, CBudget& budget) {
  if (width < 0 || height < 0) Fail("A bitmap has a negative size.");
  if (width > LongestSide || height > LongestSide) Fail(TooLarge);
  // The limit on the sides keeps this product well within 64 bits.
  const int64_t memory = GetMemory(width, height);
  budget.Borrow(memory);
  m_bytes.reset(static_cast<uint8_t*>(BSE::MallocZeros(memory - Overhead)));
  if (!m_bytes) BSE::ThrowOutOfMemory();
  m_width = static_cast<int>(width);
  m_height = static_cast<int>(height);
}

int64_t CBitmap::GetMemory(int64_t width, int64_t height) {
  // One zero byte stands before the first row and one behind each row. For 10 x 3 pixels: 96 + 1 +
  // (3 + 2) * (2 + 1) = 112.
  return Overhead + 1 + (height + RowsAbove) * ((width + 7) / 8 + 1);
}

void CBitmap::ClearPadding(uint8_t* row) const {
  // For a width of 10, 0xFF00 >> 2 has the low byte 0xC0, which keeps the two used bits.
  if (m_width % 8) row[m_width / 8] &= 0xFF00 >> m_width % 8;
}

void CBitmap::SetRow(int y, const uint8_t* bytes) {
  std::memcpy(GetRow(y), bytes, GetRowSize());
  ClearPadding(GetRow(y));
}

void CBitmap::FillBlack() {
  for (int y = 0; y < m_height; ++y) {
    std::memset(GetRow(y), 0xFF, GetRowSize());
    ClearPadding(GetRow(y));
  }
}

void CBitmap::Draw(const CBitmap& source, int64_t x, int64_t y, ECombination combination, CBudget& budget) {
  auto cut = [](int64_t place, int size) { return static_cast<int>(std::clamp<int64_t>(place, 0, size)); };
  // A source 20 pixels wide at x = -5 gives left 0 and right 15. One that lies wholly outside
  // gives left = right and returns before any work is charged.
  const SOverlap area{
      x, y, cut(x, m_width), cut(x + source.m_width, m_width), cut(y, m_height), cut(y + source.m_height, m_height)};
  if (area.left >= area.right || area.top >= area.bottom) return;
  budget.Work(int64_t(area.bottom - area.top) * ((area.right - area.left) / 8 + 1));
  switch (combination) {
    case ECombination::Or:
      return DrawRows(*this, source, area, [](int old, int bits) { return old | bits; });
    case ECombination::And:
      return DrawRows(*this, source, area, [](int old, int bits) { return old & bits; });
    case ECombination::Xor:
      return DrawRows(*this, source, area, [](int old, int bits) { return old ^ bits; });
    case ECombination::XNor:
      return DrawRows(*this, source, area, [](int old, int bits) { return ~(old ^ bits); });
    case ECombination::Replace:
      return DrawRows(*this, source, area, [](int, int bits) { return bits; });
  }
}

CBitmap CBitmap::Cut(int64_t x, int64_t y, int64_t width, int64_t height, CBudget& budget) const {
  CBitmap part(width, height, budget);
  part.Draw(*this, -x, -y, ECombination::Replace, budget);
  return part;
}

void AddBitmap(CBitmapList& list, CBitmap bitmap, CBudget& budget) {
  budget.Keep(bitmap.GetMemory());
  list.push_back(std::make_shared<const CBitmap>(std::move(bitmap)));
}

}  // namespace JBIG2
