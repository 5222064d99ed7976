// Maps from byte strings to objects: hash tables that are kept about half full, and probed linearly.
#pragma once

#include <algorithm>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

template <class Pointer>
class PDBasicMap {
public:
  // Visits the values that are set, in no particular order. A change of the map spoils it.
  class Iterator {
  public:
    Iterator(const PDBasicMap& map, size_t index) : m_map(&map), m_index(index) { SkipEmpty(); }

    const Pointer& operator*() const { return m_map->m_slots[m_index].value; }
    bool operator==(const Iterator&) const = default;
    Iterator& operator++() { return *this = Iterator(*m_map, m_index + 1); }

  private:
    void SkipEmpty() {
      while (m_index < m_map->GetCapacity() && !**this) ++m_index;
    }

    const PDBasicMap* m_map;
    size_t m_index;
  };

  size_t GetCount() const { return m_count; }
  size_t GetCapacity() const { return m_slots.size(); }
  Iterator begin() const { return {*this, 0}; }
  Iterator end() const { return {*this, GetCapacity()}; }

  bool Has(std::string_view key) const { return m_count && m_slots[FindSlot(key)].isUsed; }

  // The value of the key, null for a new one. The reference holds until the next change.
  Pointer& Insert(std::string_view key) {
    if (!Has(key)) {
      if (m_slots.empty() || m_count > GetCapacity() / 2) Resize(std::max(2 * GetCapacity(), LeastCapacity));
      m_slots[FindSlot(key)] = {true, std::string(key), nullptr};
      ++m_count;
    }
    return m_slots[FindSlot(key)].value;
  }

  void Remove(std::string_view key) {
    if (!Has(key)) return;
    size_t index = FindSlot(key);
    m_slots[index] = {};
    --m_count;
    // The gap would hide the keys that were pushed past it.
    while (m_slots[index = GetNext(index)].isUsed) Place(std::exchange(m_slots[index], {}));
  }

  void RemoveAll() { *this = {}; }

private:
  struct Slot {
    bool isUsed = false;
    std::string key;
    Pointer value = nullptr;
  };

  static constexpr size_t LeastCapacity = 32;

  size_t GetNext(size_t index) const { return (index + 1) % GetCapacity(); }

  // The slot of the key, or the empty one where it would go.
  size_t FindSlot(std::string_view key) const {
    size_t index = std::hash<std::string_view>()(key) % GetCapacity();
    while (m_slots[index].isUsed && m_slots[index].key != key) index = GetNext(index);
    return index;
  }

  void Place(Slot slot) {
    const size_t index = FindSlot(slot.key);
    m_slots[index] = std::move(slot);
  }

  void Resize(size_t capacity) {
    for (Slot& slot : std::exchange(m_slots, std::vector<Slot>(capacity)))
      if (slot.isUsed) Place(std::move(slot));
  }

  std::vector<Slot> m_slots;
  size_t m_count = 0;
};

// Owns its values.
template <class T>
struct PDPtrMap : PDBasicMap<std::unique_ptr<T>> {
  void DeleteAll() { this->RemoveAll(); }
};
