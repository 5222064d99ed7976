// The names of properties. Each is one URI, its namespace's text followed by its local name; the pool remembers both
// halves, and the prefix of each namespace.
#pragma once

#include <vector>

#include "meta/xml/uri.h"

namespace RDF {

using XML::CTextRef;
using XML::CUri;

// Only grows. Arguments are URIs of its own URI pool, or null, which gives null.
class CUriNamespacePool : public BSE::CObject {
public:
  static constexpr size_t LongestProperty = 255;

  explicit CUriNamespacePool(XML::CUriPool* uriPool = nullptr) : m_uriPool(uriPool ? uriPool : new XML::CUriPool) {}

  XML::CUriPool* GetUriPool() const { return m_uriPool; }
  CUri* GetUri(CTextRef text) { return m_uriPool->Intern(text); }
  CUri* Intern(CUri* uri) { return m_uriPool->Add(uri); }  // from whatever pool
  CUri* GetUriFromParts(CTextRef scheme, CTextRef authority, CTextRef path, CTextRef query, CTextRef fragment);
  CUri* Resolve(const CUri* base, CUri* reference) { return m_uriPool->Resolve(base, reference); }

  // Null when the name is too long, or has been made before from other halves.
  CUri* MakeProperty(CUri* ns, CTextRef name);
  // Null for a URI that MakeProperty has not made.
  CTextRef GetLocalName(const CUri* property) const;
  CUri* GetNamespace(const CUri* property) const;

  CTextRef GetPrefix(const CUri* ns) const;
  CTextRef SetPrefix(CUri* ns, CTextRef prefix);  // a prefix can be replaced, but not removed
  // In the order in which they first got one.
  const std::vector<CUri*>& GetPrefixedNamespaces() const { return m_prefixed; }
  int GetFirstPrefixPosition() const { return 0; }
  int GetNextPrefixPosition(int position) const { return position + 1; }
  int GetEndPrefixPosition() const { return static_cast<int>(m_prefixed.size()); }
  CUri* GetPrefixNamespaceAt(int position) const { return m_prefixed[position]; }

private:
  BSE::CObjectPtr<XML::CUriPool> m_uriPool;
  std::unordered_map<const CUri*, CUri*> m_namespaces;  // by property
  std::unordered_map<const CUri*, std::u16string> m_prefixes;
  std::vector<CUri*> m_prefixed;
};

}  // namespace RDF
