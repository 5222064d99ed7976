// The named destinations of an output, which become its "Dests" name tree.
#pragma once

#include "linearizer/core/value.h"
#include "linearizer/pages/basic_map.h"

// Either a page with the text of a fit, or a value that is written as it is.
struct pvtNamedDest {
  void WriteObject(PDFile& output);
  void WriteNameTreeEntry(PDFile& output) const;

  PDString name, fit = {};
  int64_t page = 0;    // an index
  int64_t number = 0;  // of its object, once that is written
  PDValuePtr value = nullptr;
};

class PDNamedDests {
public:
  bool IsEmpty() const { return !m_entries.GetCount(); }
  bool Has(const PDString& name) const { return m_entries.Has(name); }
  bool Insert(pvtNamedDest entry);  // false, and nothing changes, when the name is there
  void Remove(const PDString& name) { m_entries.Remove(name); }
  void DeleteAll() { m_entries.DeleteAll(); }

  int64_t WriteTree(PDFile& output);  // answers the number of its root

private:
  PDPtrMap<pvtNamedDest> m_entries;
};
