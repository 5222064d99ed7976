// Where the objects of a file lie: one table for all its cross-reference sections, and the two kinds of stream that
// take part in finding an object.
#pragma once

#include <vector>

#include "linearizer/core/arrays.h"
#include "linearizer/core/obj.h"

// Sections are entered from the newest to the oldest, so the first word on a number holds.
class PDXrefTable {
public:
  enum Place : uint8_t { Unknown, Free, InFile, InStream };
  struct Entry {
    int64_t location = 0;  // an offset, or the number of an object stream
    int32_t subIndex = 0;  // within that stream
    Place place = Unknown;
  };

  void Enter(int64_t number, const Entry& entry);  // ignores numbers that no object can have
  void ShiftDown();                                // every entry becomes that of the number before

  int64_t GetSize() const { return m_size; }  // one more than the highest number in use
  bool Has(int64_t number) const { return GetOffset(number) || GetStreamNumber(number); }
  // 0 for an object that does not lie so.
  int64_t GetOffset(int64_t number) const { return GetLocation(number, InFile); }
  int64_t GetStreamNumber(int64_t number) const { return GetLocation(number, InStream); }
  int GetSubIndex(int64_t number) const { return m_entries.Get(number).subIndex; }

private:
  int64_t GetLocation(int64_t number, Place place) const;

  PDNumberTable<Entry> m_entries;
  int64_t m_size = 0;
};

// A cross-reference stream.
class PDXSObj final : public PDObj {
public:
  PDXSObj(PDValuePtr stream, PDFile* file) : PDObj(PDObjKind::Other, std::move(stream), file) {}

  bool Merge(PDXrefTable& target) const;  // false when it is damaged
  // Reads and merges the stream at an offset. Answers its dictionary, which names the section before; null on failure.
  static PDValuePtr MergePrevious(PDFile& file, int64_t offset, PDXrefTable& target);
};

// An object stream, decoded.
class PDOSObj final : public PDObj {
public:
  using PDObj::PDObj;

  ReadResult Read(PDFile& file, int64_t number) override;
  // The index of an object, which should be the one given; -1 when the stream does not hold it.
  int FindObject(int64_t number, int index) const;
  bool ExtractObject(int index, PDObj& object) const;

private:
  struct Member {
    int64_t number, offset;  // from the start of the data
  };
  std::vector<Member> m_members;
};
