/*
 * Finds the XMP in a byte stream and turns it into a CPacket. The bytes are decoded to UTF-8 and
 * parsed as XML, the xpacket instructions and the rdf:RDF element are looked up, and that element
 * goes through an RDF graph into XMP values. Parse runs these steps in order on an empty packet in
 * m_packet, which the later steps fill. Findings made through Check are dropped unless the check
 * option is set; unreadable XML and a missing RDF element are reported in either case.
 */
#include "meta/xmp/packet_parser.h"

#include "bse/system/trace.h"
#include "meta/rdf/xml_parser.h"
#include "meta/xmp/error_codes.h"
#include "meta/xmp/rdf_parser.h"

namespace XMP {

template <class... Properties>
void CPacketParser::Check(bool isSound, BSE::IErrorContext* context, unsigned code, Properties... properties) {
  if (m_options.check && !isSound) BSE::ReportError(context, new BSE::CError(code, properties...));
}

// The packet has to exist before ParseXml, which takes the URI pool from its root. Both flags are
// set anew, so a parser can be used again. When no element is found or ParseMeta answers null, the
// packet keeps the empty root from its constructor.
BSE::CObjectPtr<CPacket> CPacketParser::Parse(BSE::IStream* stream, XML::CUriPool* uriPool,
                                              BSE::IErrorContext* context) {
  m_packet = new CPacket(uriPool, context);
  m_hasFoundMeta = false;
  const auto document = ParseXml(stream, context);
  m_hasFailed = !document->IsValid();
  if (m_hasFailed) {
    document->Report(new BSE::CError(Code::Unreadable));
    m_packet = nullptr;
  } else if (XML::CElement* element = ParseWrapper(document)) {
    if (const auto meta = ParseMeta(element)) m_hasFoundMeta = m_packet->SetMeta(meta);
  }
  return std::move(m_packet);
}

// What is not to be seen goes to no context at all: a handler would remember even the code of a suppressed error.
BSE::CObjectPtr<XML::CDocument> CPacketParser::ParseXml(BSE::IStream* stream, BSE::IErrorContext* context) {
  BSE::TEncoding encoding = m_options.encoding.charset ? m_options.encoding : BSE::DetectEncoding(stream);
  if (!encoding.charset) encoding = BSE::Utf8Encoding;
  // A range test, so it depends on the order of the charset constants. Another charset is
  // reported, but the text is still decoded with it.
  Check(encoding.charset >= BSE::eCharsetUtf8 && encoding.charset <= BSE::eCharsetUtf32, context, Code::WrongEncoding,
        "enc", BSE::GetEncodingName(encoding), "exp", "UTF-8, UTF-16 or UTF-32");
  BSE::IErrorContext* findings = m_options.check ? context : nullptr;
  const auto text = BSE::CreateTextDecodeStream(stream, BSE::Utf8Encoding, encoding, {}, findings);
  // A new stream delivers UTF-8 whatever the XML declaration says, so the declaration must not be
  // applied a second time. If the stream came back as it was, the declaration still counts.
  const unsigned options =
      XML::CDocument::RefuseDocumentType | (text != stream ? XML::CDocument::IgnoreDeclaredEncoding : 0u);
  const auto document = BSE::MakeObject<XML::CDocument>(text, m_options.baseUri, true,
                                                        m_packet->GetMeta()->GetUriPool(), findings, options);
  // Set after parsing, so that what is reported to the document from here on reaches the context
  // even without the check option.
  document->SetParentContext(context);
  return document;
}

// Answers the element that holds the metadata.
XML::CElement* CPacketParser::ParseWrapper(XML::CDocument* document) {
  std::vector<XML::CNode*> instructions;
  for (XML::CNode* node = document->GetFirstChild(); node; node = node->GetNextSibling())
    if (node->GetNodeType() == XML::CNode::ProcessingInstructionNode && node->NameEquals(u"xpacket"))
      instructions.push_back(node);
  // One instruction counts as a header without a trailer. None, or more than two, count as no
  // wrapper at all, and the document element is taken.
  const bool hasHeader = instructions.size() == 1 || instructions.size() == 2, hasTrailer = instructions.size() == 2;
  Check(hasHeader, document, Code::NoHeader);
  if (hasHeader) ParseHeader(instructions[0]);
  Check(hasTrailer, document, Code::NoTrailer);
  if (!hasTrailer) return document->GetDocumentElement();
  ParseTrailer(instructions[1]);
  // With a full wrapper the first element between the two instructions counts; one outside them is
  // not looked at, and the answer may be null.
  for (XML::CNode* node = instructions[0]; node != instructions[1]; node = node->GetNextSibling())
    if (auto* element = dynamic_cast<XML::CElement*>(node)) return element;
  return nullptr;
}

// Cuts one attribute off the front of the text. From " id='ab' x='c'" it takes one space, the name
// id and the value ab, and leaves " x='c'". Nothing but white space ends the list silently, a
// malformed attribute with a trace.
std::optional<CPacketParser::SAttribute> CPacketParser::ParseAttribute(std::u16string_view& text) {
  const size_t space = XML::TakeWhile(text, XML::IsWhiteSpace).size();
  if (text.empty()) return std::nullopt;
  // The quote is the character after the equals sign, kept to be compared with the closing one.
  // The offset is 0 for an empty text, since substr throws when it starts past the end.
  const std::u16string_view name = XML::TakeUntil(text, u"='\" \t\n\v\f\r"), quote = text.substr(!text.empty(), 1);
  if (!XML::Take(text, u"='") && !XML::Take(text, u"=\"")) {
    BSE::Trace("E", "XMP Packet", "Incorrect XMP packet attribute");
    return std::nullopt;
  }
  // The value ends at an equals sign or at either quote, so one that contains such a character
  // fails the test for the closing quote.
  const std::u16string_view value = XML::TakeUntil(text, u"='\"");
  if (XML::Take(text, quote)) return SAttribute{std::u16string(name), std::u16string(value), space};
  BSE::Trace("E", "XMP Packet", "XMP packet attributes must be enclosed with single or double quotes");
  return std::nullopt;
}

// Calls take(attribute, index, check), where check(isSound, code) reports about that attribute.
template <class Take>
void CPacketParser::ForEachAttribute(XML::CNode* instruction, const char* part, Take take) {
  // The views taken by ParseAttribute point into this copy, which must outlive the loop. The loop
  // ends at the first attribute that cannot be read; those before it have been handed on.
  const std::u16string data = instruction->GetNodeValue().ToString();
  std::u16string_view text = data;
  for (int index = 0; const auto attribute = ParseAttribute(text); ++index) {
    // The first attribute may have any space before it, the later ones exactly one character.
    Check(index == 0 || attribute->spaceBefore == 1, instruction, Code::WrongAttributeSpacing, "attr", part, "packet",
          part);
    take(*attribute, index, [&](bool isSound, unsigned code) {
      Check(isSound, instruction, code, "packet", part, "attr", CTextRef(attribute->name), "content",
            CTextRef(attribute->value));
      // Answers the condition even when nothing is reported, so the same values are stored with
      // and without the check option.
      return isSound;
    });
  }
}

void CPacketParser::ParseHeader(XML::CNode* instruction) {
  bool hasBegin = false, hasId = false;
  ForEachAttribute(instruction, "header", [&](const SAttribute& attribute, int index, auto check) {
    const auto& [name, value, space] = attribute;
    if (name == u"begin") {
      // The exchange marks the attribute as seen and yields the state before, so the second one is
      // reported.
      check(!std::exchange(hasBegin, true), Code::RepeatedAttribute);
      if (check(index == 0, Code::WrongAttributeOrder))
        check(value == u"\uFEFF", value.empty() ? Code::DeprecatedAttributeContent : Code::WrongAttributeContent);
    } else if (name == u"id") {
      check(!std::exchange(hasId, true), Code::RepeatedAttribute);
      // The value is compared only in the right place: in "begin='' bytes='9' id='ab'" the id has
      // index 2, so its order is reported and its value is not.
      if (check(index == 1, Code::WrongAttributeOrder)) check(value == PacketId, Code::WrongAttributeContent);
    } else if (check(!m_packet->GetHeaderAttribute(name), Code::RepeatedAttribute)) {
      m_packet->SetHeaderAttribute(name, value);
    }
  });
  Check(hasId, instruction, Code::MissingAttribute, "packet", "header", "attr", "id");
  Check(hasBegin, instruction, Code::MissingAttribute, "packet", "header", "attr", "begin");
  // These two have been stored like other extra attributes and remain in the packet.
  for (const CTextRef name : {u"bytes", u"encoding"})
    Check(!m_packet->GetHeaderAttribute(name), instruction, Code::DeprecatedAttribute, "packet", "header", "attr",
          name);
}

void CPacketParser::ParseTrailer(XML::CNode* instruction) {
  bool hasEnd = false;
  ForEachAttribute(instruction, "trailer", [&](const SAttribute& attribute, int index, auto check) {
    const auto& [name, value, space] = attribute;
    if (name == u"end") {
      check(!std::exchange(hasEnd, true), Code::RepeatedAttribute);
      check(index == 0, Code::WrongAttributeOrder);
      // Any other value leaves the flag as it was. A repeated end still takes effect: after
      // end='w' end='r' the packet is read-only.
      if (check(value == u"w" || value == u"r", Code::WrongAttributeContent)) m_packet->SetReadOnly(value == u"r");
    } else if (check(!m_packet->GetTrailerAttribute(name), Code::RepeatedAttribute)) {
      m_packet->SetTrailerAttribute(name, value);
    }
  });
  Check(hasEnd, instruction, Code::MissingAttribute, "packet", "trailer", "attr", "end");
}

// Accepts rdf:RDF itself or as the first child element of xmpmeta, or of the older xapmeta. Null
// if neither fits.
XML::CElement* CPacketParser::FindRdfElement(XML::CElement* element) {
  XML::CDocument* document = element->GetOwnerDocument();
  const CUri* ns = document->InternUri(MetaNamespace.uri);
  if (element->Is(ns, u"xmpmeta") || element->Is(ns, u"xapmeta")) {
    Check(element->NameEquals(u"xmpmeta"), document, Code::OldMetaElement);
    element = element->GetFirstChildElement();
    if (!element) return nullptr;
    Check(!element->GetNextElementSibling(), document, Code::ElementBesideRdf);
  }
  if (element->Is(document->InternUri(RDF::SyntaxNamespace), u"RDF")) return element;
  // A foreign namespace is tolerated if the element is literally written rdf:RDF.
  if (!element->PrefixEquals(u"rdf") || !element->NameEquals(u"RDF")) return nullptr;
  Check(false, document, Code::WrongRdfNamespace, "ns", XML::GetText(element->GetNamespaceUri()));
  return element;
}

BSE::CObjectPtr<CMeta> CPacketParser::ParseMeta(XML::CElement* element) {
  XML::CElement* rdf = FindRdfElement(element);
  if (!rdf) {
    element->GetOwnerDocument()->Report(new BSE::CError(Code::NoRdfElement));
    m_hasFailed = true;
    return nullptr;
  }
  RDF::CXmlParser reader(m_options.check);
  // The element's own namespace is passed on, so that RDF accepted under a foreign one is read by
  // that name.
  const auto graph = reader.Parse(rdf, RDF::CXmlParser::AllFeatures, rdf->GetNamespaceUri());
  CRdfParser converter;
  const auto meta = converter.Parse(graph, m_options.level, m_packet, m_options.check);
  // Losses can occur on the way from XML to the graph and from the graph to XMP; either one counts
  // as failure, even if there is a result.
  m_hasFailed = reader.HasLosses() || converter.HasProblems();
  return meta;
}

}  // namespace XMP
