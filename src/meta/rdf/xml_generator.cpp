/*
 * Turns a graph into an rdf:RDF element tree by visiting it. Generate sets up the state and starts
 * the visit. From then on m_parent is the element that takes what is visited next; it is set anew
 * before a resource, property or object is visited and is not restored afterwards. Resources
 * become node elements, their properties child elements or attributes, and an object that is a
 * resource leads back into the same path. Namespace scopes are locals that nest like the elements
 * and share the declarations and prefixes in force through the generator.
 */
#include "meta/rdf/xml_generator.h"

#include "bse/limits.h"
#include "bse/scoped_value.h"

namespace RDF {

// Declares namespaces on one element; they are in force while it lives.
class CXmlGenerator::CNamespaceScope {
public:
  CNamespaceScope(CXmlGenerator& generator, XML::CElement* element, bool isShared = false)
      : m_generator(generator), m_element(element), m_outerShared(generator.m_sharedScope) {
    // The innermost shared scope counts: with NamespacesOnRoot and NamespacesOnDescriptions both
    // set, new property namespaces go to the top-level node and not to the root.
    if (isShared) generator.m_sharedScope = this;
  }
  // Scopes have to end in the reverse order of their start, as locals do. The prefix is read from
  // the declaration and not from the graph, because GetNamespaceDecl may have changed it.
  ~CNamespaceScope() {
    m_generator.m_sharedScope = m_outerShared;
    for (const CUri* ns : m_namespaces)
      m_generator.m_prefixes.erase(m_generator.m_declared.extract(ns).mapped()->GetPrefix().ToString());
  }

  XML::CElement* GetElement() const { return m_element; }
  CNamespaceScope& ForProperties() { return m_generator.m_sharedScope ? *m_generator.m_sharedScope : *this; }

