// A map to counted objects that is walked in the order in which its keys were first stored:
//   for (auto [key, value] : map) ...
#pragma once

#include <type_traits>
#include <utility>

#include "bse/containers/map.h"
#include "meta/xml/text_ref.h"

namespace XML {

// K is a pointer, which is compared and not counted, or CTextRef, which is copied. Values are never null. Entries may
// be removed during a walk.
template <class K, class V>
class COrderedMap {
public:
  struct SIterator {
    std::pair<K, V*> operator*() const { return {map->GetKeyAt(position), map->GetValueAt(position)}; }
    void operator++() { position = map->GetNextPosition(position); }
    bool operator!=(const SIterator& end) const { return position < end.position; }

    const COrderedMap* map;
    int position;
  };

  COrderedMap() = default;
  COrderedMap(const COrderedMap&) = delete;
  COrderedMap& operator=(const COrderedMap&) = delete;
  ~COrderedMap() { RemoveAll(); }

  SIterator begin() const { return {this, GetStartPosition()}; }
  SIterator end() const { return {this, GetEndPosition()}; }
  int GetCount() const { return m_map.GetCount(); }
  bool IsEmpty() const { return GetCount() == 0; }

  int GetStartPosition() const { return m_map.GetStartPosition(); }
  int GetNextPosition(int position) const { return m_map.GetNextPosition(position); }
  int GetEndPosition() const { return m_map.GetEndPosition(); }
  // Whether a walk comes by it. The next two take no other positions.
  bool HasPosition(int position) const {
    return position >= 0 && position < GetEndPosition() && GetNextPosition(position - 1) == position;
  }
  K GetKeyAt(int position) const {
    if constexpr (HasTextKeys)
      return reinterpret_cast<const char16_t*>(m_map.GetKey(position));
    else
      return *reinterpret_cast<const K*>(m_map.GetKey(position));
  }
  V* GetValueAt(int position) const { return static_cast<V*>(m_map.GetValue(position)); }

  V* Lookup(K key) const { return static_cast<V*>(m_map.Lookup(Bytes(key), Size(key))); }
  V* SetAt(K key, V* value) {
    const BSE::CObjectPtr<V> held(value);
    V* old = Lookup(key);
    m_map.SetAt(Bytes(key), Size(key), value);
    value->AddRef();
    if (old) old->Release();
    return value;
  }
  BSE::CObjectPtr<V> RemoveKey(K key) {
    BSE::CObjectPtr<V> value = static_cast<V*>(m_map.RemoveKey(Bytes(key), Size(key)));
    if (value) value->Release();
    return value;
  }
  void RemoveAll() {
    for (auto [key, value] : *this) value->Release();
    m_map.RemoveAll();
  }

private:
  static constexpr bool HasTextKeys = std::is_same_v<K, CTextRef>;

  static const void* Bytes(const K& key) {
    if constexpr (HasTextKeys)
      return key.GetView().data();
    else
      return &key;
  }
  static size_t Size(const K& key) {
    if constexpr (HasTextKeys)
      return (key.GetView().size() + 1) * sizeof(char16_t);
    else
      return sizeof key;
  }

  BSE::CBasicMap m_map;
};

}  // namespace XML
