// Turns XMP values into an RDF graph, and that into the element x:xmpmeta.
#pragma once

#include "meta/rdf/graph.h"
#include "meta/xml/document.h"
#include "meta/xmp/meta.h"

namespace XMP {

constexpr const char16_t* GetRdfTypeName(EArrayKind kind) {
  return kind == SeqKind ? u"Seq" : kind == BagKind ? u"Bag" : u"Alt";
}

class CRdfGenerator : private CArrayVisitor {
public:
  // The graph shares the root's pool of names.
  BSE::CObjectPtr<RDF::CGraph> Generate(CMeta* meta);
  // The element x:xmpmeta, which has no parent yet; null on failure. The options are those of RDF::CXmlGenerator.
  static BSE::CObjectPtr<XML::CElement> GenerateElement(CMeta* meta, XML::CDocument* document, unsigned options);

private:
  using CArrayVisitor::Visit;
  void Visit(CMeta* meta) override;
  void Visit(CStructure* structure) override;
  void Visit(CLiteral* literal) override;
  void VisitArray(CArray* array) override;

  void Add(RDF::CResource* resource, CUri* predicate, CNode* value);
  void AddItems(const CArray* array, RDF::CResource* resource);
  void AddQualifiers(const CNode* node);
  void AddFields(RDF::CResource* resource, const std::vector<SField>& fields);

  BSE::CObjectPtr<RDF::CGraph> m_graph;
  BSE::CObjectPtr<RDF::CNode> m_node;  // of the last visit
};

}  // namespace XMP
