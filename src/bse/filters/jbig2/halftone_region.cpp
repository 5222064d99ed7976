/*
 * Draws a halftone by choosing, for each cell of a grid, one of the equally large patterns that
 * DecodePatternDictionary has cut from one wide bitmap. DecodeHalftoneRegion reads flags and grid
 * first, because CPlaneDecoder starts its coder at the reader's position. DecodeLevels then gets
 * one plane per bit of the levels, all from the same decoder, so that coder and contexts carry on
 * between them. A last pass over the grid joins the bits and draws the patterns.
 */
#include "bse/filters/jbig2/halftone_region.h"

#include "bse/filters/jbig2/generic_region.h"
#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

constexpr int64_t CellWork = 4;  // in units of the budget

// Decodes bitmaps that follow each other, coded as the lowest bits of both kinds of segment flags say.
class CPlaneDecoder {
public:
  CPlaneDecoder(uint32_t flags, CSegmentReader& reader, CBudget& budget)
      : m_isMMR(GetBits(flags, 0)),
        m_reader(reader),
        m_coder(reader.GetRest()),
        m_generic(GetBits(flags, 1, 2), budget),
        m_budget(budget) {}

  CGenericDecoder& GetGenericDecoder() { return m_generic; }

  CBitmap Decode(int64_t width, int64_t height) {
    CBitmap plane(width, height, m_budget);
    if (m_isMMR)
      DecodeMMR(m_reader, plane, m_budget);
    else
      m_generic.Decode(m_coder, plane);
    return plane;
  }

private:
  bool m_isMMR;
  CSegmentReader& m_reader;
  CArithmeticDecoder m_coder;
  CGenericDecoder m_generic;
  CBudget& m_budget;
};

// Places and steps are in 1/256 pixel. The grid may be turned.
struct SGrid {
  explicit SGrid(CSegmentReader& reader)
      : columns(reader.Take(32)),
        rows(reader.Take(32)),
        x(static_cast<int32_t>(reader.Take(32))),
        y(static_cast<int32_t>(reader.Take(32))),
        stepX(reader.Take(16)),
        stepY(reader.Take(16)) {}

  // Calls visit(column, row, x, y) with the pixel at which the pattern of each cell begins.
  template <class Visit>
  void ForEachCell(CBudget& budget, Visit visit) const {
    for (int64_t row = 0; row < rows; ++row) {
      // The 1 makes rows cost something even without columns; otherwise an empty grid could run
      // through billions of rows free of charge.
      budget.Work(1 + CellWork * columns);
      // With x = 512, stepX = 1024 and stepY = 0, column 3 of row 0 begins at pixel (512 + 3072)
      // >> 8 = 14. The shift rounds down, also below zero.
      for (int64_t column = 0; column < columns; ++column)
        visit(static_cast<int>(column), static_cast<int>(row), (x + row * stepY + column * stepX) >> 8,
              (y + row * stepX - column * stepY) >> 8);
    }
  }

  // The constructor reads the fields in the order of this declaration, so it must stay that of the
  // data.
  int64_t columns, rows, x, y, stepX, stepY;
};

CBitmap FindCellsOutside(const SGrid& grid, const CBitmap& pattern, const CBitmap& region, CBudget& budget) {
  CBitmap outside(grid.columns, grid.rows, budget);
  grid.ForEachCell(budget, [&](int column, int row, int64_t x, int64_t y) {
    // A pattern 8 pixels wide is outside at x = -8 but still shows one column at x = -7.
    if (x + pattern.GetWidth() <= 0 || x >= region.GetWidth() || y + pattern.GetHeight() <= 0 ||
        y >= region.GetHeight())
      CBitmap::SetBit(outside.GetRow(row), column);
  });
  return outside;
}

// The bits of the cells' levels, from the highest down. They are stored in Gray code.
CBitmapList DecodeLevels(CPlaneDecoder& decoder, const SGrid& grid, int bits, CBudget& budget) {
  CBitmapList planes;
  for (int i = 0; i < bits; ++i) {
    CBitmap plane = decoder.Decode(grid.columns, grid.rows);
    // Level 5 is stored as 111: the planes become 1, 1 ^ 1 = 0 and 1 ^ 0 = 1, which is 101. The
    // plane before must already be converted.
    if (i > 0) plane.Draw(*planes.back(), 0, 0, ECombination::Xor, budget);
    AddBitmap(planes, std::move(plane), budget);
  }
  return planes;
}

}  // namespace

CBitmapList DecodePatternDictionary(CSegmentReader& reader, CBudget& budget) {
  const uint32_t flags = reader.Take(8);
  const auto width = static_cast<int>(reader.Take(8)), height = static_cast<int>(reader.Take(8));
  // Widened before the addition, as the largest stored value would otherwise wrap to 0.
  const int64_t count = int64_t(reader.Take(32)) + 1;
  if (!width || !height) Fail("The patterns of a dictionary are empty.");
  CPlaneDecoder decoder(flags, reader, budget);
  // Points at the same spot in the pattern to the left, since the patterns lie side by side.
  decoder.GetGenericDecoder().SetFirstAdaptivePixel({-width, 0});
  const CBitmap joined = decoder.Decode(count * width, height);
  CBitmapList patterns;
  for (int64_t i = 0; i < count; ++i) AddBitmap(patterns, joined.Cut(i * width, 0, width, height, budget), budget);
  return patterns;
}

void DecodeHalftoneRegion(CSegmentReader& reader, const CBitmapList& patterns, CBitmap& bitmap, CBudget& budget) {
  if (patterns.empty()) Fail("The patterns of a halftone region are missing.");
  const uint32_t flags = reader.Take(8);
  const ECombination combination = GetCombination(GetBits(flags, 4, 3));
  const SGrid grid(reader);
  if (GetBits(flags, 7)) bitmap.FillBlack();

  CPlaneDecoder decoder(flags, reader, budget);
  CBitmap skipped;
  if (GetBits(flags, 3)) {
    skipped = FindCellsOutside(grid, *patterns.front(), bitmap, budget);
    decoder.GetGenericDecoder().SetSkipped(&skipped);
  }
  const CBitmapList planes = DecodeLevels(decoder, grid, GetCodeLength(patterns.size()), budget);
  grid.ForEachCell(budget, [&](int column, int row, int64_t x, int64_t y) {
    size_t level = 0;
    for (const auto& plane : planes) level = level << 1 | CBitmap::GetBit(plane->GetRow(row), column);
    // The planes can spell levels past the last pattern: with five patterns and three planes,
    // level 7 draws pattern 4.
    bitmap.Draw(*patterns[std::min(level, patterns.size() - 1)], x, y, combination, budget);
  });
}

}  // namespace JBIG2
