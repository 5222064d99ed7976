/*
 * Finds, makes and adds pages by way of the page tree, and keeps one CPage_new for each page
 * object in m_pages, by object number. GetPage is the common entry: it creates that object as a
 * side effect, and the annotation queries and GetSemanticPage go through it. Without a page tree,
 * counts and numbers are 0 and pages are empty.
 */
#include "pdf/document/document.h"
#include "pdf/document/page_tree.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"

namespace PDF {

int CDocument::GetPageCount() { return m_pageTree ? m_pageTree->GetPageCount() : 0; }

CPage CDocument::GetPage(int number) {
  CObjectPtr page = m_pageTree ? m_pageTree->GetPage(number) : nullptr;
  if (!page && number >= 1 && number <= GetPageCount()) m_file->Report(new CError(Code::NoSuchPage));
  MakeSemanticPage(page, number);
  // Holding the last page's resources keeps them loaded for a next page that shares them.
  m_lastResources = page["Resources"];
  return page;
}

void CDocument::MakeSemanticPage(const CObjectPtr& page, int number) {
  if (!page->IsIndirect() || m_pages.contains(page->GetObjNumber())) return;
  const auto semantic = BSE::MakeObject<CPage_new>();
  // Entered before Load, so that a request for the same page during loading finds it here and
  // doesn't start a second one.
  m_pages.emplace(page->GetObjNumber(), semantic);
  semantic->Load(page, this);
  semantic->SetPageNumber(number);
}

void CDocument::ForgetPage(CPage_new* page) { m_pages.erase(page->GetObject()->GetObjNumber()); }

int CDocument::GetPageNumber(const CPage& page) { return m_pageTree ? m_pageTree->GetPageNumber(page) : 0; }

CPage_new* CDocument::GetSemanticPage(const CObjectPtr& page) {
  if (GetDocument(page) != this) return nullptr;
  if (CPage_new* known = CPage(page).GetSemanticPage()) return known;
  const int number = GetPageNumber(page);
  return number > 0 ? GetPage(number).GetSemanticPage() : nullptr;
}

bool CDocument::PageHasAnnotations(int number) {
  CObjectPtr annotations = GetPage(number)["Annots"];
  return annotations->IsArray() && annotations->GetSize() > 0;
}

bool CDocument::PageHasPopupAnnotation(int number) {
  CObjectPtr annotations = GetPage(number)["Annots"];
  for (int i = 0, size = annotations->GetSize(); i < size; ++i)
    if (EqualsName(annotations[i]["Subtype"], "Popup")) return true;
  return false;
}

bool CDocument::AddPage(const CObjectPtr& page) {
  m_isModified = true;
  if (!m_pageTree || !page->IsIndirect() || page->GetFile() != m_file) return false;
  // The number that the page is about to get: with three pages in the tree it becomes 4.
  if (CPage_new* semantic = CPage(page).GetSemanticPage()) semantic->SetPageNumber(GetPageCount() + 1);
  m_file->GetXRefTable().Trim();  // of the objects that earlier pages have left
  return m_pageTree->AddPage(page) > 0;
}

CPage CDocument::CreatePage() { return CreateCopiedPage(CPage()); }

CPage CDocument::CreateCopiedPage(const CPage& source) {
  if (!m_pageTree) return {};
  GetVersion();  // the tree looks at it
  CObjectPtr page = m_pageTree->NewPageObject(source);
  m_isModified = true;
  MakeSemanticPage(page, GetPageCount() + 1);
  return page;
}

}  // namespace PDF
