/*
 * Opens, reads and closes one document and keeps the objects cached for it. Open first closes what
 * was there, reads the file, authenticates to reach the catalog, may step into an embedded
 * document, and then loads layers and the page tree from whichever catalog it ended with. From
 * then on m_file is the file being read, while m_ownFile stays the outer one, or null when the
 * file is the caller's. Close goes the other way: listeners, saving, release of the contents, then
 * the files, the inner before the outer.
 */
#include "pdf/document/document.h"

#include <ranges>

#include "bse/file/file_stream.h"
#include "bse/shield.h"
#include "bse/stream/copy_within_room.h"
#include "bse/stream/memory_stream.h"
#include "doc/cms/cms.h"
#include "pdf/document/embedded_file_stream.h"
#include "pdf/document/name_tree.h"
#include "pdf/document/page_tree.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

// m_ownFile is declared before m_file and so is initialised first; swapping the two members would
// make m_file read an unset pointer.
CDocument::CDocument(BSE::IErrorContext* context)
    : m_errorContext(context), m_ownFile(new CFile(context)), m_file(m_ownFile.get()) {
  m_file->SetDocument(this);
}

// The file must be open and authenticated by now, since its root is read at once. m_ownFile stays
// null, which is how Close knows to leave the file open.
CDocument::CDocument(CFile* file) : m_errorContext(file), m_file(file) {
  m_file->SetDocument(this);
  m_catalog = m_file->GetRoot();
  Complete(false);
}

CDocument::~CDocument() {
  // The qualified call runs this class's Close even if a derived class overrides it. An exception
  // that left a destructor would end the program.
  BSE::Shield([this] { CDocument::Close(); });
  m_file->SetDocument(nullptr);  // the file may be the caller's
}

// Opening.

bool CDocument::Open(BSE::IStream* input, const CTextString& password, bool keepSource) {
  return Open(input, nullptr, password, keepSource);
}

bool CDocument::Open(BSE::IStream* input, BSE::IStream* fdf, const CTextString& password, bool keepSource) {
  Close();
  // Close returns early when no file was open and then leaves this flag alone, so a version that
  // was set beforehand would otherwise pass for that of the opened file.
  m_isVersionLoaded = false;
  // Without a separate FDF the input is tried as a PDF first, and as an FDF only when that fails.
  const bool isOpen = fdf && input
                          ? OpenMerged(fdf, input, password)
                          : m_file->Open(input, keepSource) || (m_acceptsFDF && OpenMerged(input, nullptr, password));
  if (!isOpen) return false;
  // Authenticate has to come first: it sets the catalog in which OpenWrapped looks for a
  // collection.
  if (!Authenticate(password) || !OpenWrapped(password, keepSource)) {
    Close();
    return false;
  }
  Complete(keepSource);
  return true;
}

// A damaged file may find its catalog only when it can be decrypted.
bool CDocument::Authenticate(const CTextString& password) {
  if (!m_file->Authenticate(password)) return false;
  m_catalog = m_file->GetRoot();
  return true;
}

// A collection may name a document to show first, and a wrapper holds the one document that it is about.
bool CDocument::OpenWrapped(const CTextString& password, bool keepSource) {
  // False means that the whole opening fails. With a view "H" and an encrypted payload in the
  // first "AF" entry, the payload is required; a document named by "D" is optional, and if it
  // can't be read the outer one stays open.
  CObjectPtr collection = m_catalog["Collection"];
  if (!collection->IsDictionary()) return true;
  const char* view = collection["View"]->GetName();
  bool hidden = view && *view == 'H', required = false;
  m_isCollection = !hidden;
  CObjectPtr embedded, initial = collection["D"];
  if (initial->IsString()) {
    embedded = GetEmbeddedFileStream(FindNameTreeEntry(m_catalog["Names"]["EmbeddedFiles"], initial->GetStringValue()));
    if (embedded->IsStream()) m_isCollection = true;
  }
  if (hidden) {
    CObjectPtr payload = m_catalog["AF"][0];
    if (EqualsName(payload["AFRelationship"], "EncryptedPayload")) {
      embedded = GetEmbeddedFileStream(payload);
      required = embedded->IsStream();
    }
  }
  // SetUnwrap(false) holds back only the optional document; a required payload is opened
  // regardless.
  if (!embedded->IsStream() || !(required || m_unwraps)) return true;
  return OpenPayload(embedded, password, keepSource, required);
}

bool CDocument::OpenPayload(const CObjectPtr& embedded, const CTextString& password, bool keepSource, bool required) {
  // Until everything has succeeded the new file is only a local, so a failure leaves m_file and
  // the outer catalog as they were.
  auto file = std::make_unique<CFile>(m_file);
  file->SetConformance(m_file->GetConformance().GetCode(), m_file->IsValidating());
  CStreamPtr data(new BSE::CTempFileStream), source = embedded->OnGetDecodedStream();
  if (!source || !data->IsValid() || !BSE::CopyWithinRoom(source, *data) || !file->Open(data, keepSource)) {
    if (required) m_file->Report(new CError(Code::UnknownPayload));
    return !required;
  }
  m_payload = data;
  m_payloadFile = std::move(file);
  m_file = m_payloadFile.get();
  m_file->SetDocument(this);
  m_isCollection = false;
  // This replaces the outer catalog with the payload's. The same password is tried, and if it
  // doesn't fit, Open fails even for an optional document, as m_file has been switched already.
  return Authenticate(password);
}