  // A prefix that is in force further out is avoided too: declaring it again would change the names that use it.
  XML::CNamespaceDecl* GetNamespaceDecl(CUri* ns) {
    if (!XML::GetText(ns)) return nullptr;
    if (const auto found = m_generator.m_declared.find(ns); found != m_generator.m_declared.end()) return found->second;
    const std::u16string wanted = m_generator.m_graph->GetPrefix(ns).ToString();
    std::u16string prefix = wanted;
    // If "a" is taken, "a_0" is tried, then "a_1". A shared scope can declare late, while elements
    // further in are open. Their prefixes are in the set too, so none of them hides the new one.
    while (prefix == u"xml" || !m_generator.m_prefixes.insert(prefix).second)
      prefix = wanted + u'_' + XML::ToDecimal(m_counters[wanted]++);
    XML::CNamespaceDecl* declaration = m_element->DeclareNamespace(m_generator.m_document->GetUriPool()->Add(ns),
                                                                   prefix.empty() ? nullptr : CTextRef(prefix));
    if (!declaration) BSE::ThrowOutOfMemory();
    m_generator.m_declared[ns] = declaration;
    m_namespaces.push_back(ns);
    return declaration;
  }

private:
  CXmlGenerator& m_generator;
  XML::CElement* const m_element;
  CNamespaceScope* const m_outerShared;
  std::vector<const CUri*> m_namespaces;
  std::unordered_map<std::u16string, int> m_counters;
};

BSE::CObjectPtr<XML::CElement> CXmlGenerator::Generate(CGraph* graph, XML::CDocument* document, unsigned options) {
  if (!graph || !document || !document->IsValid()) return nullptr;
  m_graph = graph;
  m_document = document;
  m_options = options;
  m_hasRing = false;
  graph->Accept(*this);
  BSE::CObjectPtr<XML::CElement> root = std::move(m_root);
  return m_hasRing ? nullptr : root;
}

void CXmlGenerator::Visit(CGraph* graph) {
  m_root = m_document->CreateElement(u"RDF");
  if (!m_root) BSE::ThrowOutOfMemory();
  CNamespaceScope scope(*this, m_root, m_options & NamespacesOnRoot);
  m_rdfDecl = m_root->SetNamespace(scope.GetNamespaceDecl(graph->GetRdfNamespace()));
  for (auto [uri, resource] : graph->GetResources()) {
    // The resource before has left m_parent further down, and only m_root as parent marks a
    // resource as top-level.
    m_parent = m_root;
    resource->Accept(*this);
  }
}

void CXmlGenerator::Visit(CResource* resource) {
  if (m_parent != m_root || !(m_options & DescriptionPerNamespace))
    return WriteResource(resource, resource->GetProperties(), FindElementType(resource));
  // Only a top-level resource is split, into one node for each namespace it lists. The groups are
  // found by the pointer of the namespace, so properties of a namespace that GetNamespaces leaves
  // out would not be written.
  std::unordered_map<const CUri*, CResource::CProperties> byNamespace;
  for (CProperty* property : resource->GetProperties())
    byNamespace[m_graph->GetNamespaceOf(property->GetPredicate())].push_back(property);
  for (const CUri* ns : resource->GetNamespaces()) {
    m_parent = m_root;
    WriteResource(resource, byNamespace[ns], nullptr);
  }
}

const CResource* CXmlGenerator::FindElementType(const CResource* resource) const {
  if (!(m_options & TypedNodes) || (m_options & ParseTypeResource && m_options & PreferParseType)) return nullptr;
  const auto* type = dynamic_cast<const CResource*>(resource->GetObjectOf(m_graph->MakeRdfUri(u"type")));
  return type && m_graph->GetNamespaceOf(type->GetUri()) ? type : nullptr;
}

void CXmlGenerator::WriteResource(CResource* resource, CPropertySpan properties, const CResource* type) {
  const bool isTopLevel = m_parent == m_root;
  XML::CElement* element = OpenNode(resource, type);
  if (!element) return;
  // Fails when the resource is already being written further out, as for a blank node A that leads
  // to B and back to A. OpenNode comes first, so a mere reference to a named resource has returned
  // by now and does not count as a ring.
  const BSE::CNesting entered(resource->visitDepth, 1);
  if (!entered) {
    m_hasRing = true;
    return;
  }
  // With parseType the element is the property element, which has a scope from Visit(CProperty)
  // already. Both may declare on it, since they share the namespaces and prefixes in force.
  CNamespaceScope scope(*this, element, isTopLevel && m_options & NamespacesOnDescriptions);
  if (type) element->SetNamespace(scope.GetNamespaceDecl(m_graph->GetNamespaceOf(type->GetUri())));
  WriteProperties(properties, scope, type);
}

// The element that takes the properties; null when they are written elsewhere.
XML::CElement* CXmlGenerator::OpenNode(const CResource* resource, const CResource* type) {
  const CTextRef name = XML::GetText(resource->GetUri());
  const bool isTopLevel = m_parent == m_root;
  if (m_options & ResourceAttributes && !isTopLevel && name) {
    m_parent->SetAttributeNS(m_rdfDecl, u"resource", name);
    return nullptr;
  }
  if (!type && m_options & ParseTypeResource && !isTopLevel) {
    m_parent->SetAttributeNS(m_rdfDecl, u"parseType", u"Resource");
    return m_parent;
  }
  XML::CElement* element =
      m_parent->CreateChildElement(m_rdfDecl, type ? m_graph->GetLocalName(type->GetUri()) : u"Description");
  if (!element) BSE::ThrowOutOfMemory();
  if (name) element->SetAttributeNS(m_rdfDecl, u"about", name);
  // A nested node with a name but no type ends as a bare rdf:about; its properties are not
  // repeated here.
  return name && !type && !isTopLevel ? nullptr : element;
}

// The predicates that occur once, with a plain literal in the language of the first such.
std::unordered_set<const CUri*> CXmlGenerator::ChooseAttributes(CPropertySpan properties, XML::CElement* element) {
  std::unordered_set<const CUri*> chosen, seen;
  std::optional<std::u16string> language;
  for (const CProperty* property : properties) {
    const CUri* predicate = property->GetPredicate();
    const auto* literal = dynamic_cast<const CPlainLiteral*>(property->GetObject());
    if (!seen.insert(predicate).second) {
      // The language stays fixed even if its literal drops out here. With title (en), author (de)
      // and title again, author is refused for its language and title for its repetition, so
      // nothing is chosen.
      chosen.erase(predicate);
    } else if (literal && !m_graph->GetMembershipNumber(predicate) &&
               m_graph->GetPrefix(m_graph->GetNamespaceOf(predicate))) {  // attributes have no default namespace
      if (!language) language = literal->GetLang().GetView();
      if (*language == literal->GetLang().GetView()) chosen.insert(predicate);
    }
  }
  // The attributes share the one language of their element. A choice that is not empty implies
  // that the language has been set.
  if (!chosen.empty() && *language != element->GetLang().GetView()) element->SetLang(*language);
  return chosen;
}

void CXmlGenerator::WriteProperties(CPropertySpan properties, CNamespaceScope& scope, const CResource* excluded) {
  XML::CElement* element = scope.GetElement();
  std::unordered_set<const CUri*> attributes;
  if (m_options & PropertyAttributes) attributes = ChooseAttributes(properties, element);
  // Each node counts its list items from 1, and the count of the node around it comes back on
  // return.
  const BSE::CScopedValue ownList(m_nextListIndex, 1);
  for (CProperty* property : properties) {
    const CUri* predicate = property->GetPredicate();
    m_parent = element;
    // The cast below relies on ChooseAttributes, which takes only predicates that occur once and
    // have a plain literal.
    if (attributes.contains(predicate))
      element->SetAttributeNS(scope.ForProperties().GetNamespaceDecl(m_graph->GetNamespaceOf(predicate)),
                              m_graph->GetLocalName(predicate),
                              static_cast<CLiteral*>(property->GetObject())->GetText());
    else if (property->GetObject() != excluded && !m_hasRing)
      property->Accept(*this);
  }
}

void CXmlGenerator::Visit(CProperty* property) {
  const CUri* predicate = property->GetPredicate();
  // Items numbered 1, 2, 4, 3 become li, li, _4, li: the count stands at 3 when 4 comes, so that
  // keeps its number. CXmlParser counts only the li elements and so gets the same numbers back.
  const bool isNextItem = m_graph->GetMembershipNumber(predicate) == m_nextListIndex;
  m_nextListIndex += isNextItem;
  XML::CElement* element = m_parent->CreateChildElement(nullptr, isNextItem ? u"li" : m_graph->GetLocalName(predicate));
  if (!element) return;
  CNamespaceScope scope(*this, element);
  // The namespace is set only now because its declaration may have to go on this very element,
  // which must exist first.
  element->SetNamespace(scope.ForProperties().GetNamespaceDecl(m_graph->GetNamespaceOf(predicate)));
  m_parent = element;
  property->GetObject()->Accept(*this);
}

void CXmlGenerator::WriteText(const CLiteral* literal) {
  if (!literal->GetText().IsEmpty()) m_parent->AppendChild(m_document->CreateTextNode(literal->GetText()));
}

void CXmlGenerator::Visit(CPlainLiteral* literal) {
  WriteText(literal);
  if (literal->GetLang().GetView() != m_parent->GetLang().GetView()) m_parent->SetLang(literal->GetLang());
}

void CXmlGenerator::Visit(CTypedLiteral* literal) {
  WriteText(literal);
  m_parent->SetAttributeNS(m_rdfDecl, u"datatype", XML::GetText(literal->GetDatatype()));
}

}  // namespace RDF
