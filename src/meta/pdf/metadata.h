// A document's metadata as one thing: the XMP packet of the catalog's "Metadata" stream, the document information
// dictionary, and the history that is still to be recorded. CDocument::GetMetadata has the document's own.
//
// A packet that is not changed is never written anew. Whoever changes it other than through this class calls
// Invalidate; whoever wants changes to an opened document saved calls CDocument::SetModified.
#pragma once

#include <optional>

#include "bse/text/date.h"
#include "meta/pdf/xmp_environment.h"
#include "pdf/file/conformance.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// How the text of an entry of Info lies in XMP.
enum class EInfoKind { Text, LanguageAlternative, Date, FirstItem };

class CMetadata : public BSE::CObject, public IDocumentPart {
public:
  using CTextRef = XML::CTextRef;
  // Without these the setters make a packet only where PDF/A or PDF 2.0 wants one, and Info only where there is no
  // packet.
  enum EFlags : unsigned { ForceXmp = 1, ForceInfo = 2 };

  // Over a packet of the document's environment, the bytes of one, or a "Metadata" stream. These and Info may be null.
  CMetadata(CDocument* document, const CObjectPtr& info, XMP::CPacket* packet);
  CMetadata(CDocument* document, const CObjectPtr& info, BSE::IStream* data);
  CMetadata(CDocument* document, const CObjectPtr& info, const CObjectPtr& stream);

  // What `create` makes is filled from the other side.
  XMP::CPacket* GetMeta(bool create);
  CObjectPtr GetInfo(bool create);
  // The packet as bytes, and as an unfiltered stream of the document. Null when there is none or it can't be written.
  BSE::IStream* GetData(bool create);
  CObjectPtr GetStream(bool create);
  void SetPacket(XMP::CPacket* packet);
  bool SetPacketFromStream(BSE::IStream* stream);  // false, and no change, when it can't be read
  // A stream that gave no packet stays in the document as it is, until a packet is set or PDF/A wants one.
  CObjectPtr GetUnreadableStream() const { return m_isUnreadable ? m_stream : nullptr; }
  void SetUnreadableStream(const CObjectPtr& stream);  // of this document; for metadata that has no packet
  void Invalidate();
  bool IsChanged() const { return m_isChanged; }  // something was lost in reading or repairing

  // Where both have an entry, XMP wins. PDF 2.0 keeps only the dates in Info; PDF/A of level U or A drops what XMP
  // lacks.
  void SyncInfo();
  // SyncInfo and a repair. The packet of a PDF/A document that is then still not valid is dropped.
  void Store();
  // Whether there is a packet that gives no warning against the schemas of the document's part of PDF/A.
  bool Validate(BSE::IErrorContext* findings = nullptr);

  // Events are recorded at every UpdateForSave from now on; appended ones after the added ones. Parameters may be null.
  void AddHistoryEvent(CTextRef action, CTextRef parameters);
  void AppendHistoryEvent(CTextRef action, CTextRef parameters);
  // Makes the packet say what the document is: its format, version, and part and level of PDF/A.
  void SetPdfaIdentification();
  // Sets date and producer where there are none, the date of the metadata, and the history.
  void UpdateForSave();
  void SetNewDocument(bool isNew) { m_isNewDocument = isNew; }  // it then gets a creation date too

  // Units with the terminator, copied or, without a buffer, needed; 0 when there is no value or too little room.
  size_t GetTitle(BSE::WChar* buffer, size_t size) const { return CopyText(Title, buffer, size); }
  size_t GetAuthor(BSE::WChar* buffer, size_t size) const { return CopyText(Author, buffer, size); }
  size_t GetSubject(BSE::WChar* buffer, size_t size) const { return CopyText(Subject, buffer, size); }
  size_t GetCreator(BSE::WChar* buffer, size_t size) const { return CopyText(Creator, buffer, size); }
  size_t GetProducer(BSE::WChar* buffer, size_t size) const { return CopyText(Producer, buffer, size); }
  size_t GetKeywords(BSE::WChar* buffer, size_t size) const { return CopyText(Keywords, buffer, size); }
  size_t GetInfoEntry(CTextRef key, BSE::WChar* buffer, size_t size) const;  // from Info alone
  bool GetCreationDate(BSE::CDate& date) const { return GetDate(CreationDate, date); }
  bool GetModDate(BSE::CDate& date) const { return GetDate(ModDate, date); }
  bool GetTrapped(bool& isTrapped) const;

