/*
 * Finds copies by the address of the source resource; the key source only decides whether a
 * resource is recorded at all, and the key itself is not kept.
 */
#include "edit/driver/resource_map.h"

#include <algorithm>

#include "bse/limits.h"

namespace DOC {

void CResourceMap::SetKeySource(IResourceContainer* keySource) {
  m_entries.clear();
  m_keySource = keySource;
}

void CResourceMap::Add(IResource* resource, IResource* copy) {
  std::u16string key;
  if (m_keySource && m_keySource->GetResourceKey(resource, key)) m_entries[resource] = {resource, copy};
}

IResource* CResourceMap::Find(IResource* resource) const {
  const auto entry = m_entries.find(resource);
  return entry == m_entries.end() ? nullptr : entry->second.copy.Get();
}

CResourceMap::CInProgress::CInProgress(CResourceMap& map, IResource* resource)
    : m_map(map),
      m_isEntered(std::ssize(map.m_inProgress) < BSE::MaxNesting && !std::ranges::count(map.m_inProgress, resource)) {
  if (m_isEntered) m_map.m_inProgress.push_back(resource);
}

CResourceMap::CInProgress::~CInProgress() {
  // A guard that was refused has pushed nothing; popping regardless would take away the entry of a
  // guard further out.
  if (m_isEntered) m_map.m_inProgress.pop_back();
}

}  // namespace DOC
