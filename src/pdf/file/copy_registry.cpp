/*
 * Keeps the links between files that copy objects from each other, and for each source a map from
 * its object numbers to those of the copies. The map allocates a page when a number in it is first
 * set, so untouched ranges cost one pointer.
 */
#include "pdf/file/copy_registry.h"

#include <algorithm>
#include <utility>

#include "bse/system/trace.h"
#include "pdf/file/file.h"

namespace PDF {

unsigned CObjectMap::Get(int number) const {
  // Number 5000 is slot 904 of page 2.
  size_t page = size_t(number) / PageSize;
  return number >= 0 && page < m_pages.size() && m_pages[page] ? m_pages[page][number % PageSize] : 0;
}

void CObjectMap::Set(int number, unsigned value) {
  if (number < 0) return;
  size_t page = size_t(number) / PageSize;
  try {
    if (page >= m_pages.size()) m_pages.resize(page + 1);
  } catch (const std::bad_alloc&) {
    BSE::Trace("E", "PDF Obj Map", "Failed to allocate object map of size %d.", number + 1);
    BSE::ThrowOutOfMemory();
  }
  if (!m_pages[page]) m_pages[page] = std::make_unique<unsigned[]>(PageSize);
  m_pages[page][number % PageSize] = value;
}

CCopyRegistry::SSource* CCopyRegistry::FindSource(const CFile* source) const {
  for (auto& entry : m_sources)
    if (entry->file == source) return entry.get();
  return nullptr;
}

void CCopyRegistry::AddSource(CFile* source) {
  // Entries are allocated singly, so a pointer from FindSource survives the growth of the list,
  // until its source is removed.
  if (!FindSource(source)) m_sources.push_back(std::make_unique<SSource>(SSource{source, {}, m_nextIndex++}));
}

void CCopyRegistry::AddTarget(CFile* target) {
  if (std::ranges::find(m_targets, target) == m_targets.end()) m_targets.push_back(target);
}

void CCopyRegistry::RemoveSource(const CFile* source) {
  std::erase_if(m_sources, [&](auto& entry) { return entry->file == source; });
}

void CCopyRegistry::RemoveTarget(const CFile* target) { std::erase(m_targets, target); }

void CCopyRegistry::Leave(CFile* owner) {
  // The lists are emptied before the other files are told, so calls back into this registry cannot
  // disturb the loops.
  for (auto& source : std::exchange(m_sources, {})) source->file->UnregisterTargetFile(owner);
  for (CFile* target : std::exchange(m_targets, {})) target->UnregisterSourceFile(owner);
}

}  // namespace PDF
