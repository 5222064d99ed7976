/*
 * Walks a tree of XMP values as a visitor and rebuilds it as an RDF graph, which GenerateElement
 * then writes into an x:xmpmeta element. Each visit leaves the RDF node for its value in m_node,
 * where Add picks it up as the object of a property. Nested visits overwrite m_node, so AddFields
 * and AddItems set it back to their own resource when they are done.
 */
#include "meta/xmp/rdf_generator.h"

#include "bse/maker.h"
#include "bse/version.h"
#include "meta/rdf/xml_generator.h"

namespace XMP {

BSE::CObjectPtr<RDF::CGraph> CRdfGenerator::Generate(CMeta* meta) {
  m_graph = new RDF::CGraph(meta->GetNamespacePool(), nullptr);
  Visit(meta);
  m_node = nullptr;
  return std::move(m_graph);
}

BSE::CObjectPtr<XML::CElement> CRdfGenerator::GenerateElement(CMeta* meta, XML::CDocument* document, unsigned options) {
  const auto graph = CRdfGenerator().Generate(meta);
  // The graph may have a prefix for this namespace already, which then stays.
  if (!graph->GetPrefix(graph->GetRdfNamespace())) graph->SetPrefix(graph->GetRdfNamespace(), u"rdf");
  const BSE::CObjectPtr<XML::CElement> element =
      document->CreateElementNS(document->InternUri(MetaNamespace.uri), MetaNamespace.prefix, u"xmpmeta");
  if (!element) return nullptr;
  const std::string toolkit =
      "Oakhollow(TM) XMP Library " VORLUX_VERSION_TEXT " (" + std::string(PDF::MakerAddress) + ')';
  element->SetAttributeNS(element->GetNamespaceDecl(), "xmptk", toolkit.c_str());
  return element->AppendChild(RDF::CXmlGenerator().Generate(graph, document, options)) ? element : nullptr;
}

void CRdfGenerator::Add(RDF::CResource* resource, CUri* predicate, CNode* value) {
  value->Accept(*this);
  resource->AddProperty(predicate, m_node);
}

void CRdfGenerator::AddItems(const CArray* array, RDF::CResource* resource) {
  // Null items use up no number: a, null, b becomes rdf:_1 a and rdf:_2 b, so gaps close when an
  // array is written.
  int64_t number = 0;
  for (CNode* item : array->GetItems())
    if (item) Add(resource, m_graph->MakeMembershipUri(++number), item);
  m_node = resource;
}

void CRdfGenerator::AddFields(RDF::CResource* resource, const std::vector<SField>& fields) {
  for (const SField& field : fields) Add(resource, field.key, field.value);
  m_node = resource;
}

void CRdfGenerator::Visit(CMeta* meta) { AddFields(m_graph->GetResource(meta->GetAbout(), true), meta->GetFields()); }
void CRdfGenerator::Visit(CStructure* structure) {
  AddFields(m_graph->GetResource(nullptr, true), structure->GetFields());
  AddQualifiers(structure);
}

void CRdfGenerator::VisitArray(CArray* array) {
  RDF::CResource* resource = m_graph->GetResource(nullptr, true);
  // The kind of the array survives only as this type; CRdfParser chooses the array kind by it.
  resource->AddProperty(m_graph->MakeRdfUri(u"type"),
                        m_graph->GetResource(m_graph->MakeRdfUri(GetRdfTypeName(array->GetKind())), true));
  AddItems(array, resource);
  AddQualifiers(array);
}

void CRdfGenerator::Visit(CLiteral* literal) {
  // A reference becomes a resource without properties, the form that CRdfParser reads back as a
  // reference.
  if (literal->IsReference())
    m_node = m_graph->GetResource(literal->GetValueAsUri(), true);
  else
    m_node = m_graph->CreatePlainLiteral(literal->GetValue(), literal->GetLanguage());
  AddQualifiers(literal);
}

// A node that has qualifiers becomes the rdf:value beside them.
void CRdfGenerator::AddQualifiers(const CNode* node) {
  if (!node->HasQualifiers()) return;
  RDF::CResource* resource = m_graph->GetResource(nullptr, true);
  // m_node still holds the value itself here and has to be attached before AddFields overwrites
  // it. A literal "a" with a qualifier q becomes a resource with rdf:value "a" and q.
  resource->AddProperty(m_graph->MakeRdfUri(u"value"), m_node);
  AddFields(resource, node->GetQualifiers());
}

}  // namespace XMP
