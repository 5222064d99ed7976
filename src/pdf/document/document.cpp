#include "pdf/document/document.h"

#include "bse/file/file_stream.h"
#include "bse/stream/memory_stream.h"
#include "doc/cms/cms.h"
#include "pdf/document/name_tree.h"
#include "pdf/document/page_tree.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/values.h"

namespace PDF {

CDocument::CDocument(BSE::IErrorContext* context)
    : m_pErrorContext(context), m_ownFile(new CFile(context)), m_pFile(m_ownFile.get()) {
  m_pFile->SetDocument(this);
}

CDocument::CDocument(CFile* file) : m_pErrorContext(file), m_pFile(file) {
  m_pFile->SetDocument(this);
  m_catalog = m_pFile->GetRoot();
  Complete(false);
}

CDocument::~CDocument() {
  CDocument::Close();
  m_pFile->SetDocument(nullptr);  // the file may be the caller's
}

// Opening.

bool CDocument::Open(BSE::IStream* input, const CTextString& password, bool keepSource) {
  Close();
  if (!m_pFile->Open(input, keepSource)) return false;
  if (!Authenticate(password) || !OpenWrapped(password, keepSource)) {
    Close();
    return false;
  }
  Complete(keepSource);
  return true;
}

// A damaged file may find its catalog only when it can be decrypted.
bool CDocument::Authenticate(const CTextString& password) {
  if (!m_pFile->Authenticate(password)) return false;
  m_catalog = m_pFile->GetRoot();
  return true;
}

// The data of a file specification.
static CObjectPtr GetEmbeddedFileStream(const CObjectPtr& specification) {
  CObjectPtr files = specification["EF"];
  for (const char* key : {"UF", "F", "DOS", "Mac", "Unix"})
    if (CObjectPtr stream = files[key]) return stream;
  return nullptr;
}

// A collection may name a document to show first, and a wrapper holds the one document that it is about.
bool CDocument::OpenWrapped(const CTextString& password, bool keepSource) {
  CObjectPtr collection = m_catalog["Collection"];
  if (!collection->IsDictionary()) return true;
  const char* view = collection["View"]->GetName();
  bool hidden = view && *view == 'H', required = false;
  m_bCollection = !hidden;
  CObjectPtr embedded, initial = collection["D"];
  if (initial->IsString()) {
    embedded = GetEmbeddedFileStream(FindNameTreeEntry(m_catalog["Names"]["EmbeddedFiles"], initial->GetStringValue()));
    if (embedded->IsStream()) m_bCollection = true;
  }
  if (hidden) {
    CObjectPtr payload = m_catalog["AF"][0];
    if (EqualsName(payload["AFRelationship"], "EncryptedPayload")) {
      embedded = GetEmbeddedFileStream(payload);
      required = embedded->IsStream();
    }
  }
  if (!embedded->IsStream() || !(required || m_bUnwrap)) return true;
  return OpenPayload(embedded, password, keepSource, required);
}

bool CDocument::OpenPayload(const CObjectPtr& embedded, const CTextString& password, bool keepSource, bool required) {
  auto file = std::make_unique<CFile>(m_pFile);
  file->SetConformance(m_pFile->GetConformance().GetCode(), m_pFile->IsValidating());
  CStreamPtr data(new BSE::CTempFileStream), source = embedded->OnGetDecodedStream();
  if (!source || !data->IsValid() || !data->CopyFrom(source, BSE::CopyAll) || !file->Open(data, keepSource)) {
    if (required) m_pFile->Report(new CError(Code::UnknownPayload));
    return !required;
  }
  m_payload = data;
  m_payloadFile = std::move(file);
  m_pFile = m_payloadFile.get();
  m_pFile->SetDocument(this);
  m_bCollection = false;
  return Authenticate(password);
}

void CDocument::Complete(bool keepSource) {
  m_optionalContent.Load(m_catalog["OCProperties"]);
  m_pageTree = std::make_unique<CBTree>(m_pFile, keepSource ? &m_version : nullptr);
}

// Closing.

bool CDocument::Close() {
  m_bCollection = false;
  if (!m_pFile->GetInputStreamProperty()) return m_ownFile ? m_pFile->Close() : true;
  Notify([this](CDocumentEventListener* listener) { listener->OnClose(this); });
  if (m_ownFile && m_bModified && m_pFile->KeepsSource()) PrepareSave();
  m_bModified = false;
  ReleaseContents();
  if (!m_ownFile) return true;
  bool closed = m_pFile->Close();
  if (m_payloadFile) {
    m_payload = nullptr;
    m_ownFile->Close();
    m_payloadFile.reset();
    m_pFile = m_ownFile.get();
  }
  return closed;
}

void CDocument::ReleaseContents() {
  m_pDefaultFont = nullptr;
  m_standardColorSpaces.fill(nullptr);
  for (CObjectCache& cache : m_caches) cache.clear();
  m_held.clear();
  for (auto& [number, page] : m_pages) page->DetachDocument();
  m_semanticObjects.clear();
  m_pages.clear();
  m_lastResources = nullptr;
  m_pageTree.reset();
  m_optionalContent.Clear();
  m_catalog = nullptr;
  m_bVersionLoaded = false;
}

bool CDocument::PrepareSave() { return !m_pageTree || m_pageTree->ReleaseNodes(); }

bool CDocument::IsEncrypted() const { return m_pFile->GetEncrypt(); }

bool CDocument::IsDynamicXFA() const {
  CObjectPtr form = m_catalog["AcroForm"]["XFA"];
  return m_catalog["NeedsRendering"]->GetBooleanValue() && (form->IsStream() || form->IsArray());
}

void CDocument::ApplyOCGUsage(COptionalContent::EEvent event) {
  m_optionalContent.ApplyUsage(m_catalog["OCProperties"]["D"], event);
}

CObjectPtr CDocument::CreateFormXObject(const BSE::CRect& box) {
  CObjectPtr form = m_pFile->CreateObject();
  form->AddEntry("Type", new CNameObject("XObject"));
  form->AddEntry("Subtype", new CNameObject("Form"));
  form->AddEntry("FormType", new CIntegerObject(1));
  form->AddEntry("BBox", CreateRectArray(box));
  form->Encode(new BSE::CMemoryStream(" ", 1), nullptr, nullptr);
  return form;
}

// Wrappers and caches.

BSE::IObject* CDocument::FindSemanticObject(int number) const {
  auto found = m_semanticObjects.find(number);
  return found == m_semanticObjects.end() ? nullptr : found->second;
}

bool CDocument::RegisterSemanticObject(int number, BSE::IObject* object) {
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

}  // namespace PDF
