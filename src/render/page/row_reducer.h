// Averages the rows of an image into a raster that is at most as large, so that its full size is never in memory.
//
// Each target pixel is the mean of the area that it covers: a sample on its border counts with the part that lies
// inside, or thin lines would come out now thick, now thin.
#pragma once

#include <cstdint>
#include <vector>

#include "render/raster/surface.h"

namespace PDF {

class CRowReducer {
public:
  // The image has the target's components. Its first row becomes the topmost, which is the last of the raster.
  CRowReducer(int width, int height, REN::CSurface& target);

  void AddRow(const unsigned char* row);

  // Fills what the rows did not reach with one value.
  void Finish(unsigned char blank);

private:
  unsigned char* NextTargetRow() { return m_target.GetRow(m_target.GetHeight() - ++m_targetRows); }
  void Sum(const unsigned char* row, int weight);
  void Average();

  // Positions and weights are in 1/256 of a sample.
  REN::CSurface& m_target;
  const int m_height, m_components;
  const size_t m_rowSize;
  int m_targetRows = 0;  // so far
  int64_t m_position = 0;
  int64_t m_summedWeight = 0;
  std::vector<uint32_t> m_sums;     // down each column of samples; empty when the image keeps its size
  std::vector<uint32_t> m_borders;  // where each target pixel begins in a row, and where the last one ends
};

}  // namespace PDF
