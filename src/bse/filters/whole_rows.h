// The size of a transfer that filters of images prefer.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace BSE {

// Bytes of as many whole rows as fit into 8192, but at least one and at most `rows` (0: unknown). 1 without a row size.
inline size_t GetWholeRowsSize(size_t rowSize, int64_t rows = 0) {
  constexpr size_t Preferred = 8192;
  if (!rowSize) return 1;
  return std::clamp<size_t>(Preferred / rowSize, 1, rows > 0 ? static_cast<size_t>(rows) : Preferred) * rowSize;
}

}  // namespace BSE
