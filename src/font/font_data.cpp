/*
 * Pairs a view of font bytes with the shared block that keeps them alive. Read fills a block from
 * a stream, Copy fills one from bytes in memory, and GetPart gives a smaller view that holds on to
 * the same block, so a part can outlive the whole it came from.
 */
#include "font/font_data.h"

#include <algorithm>
#include <cstring>

#include "bse/stream/stream.h"

namespace FONT {

namespace {

constexpr size_t MaxSize = size_t(1) << 30;
constexpr size_t FirstBlock = 65536;  // when the stream doesn't know its length

}  // namespace

CFontData CFontData::Read(BSE::IStream* pStream) {
  if (!BSE::IsValidStream(pStream) || !pStream->Rewind()) return {};
  const int64_t length = pStream->GetLength();
  // One byte more tells a stream that is longer than it says.
  size_t capacity = length > 0 ? std::min(size_t(length) + 1, MaxSize) : FirstBlock;
  std::shared_ptr<unsigned char[]> block(new unsigned char[capacity]);
  size_t size = 0;
  // A stated length of 100 gives a block of 101: the first 100 bytes leave one free, the next read
  // returns 0, and nothing has to grow. A full block is doubled up to MaxSize, where reading
  // stops.
  while (const size_t count = pStream->Read(block.get() + size, capacity - size)) {
    size += count;
    if (size < capacity) continue;
    if (capacity == MaxSize) break;
    capacity = std::min(2 * capacity, MaxSize);
    std::shared_ptr<unsigned char[]> larger(new unsigned char[capacity]);
    memcpy(larger.get(), block.get(), size);
    block = std::move(larger);
  }
  // Taken before the move, which empties `block`.
  const unsigned char* data = block.get();
  return CFontData(std::move(block), {data, size});
}

CFontData CFontData::Copy(CBytes bytes) {
  std::shared_ptr<unsigned char[]> block(new unsigned char[bytes.size()]);
  const unsigned char* data = block.get();
  if (!bytes.empty()) memcpy(block.get(), bytes.data(), bytes.size());
  return CFontData(std::move(block), {data, bytes.size()});
}

CFontData CFontData::GetPart(size_t offset, size_t size) const {
  // With the offset limited first, the subtraction below can't wrap.
  offset = std::min(offset, m_bytes.size());
  return CFontData(m_owner, m_bytes.subspan(offset, std::min(size, m_bytes.size() - offset)));
}

}  // namespace FONT
