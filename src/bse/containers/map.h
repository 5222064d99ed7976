// Maps from byte strings, texts or pointers to pointers, in the order in which keys were added.
//
// Entries have numbers that stay valid until RemoveAll: a removed key leaves a hole that iteration skips. Up to eight
// entries are searched one after the other; a table of hashes is made only beyond that. Short keys lie in their entry.
#pragma once

#include <cstdint>

#include "bse/object.h"
#include "bse/text/cstring.h"

namespace BSE {

class CBasicMap {
public:
  CBasicMap() = default;
  CBasicMap(const CBasicMap& other);
  CBasicMap(CBasicMap&& other) noexcept { Swap(other); }
  ~CBasicMap() { RemoveAll(); }
  CBasicMap& operator=(const CBasicMap& other);
  CBasicMap& operator=(CBasicMap&& other) noexcept;

  // Inserts or replaces; returns the entry's number. Replaced values are the caller's business.
  int SetAt(const void* key, size_t length, void* value);
  // The value, or null.
  void* Lookup(const void* key, size_t length) const {
    int entry = LookupIndex(key, length);
    return entry < 0 ? nullptr : m_entries[entry].value;
  }
  // The entry's number, or -1.
  int LookupIndex(const void* key, size_t length) const;
  // Returns the value that the key had, or null.
  void* RemoveKey(const void* key, size_t length);
  void RemoveAll();
  int GetCount() const { return m_liveCount; }

  // for (int i = map.GetStartPosition(); i != map.GetEndPosition(); i = map.GetNextPosition(i))
  int GetStartPosition() const { return GetNextPosition(-1); }
  int GetNextPosition(int entry) const {
    do ++entry;
    while (entry < m_entryCount && m_entries[entry].removed);
    return entry;
  }
  int GetEndPosition() const { return m_entryCount; }

  // Of a live entry. The key ends in a 0 that does not count; it may move when another key is added.
  const char* GetKey(int entry) const {
    const SEntry& e = m_entries[entry];
    return e.length < sizeof e.key.within ? e.key.within : e.key.block;
  }
  size_t GetKeyLength(int entry) const { return m_entries[entry].length; }
  void* GetValue(int entry) const { return m_entries[entry].value; }
  void SetValue(int entry, void* value) { m_entries[entry].value = value; }

private:
  struct SEntry {
    union {
      char within[16];
      char* block;
    } key;
    void* value;
    uint32_t hash;
    uint32_t length : 31;
    uint32_t removed : 1;
  };
  static constexpr int Searched = 8;  // entries that need no table

  static uint32_t Hash(const void* key, size_t length);
  static bool Matches(const SEntry& entry, const void* key, size_t length, uint32_t hash);
  static void FreeKey(SEntry& entry);
  int AddEntry(const SEntry& entry);  // there must be room for it
  void Grow();
  void Index(int entry);
  void Swap(CBasicMap& other) noexcept;

  SEntry* m_entries = nullptr;
  int32_t* m_table = nullptr;  // entry numbers by hash, -1 where free; at least half of it is free
  int m_entryCount = 0;        // removed ones included
  int m_liveCount = 0;
  int m_capacity = 0;
  uint32_t m_tableSize = 0;  // a power of two
};

// Texts to copies of texts. T is char or WChar.
template <class T>
class CStringMap : public CBasicMap {
public:
  CStringMap() = default;
  CStringMap(CStringMap&&) noexcept = default;
  CStringMap(const CStringMap& other) : CStringMap() {
    for (int i = other.GetStartPosition(); i != other.GetEndPosition(); i = other.GetNextPosition(i))
      SetAt(other.GetKeyText(i), other.GetValueText(i));
  }
  CStringMap& operator=(CStringMap other) noexcept {
    std::swap<CBasicMap>(*this, other);
    return *this;
  }
  ~CStringMap() { RemoveAll(); }

