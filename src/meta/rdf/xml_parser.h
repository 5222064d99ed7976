// Reads RDF/XML into a graph.
//
// What it does not take (rdf:nodeID, the parse types Literal and Collection, what the standard has withdrawn, reserved
// names out of place) is reported to the XML node and costs only that node or property. An address that has properties
// where it is used (rdf:resource and further attributes) becomes the rdf:value of a blank node with these.
#pragma once

#include "bse/scoped_value.h"
#include "meta/rdf/graph.h"
#include "meta/xml/traverser.h"

namespace RDF {

class CXmlParser : private XML::CTraverser {
public:
  // With its bit a feature is reported as not implemented, without it as not allowed.
  enum EFeatures : unsigned { Identifiers = 1, NodeIdentifiers = 2, AllFeatures = 0xFFFFFFFF };

  // Without `reports` only what costs data is reported.
  explicit CXmlParser(bool reports = true) : m_reports(reports) {}

  // The element is rdf:RDF or a single node element. The graph uses the URI pool of its document and reports to that.
  // Names in `rdfNamespace`, if one is given, are taken for those of the RDF syntax.
  BSE::CObjectPtr<CGraph> Parse(XML::CElement* element, unsigned features, CUri* rdfNamespace = nullptr);
  bool HasLosses() const { return m_hasLosses; }  // a node or a property was left out

private:
  enum EState { RootState, NodeState, PropertyState };
  struct SPlace {
    EState state = RootState;
    CResource* subject = nullptr;
    unsigned itemCount = 0;
  };
  using CStateGuard = BSE::CScopedValue<SPlace>;

  using CTraverser::Visit;
  unsigned Visit(XML::CElement* element) override;
  unsigned Visit(XML::CAttr* attribute) override;

  void ParseRoot(XML::CElement* element);
  // As a reference, the element is a property element that stands for its object too.
  CResource* ParseNodeElement(XML::CElement* element, bool asReference = false);
  CResource* ParseProperties(XML::CElement* element, CResource* subject);
  CResource* ParseReference(XML::CElement* property);
  bool HasProperties(const XML::CElement* property) const;
  bool ReadIdentity(XML::CElement* element, bool asReference, CUri*& identity);
  CUri* ReadIdentifier(XML::CAttr* attribute, const std::u16string& name, bool asReference);
  bool AddType(XML::CElement* element, CResource* subject);
  void ParsePropertyElement(XML::CNSNode* property);
  CUri* ReadPredicate(XML::CNSNode* property);
  CNode* ReadObject(XML::CElement* property, const CUri* predicate);
  CNode* ReadSimpleObject(XML::CNSNode* property, const CUri* predicate);
  CNode* ParseLiteral(XML::CNSNode* property);

  bool IsSyntax(const XML::CNSNode* node) const;  // in the namespace of the syntax or in none
  XML::CAttr* FindSyntaxAttribute(const XML::CElement* element, CTextRef name) const;
  CUri* MakeName(const XML::CNSNode* node, CTextRef name);
  unsigned GetFeatureCode(unsigned bit) const;
  template <class... Properties>
  void Report(XML::CNode* node, unsigned code, Properties... properties);
  // Reports why nothing comes of the node.
  template <class... Properties>
  std::nullptr_t Drop(XML::CNode* node, unsigned code, Properties... properties);

  BSE::CObjectPtr<CGraph> m_graph;
  unsigned m_features = 0;
  CUri* m_rdfNamespace = nullptr;
  CUri* m_xmlNamespace = nullptr;
  CUri* m_type = nullptr;
  SPlace m_place;
  const bool m_reports;
  bool m_hasLosses = false;
};

}  // namespace RDF
