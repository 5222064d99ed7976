// An INDEX of the Compact Font Format: a list of byte items (names, strings, DICTs, subroutines, glyph programs).
//
// Items are no objects: those read from a file refer to the file's bytes, changed ones lie together in blocks of the
// INDEX.
#pragma once

#include <cstdint>
#include <vector>

#include "font/base/arena.h"
#include "font/base/font_data.h"

namespace CFF {

class CIndex {
public:
  CIndex() = default;
  CIndex(const CIndex& other) { *this = other; }
  CIndex(CIndex&&) = default;
  CIndex& operator=(const CIndex& other);  // a copy with items of its own
  CIndex& operator=(CIndex&&) = default;

  static constexpr size_t MaxItemSize = 65536;

  int GetCount() const { return int(m_items.size()); }
  // Keeps the items below n and adds empty ones up to it. At most 65535.
  void SetCount(int n);

  // Valid until the item is changed or the INDEX dies.
  FONT::CBytes operator[](int i) const { return {m_items[i].data, m_items[i].size}; }
  // The item as a text that ends at its first 0 byte. Only for items that were set and for those read with texts.
  const char* GetText(int i) const { return reinterpret_cast<const char*>(m_items[i].data); }

  void Set(int i, FONT::CBytes bytes);  // copies the bytes
  int Add(FONT::CBytes bytes);          // the new item's number; -1 when the INDEX is full

  // Reads the INDEX at an offset of the font program and returns the offset behind it, or 0 when its offsets can't be
  // read. Items that are out of order or beyond the end stay empty and set `repaired`. Items refer to the program's
  // bytes; with texts set they are copied, each followed by a 0 byte.
  size_t Read(const FONT::CFontData& program, size_t offset, bool& repaired, bool texts = false);

  // Bytes that the INDEX takes in a file.
  size_t GetSize() const;
  // Writes them and returns the position behind.
  unsigned char* Write(unsigned char* target) const;

  // Grows with every change, so that what is derived from the items can tell whether it still holds.
  unsigned GetRevision() const { return m_revision; }

private:
  struct SItem {
    const unsigned char* data = reinterpret_cast<const unsigned char*>("");
    uint32_t size = 0;
    uint32_t room = 0;  // bytes at data that belong to this item and may be overwritten
  };
  const unsigned char* ReadItems(const unsigned char* offsets, size_t count, size_t offsetSize, bool& repaired);
  uint64_t GetDataSize() const;

  std::vector<SItem> m_items;
  FONT::CFontData m_program;
  FONT::CArena m_arena;
  unsigned m_revision = 0;
};

}  // namespace CFF
