// Writes a graph as RDF/XML. Blank nodes are written only where they are the object of a property.
#pragma once

#include <unordered_set>

#include "meta/rdf/graph.h"
#include "meta/xml/document.h"

namespace RDF {

class CXmlGenerator : private IVisitor {
public:
  enum EOptions : unsigned {
    ResourceAttributes = 0x01,  // rdf:resource for an object that has a name
    PropertyAttributes = 0x02,  // for plain literals of one language
    ParseTypeResource = 0x04,   // in place of a nested rdf:Description
    TypedNodes = 0x08,
    PreferParseType = 0x10,  // with ParseTypeResource: no typed nodes
    NamespacesOnRoot = 0x20,
    NamespacesOnDescriptions = 0x40,
    DescriptionPerNamespace = 0x80
  };

  // The element rdf:RDF, without a parent yet. Null without a graph or a valid document, and for a graph that leads
  // into itself without end.
  BSE::CObjectPtr<XML::CElement> Generate(CGraph* graph, XML::CDocument* document, unsigned options);

private:
  class CNamespaceScope;
  using CPropertySpan = std::span<const BSE::CObjectPtr<CProperty>>;

  void Visit(CGraph* graph) override;
  void Visit(CPlainLiteral* literal) override;
  void Visit(CTypedLiteral* literal) override;
  void Visit(CProperty* property) override;
  void Visit(CResource* resource) override;

  void WriteResource(CResource* resource, CPropertySpan properties, const CResource* type);
  XML::CElement* OpenNode(const CResource* resource, const CResource* type);
  const CResource* FindElementType(const CResource* resource) const;
  void WriteProperties(CPropertySpan properties, CNamespaceScope& scope, const CResource* excluded);
  std::unordered_set<const CUri*> ChooseAttributes(CPropertySpan properties, XML::CElement* element);
  void WriteText(const CLiteral* literal);

  unsigned m_options = 0;
  CGraph* m_graph = nullptr;
  XML::CDocument* m_document = nullptr;
  BSE::CObjectPtr<XML::CElement> m_root;
  XML::CElement* m_parent = nullptr;  // takes what is visited
  int64_t m_nextListIndex = 1;
  bool m_hasRing = false;
  XML::CNamespaceDecl* m_rdfDecl = nullptr;
  std::unordered_map<const CUri*, XML::CNamespaceDecl*> m_declared;  // in force at the parent
  std::unordered_set<std::u16string> m_prefixes;                     // of those
  CNamespaceScope* m_sharedScope = nullptr;                          // takes the declarations of all properties
};

}  // namespace RDF
