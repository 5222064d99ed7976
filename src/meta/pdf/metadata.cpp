// Reading and writing the packet, and what is done to it before it is saved.
#include "meta/pdf/metadata.h"

#include "bse/maker.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/library.h"
#include "bse/version.h"
#include "meta/xmp/error_codes.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

// An info that is no dictionary counts as none, so GetInfo can create a new one.
CMetadata::CMetadata(CDocument* document, const CObjectPtr& info)
    : m_document(document), m_environment(document->GetXMPMetadata()), m_info(info->IsDictionary() ? info : nullptr) {}

// The packet is taken as it is. Unlike SetPacket, this neither invalidates the data nor syncs the
// info.
CMetadata::CMetadata(CDocument* document, const CObjectPtr& info, XMP::CPacket* packet) : CMetadata(document, info) {
  m_packet = packet;
}

CMetadata::CMetadata(CDocument* document, const CObjectPtr& info, BSE::IStream* data) : CMetadata(document, info) {
  m_data = data;
  Load();
}

CMetadata::CMetadata(CDocument* document, const CObjectPtr& info, const CObjectPtr& stream)
    : CMetadata(document, info) {
  if (!stream->IsStream()) return;
  m_stream = stream;
  m_data = stream->OnGetDecodedStream();
  Load();
}

// Afterwards GetVersion answers a default, CreateObject null and Install false. The packet is
// kept.
void CMetadata::OnClose() {
  m_document = nullptr;
  m_info = m_stream = nullptr;
  m_data = nullptr;
}

CConformance CMetadata::GetVersion() const { return m_document ? m_document->GetVersion() : CConformance(); }
CObjectPtr CMetadata::CreateObject() const { return m_document ? m_document->GetFile()->CreateObject() : nullptr; }

// A stream that cannot be rewound counts as empty. Otherwise one byte is read, so the position has
// moved on.
static bool IsEmptyStream(BSE::IStream* stream) {
  unsigned char first;
  return !stream->Rewind() || stream->ReadRaw(&first, 1) == 0;
}

BSE::CObjectPtr<XMP::CPacket> CMetadata::ReadPacket(BSE::IStream* stream, bool& hasFailed) {
  XMP::CPacketParser parser;
  const auto packet = parser.Parse(stream, m_environment->GetUriPool(), m_environment->GetErrorContext());
  hasFailed = parser.HasFailed();
  // A damaged packet is still used if its metadata was found, so a caller can get a packet and
  // hasFailed together.
  return hasFailed && !parser.HasFoundMeta() ? nullptr : packet;
}

void CMetadata::Load() {
  if (!m_data) return;
  if (!m_data->IsValid()) {
    m_document->GetFile()->Report(new BSE::CError(XMP::Code::Unreadable));
    m_isChanged = true;
  }
  // An empty stream is no failure: it is marked dirty but, with m_isChanged false, not unreadable.
  // Data that failed to parse without yielding a packet is unreadable, and GetStream then keeps
  // the old stream.
  if (m_isChanged || IsEmptyStream(m_data))
    Invalidate();
  else
    m_packet = ReadPacket(m_data, m_isChanged);
  m_isUnreadable = m_isChanged && !m_packet;
}

void CMetadata::SetUnreadableStream(const CObjectPtr& stream) {
  m_stream = stream;
  m_isUnreadable = true;
}

// Every change to the metadata has to come through here. Otherwise GetData would hand out the old
// bytes, and GetStream would return the old stream.
void CMetadata::Invalidate() {
  m_data = nullptr;
  m_isDirty = true;
}

XMP::CPacket* CMetadata::GetMeta(bool create) {
  if (!m_packet && create) SetPacket(m_environment->CreatePacket());
  return m_packet;
}

// Null if there is no packet and none is to be created. The data is invalidated even then.
XMP::CMeta* CMetadata::GetRootToChange(bool create) {
  GetMeta(create);
  Invalidate();
  return GetRoot();
}

