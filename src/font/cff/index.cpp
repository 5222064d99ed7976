#include "font/cff/index.h"

#include <algorithm>
#include <cstring>

#include "bse/trace.h"
#include "font/big_endian.h"

namespace CFF {

namespace {

using FONT::PutNumber;

constexpr int MaxCount = 65535;
constexpr uint32_t MaxItemSize = 65536;
constexpr size_t BlockSize = 16384;

int GetOffsetSize(uint64_t lastOffset) {
  return lastOffset < 0x100 ? 1 : lastOffset < 0x10000 ? 2 : lastOffset < 0x1000000 ? 3 : 4;
}

}  // namespace

CIndex& CIndex::operator=(const CIndex& other) {
  if (this == &other) return *this;
  const unsigned revision = m_revision;
  *this = CIndex();
  m_items.resize(other.m_items.size());
  size_t size = 0;
  for (const CItem& item : other.m_items) size += item.size + 1;
  unsigned char* p = size ? Allocate(size) : nullptr;
  for (size_t i = 0; i < m_items.size(); ++i) {
    const CItem& item = other.m_items[i];
    if (item.size) memcpy(p, item.data, item.size);
    p[item.size] = 0;
    m_items[i] = {p, item.size, item.size};
    p += item.size + 1;
  }
  m_revision = revision + 1;
  return *this;
}

void CIndex::SetCount(int n) {
  m_items.resize(std::clamp(n, 0, MaxCount));
  ++m_revision;
}

unsigned char* CIndex::Allocate(size_t size) {
  if (size > m_freeSize) {
    const size_t blockSize = std::max(size, BlockSize);
    m_blocks.push_back(std::make_unique_for_overwrite<unsigned char[]>(blockSize));
    if (blockSize - size < m_freeSize) return m_blocks.back().get();  // the old block has more left
    m_free = m_blocks.back().get();
    m_freeSize = blockSize;
  }
  unsigned char* p = m_free;
  m_free += size;
  m_freeSize -= size;
  return p;
}

void CIndex::Set(int i, FONT::CBytes bytes) {
  CItem& item = m_items[i];
  if (bytes.size() > item.room || !item.room) {
    item.data = Allocate(bytes.size() + 1);
    item.room = uint32_t(bytes.size());
  }
  unsigned char* p = const_cast<unsigned char*>(item.data);
  if (!bytes.empty()) memmove(p, bytes.data(), bytes.size());
  p[bytes.size()] = 0;
  item.size = uint32_t(bytes.size());
  ++m_revision;
}

int CIndex::Add(FONT::CBytes bytes) {
  if (GetCount() == MaxCount) return -1;
  m_items.emplace_back();
  Set(GetCount() - 1, bytes);
  return GetCount() - 1;
}

size_t CIndex::Read(const FONT::CFontData& program, size_t offset, bool texts) {
  const FONT::CBytes bytes = program.GetBytes();
  *this = CIndex();
  if (offset > bytes.size() || bytes.size() - offset < 2) {
    BSE::Trace("E", "CFF", "Invalid INDEX count %8d.", -1);
    return 0;
  }
  const unsigned char* p = bytes.data() + offset;
  const unsigned char* const end = bytes.data() + bytes.size();
  const size_t count = p[0] << 8 | p[1];
  p += 2;
  if (!count) return offset + 2;
  const int offsetSize = p < end ? *p++ : 255;
  if (offsetSize < 1 || offsetSize > 4) {
    BSE::Trace("E", "CFF", "Invalid offset size %8d.", offsetSize);
    return 0;
  }
  if (size_t(end - p) < (count + 1) * offsetSize) {
    BSE::Trace("E", "CFF", "Invalid offset at index %d.", int((end - p) / offsetSize));
    return 0;
  }

  // The offsets count from the byte before the data.
  const unsigned char* const base = p + (count + 1) * offsetSize - 1;
  auto getOffset = [&] {
    uint32_t value = 0;
    for (int i = 0; i < offsetSize; ++i) value = value << 8 | *p++;
    return value;
  };
  m_items.resize(count);
  uint32_t from = getOffset();
  const uint32_t first = from;
  for (size_t i = 0; i < count; ++i) {
    const uint32_t to = getOffset();
    if (to < from) {
      BSE::Trace("E", "CFF", "Invalid offset at index %d.", int(i) + 1);
      return 0;
    }
    if (to - from > MaxItemSize) {
      BSE::Trace("E", "CFF", "Invalid DICT size %8d", int(to - from));
      return 0;
    }
    if (to > size_t(end - base)) return 0;
    m_items[i] = {base + from, to - from, 0};
    from = to;
  }
  if (texts) {
    unsigned char* target = Allocate(from - first + count);
    for (CItem& item : m_items) {
      memcpy(target, item.data, item.size);
      target[item.size] = 0;
      item.data = target;
      item.room = item.size;
      target += item.size + 1;
    }
  } else {
    m_program = program;
  }
  return base + from - bytes.data();
}

uint64_t CIndex::GetDataSize() const {
  uint64_t size = 0;
  for (const CItem& item : m_items) size += item.size;
  return size;
}

size_t CIndex::GetSize() const {
  if (m_items.empty()) return 2;
  const uint64_t size = GetDataSize();
  return 3 + (m_items.size() + 1) * GetOffsetSize(size + 1) + size;
}

unsigned char* CIndex::Write(unsigned char* p) const {
  p = PutNumber(p, m_items.size(), 2);
  if (m_items.empty()) return p;
  const int offsetSize = GetOffsetSize(GetDataSize() + 1);
  *p++ = static_cast<unsigned char>(offsetSize);
  uint64_t offset = 1;
  p = PutNumber(p, offset, offsetSize);
  for (const CItem& item : m_items) p = PutNumber(p, offset += item.size, offsetSize);
  for (const CItem& item : m_items) {
    memcpy(p, item.data, item.size);
    p += item.size;
  }
  return p;
}

}  // namespace CFF
