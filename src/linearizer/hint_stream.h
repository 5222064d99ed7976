// The primary hint stream of a linearized file, which tells a viewer where each page and what it shares lies.
#pragma once

#include <span>

#include "linearizer/core/stream.h"

// Numbers packed into fields of one width, the highest bit first, and filled up to a whole byte.
class PDBitStream {
public:
  static constexpr int FittingWidth = 255;

  // A relative run holds the differences from the least value.
  PDBitStream(std::span<const int64_t> values, bool isRelative, int width = FittingWidth);

  int64_t GetMinimum() const { return m_minimum; }
  int64_t GetMaximum() const { return m_maximum; }
  int GetBitWidth() const { return m_width; }
  const PDString& GetData() const { return m_data; }

private:
  int64_t m_minimum = 0, m_maximum = 0;
  int m_width = 0;
  PDString m_data;
};

class PDHintStream {
public:
  enum Table {
    PageOffsets,
    SharedObjects,
    Thumbnails,
    Outlines,
    Threads,
    NamedDestinations,
    Form,
    Information,
    Structure,
    PageLabels,
    TableCount
  };

  void PutUInt16(Table table, int64_t value);
  void PutUInt32(Table table, int64_t value);
  void PutBytes(Table table, std::string_view bytes) { m_tables[table] += bytes; }

  // Answers the object's number, a new one for 0. A failure is in the file's error.
  int64_t Write(PDFile& file, int64_t number) const;

private:
  PDString m_tables[TableCount];
};
