// For the tests of XMP.
#pragma once

#include "meta/xml/xml_test_tools.h"
#include "meta/xmp/packet_parser.h"

namespace XMP {

// A packet without header and trailer, in which the usual prefixes and a: are declared.
inline std::string WrapDescriptions(const std::string& descriptions) {
  std::string text = "<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#' xmlns:a='u:a/'";
  const auto declare = [&](const SNamespace& ns) {
    text += " xmlns:" + XML::ToXmlText(ns.prefix) + "='" + XML::ToXmlText(ns.uri) + "'";
  };
  for (const SNamespace& ns : Namespaces) declare(ns);
  for (const SNamespace& ns : ConformanceNamespaces) declare(ns);
  return text + ">" + descriptions + "</rdf:RDF>";
}

inline std::string WrapProperties(const std::string& properties) {
  return WrapDescriptions("<rdf:Description rdf:about=''>" + properties + "</rdf:Description>");
}

inline BSE::CObjectPtr<CPacket> ReadProperties(const std::string& properties, BSE::IErrorContext* context = nullptr,
                                               XML::CUriPool* pool = nullptr) {
  return CPacketParser().Parse(XML::StreamOver(WrapProperties(properties)), pool, context);
}

// A value on one line: {dc:title=alt(A@x-default) a:p=B{a:qualifier=C}}
inline std::string Describe(const CNode* node) {
  if (!node) return "-";
  const auto describeFields = [node](const std::vector<SField>& fields) {
    std::string text;
    for (const SField& field : fields)
      text += (text.empty() ? "" : " ") + XML::ToXmlText(node->GetMeta()->GetPrefix(field.ns).GetView()) + ':' +
              XML::ToXmlText(field.name.GetView()) + '=' + Describe(field.value);
    return '{' + text + '}';
  };
  std::string text = XML::ToXmlText(node->GetValue().GetView());
  if (const auto* literal = dynamic_cast<const CLiteral*>(node); literal && !literal->GetLanguage().IsEmpty())
    text += '@' + XML::ToXmlText(literal->GetLanguage().GetView());
  if (const auto* structure = dynamic_cast<const CStructure*>(node)) text = describeFields(structure->GetFields());
  if (const auto* array = dynamic_cast<const CArray*>(node)) {
    for (const CNode* item : array->GetItems()) text += (text.empty() ? "" : ",") + Describe(item);
    text = XML::ToXmlText(GetName(array->GetKind())) + '(' + text + ')';
  }
  return node->HasQualifiers() ? text + describeFields(node->GetQualifiers()) : text;
}

}  // namespace XMP
