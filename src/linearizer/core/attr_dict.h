// The entries of a dictionary, in the order in which they came. Keys are kept as PDF writes them, with their "/". Each
// key has a slot, a number that it keeps for the life of the table; the commonest keys have the same one in all tables.
#pragma once

#include <functional>
#include <memory>
#include <string_view>
#include <vector>

#include "linearizer/core/string.h"

class PDValue;
using PDValuePtr = std::unique_ptr<PDValue>;

struct PDSlot {
  enum : int {
    None = -1,
    Length,
    Pages,
    Outlines,
    Kids,
    Parent,
    Type,
    Count,
    Resources,
    Dest,
    Contents,
    Annots,
    Font,
    MediaBox,
    XObject,
    Filter,
    Name,
    ProcSet,
    First,
    Next,
    Prev,
    Preloaded  // their number
  };
};

class PDAttrDict {
public:
  struct Entry {
    int slot;
    PDValuePtr value;  // never null
  };

  PDAttrDict();
  ~PDAttrDict();

  int GetCount() const { return static_cast<int>(m_entries.size()); }
  std::vector<Entry>::const_iterator begin() const { return m_entries.begin(); }
  std::vector<Entry>::const_iterator end() const { return m_entries.end(); }
  // The i-th entry; false past the last.
  bool GetEntry(int i, PDValue*& value, std::string_view& key) const;
  bool GetEntrySlot(int i, PDValue*& value, int& slot) const;

  int AddKey(std::string_view key);         // its slot, old or new
  int FindKey(std::string_view key) const;  // PDSlot::None when it has none
  std::string_view KeyAt(int slot) const;   // empty for no slot; valid until a key is added

  // Null when there is no such entry. A key without "/" is compared with the decoded names.
  PDValue* At(int slot) const;
  PDValue* Lookup(std::string_view key) const;

  // An entry that is replaced keeps its place. False for a slot that no key has.
  bool SetValue(int slot, PDValuePtr value);
  PDValue& Set(std::string_view key, PDValuePtr value);
  void RenameEntry(int i, std::string_view key);  // another entry of that key goes
  void MoveEntry(std::string_view key, PDAttrDict& target);

  PDValuePtr TakeAt(int slot);
  void RemoveAt(int slot);
  void Remove(std::string_view key) { RemoveAt(FindKey(key)); }
  void RemoveIf(const std::function<bool(int slot, PDValue& value)>& isRefused);
  void DeleteValues();  // the keys stay

private:
  struct Index;  // for tables of many keys

  std::vector<Entry>::iterator FindEntry(int slot);
  void NoteValue(int slot, PDValue* value);

  std::vector<Entry> m_entries;
  std::vector<PDString> m_keys;  // from slot PDSlot::Preloaded on
  std::unique_ptr<Index> m_index;
};
