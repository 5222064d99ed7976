// The named destinations of an output, which become its "Dests" name tree.
#pragma once

#include <map>

#include "linearizer/core/value.h"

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
  bool IsEmpty() const { return m_entries.empty(); }
  bool Has(const PDString& name) const { return m_entries.contains(name); }
  bool Insert(pvtNamedDest entry);  // false, and nothing changes, when the name is there
  void Remove(const PDString& name) { m_entries.erase(name); }
  void DeleteAll() { m_entries.clear(); }

  int64_t WriteTree(PDFile& output);  // answers the number of its root

private:
  std::map<std::string, pvtNamedDest> m_entries;  // in the order of a name tree
};
