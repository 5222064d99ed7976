/*
 * Maps keys of arbitrary bytes to untyped pointers and keeps entries in the order they were added.
 * Entries lie in an array; a small map is searched from end to end, a larger one through a hash
 * table of indices into that array. Removal only marks an entry, so the indices of the others stay
 * valid until the map is cleared. The map owns copies of the keys but never frees a value.
 */
#include "bse/map.h"

#include <cstring>
#include <utility>

namespace BSE {

uint32_t CBasicMap::Hash(const void* key, size_t length) {
  uint32_t hash = 2166136261u;
  for (auto p = static_cast<const unsigned char*>(key), end = p + length; p != end; ++p) hash = (hash ^ *p) * 16777619u;
  // The table uses only the low bits, so the high ones are mixed into them.
  return hash ^ (hash >> 15);
}

bool CBasicMap::Matches(const SEntry& entry, const void* key, size_t length, uint32_t hash) {
  // The length tells where the key lies. SetAt and FreeKey must draw the same line: a key as long
  // as `within` needs a block, as its final 0 wouldn't fit.
  return entry.hash == hash && entry.length == length && !entry.removed &&
         memcmp(length < sizeof entry.key.within ? entry.key.within : entry.key.block, key, length) == 0;
}

int CBasicMap::LookupIndex(const void* key, size_t length) const {
  if (m_nLive == 0) return -1;
  uint32_t hash = Hash(key, length);
  if (!m_pTable) {
    for (int i = 0; i < m_nEntries; ++i)
      if (Matches(m_pEntries[i], key, length, hash)) return i;
    return -1;
  }
  // Ends because the table has twice as many slots as the array has room for entries, so a free
  // one (-1) always comes. Removed entries keep their slots, or keys placed behind them would be
  // lost.
  for (uint32_t slot = hash;; ++slot) {
    int entry = m_pTable[slot & (m_nTableSize - 1)];
    if (entry < 0 || Matches(m_pEntries[entry], key, length, hash)) return entry;
  }
}

int CBasicMap::SetAt(const void* key, size_t length, void* value) {
  int entry = LookupIndex(key, length);
  if (entry >= 0) {
    // The old value is dropped; a caller that owns it must fetch it first.
    m_pEntries[entry].value = value;
    return entry;
  }
  if (length >= size_t(1) << 31) ThrowOutOfMemory();
  // All that can throw comes before the entry is counted, so a failure leaves the contents as they
  // were.
  if (m_nEntries == m_nCapacity) Grow();
  SEntry added{};
  added.value = value;
  added.hash = Hash(key, length);
  added.length = length;
  char* copy = added.key.within;
  if (length >= sizeof added.key.within) copy = added.key.block = static_cast<char*>(MallocOrThrow(length + 1));
  if (length) memcpy(copy, key, length);
  copy[length] = 0;
  m_pEntries[m_nEntries] = added;
  // Index reads the hash from the array, so the entry must be stored already.
  if (m_pTable) Index(m_nEntries);
  ++m_nLive;
  return m_nEntries++;
}

void CBasicMap::Grow() {
  int capacity = m_nCapacity ? m_nCapacity * 2 : 4;
  m_pEntries = static_cast<SEntry*>(ReallocOrThrow(m_pEntries, capacity * sizeof(SEntry)));
  if (capacity > Searched) {
    uint32_t size = uint32_t(capacity) * 2;
    // The new table is allocated before the old one is given up. If that throws, the old table,
    // its size and the old capacity still fit together.
    Free(std::exchange(m_pTable, static_cast<int32_t*>(MallocOrThrow(size * sizeof(int32_t)))));
    m_nTableSize = size;
    // Bytes of 0xFF make every slot -1, which means free.
    memset(m_pTable, -1, size * sizeof(int32_t));
    for (int i = 0; i < m_nEntries; ++i)
      if (!m_pEntries[i].removed) Index(i);
  }
  m_nCapacity = capacity;
}

// Doesn't look for the same key; callers must know it is not there.
void CBasicMap::Index(int entry) {
  uint32_t slot = m_pEntries[entry].hash;
  while (m_pTable[slot & (m_nTableSize - 1)] >= 0) ++slot;
  m_pTable[slot & (m_nTableSize - 1)] = entry;
}

void CBasicMap::FreeKey(SEntry& entry) {
  if (entry.length >= sizeof entry.key.within) Free(entry.key.block);
}

void* CBasicMap::RemoveKey(const void* key, size_t length) {
  int index = LookupIndex(key, length);
  if (index < 0) return nullptr;
  SEntry& entry = m_pEntries[index];
  FreeKey(entry);
  // With length 0, RemoveAll won't free the key a second time.
  entry.length = 0;
  entry.removed = 1;
  --m_nLive;
  // The value goes back to the caller. Null can mean a missing key or a stored null.
  return std::exchange(entry.value, nullptr);
}

void CBasicMap::RemoveAll() {
  for (int i = 0; i < m_nEntries; ++i) FreeKey(m_pEntries[i]);
  Free(std::exchange(m_pEntries, nullptr));
  Free(std::exchange(m_pTable, nullptr));
  m_nEntries = m_nLive = m_nCapacity = 0;
  m_nTableSize = 0;
}

void CBasicMap::Swap(CBasicMap& other) noexcept {
  std::swap(m_pEntries, other.m_pEntries);
  std::swap(m_pTable, other.m_pTable);
  std::swap(m_nEntries, other.m_nEntries);
  std::swap(m_nLive, other.m_nLive);
  std::swap(m_nCapacity, other.m_nCapacity);
  std::swap(m_nTableSize, other.m_nTableSize);
}

// Holes are closed in the copy.
CBasicMap::CBasicMap(const CBasicMap& other) : CBasicMap() {
  // Keys are copied, but both maps then hold the same value pointers.
  for (int i = other.GetStartPosition(); i != other.GetEndPosition(); i = other.GetNextPosition(i))
    SetAt(other.GetKey(i), other.GetKeyLength(i), other.GetValue(i));
}

CBasicMap& CBasicMap::operator=(const CBasicMap& other) {
  if (this != &other) {
    // Copying first means that this map is unchanged if memory runs out.
    CBasicMap copy(other);
    Swap(copy);
  }
  return *this;
}

CBasicMap& CBasicMap::operator=(CBasicMap&& other) noexcept {
  if (this != &other) {
    // Leaves all fields 0, so the swap hands the other map an empty state.
    RemoveAll();
    Swap(other);
  }
  return *this;
}

}  // namespace BSE
