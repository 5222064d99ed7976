// Which resources of a source document have been copied, and which are being copied just now.
#pragma once

#include <unordered_map>
#include <vector>

#include "doc/resource_container.h"

namespace DOC {

class CResourceMap {
public:
  explicit CResourceMap(IResourceContainer* keySource = nullptr) : m_keySource(keySource) {}

  // The source document, which says what may be shared. Setting one forgets all copies.
  void SetKeySource(IResourceContainer* keySource);
  IResourceContainer* GetKeySource() const { return m_keySource; }

  // Does nothing for a resource that has no key.
  void Add(IResource* resource, IResource* copy);
  // Null when there is no copy.
  IResource* Find(IResource* resource) const;
  BSE::CObjectPtr<IResource> Lookup(IResource* resource) const { return Find(resource); }

  // Lives while a resource is being copied. False: it is a part of itself, or lies too deep within others.
  class CInProgress {
  public:
    CInProgress(CResourceMap& map, IResource* resource);
    ~CInProgress();
    CInProgress(const CInProgress&) = delete;
    CInProgress& operator=(const CInProgress&) = delete;
    explicit operator bool() const { return m_isEntered; }

  private:
    CResourceMap& m_map;
    bool m_isEntered;
  };

private:
  struct SEntry {
    BSE::CObjectPtr<IResource> resource;  // held, so that no other one gets its address
    BSE::CObjectPtr<IResource> copy;
  };

  BSE::CObjectPtr<IResourceContainer> m_keySource;  // outlives the entries
  std::unordered_map<IResource*, SEntry> m_entries;
  std::vector<IResource*> m_inProgress;
};

}  // namespace DOC
