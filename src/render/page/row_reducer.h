// Averages the rows of an image into a raster that is at most as large, so that its full size is never in memory.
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
  void Average();

  REN::CSurface& m_target;
  const int m_width, m_height, m_components;
  int m_sourceRows = 0;  // so far
  int m_targetRows = 0;
  int m_summedRows = 0;
  std::vector<uint32_t> m_sums;  // down each column of samples; empty when the image keeps its size
  std::vector<int> m_spans;      // columns that are averaged into each target pixel
};

}  // namespace PDF
