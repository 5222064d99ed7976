/*
 * Gives a packet its root and writes it: a document fragment takes the header, the x:xmpmeta
 * element from CRdfGenerator and the trailer, in that order, and is then serialized as a whole.
 */
#include "meta/xmp/packet.h"

#include "meta/rdf/xml_generator.h"
#include "meta/xmp/rdf_generator.h"

namespace XMP {

CMeta* CPacket::SetMeta(CMeta* meta) {
  // Null is accepted, but leaves a packet that is not valid and that Write refuses.
  if (meta) meta->SetParentContext(this);
  return m_meta = meta;
}

bool CPacket::Write(BSE::IStream* stream) const {
  using CForm = RDF::CXmlGenerator;
  constexpr unsigned Options = CForm::ResourceAttributes | CForm::ParseTypeResource | CForm::TypedNodes |
                               CForm::NamespacesOnDescriptions | CForm::DescriptionPerNamespace;
  if (!m_meta) return false;
  const auto document = BSE::MakeObject<XML::CDocument>();
  const BSE::CObjectPtr<XML::CNode> packet = document->CreateDocumentFragment();
  const auto append = [&](CTextRef data) {
    return packet->AppendChild(document->CreateProcessingInstruction(u"xpacket", data));
  };
  // The chain stops at the first failure, so nothing is serialized from a tree that lacks a part.
  return packet && append(u"begin='\uFEFF' id='" + std::u16string(PacketId) + u'\'') &&
         packet->AppendChild(CRdfGenerator::GenerateElement(m_meta, document, Options)) && append(u"end='w'") &&
         packet->Serialize(stream);
}

}  // namespace XMP