void CMetadata::SetPacket(XMP::CPacket* packet) {
  m_packet = packet;
  m_isUnreadable = false;
  Invalidate();
  SyncInfo();
}

bool CMetadata::SetPacketFromStream(BSE::IStream* stream) {
  bool hasFailed = false;
  // The new packet is read before any member changes, so a failure leaves the old metadata in
  // place.
  const auto packet = BSE::IsValidStream(stream) && !IsEmptyStream(stream) ? ReadPacket(stream, hasFailed) : nullptr;
  if (!packet) return false;
  m_isChanged = hasFailed;
  SetPacket(packet);
  return true;
}

CObjectPtr CMetadata::GetInfo(bool create) {
  if (!m_info && create && (m_info = CreateObject())) {
    m_info->SetValueObject(MakeDictionary());
    SyncInfo();
  }
  return m_info;
}

// While nothing has changed, the data comes from the stream; after a change the packet is written
// out anew. Marking that result dirty tells GetStream that it still has to be stored. If writing
// fails, the answer is null.
BSE::IStream* CMetadata::GetData(bool create) {
  if (!m_data && m_stream && !m_isDirty) {
    m_data = m_stream->OnGetDecodedStream();
  } else if (!m_data && GetMeta(create)) {
    const auto written = BSE::MakeObject<BSE::CMemoryStream>();
    if (m_packet->Write(written)) m_data = written.Get();
    m_isDirty = true;
  }
  if (m_data) m_data->Rewind();
  return m_data;
}

CObjectPtr CMetadata::GetStream(bool create) {
  // An unreadable stream is kept as it is, even when dirty, unless a packet is asked for.
  if (m_stream && (!m_isDirty || (m_isUnreadable && !create))) return m_stream;
  if (!m_document || !GetData(create)) return nullptr;
  if (!m_stream) m_stream = CreateObject();
  AddEntries(m_stream, {{"Type", MakeName("Metadata")}, {"Subtype", MakeName("XML")}});
  m_stream->Encode(m_data, nullptr, nullptr);
  if (m_document->GetFile()->GetOutputStream()) m_stream->Flush(true);  // the file remembers a failure
  // The stream now holds the bytes, so GetData can decode them from there when they are next
  // needed.
  m_data = nullptr;
  m_isDirty = false;
  return m_stream;
}

void CMetadata::AddHistoryEvent(CTextRef action, CTextRef parameters) {
  Invalidate();
  m_pendingEvents.push_back({action.ToString(), parameters.ToString()});
}

// These events go behind all those of AddHistoryEvent, even ones added afterwards, such as
// "linearized" in Install. RecordHistory joins the two lists.
void CMetadata::AppendHistoryEvent(CTextRef action, CTextRef parameters) {
  Invalidate();
  m_laterEvents.push_back({action.ToString(), parameters.ToString()});
}

void CMetadata::SetPdfaIdentification() {
  if (!GetMeta(NeedsPacket())) return;
  XMP::CMeta& root = *GetRootToChange(false);
  const CConformance version = GetVersion();
  const auto [major, minor] = version.GetPdfVersion();
  root.SetLiteralProperty(root.UseNamespace(XMP::DublinCore), u"format", u"application/pdf");
  if (version.IsSet())
    root.SetLiteralProperty(root.UseNamespace(XMP::Pdf), u"PDFVersion",
                            XML::ToDecimal(major) + u'.' + XML::ToDecimal(minor));
  XML::CUri* ns = root.GetNamespace(XMP::PdfAIdentification);
  // These go in both cases, so that an older claim leaves no remains beside the new part and
  // level.
  for (const CTextRef name : {u"amd", u"corr"}) root.RemoveProperty(ns, name);
  if (version.IsPdfA()) {
    const int level = version.GetLevel();
    root.UseWithUsualPrefix(XMP::Namespaces[XMP::PdfAIdentification]);
    root.SetProperty(ns, u"part", root.CreateLiteral(version.GetPart()));
    root.SetLiteralProperty(ns, u"conformance",
                            level == CConformance::LevelA   ? u"A"
                            : level == CConformance::LevelB ? u"B"
                                                            : u"U");
  } else {
    root.RemoveNamespace(ns);  // also the claim of a later part of PDF/A, whose rules the writer does not keep
  }
}

