// Memory for many small items that die together: names and glyph programs of a font. Items never move.
#pragma once

#include <algorithm>
#include <cstddef>
#include <memory>
#include <vector>

namespace FONT {

class CArena {
public:
  // The bytes are not cleared.
  unsigned char* Allocate(size_t size) {
    if (m_blocks.empty() || size > m_blockSize - m_used) {
      m_blockSize = std::max(size, BlockSize);
      m_blocks.push_back(std::make_unique_for_overwrite<unsigned char[]>(m_blockSize));
      m_used = 0;
    }
    m_used += size;
    return m_blocks.back().get() + m_used - size;
  }

private:
  static constexpr size_t BlockSize = 16384;

  std::vector<std::unique_ptr<unsigned char[]>> m_blocks;
  size_t m_blockSize = 0, m_used = 0;  // of the last block
};

}  // namespace FONT
