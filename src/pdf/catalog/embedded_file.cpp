/*
 * Moves an embedded file between its attributes in memory and two PDF objects: the file
 * specification and the stream with the data. Load fills the attributes, setters change them and
 * raise flags, and Serialize writes back only what the flags ask for. m_needsUpdate concerns the
 * specification and m_isDataChanged the stream, so a change to the stream has to raise both, or
 * Serialize returns before it gets there. The free functions at the end build a new file from a
 * stream or a path, which stays apart from any document until it is serialized.
 */
#include "pdf/catalog/embedded_file.h"

#include "bse/file/file.h"
#include "bse/net/http_client.h"
#include "bse/system/trace.h"
#include "bse/text/path_text.h"
#include "pdf/catalog/file_spec.h"
#include "pdf/document/document.h"
#include "pdf/document/embedded_file_stream.h"
#include "pdf/document/output_name_tree.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// The last page that lists the file.
int FindAssociatedPage(CDocument& document, const CObjectPtr& spec) {
  int found = CEmbeddedFile::NoAssociation;
  for (int number = 1; number <= document.GetPageCount(); ++number) {
    const CObjectPtr files = document.GetPageTree()->PeekAtPage(number, "AF");
    for (int i = 0; files->IsArray() && i < files->GetSize(); ++i)
      if (files[i] == spec) found = number;
  }
  // A file that only the catalog lists gives NoAssociation here; m_keepsRelationship then saves
  // its AFRelationship from being deleted.
  return found;
}

// A specification that is no object of its own is saved with the tree that holds it.
void MarkAttachmentChanged(CDocument& document, const CObjectPtr& spec) {
  document.SetModified();
  if (spec->IsIndirect()) return;
  COutputNameTree& tree = document.GetEmbeddedFileTree();
  for (const auto& [key, value] : tree.GetEntries())
    if (value == spec) tree.SetAt(key, spec);
}

bool HasText(const BSE::WChar* text) { return text && *text; }

BSE::CString ToUtf8Name(const BSE::WChar* text) { return BSE::WideToUtf8(BSE::CWString(text).GetView()); }

}  // namespace

// Fills the members directly or marks them clean at the end, so a file that was only loaded is not
// written again. A failure on the name returns before the other attributes are read.
bool CEmbeddedFile::Load(const CObjectPtr& spec, CDocument* document) {
  if (!spec || !CSemanticObject::Load(spec) || !CFileSpec(spec).GetFileName(m_fileName)) return false;
  LoadStream(GetEmbeddedFileStream(spec));
  GetFileSpecDescription(spec, m_description);
  m_relationship = PDF::GetAFRelationship(spec);
  m_keepsRelationship = PDF::GetAFRelationship(spec);
  m_associatedPage = document ? FindAssociatedPage(*document, spec) : NoAssociation;
  m_needsUpdate = m_isDataChanged = false;
  return true;
}

void CEmbeddedFile::LoadStream(const CObjectPtr& stream) {
  const CObjectPtr parameters = stream["Params"];
  m_subtype = stream["Subtype"]->GetName();
  // A missing date leaves the member as it was; for m_modDate that is at first the time of
  // construction.
  if (const BSE::CDate date = GetDate(parameters["ModDate"]); date.IsSet()) m_modDate = date;
  if (const BSE::CDate date = GetDate(parameters["CreationDate"]); date.IsSet()) m_creationDate = date;
  // -1 stands for an unknown size.
  m_size = parameters["Size"] ? parameters["Size"]->GetIntegerValue() : -1;
  m_checkSum = parameters["CheckSum"]->GetStringValue();
  // Remembers that the stream was found and not made here, so SerializeStream won't overwrite it.
  m_isStreamLoaded = stream->IsStream();
  m_streamObject = m_isStreamLoaded ? stream : nullptr;
  m_data = m_streamObject->OnGetDecodedStream();
}

// The stream is written first, so when that fails the specification stays untouched. A document is
// needed to create a new specification or stream; an existing specification with an unchanged
// stream can be updated without one.
PDF::CObject* CEmbeddedFile::Serialize(CDocument* document) {
  if (m_object && !m_needsUpdate) return m_object;
  const CObjectPtr stream(SerializeStream(document));
  if (!stream || (!m_object && !document)) return nullptr;
  if (!m_object) m_object = document->GetFile()->CreateObject();
  if (!m_object) return nullptr;
  AddEntries(m_object,
             {{"Type", MakeName("Filespec")}, {"F", MakeTextString(m_fileName)}, {"UF", MakeTextString(m_fileName)}});
  SetOrDeleteEntry(m_object, "Desc", Entry::Text(m_description));
  m_object->AddEntry("EF", MakeDictionary({{"F", stream}}));
  // Without a page, the catalog or a relationship found on loading, the entry is removed rather
  // than written as Unspecified.
  const bool isRelated = m_associatedPage >= 0 || m_keepsRelationship;
  SetOrDeleteEntry(m_object, "AFRelationship", isRelated ? Entry::Name(GetAFRelationship()) : nullptr);
  // The exchange empties the member once its value is handed over. Without a document it stays,
  // and m_needsUpdate below remains true so that a later call writes it.
  if (m_collectionItem && document)
    m_object->AddEntry("CI", MakeNumbered(*document->GetFile(), std::exchange(m_collectionItem, nullptr)));
  if (document) MarkAttachmentChanged(*document, m_object);
  m_needsUpdate = m_collectionItem;
  return m_object;
}

