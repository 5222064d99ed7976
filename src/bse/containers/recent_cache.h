// Values that are expensive to make, kept within a number of bytes: those that were not asked for longest go first.
#pragma once

#include <algorithm>
#include <cstddef>
#include <list>
#include <map>
#include <vector>

namespace PDF {

template <class Key, class Value>
class CRecentCache {
public:
  explicit CRecentCache(size_t mostBytes) : m_mostBytes(mostBytes) {}

  // Null when the value is not there. Valid until the next Add.
  const Value* Find(const Key& key) {
    const auto found = m_places.find(key);
    if (found == m_places.end()) return nullptr;
    m_entries.splice(m_entries.begin(), m_entries, found->second);
    return &found->second->value;
  }

  // Whether a key from `first` on and before `end` is there.
  bool HasAnyOf(const Key& first, const Key& end) const {
    return m_places.lower_bound(first) != m_places.lower_bound(end);
  }

  // A value that would push out most of the others is not kept.
  bool CanKeep(size_t bytes) const { return bytes + EntryBytes <= m_mostBytes / 2; }

  void Add(const Key& key, const Value& value, size_t bytes) {
    if (!CanKeep(bytes) || m_places.contains(key)) return;
    bytes += EntryBytes;
    m_entries.push_front({key, value, bytes});
    m_places.emplace(key, m_entries.begin());
    for (m_bytes += bytes; m_bytes > m_mostBytes;) RemoveOldest();
  }

  // Keeps no more than so many values.
  void Trim(size_t count) {
    while (m_entries.size() > count) RemoveOldest();
  }

  void Clear() {
    m_places.clear();
    m_entries.clear();
    m_bytes = 0;
  }

private:
  static constexpr size_t EntryBytes = 512;  // what even the smallest value costs

  void RemoveOldest() {
    m_bytes -= m_entries.back().bytes;
    m_places.erase(m_entries.back().key);
    m_entries.pop_back();
  }

  struct SEntry {
    Key key;
    Value value;
    size_t bytes;
  };
  std::list<SEntry> m_entries;  // the latest first
  std::map<Key, typename std::list<SEntry>::iterator> m_places;
  size_t m_bytes = 0;
  size_t m_mostBytes;
};

// A cache of a handful of entries, the latest first: brings the one that matches to the front, or else make()'s.
template <class Entry, class Matches, class Make>
Entry& FindOrAddRecent(std::vector<Entry>& entries, size_t most, Matches matches, Make make) {
  auto found = std::ranges::find_if(entries, matches);
  if (found == entries.end()) {
    if (entries.size() == most) entries.pop_back();
    found = entries.insert(entries.end(), make());
  }
  std::rotate(entries.begin(), found, found + 1);
  return entries.front();
}

}  // namespace PDF
