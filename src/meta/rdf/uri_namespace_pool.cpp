/*
 * Joins a namespace and a local name into one URI and remembers where the two meet, so that a
 * property can be taken apart again without guessing. MakeProperty fills the table that
 * GetLocalName and GetNamespace read.
 */
#include "meta/rdf/uri_namespace_pool.h"

namespace RDF {

CUri* CUriNamespacePool::GetUriFromParts(CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query,
                                         CTextRef fragment) {
  return Intern(BSE::MakeObject<CUri>(scheme, authority, path, query, fragment));
}

CUri* CUriNamespacePool::MakeProperty(CUri* ns, CTextRef name) {
  if ((ns ? ns->GetLength() : 0) + name.GetView().size() > LongestProperty) return nullptr;
  CUri* property = GetUri(XML::GetText(ns).ToString().append(name.GetView()));
  // The first split of a URI stays. After "u:a/" with "bc", asking for "u:a/b" with "c" gives the
  // same URI but another namespace, hence null.
  return m_namespaces.try_emplace(property, ns).first->second == ns ? property : nullptr;
}

CTextRef CUriNamespacePool::GetLocalName(const CUri* property) const {
  const auto found = m_namespaces.find(property);
  if (found == m_namespaces.end()) return nullptr;
  // Steps over the namespace within the property's own text; a property made without a namespace
  // is all local name.
  return property->GetText() + (found->second ? found->second->GetLength() : 0);
}

CUri* CUriNamespacePool::GetNamespace(const CUri* property) const {
  const auto found = m_namespaces.find(property);
  return found != m_namespaces.end() ? found->second : nullptr;
}

CTextRef CUriNamespacePool::GetPrefix(const CUri* ns) const {
  const auto found = m_prefixes.find(ns);
  return found != m_prefixes.end() ? CTextRef(found->second) : nullptr;
}

CTextRef CUriNamespacePool::SetPrefix(CUri* ns, CTextRef prefix) {
  if (!ns || !prefix) return nullptr;
  const auto [entry, isNew] = m_prefixes.try_emplace(ns);
  // Only a first prefix adds to the list, so replacing one keeps the namespace's place and never
  // lists it twice.
  if (isNew) m_prefixed.push_back(ns);
  return entry->second = prefix.GetView();
}

}  // namespace RDF
