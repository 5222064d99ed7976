// Document information and XMP. Those of the source are only read.
#include "bse/file/file_stream.h"
#include "edit/copy/document_copier.h"
#include "meta/pdf/metadata.h"
#include "meta/schema/schema_parser.h"
#include "meta/xmp/copier.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

bool CDocumentCopier::SetInfo(XML::CTextRef key, XML::CTextRef value) {
  if (!key || !value) return false;
  // A second value for the same key replaces the first.
  m_info[key.ToString()] = value.ToString();
  return true;
}

XML::CTextRef CDocumentCopier::GetInfo(XML::CTextRef key) const {
  const auto found = m_info.find(key.ToString());
  return found == m_info.end() ? XML::CTextRef() : found->second;
}

bool CDocumentCopier::SetMetadata(BSE::IStream* packet) {
  // The earlier packet goes first, so after a failed call CopyPacket falls back to the source's
  // metadata and not to an older packet.
  m_packet = nullptr;
  if (!BSE::IsValidStream(packet) || packet->GetLength() == 0) return false;
  m_packetEnvironment = m_sourceDocument->GetXMPMetadata();
  m_packet = m_packetEnvironment->ParsePacket(packet);
  if (m_packet && !m_packet->IsValid()) m_packet = nullptr;
  return m_packet;
}

bool CDocumentCopier::SetMetadata(const char* path) {
  return SetMetadata(BSE::MakeObject<BSE::CFileStream>(path, BSE::CFileStream::ForReading, m_parent).Get());
}

bool CDocumentCopier::CopyMetadata() {
  Prepare();
  if (!m_targetDocument->IsOpen()) return false;
  const auto metadata = BSE::MakeObject<CMetadata>(m_targetDocument, CopyInfo(), CopyPacket().Get());
  const CConformance version = m_targetDocument->GetVersion();
  // The unreadable stream of the source is carried over only when the new metadata offers no XMP.
  // It goes through Traverse like any other object, so its bytes arrive unparsed.
  if (!metadata->GetMeta(version.IsPdfA()))
    if (const CObjectPtr unreadable = m_sourceDocument->GetMetadata()->GetUnreadableStream())
      metadata->SetUnreadableStream(Traverse(unreadable));
  metadata->SetModDate(nullptr);  // both are set anew when the target is saved
  metadata->SetProducer(nullptr);
  metadata->Store();

  // Extension schemas matter from level U upwards. Those described in the packet are stacked on
  // the pool for the target's part; for other targets m_schemaPool is left as it was.
  if (XMP::CPacket* packet = version.GetLevel() >= CConformance::LevelU ? metadata->GetMeta(false) : nullptr)
    m_schemaPool = XMP::CSchemaParser::Stack(
        packet->GetMeta(), m_targetDocument->GetXMPMetadata()->GetSchemaPoolOfPart(version.GetPart()));
  // These come after what was taken from the source, so a given Title wins over the source's
  // Title.
  for (const auto& [key, value] : m_info) metadata->SetInfoEntry(key, value);
  m_targetDocument->SetModified();
  return m_targetDocument->SetMetadata(metadata);
}

CObjectPtr CDocumentCopier::CopyInfo() {
  const CObjectPtr source = m_sourceDocument->GetMetadata()->GetInfo(false);
  // GetDirect passes on the dictionary itself and not the reference to it; MakeNumbered then gives
  // the copy a number in the target.
  return source ? MakeNumbered(*m_target, Traverse(GetDirect(source))) : nullptr;
}

// What the source claims about PDF/A says nothing of the target.
BSE::CObjectPtr<XMP::CPacket> CDocumentCopier::CopyPacket() {
  // A packet from SetMetadata takes precedence, and the source's is then not consulted.
  const XMP::CPacket* source = m_packet ? m_packet.Get() : m_sourceDocument->GetMetadata()->GetMeta(false);
  if (!source || !source->GetMeta()) return nullptr;
  CXMPEnvironment& environment = *m_targetDocument->GetXMPMetadata();
  const auto packet = environment.CreatePacket();
  // The tree is rebuilt with the target's URI pool, as the new packet belongs to the target's
  // environment.
  XMP::CMeta* root = packet->SetMeta(XMP::CCopier().Copy(source->GetMeta(), packet, environment.GetUriPool()));
  for (const XML::CTextRef name : {u"part", u"conformance"}) root->RemoveProperty(XMP::PdfAIdentification, name);
  return packet;
}

}  // namespace PDF