// Reuses the stream object while nothing in it has changed. A loaded stream gives way to a new
// object, since others may share it; one made here is filled again in place.
PDF::CObject* CEmbeddedFile::SerializeStream(CDocument* document) {
  if (m_streamObject && !m_isDataChanged) return m_streamObject;
  if (!BSE::IsValidStream(m_data.Get())) return nullptr;
  if (m_streamObject && !m_isStreamLoaded) {
    BSE::Trace("D", "PDF Document", "Embedded file stream is serialized twice.");
  } else {
    if (!document) return nullptr;
    m_streamObject = document->GetFile()->CreateObject();
    // From now on the object is this file's own, and the next change goes into it.
    m_isStreamLoaded = false;
  }
  AddEntries(m_streamObject, {{"Type", MakeName("EmbeddedFile")}, {"Params", MakeParameters()}});
  SetOrDeleteEntry(m_streamObject, "Subtype", Entry::Name(GetSubtype()));
  // The data may have been read before, and encoding has to begin at its start.
  m_data->Rewind();
  if (!m_streamObject->Encode(m_data, "FlateDecode", nullptr)) return nullptr;
  // Cleared only after the encoding succeeded, so a failed attempt is repeated by the next call.
  m_isDataChanged = false;
  return m_streamObject;
}

CObjectPtr CEmbeddedFile::MakeParameters() {
  // A positive length of the data replaces the stored size; otherwise the stored one stays. After
  // SetStream with empty data it is -1, and Size is left out.
  if (const int64_t length = m_data->GetLength(); length > 0) m_size = length;
  return MakeDictionary({{"Size", m_size > 0 ? MakeInteger(m_size) : nullptr},
                         {"CheckSum", Entry::String(m_checkSum)},
                         {"ModDate", CreateDateString(m_modDate)},
                         {"CreationDate", Entry::Date(m_creationDate)}});
}

// Size and checksum describe the former data, so they can't outlive it.
void CEmbeddedFile::SetStream(BSE::IStream* data) {
  m_data = data;
  m_size = -1;
  m_checkSum.Clear();
  m_needsUpdate = m_isDataChanged = true;
}

// Dates are kept in the stream's Params, so the stream has to be written again too. Unlike Change,
// this raises the flags even for an equal date.
void CEmbeddedFile::SetDate(BSE::CDate& attribute, const BSE::CDate& date) {
  attribute = date;
  m_needsUpdate = m_isDataChanged = true;
}

void CEmbeddedFile::SetCollectionField(const BSE::WChar* name, const CObjectPtr& value) {
  // Starts from the entries already there, so the other columns survive, and the document's own
  // dictionary stays as it is until Serialize.
  if (!m_collectionItem) m_collectionItem = AddEntriesOf(MakeDictionary(), m_object["CI"]);
  m_needsUpdate = true;
  const BSE::CString key = ToUtf8Name(name);
  if (key.GetView() == "Desc")
    SetDescription(GetText(value));
  else if (key.GetView() == "ModDate")
    SetModDate(GetDate(value));
  else if (key.GetView() == "CreationDate")
    SetCreationDate(GetDate(value));
  else
    m_collectionItem->AddEntry(key, value);
}

void CEmbeddedFile::AddName(const CString& name) {
  if (std::ranges::find(m_names, name) == m_names.end()) m_names.push_back(name);
}

BSE::CObjectPtr<CEmbeddedFile> CreateEmbeddedFile(BSE::IStream* data, const SEmbeddedFileAttributes& attributes) {
  if (!BSE::IsValidStream(data)) return nullptr;
  const auto file = BSE::MakeObject<CEmbeddedFile>();
  file->SetStream(data);
  // A given name wins; else a stream named docs/a.pdf makes a.pdf. With neither, the name stays
  // empty.
  if (HasText(attributes.fileName))
    file->SetFileName(attributes.fileName);
  else if (data->GetName())
    file->SetFileName(BSE::PathLastSegment(BSE::ToWide(data->GetName())));
  file->SetAssociatedPage(attributes.associatedPage);
  if (HasText(attributes.relationship)) file->SetAFRelationship(ToUtf8Name(attributes.relationship));
  if (HasText(attributes.subtype)) file->SetSubtype(ToUtf8Name(attributes.subtype));
  file->SetDescription(attributes.description);
  // Otherwise the time set by the constructor remains.
  if (attributes.modDate && attributes.modDate->IsSet()) file->SetModDate(*attributes.modDate);
  return file;
}

BSE::CObjectPtr<CEmbeddedFile> CreateEmbeddedFile(const char* path, const SEmbeddedFileAttributes& attributes) {
  const auto file = CreateEmbeddedFile(BSE::OpenFileOrURL(path, nullptr).Get(), attributes);
  const BSE::CFile onDisk(path);
  // The time on disk is taken only when the caller gave none. For an address nothing exists on
  // disk, and the time of construction stays.
  if (file && !(attributes.modDate && attributes.modDate->IsSet()) && onDisk.Exists()) {
    const int64_t time = onDisk.GetModificationTime();
    BSE::CDate date;
    if (date.SetFromTime(&time)) file->SetModDate(date);
  }
  return file;
}

}  // namespace PDF