// A producer that is already set stays. Otherwise one is composed, with ProductTitle in place of
// an empty product name, and stored, so later calls find it.
std::u16string CMetadata::ProvideProducer() {
  std::u16string producer = GetText(Producer).value_or(u"");
  if (!producer.empty()) return producer;
  producer = CTextRef(BSE::CLibrary::GetProductNameW()).ToString();
  if (producer.empty()) producer = XML::FromUtf8(ProductTitle);
  producer += XML::FromUtf8(" " VORLUX_VERSION_TEXT " (" + std::string(MakerAddress) + ')');
  SetProducer(producer);
  return producer;
}

void CMetadata::UpdateForSave() {
  Invalidate();
  BSE::CDate modified, created;
  // An existing modification date is kept and read into `modified`; otherwise it becomes the
  // current time. Creation date, metadata date and history all use this one value.
  if (!GetModDate(modified)) {
    modified.SetFromTime();
    SetModDate(&modified);
  }
  if (m_isNewDocument && !GetCreationDate(created)) SetCreationDate(&modified);
  const std::u16string producer = ProvideProducer();
  XMP::CMeta* root = GetRootToChange(NeedsPacket());
  // Without a packet, and with no need for one, just the dates and the producer have been
  // provided.
  if (!root) return;
  root->SetProperty(root->UseNamespace(XMP::Basic), u"MetadataDate", root->CreateLiteral(modified));
  RecordHistory(*root, producer, modified);
}

// One new identifier is made, and belongs to the last event.
void CMetadata::RecordHistory(XMP::CMeta& root, CTextRef producer, const BSE::CDate& date) {
  m_pendingEvents.insert(m_pendingEvents.end(), m_laterEvents.begin(), m_laterEvents.end());
  const bool isPdfA = GetVersion().IsPdfA();
  const unsigned mode = isPdfA ? XMP::CMeta::AlwaysTrack : XMP::CMeta::KeepTracking;
  const CTextRef noParameters = isPdfA ? u"No additional information provided" : nullptr;
  for (const CXMPHistoryEvent& event : m_pendingEvents)
    root.UpdateMediaManagement(mode, &event != &m_pendingEvents.back(), producer, date, event.action,
                               event.parameters.empty() ? noParameters : event.parameters);
  // Without events there is still one update, with neither producer nor action.
  if (m_pendingEvents.empty()) root.UpdateMediaManagement(mode, false, nullptr, date, nullptr, nullptr);
}

bool CMetadata::Install(bool update) {
  if (!m_document) return false;
  CFile& file = *m_document->GetFile();
  if (update) {
    // The event must be in the list before UpdateForSave records the history, and all changes must
    // be made before GetStream writes the packet.
    if (file.IsLinearizing()) AddHistoryEvent(u"linearized", nullptr);
    SetPdfaIdentification();
    UpdateForSave();
  }
  file.SetInfo(GetInfo(true));
  const CObjectPtr &catalog = m_document->GetCatalog(), stream = GetStream(update && NeedsPacket());
  // The catalog is touched only if the entry would differ, and an entry without a stream behind it
  // is removed.
  if (stream && !stream->Equals(catalog["Metadata"])) catalog->AddEntry("Metadata", stream);
  if (!stream && catalog->GetIndex("Metadata") >= 0) catalog->DeleteEntry("Metadata");
  // Having neither packet nor stream is a success; a packet that could not be turned into a stream
  // is not.
  return stream || !m_packet;
}

}  // namespace PDF
