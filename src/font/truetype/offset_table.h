// The beginning of a TrueType or OpenType file: the list of a font's tables, and the list of a collection's fonts.
#pragma once

#include <cstdint>
#include <vector>

#include "font/base/font_data.h"

namespace TTF {

constexpr uint32_t Tag(const char (&name)[5]) {
  return uint32_t(uint8_t(name[0])) << 24 | uint8_t(name[1]) << 16 | uint8_t(name[2]) << 8 | uint8_t(name[3]);
}

// What the first four bytes of a file may say.
inline constexpr uint32_t TrueTypeVersion = 0x00010000, AppleVersion = Tag("true"), OpenTypeVersion = Tag("OTTO"),
                          CollectionVersion = Tag("ttcf");

// The four bytes that a font file begins with; 0 when there are fewer.
uint32_t GetFileVersion(FONT::CBytes file);

// Where the fonts of a collection begin; none for any other file.
std::vector<uint32_t> GetMemberOffsets(FONT::CBytes file);

// The three numbers with which table directories and character maps help a binary search.
struct SSearchValues {
  SSearchValues(unsigned count, unsigned recordSize);
  uint16_t searchRange, entrySelector, rangeShift;
};

// The table records of one font, read in place. A file that ends before them has version 0 and none.
class COffsetTable {
public:
  static constexpr size_t HeaderSize = 12, RecordSize = 16;
  struct CRecord {
    uint32_t tag, checksum, offset, length;
  };

  COffsetTable(const FONT::CFontData& file, size_t offset);

  uint32_t GetVersion() const { return m_version; }
  int GetCount() const { return m_count; }
  CRecord operator[](int index) const;
  // Whether the three numbers that help a search go with the count.
  bool HasValidSearchValues() const;
  // The bytes of the first table with a tag, as far as the file has them.
  FONT::CFontData Find(uint32_t tag) const;

private:
  FONT::CFontData m_file;
  const unsigned char* m_header = nullptr;
  uint32_t m_version = 0;
  int m_count = 0;
};

}  // namespace TTF
