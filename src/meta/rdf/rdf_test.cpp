/*
 * Checks the way from RDF/XML to a graph and back. SParsedRdf parses a snippet into a graph as it
 * is constructed, and Write generates XML from that graph in the form that the options choose. One
 * test shows that a faulty property is reported and left out alone, the other which form each
 * option gives.
 */
#include <gmock/gmock.h>

#include "meta/rdf/error_codes.h"
#include "meta/rdf/xml_generator.h"
#include "meta/rdf/xml_parser.h"
#include "meta/xml/xml_test_tools.h"

namespace RDF {
namespace {

using enum CXmlGenerator::EOptions;

struct SParsedRdf {
  explicit SParsedRdf(const std::string& content)
      : document(XML::ParseXml(
            "<rdf:RDF xmlns:rdf='" + XML::ToXmlText(SyntaxNamespace) + "' xmlns:a='u:a/'>" + content + "</rdf:RDF>",
            &reports)),
        graph(CXmlParser().Parse(document->GetDocumentElement(), CXmlParser::AllFeatures)) {}

  // The first description, on one line.
  std::string Write(unsigned options) {
    // The generator takes prefixes from the graph's pool, so rdf is set here for the expected
    // strings to be fixed.
    graph->SetPrefix(graph->GetRdfNamespace(), u"rdf");
    const auto root = CXmlGenerator().Generate(graph, document, options);
    if (!root) return "ring";
    std::string line;
    // Removes line breaks and the indent after a tag, and turns double quotes into single ones, so
    // that expected strings stay readable. Blanks inside text survive unless they follow a ">".
    for (char c : XML::Serialized(*root->GetFirstChildElement()))
      if (c != '\n' && (c != ' ' || !line.ends_with('>'))) line += c == '"' ? '\'' : c;
    return line;
  }

  // The order of these members matters: reports must exist before the document is parsed into it,
  // and the document before the graph is read from it.
  XML::CReportList reports;
  BSE::CObjectPtr<XML::CDocument> document;
  BSE::CObjectPtr<CGraph> graph;
};

TEST(RdfXml, ABadPropertyCostsOnlyItself) {
  const std::pair<const char*, unsigned> cases[] = {
      {"<a:p rdf:parseType='Literal'/>", Code::NotImplemented},
      {"<a:p rdf:parseType='x'/>", Code::UnknownParseType},
      {"<a:p rdf:nodeID='n'/>", Code::NotImplemented},
      {"<p/>", Code::PropertyWithoutNamespace},
      {"<rdf:about/>", Code::ReservedName},
      {"<a:p><rdf:li/></a:p>", Code::ReservedName},
      {"<a:p rdf:datatype='relative'/>", Code::InvalidUri},
      {"<a:p><a:T rdf:aboutEach=''/></a:p>", Code::RemovedFeature},
      {"<a:p><a:T rdf:about='' about=''/></a:p>", Code::SecondIdentifier}};
  for (auto [property, code] : cases) {
    // The good property a:q follows the bad one, so it survives only if parsing goes on after the
    // error.
    SParsedRdf rdf("<rdf:Description rdf:about='s'>" + std::string(property) + "<a:q>1</a:q></rdf:Description>");
    EXPECT_THAT(rdf.reports.codes, ::testing::Contains(code)) << property;
    EXPECT_EQ(rdf.Write(NamespacesOnRoot), "<rdf:Description rdf:about='s'><a:q>1</a:q></rdf:Description>") << property;
  }
}

TEST(RdfXml, OptionsChooseTheForm) {
  // The forms depend on each other. Once a:p has become an attribute, its language moves to the
  // description, so a:q needs an empty xml:lang in order not to inherit it. In the last row both
  // namespaces ask for the prefix a: the first keeps it and the second becomes a_0.
  const std::tuple<const char*, unsigned, const char*> cases[] = {
      {"<a:p rdf:resource='o'/>", NamespacesOnRoot | ResourceAttributes, "><a:p rdf:resource='o'/>"},
      {"<a:p rdf:resource='o'/>", NamespacesOnRoot, "><a:p><rdf:Description rdf:about='o'/></a:p>"},
      {"<a:p a:f='1'/>", NamespacesOnRoot | ParseTypeResource, "><a:p rdf:parseType='Resource'><a:f>1</a:f></a:p>"},
      {"<a:p xml:lang='de'>1</a:p><a:q>2</a:q>", NamespacesOnRoot | PropertyAttributes,
       " xml:lang='de' a:p='1'><a:q xml:lang=''>2</a:q>"},
      {"<a:p><rdf:Seq><rdf:_2/><rdf:li/></rdf:Seq></a:p>", NamespacesOnRoot | ParseTypeResource | TypedNodes,
       "><a:p><rdf:Seq><rdf:_2/><rdf:li/></rdf:Seq></a:p>"},
      {"<a:p><a:T/></a:p>", NamespacesOnRoot | ParseTypeResource | TypedNodes | PreferParseType | ResourceAttributes,
       "><a:p rdf:parseType='Resource'><rdf:type rdf:resource='u:a/T'/></a:p>"},
      {"<a:p><rdf:Description><a:f xmlns:a='u:b/'/></rdf:Description></a:p>", ParseTypeResource,
       "><a:p xmlns:a='u:a/' rdf:parseType='Resource'><a_0:f xmlns:a_0='u:b/'/></a:p>"}};
  for (auto [properties, options, result] : cases)
    EXPECT_EQ(
        SParsedRdf("<rdf:Description rdf:about='s'>" + std::string(properties) + "</rdf:Description>").Write(options),
        "<rdf:Description rdf:about='s'" + std::string(result) + "</rdf:Description>");
  // The resource is its own object. Written out in full it would nest without end, so the
  // generator gives null, which Write shows as "ring".
  EXPECT_EQ(
      SParsedRdf("<rdf:Description rdf:about='s'><a:p rdf:resource='s'/></rdf:Description>").Write(ParseTypeResource),
      "ring");
}

}  // namespace
}  // namespace RDF
