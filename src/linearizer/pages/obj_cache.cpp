/*
 * Holds objects by number, and lets a purge spare those whose use count reaches a threshold that
 * rises under load.
 */
#include "linearizer/pages/obj_cache.h"

PDPagePtr PDObjCache::Find(int64_t number) const {
  const auto found = m_objects.find(number);
  return found != m_objects.end() ? found->second : nullptr;
}

void PDObjCache::CountUse(int64_t number) {
  if (uint8_t& uses = m_useCounts[number]; uses < UINT8_MAX) ++uses;
}

void PDObjCache::RemovePageTree() {
  std::erase_if(m_objects, [](const auto& entry) { return entry.second->IsInPageTree(); });
}

int64_t PDObjCache::Purge(bool keepHot, const std::function<bool(int64_t number)>& isNeeded) {
  constexpr int MostHotObjects = 5000, HighestThreshold = 126;
  int64_t hotCount = 0;
  std::erase_if(m_objects, [&](const auto& entry) {
    if (isNeeded(entry.first)) return false;
    uint8_t& uses = m_useCounts[entry.first];
    if (!keepHot || uses < m_hotThreshold) return true;
    // Counts fade with each purge, so old use is forgotten; one that has reached 255 stays there.
    if (uses < UINT8_MAX) --uses;
    ++hotCount;
    return false;
  });
  // Takes effect at the next purge; this one has already used the old threshold.
  if (hotCount > MostHotObjects && m_hotThreshold < HighestThreshold) ++m_hotThreshold;
  return hotCount;
}
