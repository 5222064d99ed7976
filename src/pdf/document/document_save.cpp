// Making a new document, and bringing the changes to one into its file.
#include "pdf/crypt/standard_security_handler.h"
#include "pdf/document/document.h"
#include "pdf/document/output_name_tree.h"
#include "pdf/document/page_tree.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// The names of the attachments: those that the file has, and those that were added.
struct SEmbeddedFileTree : IDocumentPart {
  // The tree is declared before isComplete and so exists by the time Load is called on it.
  explicit SEmbeddedFileTree(const CObjectPtr& root) : isComplete(tree.Load(root)) {}

  bool PrepareSave(CDocument& document) override {
    if (!tree.IsChanged()) return true;
    // Writing a tree that was read only in part would drop the names that weren't read, so the
    // save fails instead. An unchanged tree never gets this far.
    if (!isComplete) return false;
    const CObjectPtr root = tree.Serialize(&document);
    SetOrDeleteEntry(ProvideDictionary(document.GetCatalog(), "Names"), "EmbeddedFiles", root);
    // No root is right only for a tree without entries; otherwise the names couldn't be
    // serialized.
    return root || tree.GetEntries().empty();
  }

  COutputNameTree tree;
  bool isComplete;
};

}  // namespace

bool CDocument::Create(BSE::IStream* output, const SCreateOptions& options) {
  // Taken before Close, which may clear m_isVersionLoaded.
  const CConformance version = m_isVersionLoaded && m_version.IsSet() ? m_version : CConformance(CConformance::Pdf14);
  Close();
  if (!m_file->Create(output, options.id, options.writeDirectly, options.useXRefStreams)) return false;
  m_file->SetDocument(this);
  // The version has to stand before Encrypt, which refuses PDF/A and may raise the version to what
  // the handler needs.
  SetConformance(version);
  if (!Encrypt(options)) {
    m_file->Close();
    return false;
  }
  m_pageTree = std::make_unique<CBTree>(m_file, &m_version);
  return CreateCatalog();
}

bool CDocument::Encrypt(const SCreateOptions& options) {
  auto refuse = [this](unsigned code) {
    m_file->Report(new CError(code));
    return false;
  };
  // Either a password or a restriction is enough to encrypt: permissions of -4 do so even with
  // both passwords empty, while -1 with empty passwords leaves the file plain.
  const bool restricts = options.permissions != -1 && options.permissions != -2;
  if (!restricts && options.userPassword.IsEmpty() && options.ownerPassword.IsEmpty()) return true;
  if (m_version.IsPdfA()) return refuse(Code::EncryptedPdfA);
  auto handler = std::make_unique<CStandardSecurityHandler>(
      m_file, options.userPassword, options.ownerPassword,
      restricts ? options.permissions : CStandardSecurityHandler::AllPermissions, options.keyBits, options.stringMethod,
      options.streamMethod);
  if (!handler->IsValid()) return refuse(Code::BadEncryptionParameters);
  const auto [major, minor] = handler->GetRequiredVersion();
  RequirePdfVersion(major, minor);
  return m_file->SetSecurityHandler(std::move(handler));
}

bool CDocument::CreateCatalog() {
  m_catalog = m_file->CreateObject();
  const CObjectPtr pages = AddEntries(m_file->CreateObject(),
                                      {{"Type", MakeName("Pages")}, {"Kids", MakeArray()}, {"Count", MakeInteger(0)}});
  AddEntries(m_catalog, {{"Type", MakeName("Catalog")}, {"Pages", pages}});
  // Until the page tree lets go of them.
  m_catalog->Lock();
  pages->Lock();
  m_file->SetRoot(m_catalog);
  // Even a document that gets no pages therefore goes through PrepareSave when it is saved.
  m_isModified = true;
  m_resourceCounter = 0;
  return true;
}

bool CDocument::Commit() {
  if (!m_isModified && !m_file->IsModified()) return true;
  // When only the file has changed, its objects are written without calling the parts.
  const bool isPrepared = !m_isModified || PrepareSave();
  m_isModified = false;
  // WriteChanges comes first, so that what could be prepared is written even if a part failed; the
  // failure still shows in the result. A document inside a wrapper always answers false.
  return m_file->WriteChanges() && isPrepared && !m_payloadFile;
}

bool CDocument::PrepareSave() {
  if (!IsOpen()) return true;
  GetVersion();
  bool isPrepared = PrepareMetadata();
  // The &= doesn't stop at a failure, so each part gets its turn. The copied pointer keeps a part
  // alive should its slot be changed meanwhile.
  for (const BSE::CObjectPtr<IDocumentPart>& slot : m_parts)
    if (const BSE::CObjectPtr<IDocumentPart> part = slot) isPrepared &= part->PrepareSave(*this);
  m_catalog["StructTreeRoot"]->SetDirty(true);
  if (const CObjectPtr form = m_catalog["AcroForm"]; form && form->GetSize() == 0) m_catalog->DeleteEntry("AcroForm");
  // After the parts, which may still need the page tree's nodes.
  isPrepared &= m_pageTree->ReleaseNodes();
  m_file->GetInfo()->SetDirty(true);
  return isPrepared;
}

COutputNameTree& CDocument::GetEmbeddedFileTree() {
  return GetPart<SEmbeddedFileTree>(EDocumentPart::EmbeddedFileTree, m_catalog["Names"]["EmbeddedFiles"]).tree;
}

void CDocument::SetPart(EDocumentPart kind, IDocumentPart* part) { m_parts[static_cast<size_t>(kind)] = part; }

}  // namespace PDF
