/*
 * Walks an RDF graph as a visitor and builds one CMeta from its top-level resources.
 * ReadProperties hands each property its target through m_target, ReadValue visits the object and
 * takes the result from m_value, and SetField or SetItem stores it. A graph can refer to one
 * resource many times, while the XMP tree needs a copy for each reference, so m_unfoldedBytes
 * estimates what such copies cost. Beyond the limit the walk stops descending and Parse gives up
 * the whole result.
 */
#include "meta/xmp/rdf_parser.h"

#include "bse/limits.h"
#include "bse/scoped_value.h"
#include "meta/xml/document.h"
#include "meta/xmp/compare.h"
#include "meta/xmp/error_codes.h"
#include "meta/xmp/rdf_generator.h"

namespace XMP {
namespace {

// Null for a literal, for a resource without a URI and for no node.
const CUri* GetUriOf(const RDF::CNode* node) {
  const auto* resource = dynamic_cast<const RDF::CResource*>(node);
  return resource ? resource->GetUri() : nullptr;
}

}  // namespace

BSE::CObjectPtr<CMeta> CRdfParser::Parse(RDF::CGraph* graph, unsigned level, BSE::IErrorContext* parentContext,
                                         bool strict) {
  if (!graph) return nullptr;
  *this = CRdfParser();
  m_graph = graph;
  // Predicates and types are compared with these by pointer, which relies on the graph giving out
  // one object for each URI.
  m_rdfType = graph->MakeRdfUri(u"type");
  m_rdfValue = graph->MakeRdfUri(u"value");
  m_level = level;
  m_isStrict = strict;
  m_meta = new CMeta(nullptr, graph->GetNamespacePool()->GetUriPool(), parentContext);
  graph->Accept(*this);
  // Tested after the walk, because an exceeded limit merely cuts branches short and leaves a
  // partial tree.
  if (IsOutOfProportion()) {
    ReportProblem(Code::Unreadable);
    m_meta = nullptr;
  }
  return std::move(m_meta);
}

// Leaves m_hasProblems alone; callers set it themselves where data is lost.
void CRdfParser::ReportName(unsigned code, const CUri* uri) {
  m_graph->Report(new BSE::CError(code, "prefix", m_graph->GetPrefix(m_graph->GetNamespaceOf(uri)), "name",
                                  m_graph->GetLocalName(uri)));
}

void CRdfParser::ReportProblem(unsigned code) {
  m_hasProblems = true;
  m_graph->Report(new BSE::CError(code));
}

void CRdfParser::CheckNamespaces() {
  for (const CUri* ns : m_graph->GetNamespacePool()->GetPrefixedNamespaces())
    if (const auto text = ns->GetText().GetView(); !text.ends_with(u'/') && !text.ends_with(u'#'))
      m_graph->Report(
          new BSE::CError(m_level < 4 ? Code::UnusualNamespaceEnd : Code::WrongNamespaceEnd, "uri", ns->GetText()));
}

void CRdfParser::Visit(RDF::CGraph* graph) {
  if (m_isStrict) CheckNamespaces();
  for (auto [uri, resource] : graph->GetResources()) ReadTopLevel(resource);
  for (RDF::CResource* resource : graph->GetRootBlankNodes()) ReadTopLevel(resource);
}

// All top-level resources end up in the same root. The first named one gives it its URI while it
// is still empty; a named one that comes later is a problem, but its properties are merged all the
// same.
void CRdfParser::ReadTopLevel(RDF::CResource* resource) {
  if (resource->GetProperties().empty() || IsOutOfProportion()) return;
  if (!resource->GetUri()) {
    if (m_isStrict) m_graph->Report(new BSE::CError(Code::AnonymousResource));
  } else if (m_meta->IsEmpty()) {
    m_meta->SetAbout(resource->GetUri());
  } else {
    ReportProblem(Code::SecondResource);
  }
  const BSE::CNesting entered(resource->visitDepth);
  ReadProperties(resource, m_meta, false);
}

CNodePtr CRdfParser::ReadValue(RDF::CNode* node) {
  const BSE::CNesting level(m_depth, XML::MaxElementNesting);
  // Nesting that is too deep is treated like a spent budget, which ends the recursion and voids
  // the result.
  if (!level) m_unfoldedBytes = MostUnfoldedBytes + 1;
  // At 256 bytes each, 131072 repeated nodes just fit into the 32 MiB, if nothing else is counted.
  if (m_isRepeating) m_unfoldedBytes += BytesOfNode;
  if (!IsOutOfProportion()) node->Accept(*this);
  // The move empties m_value, so a visit that sets nothing yields null here and the property is
  // dropped.
  return std::move(m_value);
}

CLiteral* CRdfParser::SetLiteral(CTextRef text, CTextRef language) {
  // Two bytes for each UTF-16 unit: a text of 1000 with a language of 5 adds 2010.
  if (m_isRepeating) m_unfoldedBytes += sizeof(char16_t) * (text.GetView().size() + language.GetView().size());
  CLiteral* literal = m_meta->CreateLiteral(text, language);
  m_value = literal;
  return literal;
}

void CRdfParser::Visit(RDF::CPlainLiteral* literal) { SetLiteral(literal->GetText(), literal->GetLang()); }

void CRdfParser::Visit(RDF::CTypedLiteral* literal) {
  SetLiteral(literal->GetText(), nullptr);
  // The text is kept, but the datatype is lost.
  ReportProblem(Code::TypedLiteral);
}

// As the object of a property.
void CRdfParser::Visit(RDF::CResource* resource) {
  if (resource->GetUri() && resource->GetProperties().empty())  // rdf:resource is how XMP may write a URI
    return SetLiteral(resource->GetUri()->GetText(), nullptr)->SetReference(true);
  // The count lives in the resource and is shared with ReadTopLevel, so a resource that contains
  // itself runs into the limit instead of recursing without end.
  const BSE::CNesting entered(resource->visitDepth, 2);
  if (!entered) return ReportProblem(Code::CircularReference);
  // The first reading as a value is free, a later one is charged with all that lies below it.
  // Twenty named resources that each refer twice to the next would otherwise unfold into about a
  // million values.
  const bool wasSeen = resource->GetUri() && !m_seen.insert(resource).second;
  const BSE::CScopedValue repeating(m_isRepeating, m_isRepeating || wasSeen);
  if (m_isRepeating) m_unfoldedBytes += resource->GetPropertyCount();
  // With an rdf:value, that value is the node and the other properties become its qualifiers;
  // without one they are fields or items of a new container.
  RDF::CNode* qualified = resource->GetObjectOf(m_rdfValue);
  const CNodePtr node = qualified ? ReadValue(qualified) : CreateContainer(resource);
  if (node) ReadProperties(resource, node, qualified);
  m_value = node;
}

CNodePtr CRdfParser::CreateContainer(const RDF::CResource* resource) {
  if (const CUri* type = GetUriOf(resource->GetObjectOf(m_rdfType))) {
    for (EArrayKind kind : {SeqKind, BagKind, AltKind})
      if (type == m_graph->MakeRdfUri(GetRdfTypeName(kind))) return m_meta->CreateArray(kind);
    // An unknown type is lost and its node becomes a structure. A node without a type becomes one
    // too, but without a report.
    m_hasProblems = true;
    ReportName(Code::WrongNodeType, type);
  }
  return m_meta->CreateStructure();
}

void CRdfParser::ReadProperties(RDF::CResource* resource, CNode* target, bool areQualifiers) {
  for (RDF::CProperty* property : resource->GetProperties()) {
    // Set again for each property, since reading the one before may have changed both members
    // further down.
    m_target = target;
    m_takesQualifiers = areQualifiers;
    property->Accept(*this);
  }
}

void CRdfParser::Visit(RDF::CProperty* property) {
  // Copied before ReadValue, which overwrites the members when the value has properties of its
  // own.
  CNode* const target = m_target;
  const bool isQualifier = m_takesQualifiers;
  const CUri* predicate = property->GetPredicate();
  if (predicate == m_rdfType) {
    if (m_isStrict && target == m_meta) ReportName(Code::TypedTopLevelNode, GetUriOf(property->GetObject()));
    return;
  }
  // Already read as the node that is being qualified.
  if (isQualifier && predicate == m_rdfValue) return;
  const CNodePtr value = ReadValue(property->GetObject());
  if (!value) return;
  CUri* ns = m_graph->GetNamespaceOf(predicate);
  if (isQualifier)
    target->SetQualifier(ns, m_graph->GetLocalName(predicate), value);
  else if (auto* structure = dynamic_cast<CStructure*>(target))
    SetField(structure, predicate, value);
  else
    return SetItem(static_cast<CArray*>(target), predicate, value);
  // Array items return before this, as their predicates are numbers and not names to be kept. The
  // cast to CArray holds because a target without qualifiers is the root or comes from
  // CreateContainer, thus a structure or an array.
  m_meta->SetPrefix(ns, m_graph->GetPrefix(ns));
}

void CRdfParser::SetField(CStructure* structure, const CUri* predicate, CNode* value) {
  CUri* ns = m_graph->GetNamespaceOf(predicate);
  const CTextRef name = m_graph->GetLocalName(predicate);
  // The later value wins. Replacing an equal one loses nothing and is reported only when strict;
  // the comparison itself must stay silent.
  if (CNode* earlier = structure->GetProperty(ns, name)) {
    CCompare compare(m_meta->GetUriPool());
    compare.SetReporting(false);
    const bool differs = !compare.Compare(value, earlier);
    m_hasProblems |= differs;
    if (differs || m_isStrict) ReportName(Code::RepeatedProperty, predicate);
  }
  structure->SetProperty(ns, name, value);
}

void CRdfParser::SetItem(CArray* array, const CUri* predicate, CNode* value) {
  // Zero stands for a predicate that is no item number. With 3 items the highest number accepted
  // is 65539.
  const size_t number = m_graph->GetMembershipNumber(predicate).value_or(0);
  if (number == 0 || number > array->GetCount() + LongestGap) {
    m_hasProblems = true;
    return ReportName(Code::NoArrayItem, predicate);
  }
  // The positions skipped cost memory though the graph does not mention them: number 5 after 2
  // items is charged for two pointers. Items may come out of order, so a later one can still fill
  // such a gap.
  if (number > array->GetCount()) m_unfoldedBytes += sizeof(CNodePtr) * (number - array->GetCount() - 1);
  array->SetAt(number - 1, value);
}

}  // namespace XMP