void CDocument::Complete(bool keepSource) {
  m_optionalContent.Load(m_catalog["OCProperties"]);
  m_pageTree = std::make_unique<CBTree>(m_file, keepSource ? &m_version : nullptr);
}

// Closing.

bool CDocument::Close() {
  m_isCollection = false;
  if (!m_file->GetInputStream()) return true;
  if (!m_file->GetInputStreamProperty()) return !m_ownFile || m_file->Close();
  Notify([this](CDocumentEventListener* listener) { listener->OnClose(this); });
  // A file that is the caller's, or that doesn't keep its source, counts as saved without being
  // written.
  const bool isSaved = !m_ownFile || !m_file->KeepsSource() || SaveForClosing();
  m_isModified = false;
  ReleaseContents();
  if (!m_ownFile) return true;
  // The file is closed before isSaved is looked at, so a failed save still closes it and is still
  // reported.
  bool closed = m_file->Close() && isSaved;
  if (m_payloadFile) {
    m_payload = nullptr;
    m_ownFile->Close();
    m_payloadFile.reset();
    m_file = m_ownFile.get();
  }
  return closed;
}

// The objects are written while those who made them still live. A document that is wrapped in another cannot be saved.
bool CDocument::SaveForClosing() {
  // A new document that isn't marked as modified is written as it stands, without PrepareSave; any
  // other goes through Commit, which decides whether there is anything to write.
  const bool isNew = !m_file->IsOpen();  // then all that is in memory is meant for it
  const bool isSaved = BSE::ShieldAndReport(
      m_file, false, [&] { return isNew && !m_isModified ? m_file->WriteChanges() : CDocument::Commit(); });
  m_file->IgnoreUnwrittenChanges();
  return isSaved;
}

void CDocument::ReleaseContents() {
  // The reverse of the order in which parts are saved: CreatedFonts closes first and
  // XMPEnvironment last. The local pointer keeps a part alive during its own call.
  for (BSE::CObjectPtr<IDocumentPart>& slot : std::views::reverse(m_parts))
    if (const BSE::CObjectPtr<IDocumentPart> part = std::move(slot)) part->OnClose();
  m_outputIntentKind.reset();
  m_updatesMetadata = true;
  m_defaultFont = nullptr;
  m_standardColorSpaces.fill(nullptr);
  for (CObjectCache& cache : m_caches) cache.clear();
  ForgetColorSpaces();
  m_held.clear();
  // Others may hold a page for longer than m_pages does, so each is detached from the document
  // before the map lets go.
  for (auto& [number, page] : m_pages) page->DetachDocument();
  m_semanticObjects.clear();
  m_pages.clear();
  m_lastResources = nullptr;
  m_pageTree.reset();
  m_optionalContent.Clear();
  m_catalog = nullptr;
  m_isVersionLoaded = false;
}

BSE::IStream* CDocument::GetInput() const { return (m_ownFile ? m_ownFile.get() : m_file)->GetInputStream(); }

int64_t CDocument::GetInputLength() const {
  BSE::IStream* const input = GetInput();
  return input ? input->GetLength() : 0;
}

// While a payload is open this tells about the payload, not about its wrapper.
bool CDocument::IsEncrypted() const { return m_file->GetEncrypt(); }

bool CDocument::IsDynamicXFA() const {
  CObjectPtr form = m_catalog["AcroForm"]["XFA"];
  return m_catalog["NeedsRendering"]->GetBooleanValue() && (form->IsStream() || form->IsArray());
}

void CDocument::ApplyOCGUsage(COptionalContent::EEvent event) {
  m_optionalContent.ApplyUsage(m_catalog["OCProperties"]["D"], event);
}

CObjectPtr CDocument::CreateFormXObject(const BSE::CRect& box) {
  CObjectPtr form = AddEntries(m_file->CreateObject(), {{"Type", MakeName("XObject")},
                                                        {"Subtype", MakeName("Form")},
                                                        {"FormType", MakeInteger(1)},
                                                        {"BBox", CreateRectArray(box)}});
  // One blank makes it a proper stream that draws nothing.
  form->Encode(new BSE::CMemoryStream(" ", 1), nullptr, nullptr);
  return form;
}

// Wrappers and caches.

BSE::IObject* CDocument::FindSemanticObject(int number) const {
  auto found = m_semanticObjects.find(number);
  return found == m_semanticObjects.end() ? nullptr : found->second;
}

bool CDocument::RegisterSemanticObject(int number, BSE::IObject* object) {
  // Direct objects have the number 0 and would all share one entry, so they are passed over, still
  // with success. A second wrapper for a number replaces the first.
  if (number != 0) m_semanticObjects[number] = object;
  return true;
}

void CDocument::UnregisterSemanticObject(int number) { m_semanticObjects.erase(number); }

BSE::IObject* CDocument::FindCachedObject(ECache cache, std::string_view key) const {
  auto found = m_caches[cache].find(std::string(key));
  return found == m_caches[cache].end() ? nullptr : found->second.Get();
}

void CDocument::Cache(ECache cache, std::string_view key, BSE::IObject* object) {
  m_caches[cache][std::string(key)] = object;
}

void CDocument::Hold(BSE::IObject* object) { m_held.emplace_back(object); }

void CDocument::ForgetColorSpaces() {
  m_caches[CachedColorSpaces].clear();
  m_colorSpaces.clear();
}

}  // namespace PDF
