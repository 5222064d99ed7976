/*
 * Lets the pages of a PDF document be walked by number, created, filled and added through the
 * abstract page interface. The extractor and the document both wrap a page of the PDF layer in an
 * adapter that is tied to the document. The adapter keeps the resources it has found, and its end
 * empties the document's list of loaded objects as well as the page itself, so the document must
 * still be there at that moment.
 */
#include "pdfdoc/adapter/page.h"

#include "bse/system/trace.h"
#include "pdf/file/file.h"

namespace PDFDOC {
namespace {

[[noreturn]] void FailOnPage(const char* message) {
  BSE::Trace("E", "cnv pdf", message);
  BSE::Throw(BSE::UnknownError);
}

// A dictionary with the same values, down to the given number of levels.
PDF::CObjectPtr CopyLevels(const PDF::CObjectPtr& dictionary, int levels) {
  // Below the last level, values are shared with the original. With 2 levels a resource dictionary
  // and its font dictionary are new, while the fonts in it are the same objects.
  PDF::CObjectPtr copy = PDF::MakeDictionary();
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i)) {
    const PDF::CObjectPtr value = dictionary->GetValue(i);
    copy->AddEntry(dictionary->GetKey(i), levels > 1 && value->IsDictionary() ? CopyLevels(value, levels - 1) : value);
  }
  return copy;
}

}  // namespace

// The handle on the resources lets go first, before the objects under it are unloaded.
// UnloadObjects works on the whole document: what other pages have had read leaves memory too, and
// is read anew when needed.
CPage::~CPage() {
  m_resources.Attach(nullptr);
  m_document->UnloadObjects();
  Unload();
  m_document->GetFile()->GetXRefTable().Trim();
}

void CPage::GetMediaBox(BSE::CRect& box) {
  if (!PDF::CPage::GetMediaBox(box)) FailOnPage("Unknown error while getting the page media box.");
}

void CPage::SetRotate(int degrees) {
  if (degrees != 0) PDF::CPage::SetRotate(degrees);
}

void CPage::SetUserUnit(double points) {
  if (points != 1) GetDictionary()->AddEntry("UserUnit", PDF::MakeReal(points));
}

bool CPage::AddToDocument() {
  // Failure throws, so the result can only be true.
  if (!m_document->AddPage(GetDictionary()))
    FailOnPage("Unknown error while adding page to document (should not happen!)");
  return true;
}

PDF::CResources* CPage::GetResources(bool create) {
  if (m_resources) return &m_resources;
  // Inherited resources may serve other pages as well. The copy goes deep enough that a name added
  // to one of its categories stays with this page.
  if (create && !GetDictionary()["Resources"]) SetResources(CopyLevels(PDF::CPage::GetResources(), 2));
  m_resources = PDF::CResources::OfPage(GetDictionary());
  return &m_resources;
}

// A handle keeps the stream that it has opened; every reader needs one of its own.
BSE::CObjectPtr<BSE::IStream> CPage::GetContentStream() { return PDF::CPage(GetDictionary()).GetContents(); }

bool CPage::SetContent(BSE::IStream* content) {
  PDF::CFile* file = GetDictionary()->GetFile();
  if (!file) return false;
  // Without the old entry, the append below amounts to a replacement; with it, the new content is
  // painted after the old.
  if (m_replacesContent || !file->KeepsSource() || !file->IsOpen()) GetDictionary()->DeleteEntry("Contents");
  return AppendContents(content);
}

BSE::CObjectPtr<DOC::IPage> CPageExtractor::GetNext() {
  // Pages count from 1, so the number goes up before the request, and Reset goes back to 0.
  const PDF::CPage page = m_document->GetPage(++m_number);
  // Tells a gap from the end. In a file of 3 pages, null for page 2 is a gap, while null for page
  // 4 is the ordinary end.
  m_isMissing = !page && m_number <= m_document->GetPageCount();
  return page ? new CPage(m_document, page) : nullptr;
}

BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::IPage>>> CDocument::CreatePageExtractor() {
  return new CPageExtractor(this);
}

BSE::CObjectPtr<DOC::IPage> CDocument::CreatePage(const BSE::CRect& mediaBox) {
  const PDF::CPage created = CreatePage();
  if (!created) return nullptr;
  const auto page = BSE::MakeObject<CPage>(this, created);
  page->SetMediaBox(mediaBox);
  return page;
}

}  // namespace PDFDOC
