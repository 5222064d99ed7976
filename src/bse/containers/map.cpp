#include "bse/containers/map.h"

#include <cstring>
#include <utility>

namespace BSE {

// FNV-1a, with the high bits folded into those that choose the slot.
uint32_t CBasicMap::Hash(const void* key, size_t length) {
  uint32_t hash = 2166136261u;
  for (auto p = static_cast<const unsigned char*>(key), end = p + length; p != end; ++p) hash = (hash ^ *p) * 16777619u;
  return hash ^ (hash >> 15);
}

bool CBasicMap::Matches(const SEntry& entry, const void* key, size_t length, uint32_t hash) {
  return entry.hash == hash && entry.length == length && !entry.removed &&
         (length == 0 ||
          memcmp(length < sizeof entry.key.within ? entry.key.within : entry.key.block, key, length) == 0);
}

int CBasicMap::LookupIndex(const void* key, size_t length) const {
  if (m_liveCount == 0) return -1;
  uint32_t hash = Hash(key, length);
  if (!m_table) {
    for (int i = 0; i < m_entryCount; ++i)
      if (Matches(m_entries[i], key, length, hash)) return i;
    return -1;
  }
  for (uint32_t slot = hash;; ++slot) {
    int entry = m_table[slot & (m_tableSize - 1)];
    if (entry < 0 || Matches(m_entries[entry], key, length, hash)) return entry;
  }
}

int CBasicMap::SetAt(const void* key, size_t length, void* value) {
  int entry = LookupIndex(key, length);
  if (entry >= 0) {
    m_entries[entry].value = value;
    return entry;
  }
  if (length >= size_t(1) << 31) ThrowOutOfMemory();
  if (m_entryCount == m_capacity) Grow();
  SEntry added{};
  added.value = value;
  added.hash = Hash(key, length);
  added.length = length;
  char* copy = added.key.within;
  if (length >= sizeof added.key.within) copy = added.key.block = static_cast<char*>(MallocOrThrow(length + 1));
  if (length) memcpy(copy, key, length);
  copy[length] = 0;
  return AddEntry(added);
}

int CBasicMap::AddEntry(const SEntry& entry) {
  m_entries[m_entryCount] = entry;
  if (!entry.removed) {
    if (m_table) Index(m_entryCount);
    ++m_liveCount;
  }
  return m_entryCount++;
}

void CBasicMap::Grow() {
  int capacity = m_capacity ? m_capacity * 2 : 4;
  m_entries = static_cast<SEntry*>(ReallocOrThrow(m_entries, capacity * sizeof(SEntry)));
  if (capacity > Searched) {
    uint32_t size = uint32_t(capacity) * 2;
    Free(std::exchange(m_table, static_cast<int32_t*>(MallocOrThrow(size * sizeof(int32_t)))));
    m_tableSize = size;
    memset(m_table, -1, size * sizeof(int32_t));
    for (int i = 0; i < m_entryCount; ++i)
      if (!m_entries[i].removed) Index(i);
  }
  m_capacity = capacity;
}

void CBasicMap::Index(int entry) {
  uint32_t slot = m_entries[entry].hash;
  while (m_table[slot & (m_tableSize - 1)] >= 0) ++slot;
  m_table[slot & (m_tableSize - 1)] = entry;
}

void CBasicMap::FreeKey(SEntry& entry) {
  if (entry.length >= sizeof entry.key.within) Free(entry.key.block);
}

void* CBasicMap::RemoveKey(const void* key, size_t length) {
  int index = LookupIndex(key, length);
  if (index < 0) return nullptr;
  SEntry& entry = m_entries[index];
  FreeKey(entry);
  entry.length = 0;
  entry.removed = 1;
  --m_liveCount;
  return std::exchange(entry.value, nullptr);
}

void CBasicMap::RemoveAll() {
  for (int i = 0; i < m_entryCount; ++i) FreeKey(m_entries[i]);
  Free(std::exchange(m_entries, nullptr));
  Free(std::exchange(m_table, nullptr));
  m_entryCount = m_liveCount = m_capacity = 0;
  m_tableSize = 0;
}

void CBasicMap::Swap(CBasicMap& other) noexcept {
  std::swap(m_entries, other.m_entries);
  std::swap(m_table, other.m_table);
  std::swap(m_entryCount, other.m_entryCount);
  std::swap(m_liveCount, other.m_liveCount);
  std::swap(m_capacity, other.m_capacity);
  std::swap(m_tableSize, other.m_tableSize);
}

// Holes are copied too, so that entry numbers mean the same in both.
CBasicMap::CBasicMap(const CBasicMap& other) : CBasicMap() {
  while (m_capacity < other.m_entryCount) Grow();
  for (int i = 0; i < other.m_entryCount; ++i) {
    const SEntry& entry = other.m_entries[i];
    if (entry.removed)
      AddEntry(entry);
    else
      SetAt(other.GetKey(i), entry.length, entry.value);
  }
}

CBasicMap& CBasicMap::operator=(const CBasicMap& other) {
  if (this != &other) {
    CBasicMap copy(other);
    Swap(copy);
  }
  return *this;
}

CBasicMap& CBasicMap::operator=(CBasicMap&& other) noexcept {
  if (this != &other) {
    RemoveAll();
    Swap(other);
  }
  return *this;
}

}  // namespace BSE