  void SetAt(const T* key, const T* value) {
    int entry = LookupIndex(key, Bytes(key));
    if (entry < 0) entry = CBasicMap::SetAt(key, Bytes(key), nullptr);
    T* copy = CopyText(value);  // before the old value goes: it may be a part of that
    Free(GetValue(entry));
    SetValue(entry, copy);
  }
  const T* Lookup(const T* key) const { return static_cast<const T*>(CBasicMap::Lookup(key, Bytes(key))); }
  void RemoveKey(const T* key) { Free(CBasicMap::RemoveKey(key, Bytes(key))); }
  void RemoveAll() {
    for (int i = GetStartPosition(); i != GetEndPosition(); i = GetNextPosition(i)) Free(GetValue(i));
    CBasicMap::RemoveAll();
  }
  const T* GetKeyText(int entry) const { return reinterpret_cast<const T*>(GetKey(entry)); }
  const T* GetValueText(int entry) const { return static_cast<const T*>(GetValue(entry)); }

private:
  static size_t Bytes(const T* text) { return (StrLen(text) + 1) * sizeof(T); }
};

// Pointers to pointers; neither is owned.
template <class K, class V>
class CValueKeyPtrMap : private CBasicMap {
public:
  void SetAt(K* key, V* value) { CBasicMap::SetAt(&key, sizeof key, value); }
  V* Lookup(K* key) const { return static_cast<V*>(CBasicMap::Lookup(&key, sizeof key)); }
  V* RemoveKey(K* key) { return static_cast<V*>(CBasicMap::RemoveKey(&key, sizeof key)); }
  using CBasicMap::GetCount;
  using CBasicMap::RemoveAll;
};

// Texts to counted references.
template <class T, class V = IObject>
class CStringKeyIObjectMap {
public:
  CStringKeyIObjectMap() = default;
  CStringKeyIObjectMap(const CStringKeyIObjectMap& other) : m_map(other.m_map) {
    ForEach([](V* value) { value->AddRef(); });
  }
  CStringKeyIObjectMap& operator=(CStringKeyIObjectMap other) noexcept {
    std::swap(m_map, other.m_map);
    return *this;
  }
  ~CStringKeyIObjectMap() { RemoveAll(); }

  void SetAt(const T* key, V* value) {
    size_t length = (StrLen(key) + 1) * sizeof(T);
    V* old = static_cast<V*>(m_map.Lookup(key, length));
    m_map.SetAt(key, length, value);
    if (!IsNull(value)) value->AddRef();
    if (!IsNull(old)) old->Release();
  }
  CObjectPtr<V> Lookup(const T* key) const { return static_cast<V*>(m_map.Lookup(key, (StrLen(key) + 1) * sizeof(T))); }
  int GetCount() const { return m_map.GetCount(); }
  void RemoveAll() {
    CBasicMap map = std::move(m_map);  // a value that goes may look at this map
    for (int i = map.GetStartPosition(); i != map.GetEndPosition(); i = map.GetNextPosition(i))
      if (V* value = static_cast<V*>(map.GetValue(i)); !IsNull(value)) value->Release();
  }
  template <class F>
  void ForEach(F call) const {
    for (int i = m_map.GetStartPosition(); i != m_map.GetEndPosition(); i = m_map.GetNextPosition(i))
      if (V* value = static_cast<V*>(m_map.GetValue(i)); !IsNull(value)) call(value);
  }

private:
  CBasicMap m_map;
};

// A set of counted objects.
template <class T>
class CValueKeyIObjectMap {
public:
  CValueKeyIObjectMap() = default;
  CValueKeyIObjectMap(const CValueKeyIObjectMap&) = delete;
  CValueKeyIObjectMap& operator=(const CValueKeyIObjectMap&) = delete;
  ~CValueKeyIObjectMap() {
    for (int i = m_map.GetStartPosition(); i != m_map.GetEndPosition(); i = m_map.GetNextPosition(i))
      static_cast<T*>(m_map.GetValue(i))->Release();
  }
  // True also when the object was there already.
  bool Add(T* object) {
    if (IsNull(object)) return false;
    if (Contains(object)) return true;
    m_map.SetAt(&object, sizeof object, object);
    object->AddRef();
    return true;
  }
  void Remove(T* object) {
    if (m_map.RemoveKey(&object, sizeof object)) object->Release();
  }
  bool Contains(T* object) const { return m_map.LookupIndex(&object, sizeof object) >= 0; }
  int GetCount() const { return m_map.GetCount(); }

private:
  CBasicMap m_map;
};

}  // namespace BSE
