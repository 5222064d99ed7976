/*
 * Remembers the adapters made for PDF objects, by kind, and lists the numbered objects that can be
 * unloaded while their adapters stay.
 */
#include "pdfdoc/adapter/resources.h"

#include "pdf/object/digest.h"

namespace PDFDOC {

CResources::CAdapters& CResources::GetAdapters(EKind kind, const PDF::CObjectPtr& object) {
  SCache& cache = m_caches[kind];
  if (object && !object->IsIndirect()) return cache.direct[PDF::CObjectHasher().GetHash(object)];
  // The entry holds the object as well, so the address that serves as its key can't pass to
  // another object meanwhile.
  const auto [entry, isNew] = cache.numbered.try_emplace(object.Get(), object);
  if (isNew) m_loaded.push_back(object);
  return entry->second.adapters;
}

void CResources::UnloadObjects() {
  // The list is emptied before the first object is unloaded.
  for (const PDF::CObjectPtr& object : std::exchange(m_loaded, {})) object->Unload();
}

void CResources::ClearAdapters() {
  for (SCache& cache : m_caches) cache = {};
  m_spaces.clear();
  m_loaded.clear();
}

}  // namespace PDFDOC
