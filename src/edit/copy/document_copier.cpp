// The copy as a whole, and the catalog.
#include "edit/copy/document_copier.h"

#include "edit/copy/list_copier.h"
#include "edit/copy/struct_tree_copier.h"
#include "edit/copy/tree_copier.h"
#include "pdf/crypt/standard_security_handler.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

// The two own documents exist in any case, and the pointers choose between them and the given
// ones. The base starts with null files; Prepare supplies them before anything is copied.
CDocumentCopier::CDocumentCopier(BSE::IErrorContext* parent, CDocument* source, CDocument* target)
    : CLinkCopier(nullptr, nullptr),
      m_parent(parent),
      m_ownSource(parent),
      m_ownTarget(parent),
      m_sourceDocument(source ? source : &m_ownSource),
      m_targetDocument(target ? target : &m_ownTarget) {}

CDocumentCopier::CDocumentCopier(CDocument* source, CDocument* target)
    : CDocumentCopier(source ? source->GetFile() : nullptr, source, target) {}

CDocumentCopier::CDocumentCopier(const CDocumentCopier& other) : CDocumentCopier(other.m_parent) {
  m_flags = other.m_flags;
}

CDocumentCopier::~CDocumentCopier() = default;

bool CDocumentCopier::Refuse(BSE::IError* error) const {
  BSE::ReportError(m_parent, error);
  return false;
}

// Each public step calls this itself, so the steps also work singly. Tying the source's root to
// the target's makes a reference to the catalog, met while a page is copied, end at the target's
// catalog instead of pulling in a second one.
void CDocumentCopier::Prepare() {
  SetFiles(GetSourceFile(), GetTargetFile());
  // Signatures, for one, refer to the catalog.
  if (m_source->GetRoot()->IsIndirect())
    m_target->SetCopiedObjectNumber(m_source->GetRoot(), m_target->GetRoot()->GetObjNumber());
}

bool CDocumentCopier::OpenSource(BSE::IStream* input, const CTextString& password) {
  Close();
  if (!m_sourceDocument->Open(input, password)) return false;
  m_targetDocument->RequirePdfVersion(GetSourceFile()->GetMajorVersion(), GetSourceFile()->GetMinorVersion());
  return true;
}

void CDocumentCopier::Close() {
  m_schemaPool = nullptr;
  m_sourceDocument->Close();
}

void CDocumentCopier::GetSourceEncryption(SCreateOptions& options) const {
  // Any other value is the caller's own choice, and the options stay as they are.
  if (options.permissions != SourcePermissions) return;
  const auto* handler = dynamic_cast<const CStandardSecurityHandler*>(GetSourceFile()->GetSecurityHandler());
  options.permissions = handler ? handler->GetPermissions() : -1;
  if (!handler) return;
  // The handler counts bytes, the options bits: 16 becomes 128.
  options.keyBits = handler->GetKeyLength() * 8;
  options.stringMethod = handler->GetStringMethod();
  options.streamMethod = handler->GetStreamMethod();
}

bool CDocumentCopier::CopyDocument(BSE::IStream* output, SCreateOptions options) {
  if (!m_sourceDocument->IsOpen() || !CreateTarget(output, std::move(options))) return false;
  // Read after CreateTarget, which may have raised the version, and set again once the target is
  // closed.
  const CConformance version = m_targetDocument->GetVersion();
  // Pages go before the catalog because CopyPages reserves their copies, which destinations in the
  // outlines and elsewhere in the catalog then find. The first step that fails skips the rest, but
  // the target is closed all the same.
  const bool isCopied = CopyMetadata() && CopyPages(1, m_sourceDocument->GetPageCount()) && CopyCatalog();
  const bool isClosed = m_targetDocument->Close();
  m_targetDocument->SetConformance(version);  // for the next copy
  return isCopied && isClosed;
}

bool CDocumentCopier::CreateTarget(BSE::IStream* output, SCreateOptions options) {
  const auto isNamed = [](const char* method) { return method && *method; };
  // A source given to the constructor has not been through OpenSource, so its version is asked for
  // here. A PDF/A target keeps the version it has.
  if (!m_targetDocument->GetVersion().IsPdfA())
    m_targetDocument->RequirePdfVersion(GetSourceFile()->GetMajorVersion(), GetSourceFile()->GetMinorVersion());
  if (isNamed(options.stringMethod) || isNamed(options.streamMethod)) m_targetDocument->RequirePdfVersion(1, 6);
  GetSourceEncryption(options);
  // We write one method for both.
  if (!isNamed(options.streamMethod))
    options.streamMethod = isNamed(options.stringMethod) ? options.stringMethod : nullptr;
  // With AESV2 given for strings alone, the streams took it above; given for streams alone, the
  // strings take it here. With neither, both end up null. An empty name counts as none.
  if (!isNamed(options.stringMethod)) options.stringMethod = options.streamMethod;

  const bool linearizes = m_flags.linearizes || m_flags.linearizesWhenBeneficial;
  options.id = m_flags.keepsIdentifier ? GetSourceFile()->GetStoredID() : CString();
  // A linearized file has the first page's objects near its front, which is not known until all is
  // copied, so it can't be written as the copy goes along.
  options.writeDirectly = !linearizes && BSE::IsValidStream(output) && output->IsSeekable();
  options.useXRefStreams = m_flags.usesObjectStreams;
  if (!m_targetDocument->Create(output, options)) return false;
  GetTargetFile()->SetLinearizationOptions(linearizes, m_flags.linearizesWhenBeneficial);
  return true;
}

bool CDocumentCopier::CopyCatalog() {
  Prepare();
  const CObjectPtr source = GetDirect(m_source->GetRoot()), catalog = m_target->GetRoot();
  if (!catalog) return false;
  for (int i = source->GetBegin(); i != source->GetEnd(); i = source->GetNext(i))
    AddEntries(catalog, {{source->GetKey(i), CopyCatalogEntry(source->GetKey(i), source->GetValue(i))}});
  // The loop leaves the outlines out. The tree copier sets their links and counts anew instead of
  // taking over those of the source.
  AddEntries(catalog, {{"Outlines", CTreeCopier(m_source, m_target).Traverse(source["Outlines"])}});
  m_targetDocument->SetModified();
  return true;
}

CObjectPtr CDocumentCopier::CopyCatalogEntry(const char* key, const CObjectPtr& value) {
  const std::string_view name = key;
  // The target has its own Type and Pages, and copying the source's Pages would drag in pages
  // outside the range. CopyMetadata and CopyCatalog see to the other two.
  if (name == "Outlines" || name == "Metadata" || name == "Type" || name == "Pages") return nullptr;
  if (name == "StructTreeRoot") return CStructTreeCopier(m_source, m_target).CopyStructTree(value);
  if (name == "Threads" && value->IsArray()) return CopyThreads(value);
  // The hook is virtual, so a copier with a schema context moves to the type of this entry before
  // it is traversed.
  return OnDictionaryEntry(key, value);
}

CObjectPtr CDocumentCopier::CopyThreads(const CObjectPtr& threads) {
  const CObjectPtr list = MakeArray();
  CListCopier copier(m_source, m_target);
  for (int i = 0; i < threads->GetSize(); ++i) list->Add(copier.CopyThread(threads[i]));
  return MakeNumbered(*m_target, list);
}

}  // namespace PDF
