// Averages the rows of an image into a raster that is at most as large, so that its full size is never in memory.
//
// Each target pixel is the mean of the area that it covers: a sample on its border counts with the part that lies
// inside, or thin lines would come out now thick, now thin.
#pragma once

#include <compare>
#include <cstdint>
#include <vector>

#include "render/raster/surface.h"

namespace PDF {

// Along one axis: how much of the first and of the last target pixel lies outside the image, in quarters (0 to 3).
struct SOverhang {
  static constexpr int Quarters = 4;
  int before = 0, after = 0;
  auto operator<=>(const SOverhang&) const = default;
};

class CRowReducer {
public:
  // The image has the target's components. Its first row becomes the topmost, which is the last of the raster.
  // An overhang counts only along an axis that is reduced, to more than one pixel.
  CRowReducer(int width, int height, REN::CSurface& target, SOverhang across = {}, SOverhang down = {});

  // Only the rows between these shares of the height, counted from the top, are made, and a few beside them for the
  // filters. The others stay as they are.
  void Restrict(double top, double bottom);

  void AddRow(const unsigned char* row);

  // Further rows would change nothing.
  bool IsComplete() const { return m_targetRows == m_endRow; }

  // Fills what the rows did not reach with one value.
  void Finish(unsigned char blank);

private:
  unsigned char* NextTargetRow();  // null for one that is not made
  void Sum(const unsigned char* row, int weight, int64_t missing);
  void TakeWholeRows();
  void MakeWeights(int64_t width, int columns, SOverhang overhang);
  void Average();

  REN::CSurface& m_target;
  const int m_height, m_components;
  const size_t m_rowSize;
  const SOverhang m_overhang;    // of the rows
  int m_firstRow = 0, m_endRow;  // of the target rows that are made
  int m_targetRows = 0;          // so far

  // Rows are summed down each column of samples, with positions and weights in 1/256 of a row.
  std::vector<float> m_sums;  // empty when the image keeps its size
  bool m_hasSums = false;     // else what stands there is old
  int64_t m_position = 0;
  int64_t m_summedWeight = 0;

  // Where a target row takes several whole rows, their plain sums come first: those are quicker, and as exact.
  std::vector<uint16_t> m_wholeSums;
  int m_wholeRows = 0;

  // Then each target pixel takes the same number of sums from its start on, so the loops have nothing to decide.
  int m_taps = 0;
  std::vector<int32_t> m_starts;
  std::vector<float> m_weights;
};

}  // namespace PDF
