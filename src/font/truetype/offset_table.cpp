/*
 * Reads the lists at the beginning of a font file in place and cuts the counts they claim to what
 * the file has room for. An offset from GetMemberOffsets, or 0 for a plain font, goes to
 * COffsetTable, whose constructor sets the count within which operator[] and Find read.
 */
#include "font/truetype/offset_table.h"

#include <algorithm>
#include <bit>

#include "bse/big_endian.h"

namespace TTF {

using BSE::GetUInt16;
using BSE::GetUInt32;

uint32_t GetFileVersion(FONT::CBytes file) { return file.size() < 4 ? 0 : GetUInt32(file.data()); }

std::vector<uint32_t> GetMemberOffsets(FONT::CBytes file) {
  constexpr size_t CountOffset = 8, HeaderSize = 12;
  constexpr size_t MaxMembers = 1024;  // the largest collections have some hundred
  if (GetFileVersion(file) != CollectionVersion || file.size() < HeaderSize) return {};
  std::vector<uint32_t> offsets(
      std::min({size_t(GetUInt32(file.data() + CountOffset)), (file.size() - HeaderSize) / 4, MaxMembers}));
  for (size_t i = 0; i < offsets.size(); ++i) offsets[i] = GetUInt32(file.data() + HeaderSize + 4 * i);
  return offsets;
}

// For 10 records of 16 bytes the values are 128, 3 and 32: the largest power of two is 8, and 160
// - 128 remain. A count of zero gives three zeros.
SSearchValues::SSearchValues(unsigned count, unsigned recordSize)
    : searchRange(recordSize * std::bit_floor(count)),
      entrySelector(count ? std::bit_width(count) - 1 : 0),
      rangeShift(recordSize * count - searchRange) {}

COffsetTable::COffsetTable(const FONT::CFontData& file, size_t offset) : m_file(file) {
  if (offset > file.GetSize() || file.GetSize() - offset < HeaderSize) return;
  m_header = file.GetData() + offset;
  m_version = GetUInt32(m_header);
  m_count = int(std::min<size_t>(GetUInt16(m_header + 4), (file.GetSize() - offset - HeaderSize) / RecordSize));
}

// The index must lie from 0 to below GetCount; it is not checked.
COffsetTable::CRecord COffsetTable::operator[](int index) const {
  const unsigned char* p = m_header + HeaderSize + index * RecordSize;
  return {GetUInt32(p), GetUInt32(p + 4), GetUInt32(p + 8), GetUInt32(p + 12)};
}

bool COffsetTable::HasValidSearchValues() const {
  if (!m_count) return true;
  // Compares with the count that the file claims, not with m_count, which may be cut.
  const SSearchValues right(GetUInt16(m_header + 4), RecordSize);
  return GetUInt16(m_header + 6) == right.searchRange && GetUInt16(m_header + 8) == right.entrySelector &&
         GetUInt16(m_header + 10) == right.rangeShift;
}

FONT::CFontData COffsetTable::Find(uint32_t tag) const {
  for (int i = 0; i < m_count; ++i)
    if (const CRecord record = (*this)[i]; record.tag == tag) return m_file.GetPart(record.offset, record.length);
  return {};
}

}  // namespace TTF