  // Null removes the entry from both sides.
  void SetTitle(CTextRef text, unsigned flags = 0) { SetText(Title, text, flags); }
  void SetAuthor(CTextRef text, unsigned flags = 0) { SetText(Author, text, flags); }
  void SetSubject(CTextRef text, unsigned flags = 0) { SetText(Subject, text, flags); }
  void SetCreator(CTextRef text, unsigned flags = 0) { SetText(Creator, text, flags); }
  void SetProducer(CTextRef text, unsigned flags = 0) { SetText(Producer, text, flags); }
  void SetKeywords(CTextRef text, unsigned flags = 0) { SetText(Keywords, text, flags); }
  void SetCreationDate(const BSE::CDate* date, unsigned flags = 0) { SetDate(CreationDate, date, flags); }
  void SetModDate(const BSE::CDate* date, unsigned flags = 0) { SetDate(ModDate, date, flags); }
  void SetTrapped(std::optional<bool> isTrapped, unsigned flags = 0);
  // Any key. False for a date that is no PDF date, and for "Trapped" other than "True", "False" and "Unknown".
  bool SetInfoEntry(CTextRef key, CTextRef value);

  // Info and the catalog's "Metadata" become those of this object. False when the packet could not be written.
  bool Install(bool update);
  void OnClose() override;

private:
  enum EEntry { Title, Author, Subject, Creator, CreationDate, Keywords, ModDate, Producer, EntryCount };
  struct SEntry;
  struct CXMPHistoryEvent {
    std::u16string action, parameters;
  };
  static const SEntry Entries[EntryCount];

  CMetadata(CDocument* document, const CObjectPtr& info);
  void Load();
  BSE::CObjectPtr<XMP::CPacket> ReadPacket(BSE::IStream* stream, bool& hasFailed);
  XMP::CMeta* GetRoot() const { return m_packet ? m_packet->GetMeta() : nullptr; }
  XMP::CMeta* GetRootToChange(bool create);
  CObjectPtr CreateObject() const;
  CConformance GetVersion() const;
  // PDF 2.0 wants XMP in place of Info; but where the packet is unreadable, a new one would take the place of one that
  // others may be able to read.
  bool PrefersXmp() const { return GetVersion().GetCode() >= CConformance::Pdf20 && !m_isUnreadable; }
  bool NeedsPacket() const { return GetVersion().IsPdfA() || PrefersXmp(); }

  std::u16string ProvideProducer();
  void RecordHistory(XMP::CMeta& root, CTextRef producer, const BSE::CDate& date);
  void DescribeKnownSchemas(XMP::CPoolPtr& pool, XMP::CSchemaDescriptionPool* base);
  void JoinAuthors();

  void SyncEntry(const SEntry& entry);
  XMP::CNode* CreateFromInfo(const SEntry& entry);
  XMP::CNode* RemoveUnlessDate(XMP::CNode* value);  // null when it was
  CString ReadForInfo(const SEntry& entry, XMP::CNode* value);
  const XMP::CNode* FindProperty(const SEntry& entry) const;
  CObjectPtr FindInInfo(const char* key) const;
  std::optional<std::u16string> GetText(EEntry which) const;
  size_t CopyText(EEntry which, BSE::WChar* buffer, size_t size) const;
  bool GetDate(EEntry which, BSE::CDate& date) const;
  void SetText(EEntry which, CTextRef text, unsigned flags);
  void SetDate(EEntry which, const BSE::CDate* date, unsigned flags);
  XMP::CMeta* GetRootForSetter(unsigned flags);
  void SetProperty(const SEntry& entry, XMP::CNode* value);
  void SetKeywordItems(CTextRef keywords);
  void SetInInfo(const char* key, const CObjectPtr& value, bool create, bool keepOut);

  CDocument* m_document;  // null once it is closed
  BSE::CObjectPtr<CXMPEnvironment> m_environment;
  CObjectPtr m_info;
  BSE::CObjectPtr<XMP::CPacket> m_packet;
  CStreamPtr m_data;  // the packet as it was read or written; null when that is out of date
  CObjectPtr m_stream;
  std::vector<CXMPHistoryEvent> m_pendingEvents, m_laterEvents;
  bool m_isDirty = false;  // the stream is out of date
  bool m_isUnreadable = false;
  bool m_isNewDocument = false;
  bool m_isChanged = false;
};

// Appends the items of a list of keywords: they end at commas, semicolons, line ends and double spaces, unless quoted.
void SplitKeywords(XML::CTextRef text, XMP::CArray* array);

// The text that stands for Info in a property of that kind; a plain literal is taken for any kind. Null when there is
// none.
XML::CTextRef GetInfoText(const XMP::CNode* value, EInfoKind kind);

}  // namespace PDF
