// For the filters of images, which work on whole rows.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace BSE {

// Bytes of as many whole rows as fit into 8192, but at least one and at most `rows` (0: unknown). 1 without a row size.
inline size_t GetWholeRowsSize(size_t rowSize, int64_t rows = 0) {
  constexpr size_t Preferred = 8192;
  if (!rowSize) return 1;
  return std::clamp<size_t>(Preferred / rowSize, 1, rows > 0 ? static_cast<size_t>(rows) : Preferred) * rowSize;
}

// Lets a decoder of whole rows serve reads of any size, by keeping the row in which a read has ended.
class CRowSplitter {
public:
  // readRows(target, count) decodes up to so many rows and returns how many there were. Returns the bytes delivered.
  template <class ReadRows>
  size_t Read(unsigned char* buffer, size_t count, size_t rowSize, ReadRows readRows) {
    size_t done = DeliverRest(buffer, count);
    if (!rowSize) return done;
    const size_t rows = (count - done) / rowSize, read = rows ? readRows(buffer + done, rows) : 0;
    done += read * rowSize;
    if (read < rows || done == count) return done;
    m_row.resize(rowSize);
    m_rest = readRows(m_row.data(), 1) * rowSize;
    return done + DeliverRest(buffer + done, count - done);
  }

  void Reset() { m_rest = 0; }

private:
  size_t DeliverRest(unsigned char* buffer, size_t count) {
    const size_t part = std::min(count, m_rest);
    std::copy_n(m_row.end() - static_cast<ptrdiff_t>(m_rest), part, buffer);
    m_rest -= part;
    return part;
  }

  std::vector<unsigned char> m_row;
  size_t m_rest = 0;  // bytes at its end that are still to be delivered
};

}  // namespace BSE
