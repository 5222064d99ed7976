/*
 * Builds and searches the graph. Names are compared by address throughout, which works because
 * equal URIs from one pool are one object. A caller gets a resource from the graph, makes a
 * literal or a second resource, and joins them with AddProperty, which also notes what the
 * searches for namespaces and for root nodes need later.
 */
#include "meta/rdf/graph.h"

#include <algorithm>
#include <unordered_set>

#include "bse/text/digits.h"

namespace RDF {
namespace {

// Stands for a resource without holding it.
class CResourceRef final : public BSE::CObject, public IObjectNode {
public:
  explicit CResourceRef(CResource* resource) : m_resource(resource) {}
  CNode* GetNode() override { return m_resource; }

private:
  // A plain pointer: the resource holds this object, so a counted reference back would keep both
  // alive for ever.
  CResource* m_resource;
};

}  // namespace

IObjectNode* CResource::GetObjectNode() {
  // Made once and shared by all properties that have this resource as their object.
  if (!m_objectNode) m_objectNode = new CResourceRef(this);
  return m_objectNode;
}

CProperty* CResource::AddProperty(CUri* predicate, CNode* object) {
  const auto property = BSE::MakeObject<CProperty>(predicate, object);
  // The property is held only by the local pointer here, so a null predicate or object frees it
  // again and changes nothing in the resource.
  if (!property->IsValid()) return nullptr;
  if (auto* resource = dynamic_cast<CResource*>(object)) resource->m_isObject = true;
  CUri* ns = m_graph->GetNamespaceOf(predicate);
  // Skips only direct repeats, which keeps adding cheap: namespaces a, a, b, a are stored as a, b,
  // a, and GetNamespaces drops the rest.
  if (m_namespaces.empty() || m_namespaces.back() != ns) m_namespaces.push_back(ns);
  return m_properties.emplace_back(property);
}

BSE::CObjectPtr<CProperty> CResource::RemoveProperty(int index) {
  BSE::CObjectPtr<CProperty> property = GetPropertyAt(index);
  // The namespace list and the object's IsObject mark stay as they are, so a blank node that loses
  // its property does not become a root again.
  if (property) m_properties.erase(m_properties.begin() + index);
  return property;
}

CNode* CResource::GetObjectOf(const CUri* predicate) const {
  // A failed search gives the count, for which GetPropertyAt returns null, so no separate test is
  // needed.
  const CProperty* property = GetPropertyAt(FindProperty(predicate));
  return property ? property->GetObject() : nullptr;
}

int CResource::FindNextProperty(int index, const CUri* predicate) const {
  while (++index < GetPropertyCount())
    if (m_properties[index]->GetPredicate() == predicate) return index;
  return GetPropertyCount();
}

int CResource::FindNextPropertyInNamespace(int index, const CUri* ns) const {
  while (++index < GetPropertyCount())
    if (m_graph->GetNamespaceOf(m_properties[index]->GetPredicate()) == ns) return index;
  return GetPropertyCount();
}

std::vector<CUri*> CResource::GetNamespaces() const {
  std::vector<CUri*> namespaces;
  std::unordered_set<CUri*> seen;
  for (CUri* ns : m_namespaces)
    if (seen.insert(ns).second) namespaces.push_back(ns);
  return namespaces;
}

CGraph::CGraph(CUriNamespacePool* namespacePool, BSE::IErrorContext* parent) : CBasicErrorContext(parent) {
  SetNamespacePool(namespacePool);
}

void CGraph::SetNamespacePool(CUriNamespacePool* pool) {
  m_names = pool ? pool : new CUriNamespacePool;
  // Has to be fetched anew from each pool, since GetMembershipNumber compares it by address.
  m_rdfNamespace = InternNamespace(SyntaxNamespace);
}

std::optional<int64_t> CGraph::GetMembershipNumber(const CUri* predicate) const {
  if (GetNamespaceOf(predicate) != m_rdfNamespace) return std::nullopt;
  return ParseMembershipName(GetLocalName(predicate).GetView());
}

CResource* CGraph::GetResource(CUri* uri, bool create) {
  // Blank nodes have no key to be found by, so without `create` there is nothing to return.
  if (!uri) return create ? m_blankNodes.emplace_back(BSE::MakeObject<CResource>(nullptr, this)) : nullptr;
  CResource* resource = m_resources.Lookup(uri);
  return resource || !create ? resource : m_resources.SetAt(uri, new CResource(uri, this));
}

std::vector<CResource*> CGraph::GetRootBlankNodes() const {
  std::vector<CResource*> roots;
  for (CResource* node : m_blankNodes)
    if (!node->IsObject()) roots.push_back(node);
  return roots;
}

std::optional<int64_t> ParseMembershipName(std::u16string_view name) {
  // "_12" and "_12x" both give 12; "li" and "_x" give nothing.
  if (!XML::Take(name, u"_") || name.empty() || !BSE::IsDigit(name[0])) return std::nullopt;
  int64_t number = 0;
  for (char16_t digit : XML::TakeWhile(name, BSE::IsDigit))
    number = std::min(10 * number + (digit - '0'), int64_t(1) << 32);
  return number;
}

}  // namespace RDF
