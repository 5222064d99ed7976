// The memory of rasters.
//
// Fresh memory costs a fault for each of its pages, which is more than painting a page of text does. So large blocks
// lie in huge pages, and a few that were given back are kept for the next rasters, whatever thread asks.
#pragma once

#include <cstddef>

#include "render/raster/pixel.h"

namespace REN {

class CPixelMemory {
public:
  enum class EContents { Anything, Zeros };

  CPixelMemory() = default;
  ~CPixelMemory() { Release(); }
  CPixelMemory(const CPixelMemory&) = delete;
  CPixelMemory& operator=(const CPixelMemory&) = delete;

  // Replaces the block by one of `size` bytes and RowPadding more; null when there is none. Parts of a large block
  // that are never touched cost nothing.
  Byte* Allocate(size_t size, EContents contents);

  // Hands the blocks that are kept back to the system.
  static void ReleaseSpareBlocks();

private:
  void Release();

  Byte* m_data = nullptr;
  size_t m_mappedSize = 0;  // 0 for small blocks, which come from the heap
};

}  // namespace REN
