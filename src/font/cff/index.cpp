/*
 * Reads a list of byte items from a font program, lets single items be replaced or added, and
 * writes the list with fresh offsets. Items that were read point into the program until Set gives
 * them room in the arena, which later calls reuse while the new bytes fit. GetSize and Write
 * derive the offset size in the same way, so Write fills exactly GetSize bytes.
 */
#include "font/cff/index.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "bse/big_endian.h"
#include "bse/system/trace.h"

namespace CFF {

namespace {

using BSE::PutNumber;

constexpr int MaxCount = 65535;

// The last offset is the data size plus 1: 254 bytes of data still get offsets of one byte, 255
// need two.
int GetOffsetSize(uint64_t lastOffset) {
  return lastOffset < 0x100 ? 1 : lastOffset < 0x10000 ? 2 : lastOffset < 0x1000000 ? 3 : 4;
}

}  // namespace

CIndex& CIndex::operator=(const CIndex& other) {
  if (this == &other) return *this;
  // The reset below clears the revision too. The copy ends one above the value kept here, however
  // many items it sets.
  const unsigned revision = m_revision;
  *this = CIndex();
  SetCount(other.GetCount());
  for (int i = 0; i < GetCount(); ++i) Set(i, other[i]);
  m_revision = revision + 1;
  return *this;
}

void CIndex::SetCount(int n) {
  m_items.resize(std::clamp(n, 0, MaxCount));
  ++m_revision;
}

void CIndex::Set(int i, FONT::CBytes bytes) {
  SItem& item = m_items[i];
  // Items read from a file have no room, so the file's bytes are never overwritten. Even empty
  // bytes need memory then, for the closing 0, which room doesn't count.
  if (bytes.size() > item.room || !item.room) {
    item.data = m_arena.Allocate(bytes.size() + 1);
    item.room = uint32_t(bytes.size());
  }
  unsigned char* p = const_cast<unsigned char*>(item.data);
  // The bytes may belong to this same item and overlap the target.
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

size_t CIndex::Read(const FONT::CFontData& program, size_t offset, bool& repaired, bool texts) {
  const FONT::CBytes bytes = program.GetBytes();
  *this = CIndex();
  if (offset > bytes.size() || bytes.size() - offset < 2) {
    BSE::Trace("E", "CFF", "Invalid INDEX count %8d.", -1);
    return 0;
  }
  const unsigned char* p = bytes.data() + offset;
  const unsigned char* const end = bytes.data() + bytes.size();
  const size_t count = BSE::GetUInt16(p);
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

  m_program = program;
  const size_t next = ReadItems(p, count, offsetSize, repaired) - bytes.data();
  for (int i = 0; texts && i < GetCount(); ++i) Set(i, (*this)[i]);
  return next;
}

// Returns where the items end.
const unsigned char* CIndex::ReadItems(const unsigned char* offsets, size_t count, size_t offsetSize, bool& repaired) {
  const auto getOffset = [=](size_t i) -> size_t { return BSE::GetNumber({offsets + i * offsetSize, offsetSize}); };
  // The offsets count from the byte before the data.
  const unsigned char* const base = offsets + (count + 1) * offsetSize - 1;
  const size_t limit = m_program.GetData() + m_program.GetSize() - base;
  m_items.resize(count);
  size_t used = 0;  // no byte belongs to two items
  size_t to = getOffset(0);
  for (size_t i = 0; i < count; ++i) {
    const size_t from = std::exchange(to, getOffset(i + 1));
    // With offsets 1, 5, 3, 9 item 0 takes 1 to 5, item 1 ends before it starts and item 2 starts
    // inside item 0. Both stay empty, and `used` stays 5.
    if (from < used || to < from || to > limit) {
      BSE::Trace("E", "CFF", "Invalid offset at index %d.", int(i) + 1);
      repaired = true;
    } else if (to - from > MaxItemSize) {
      BSE::Trace("E", "CFF", "Invalid DICT size %8d", int(to - from));
      repaired = true;
    } else {
      m_items[i] = {base + from, uint32_t(to - from), 0};
      used = to;
    }
  }
  // The last offset counts even if its item was refused, but not beyond the program's end.
  return base + std::min(to, limit);
}

uint64_t CIndex::GetDataSize() const {
  uint64_t size = 0;
  for (const SItem& item : m_items) size += item.size;
  return size;
}

size_t CIndex::GetSize() const {
  if (m_items.empty()) return 2;
  const uint64_t size = GetDataSize();
  // Count and offset size take 3 bytes. Items of 3 and 5 bytes give 3 + 3 * 1 + 8 = 14.
  return 3 + (m_items.size() + 1) * GetOffsetSize(size + 1) + size;
}

unsigned char* CIndex::Write(unsigned char* p) const {
  p = PutNumber(p, m_items.size(), 2);
  if (m_items.empty()) return p;
  const int offsetSize = GetOffsetSize(GetDataSize() + 1);
  *p++ = static_cast<unsigned char>(offsetSize);
  uint64_t offset = 1;
  p = PutNumber(p, offset, offsetSize);
  for (const SItem& item : m_items) p = PutNumber(p, offset += item.size, offsetSize);
  for (const SItem& item : m_items) {
    memcpy(p, item.data, item.size);
    p += item.size;
  }
  return p;
}

}  // namespace CFF
