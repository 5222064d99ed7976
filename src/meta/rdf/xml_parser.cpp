/*
 * Reads RDF/XML by walking the elements, where nodes and properties alternate. m_place holds what
 * the next element is taken for and the subject that properties go to; guards set it on the way
 * down and restore it on the way up. Parse starts the traversal, which comes back through Visit. A
 * node element yields a subject, its attributes and children are then traversed as properties, and
 * the object of a property may be a node again. Whatever cannot be taken ends in Drop, which
 * records the loss and lets the rest go on.
 */
#include "meta/rdf/xml_parser.h"

#include <algorithm>

#include "meta/rdf/error_codes.h"

namespace RDF {
namespace {

bool IsOneOf(std::u16string_view name, std::initializer_list<std::u16string_view> names) {
  return std::ranges::find(names, name) != names.end();
}

bool IsSyntaxAttribute(std::u16string_view name) {
  return IsOneOf(name, {u"about", u"aboutEach", u"aboutEachPrefix", u"ID", u"parseType", u"resource", u"nodeID"});
}

// Names that are refused both for typed nodes and for properties. Description and li are missing
// because each is right in one of the two roles; the callers test for them.
bool IsReservedName(std::u16string_view name) { return IsSyntaxAttribute(name) || IsOneOf(name, {u"RDF", u"bagID"}); }

// A name that is not listed here is only reported and still becomes a type. The same holds for
// properties and IsKnownProperty.
bool IsKnownType(std::u16string_view name) {
  return IsOneOf(name, {u"Seq", u"Bag", u"Alt", u"Statement", u"Property", u"XMLLiteral", u"List"});
}

bool IsKnownProperty(std::u16string_view name) {
  return IsOneOf(name, {u"li", u"type", u"value", u"subject", u"predicate", u"object", u"first", u"rest"}) ||
         ParseMembershipName(name);
}

}  // namespace

BSE::CObjectPtr<CGraph> CXmlParser::Parse(XML::CElement* element, unsigned features, CUri* rdfNamespace) {
  XML::CDocument* document = element ? element->GetOwnerDocument() : nullptr;
  if (!document) return nullptr;
  m_graph = new CGraph(document->GetUriPool(), document);
  m_features = features;
  // The namespace that the document uses for the syntax. It may differ from the graph's own, to
  // which MakeName maps it.
  m_rdfNamespace = rdfNamespace ? rdfNamespace : m_graph->GetRdfNamespace();
  m_xmlNamespace = m_graph->InternNamespace(u"http://www.w3.org/XML/1998/namespace");
  // Needed before the traversal, since predicates are compared with it by pointer.
  m_type = m_graph->MakeRdfUri(u"type");
  m_hasLosses = false;
  Traverse(element);
  return std::move(m_graph);
}

template <class... Properties>
void CXmlParser::Report(XML::CNode* node, unsigned code, Properties... properties) {
  if (m_reports) node->Report(new BSE::CError(code, properties...));
}

template <class... Properties>
std::nullptr_t CXmlParser::Drop(XML::CNode* node, unsigned code, Properties... properties) {
  // Unlike Report, this speaks up even when reports are turned off. The null it returns fits any
  // pointer type, so callers can return it as their own result.
  m_hasLosses = true;
  node->Report(new BSE::CError(code, properties...));
  return nullptr;
}

unsigned CXmlParser::GetFeatureCode(unsigned bit) const {
  return m_features & bit ? Code::NotImplemented : Code::NotAllowed;
}

bool CXmlParser::IsSyntax(const XML::CNSNode* node) const {
  return node->IsInNamespace(m_rdfNamespace) || node->IsInNamespace(nullptr);
}

XML::CAttr* CXmlParser::FindSyntaxAttribute(const XML::CElement* element, CTextRef name) const {
  // The qualified attribute wins when the same name is also there without a namespace.
  XML::CAttr* attribute = element->GetAttributeNodeNS(m_rdfNamespace, name);
  return attribute ? attribute : element->GetAttributeNodeNS(nullptr, name);
}

CUri* CXmlParser::MakeName(const XML::CNSNode* node, CTextRef name) {
  CUri* ns = node->IsInNamespace(m_rdfNamespace) ? m_graph->GetRdfNamespace() : node->GetNamespaceUri();
  // The prefix is kept in the graph, where CXmlGenerator asks for it when it declares the
  // namespace.
  m_graph->SetPrefix(ns, node->GetPrefix());
  CUri* uri = m_graph->MakeUri(ns, name);
  // A name that makes no URI counts as a loss without a report of its own.
  m_hasLosses |= !uri;
  return uri;
}

unsigned CXmlParser::Visit(XML::CElement* element) {
  if (m_place.state == RootState)
    ParseRoot(element);
  else if (m_place.state == NodeState)
    ParseNodeElement(element);
  else
    ParsePropertyElement(element);
  return 0;
}

unsigned CXmlParser::Visit(XML::CAttr* attribute) {
  // rdf:about and xml:lang are no properties, while rdf:type and dc:title are. An unknown name
  // without a namespace passes here too, so that ReadPredicate can report it.
  const bool isProperty = IsSyntax(attribute) ? !IsSyntaxAttribute(attribute->GetName().GetView())
                                              : !attribute->GetPrefix().GetView().starts_with(u"xml");
  if (m_place.state == PropertyState && isProperty) ParsePropertyElement(attribute);
  return 0;
}

void CXmlParser::ParseRoot(XML::CElement* element) {
  // Below rdf:RDF the children are nodes; otherwise the element itself is the only node. Either
  // way the next level is read in NodeState.
  const CStateGuard guard(m_place, {NodeState});
  if (element->Is(m_rdfNamespace, u"RDF"))
    VisitChildren(element);
  else
    ParseNodeElement(element);
}

CResource* CXmlParser::ParseNodeElement(XML::CElement* element, bool asReference) {
  CUri* identity = nullptr;
  if (!ReadIdentity(element, asReference, identity)) return nullptr;
  // A structure has no name in XMP. Under one, its fields would count as properties of another document.
  const bool isStructure = !asReference && m_place.state == PropertyState && HasProperties(element);
  if (isStructure && !XML::GetText(identity).IsEmpty())
    Drop(element, Code::NotImplemented, "feature", "rdf:about within a property");
  if (isStructure) identity = nullptr;
  CResource* subject = m_graph->GetResource(identity, true);
  if (!asReference && !AddType(element, subject)) return nullptr;
  return ParseProperties(element, subject);
}

CResource* CXmlParser::ParseProperties(XML::CElement* element, CResource* subject) {
  // The new place starts with an item count of 0. If the second rdf:li of a list holds a list
  // itself, the inner items start at _1, and the outer list then goes on with _3.
  const CStateGuard guard(m_place, {PropertyState, subject});
  for (XML::CAttr* attribute = element->GetFirstAttribute(); attribute; attribute = attribute->GetNextAttribute())
    Traverse(attribute);
  for (XML::CElement* child = element->GetFirstChildElement(); child; child = child->GetNextElementSibling())
    Traverse(child);
  return subject;
}

// In XMP, what stands beside an address says something of this place, and not of all that the address names.
CResource* CXmlParser::ParseReference(XML::CElement* property) {
  if (!HasProperties(property)) return ParseNodeElement(property, true);
  CUri* identity = nullptr;
  if (!ReadIdentity(property, true, identity)) return nullptr;
  // For example, rdf:resource="u" beside ex:note="n" gives a blank node with rdf:value u and
  // ex:note n.
  CResource* qualified = m_graph->GetResource(nullptr, true);
  qualified->AddProperty(m_graph->MakeRdfUri(u"value"), m_graph->GetResource(identity, true));
  return ParseProperties(property, qualified);
}

bool CXmlParser::HasProperties(const XML::CElement* property) const {
  // Attributes such as rdf:about or xml:lang do not count, so an element with only these still
  // passes for a plain reference or a plain value.
  const CUri* const syntax[] = {m_rdfNamespace, m_xmlNamespace};
  return property->GetFirstChildElement() || property->HasAttributeOutside(syntax);
}

// False when the element is to be dropped.
bool CXmlParser::ReadIdentity(XML::CElement* element, bool asReference, CUri*& identity) {
  for (XML::CAttr* attribute = element->GetFirstAttribute(); attribute; attribute = attribute->GetNextAttribute()) {
    if (!IsSyntax(attribute)) continue;
    const std::u16string name = attribute->GetName().ToString();
    if (name == u"nodeID") {
      Drop(attribute, GetFeatureCode(NodeIdentifiers), "feature", "rdf:nodeID");
      return false;
    }
    if (name == u"bagID" || (!asReference && IsOneOf(name, {u"aboutEach", u"aboutEachPrefix"}))) {
      Drop(attribute, Code::RemovedFeature, "feature", CTextRef(u"rdf:" + name));
      return false;
    }
    CUri* reference = ReadIdentifier(attribute, name, asReference);
    // Property attributes come through this loop as well; they yield no reference and are passed
    // over.
    if (!reference) continue;
    if (attribute->IsInNamespace(nullptr))
      Report(attribute, Code::UnqualifiedAttribute, "attr1", CTextRef(name), "attr2", CTextRef(name));
    // An element may be named once. With both rdf:about and rdf:ID it is dropped; with neither,
    // the identity stays null and the node is blank.
    if (identity) {
      Drop(element, Code::SecondIdentifier);
      return false;
    }
    identity = m_graph->GetNamespacePool()->Resolve(element->GetBaseUri(), reference);
  }
  return true;
}

CUri* CXmlParser::ReadIdentifier(XML::CAttr* attribute, const std::u16string& name, bool asReference) {
  if (asReference) return name == u"resource" ? attribute->GetTextAsUri() : nullptr;
  // An ID "x" becomes the reference "#x", which ReadIdentity completes with the base URI. It is
  // reported whatever the features are, but still used.
  if (name == u"ID") {
    Report(attribute, GetFeatureCode(Identifiers), "feature", "rdf:ID");
    return m_graph->GetNamespacePool()->GetUriFromParts(nullptr, nullptr, u"", nullptr, attribute->GetTextContent());
  }
  if (name != u"about") return nullptr;
  if (!(m_features & Identifiers) && attribute->GetTextContent().GetView().starts_with(u'#'))
    Report(attribute, Code::NotAllowed, "feature", "fragment-only URI-reference(rdf:about='#...')");
  return attribute->GetTextAsUri();
}

bool CXmlParser::AddType(XML::CElement* element, CResource* subject) {
  const std::u16string name = element->GetName().ToString();
  if (element->IsInNamespace(m_rdfNamespace)) {
    if (name == u"Description") return true;
    // rdf:li is a property only, so it cannot name a node.
    if (IsReservedName(name) || name == u"li") {
      Drop(element, Code::ReservedName, "n1", CTextRef(name), "n2", "typed node element name");
      return false;
    }
    if (!IsKnownType(name)) Report(element, Code::UnknownName, "name", CTextRef(name));
  }
  subject->AddProperty(m_type, m_graph->GetResource(MakeName(element, name), true));
  return true;
}

void CXmlParser::ParsePropertyElement(XML::CNSNode* property) {
  // Read before the object, so an rdf:li uses up its number even when its value is dropped: the
  // items around a dropped second one are _1 and _3.
  CUri* predicate = ReadPredicate(property);
  if (!predicate) return;
  auto* element = dynamic_cast<XML::CElement*>(property);
  CNode* object = element ? ReadObject(element, predicate) : ReadSimpleObject(property, predicate);
  // The object is null if its value was dropped, and the call is made even then. By now the guards
  // of nested nodes have restored the subject.
  m_place.subject->AddProperty(predicate, object);
}

CUri* CXmlParser::ReadPredicate(XML::CNSNode* property) {
  std::u16string name = property->GetName().ToString();
  if (property->IsInNamespace(nullptr)) {
    // The one property that is accepted without a namespace.
    if (name == u"type") return m_type;
    return Drop(property, Code::PropertyWithoutNamespace, "property", CTextRef(name));
  }
  if (property->IsInNamespace(m_rdfNamespace)) {
    if (IsReservedName(name) || name == u"Description")
      return Drop(property, Code::ReservedName, "n1", CTextRef(name), "n2", "property name");
    if (!IsKnownProperty(name)) Report(property, Code::UnknownName, "name", CTextRef(name));
    if (name == u"li") {
      if (property->GetNodeType() == XML::CNode::AttributeNode) Report(property, Code::ItemAsAttribute);
      // The number goes up before use, so the first item is _1.
      name = u'_' + XML::ToDecimal(++m_place.itemCount);
    }
  }
  return MakeName(property, name);
}

CNode* CXmlParser::ReadObject(XML::CElement* property, const CUri* predicate) {
  // These two are reported, yet the property is still read.
  if (property->GetAttributeNodeNS(m_rdfNamespace, u"ID")) Report(property, Code::NotImplemented, "feature", "rdf:ID");
  if (property->GetAttributeNodeNS(m_rdfNamespace, u"bagID"))
    Report(property, Code::RemovedFeature, "feature", "rdf:bagID");

  // The order of the tests decides when several apply: parseType comes before rdf:resource, and
  // that before any child element.
  if (const XML::CAttr* attribute = FindSyntaxAttribute(property, u"parseType")) {
    const std::u16string type = attribute->GetTextContent().ToString();
    if (type == u"Resource") return ParseNodeElement(property, true);
    if (IsOneOf(type, {u"Literal", u"Collection"}))
      return Drop(property, Code::NotImplemented, "feature", CTextRef(u"parseType='" + type + u'\''));
    return Drop(property, Code::UnknownParseType, "type", CTextRef(type));
  }
  if (FindSyntaxAttribute(property, u"resource")) return ParseReference(property);
  if (FindSyntaxAttribute(property, u"nodeID")) return Drop(property, Code::NotImplemented, "feature", "rdf:nodeID");
  if (XML::CElement* child = property->GetFirstChildElement()) return ParseNodeElement(child);
  // Child elements are dealt with above, so only attributes can count here. They make the property
  // element stand for a blank node; otherwise its text is the value.
  return HasProperties(property) ? ParseNodeElement(property, true) : ReadSimpleObject(property, predicate);
}

CNode* CXmlParser::ReadSimpleObject(XML::CNSNode* property, const CUri* predicate) {
  // The text of rdf:type is an address and not a literal. The test by pointer works for both
  // spellings, with and without the namespace, as long as the graph gives one CUri for one name.
  return predicate == m_type ? m_graph->GetResource(property->GetTextAsUri(), true) : ParseLiteral(property);
}

CNode* CXmlParser::ParseLiteral(XML::CNSNode* property) {
  const auto* element = dynamic_cast<const XML::CElement*>(property);
  // Only an element can have a datatype; a property attribute gives a plain literal.
  if (const XML::CAttr* attribute = element ? element->GetAttributeNodeNS(m_rdfNamespace, u"datatype") : nullptr) {
    CUri* datatype = attribute->GetTextAsUri();
    if (datatype && !datatype->IsRelative()) return m_graph->CreateTypedLiteral(property->GetTextContent(), datatype);
    // A datatype that is relative or no URI at all costs the value, which is not turned into a
    // plain literal instead.
    return Drop(property, Code::InvalidUri, "uri", XML::GetText(datatype));
  }
  const std::u16string language = property->GetLang().ToString();
  return m_graph->CreatePlainLiteral(property->GetTextContent(), language);
}

}  // namespace RDF
