// The files that a document carries.
#include "bse/system/trace.h"
#include "pdf/catalog/embedded_file.h"
#include "pdf/catalog/embedded_file_list.h"
#include "pdf/document/document.h"
#include "pdf/document/name_tree.h"
#include "pdf/document/output_name_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

CEmbeddedFileList& GetFileList(CDocument& document) {
  return document.GetPart<CEmbeddedFileList>(EDocumentPart::EmbeddedFiles, document);
}

// PDF/A-3 wants every file associated with something; before PDF 2.0 nothing else knows associations.
int ChooseAssociation(const CConformance& version, int wanted) {
  // NoAssociation is -1, so the maximum lifts it to 0, the document itself, while a wanted page 3
  // stays 3.
  if (version.GetPart() >= 3) return std::max(wanted, CEmbeddedFile::DocumentAssociation);
  return version.GetPdfVersion().first < 2 ? CEmbeddedFile::NoAssociation : wanted;
}

void Associate(CFile& file, const CObjectPtr& target, const CObjectPtr& spec) {
  if (!target["AF"]->IsArray()) target->AddEntry("AF", MakeNumbered(file, MakeArray()));
  ProvideArray(target, "AF")->Add(spec);
  spec->Flush(true);
}

}  // namespace

// A file that already has a key counts as added and gives true without a second entry. The order
// matters: the association is settled, the specification written, the key entered, and only then
// is the file listed in AF, so a refused key leaves no association behind.
bool CDocument::AddEmbeddedFile(CEmbeddedFile* file, unsigned index) {
  if (!file || !IsOpen()) return false;
  if (!file->GetNames().empty()) {
    BSE::Trace("D", "PDF Document", "Embedded file was added to document already.");
    return true;
  }
  // Set before Serialize, which looks at the associated page to decide whether AFRelationship is
  // written.
  const int page = ChooseAssociation(GetVersion(), file->GetAssociatedPage());
  file->SetAssociatedPage(page);
  const CObjectPtr target = page > 0 ? GetPage(page) : page == 0 ? m_catalog : nullptr;
  if (page > 0 && !target) return false;
  const CObjectPtr spec(file->Serialize(this));
  // Index 3 with the name a.txt makes the key "<3>a.txt"; index 0 adds no prefix.
  CTextString key(index ? ("<" + std::to_string(int(index)) + ">").c_str() : "");
  key.Append(file->GetFileName());
  if (!spec || !AddEmbeddedFileToList(key, spec, false)) return false;
  if (target) Associate(*m_file, target, spec);
  file->AddName(key);
  return true;
}

// The list is brought up to date only on request; the tree gets the entry in both cases.
bool CDocument::AddEmbeddedFileToList(CTextString& key, const CObjectPtr& spec, bool list) {
  if (!GetEmbeddedFileTree().AddUnique(key, spec)) return false;
  SetModified();
  if (list) {
    GetFileList(*this).Add(spec);
    // Sorting again after each addition keeps the indexes of GetEmbeddedFile in the collection's
    // order, so an index taken earlier may now mean another file.
    GetFileList(*this).Sort(m_catalog["Collection"]);
  }
  return true;
}

CObjectPtr CDocument::FindEmbeddedFile(const CString& key) { return GetEmbeddedFileTree().Lookup(key); }

CObjectPtr CDocument::ResolveFileReference(const CObjectPtr& reference) {
  return reference->IsString() ? FindEmbeddedFile(reference->GetStringValue()) : nullptr;
}

bool CDocument::IsInitialDocument(const CObjectPtr& spec) {
  // The test for null comes first, or a null specification would equal the null of a collection
  // that names no initial document.
  return spec && ResolveFileReference(m_catalog["Collection"]["D"]) == spec;
}

int CDocument::GetEmbeddedFileCount() { return GetFileList(*this).GetCount(); }

CObjectPtr CDocument::GetEmbeddedFile(int index) { return GetFileList(*this).Get(index); }

void CDocument::CollectEmbeddedFiles(const CObjectPtr& node) {
  CEmbeddedFileList& list = GetFileList(*this);
  ForEachNameTreeEntry(node, [&](const CString&, const CObjectPtr& spec) { list.Add(spec); });
}

}  // namespace PDF
