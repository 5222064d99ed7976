// What CDocument does about its metadata.
#include "bse/shield.h"
#include "bse/stream/read_at_most.h"
#include "bse/work_limit.h"
#include "meta/pdf/metadata.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"

namespace PDF {
namespace {

// XML has no other spelling for a name, so a packet without the word is not worth parsing, nor loading libxml2 for.
bool MentionsConformance(BSE::IStream* packet) {
  constexpr std::string_view Word = "conformance";
  constexpr size_t BlockSize = 65536;
  const CStreamPtr text = BSE::CreateTextDecodeStream(packet, BSE::Utf8Encoding, {}, BSE::Utf8Encoding, nullptr);
  std::string window;
  for (int64_t read = 0; text && read < XML::MostDocumentBytes; read += BlockSize) {
    const std::string block = BSE::ReadAtMost(*text, BlockSize);
    if (block.empty()) break;
    window = window.substr(window.size() - std::min(window.size(), Word.size())) + block;
    if (window.find(Word) != window.npos) return true;
  }
  return false;
}

int ReadClaimedCode(BSE::IStream* data) {
  const auto packet = MentionsConformance(data) ? XMP::CPacketParser().Parse(data, nullptr, nullptr) : nullptr;
  if (!packet) return 0;
  XMP::CMeta* root = packet->GetMeta();
  const auto get = [root](XML::CTextRef name) {
    return XMP::GetValue(root->GetProperty(XMP::PdfAIdentification, name)).GetView();
  };
  const std::u16string_view part = get(u"part"), level = get(u"conformance");
  if (part.size() != 1 || level.size() != 1) return 0;
  CConformance claimed;
  claimed.SetPdfA(part[0] - u'0', level == u"A"   ? CConformance::LevelA
                                  : level == u"U" ? CConformance::LevelU
                                  : level == u"B" ? CConformance::LevelB
                                                  : CConformance::NoLevel);
  return claimed.GetCode();
}

}  // namespace

// This may be asked in the middle of a page. What is wrong with the packet must cost that page neither work nor an
// error.
int CDocument::ReadPdfAIdentification() {
  const BSE::CErrorDiversion silence(*m_file, nullptr);
  const BSE::CWorkLimit ownWork(0);
  return BSE::Shield(0, [this] { return ReadClaimedCode(GetMetadataStream()->OnGetDecodedStream()); });
}

CXMPEnvironment* CDocument::GetXMPMetadata() {
  return &GetPart<CXMPEnvironment>(EDocumentPart::XMPEnvironment, nullptr, m_file);
}

CMetadata* CDocument::GetMetadata() {
  return &GetPart<CMetadata>(EDocumentPart::Metadata, this, m_file->GetInfo(), GetMetadataStream());
}

bool CDocument::SetMetadata(CMetadata* metadata) {
  SetPart(EDocumentPart::Metadata, metadata);
  return true;
}

bool CDocument::ClearMetadata() { return SetMetadata(nullptr); }
bool CDocument::PrepareMetadata() { return GetMetadata()->Install(m_updatesMetadata); }

}  // namespace PDF
