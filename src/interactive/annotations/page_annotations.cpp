// The annotations that a page holds.
#include "interactive/annotations/text_markup_annotations.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/document/semantic_page.h"
#include "pdf/object/make.h"

namespace PDF {

// Fills m_annotations from the page's array the first time it is needed. The flag is set before
// the loop, so a call that comes back here during the loading returns at once instead of filling
// the list twice.
void CPage_new::LoadAnnotations() {
  if (m_hasLoadedAnnotations) return;
  m_hasLoadedAnnotations = true;
  // Elements for which Create gives nothing are skipped, so places in the list and in the array
  // can differ: if the second of three elements is skipped, the third has index 2 in m_annots but
  // 1 in m_annotations.
  for (int i = 0; i < m_annots->GetSize(); ++i)
    if (BSE::CObjectPtr<CAnnotation> annotation = CAnnotation::Create(m_annots[i], this)) {
      annotation->AttachPage(this);  // several pages may list it
      m_annotations.push_back(annotation);
    }
}

int CPage_new::GetAnnotationCount() {
  LoadAnnotations();
  return int(m_annotations.size());
}

CAnnotation* CPage_new::GetAnnotation(int index) {
  LoadAnnotations();
  // A negative index turns into a huge size_t, so this one comparison covers both ends.
  return size_t(index) < m_annotations.size() ? dynamic_cast<CAnnotation*>(m_annotations[index].Get()) : nullptr;
}

bool CPage_new::AddAnnotation(CAnnotation* annotation) {
  if (!annotation || !m_document) return false;
  // Must come before the dictionary enters the array: a later load would find it there and list
  // the annotation twice.
  LoadAnnotations();
  const BSE::CObjectPtr<CAnnotation> held(annotation);
  annotation->SetPage(this);
  const CObjectPtr dictionary = annotation->Serialize(m_document);
  if (!dictionary) return false;
  if (!m_annots) m_annots = MakeArray();
  m_annots->Add(dictionary);
  m_annotations.push_back(held);
  return SaveAnnotations();
}

// By what it is, not by its place: the list leaves out the elements of the array that are no annotations.
bool CPage_new::RemoveAnnotation(CAnnotation* annotation) {
  if (!annotation || !m_document) return false;
  LoadAnnotations();
  // The list may hold the last reference, and the annotation is still needed after the erase.
  const BSE::CObjectPtr<CAnnotation> held(annotation);
  if (!std::erase(m_annotations, static_cast<BSE::IObject*>(annotation))) return true;
  // Backwards, because a deletion only moves elements that were already compared. The loop goes on
  // after a match, so a dictionary listed twice is removed twice.
  for (int i = m_annots->GetSize() - 1; i >= 0; --i)
    if (m_annots[i] == annotation->GetObject()) m_annots->Delete(i);
  return SaveAnnotations();
}

// Uses m_document unchecked: both callers have returned by now if it is null.
bool CPage_new::SaveAnnotations() {
  m_document->SetModified();
  m_needsUpdate = true;
  return Serialize(m_document);
}

int CPage::GetAnnotationCount() const {
  CPage_new* page = GetOrCreateSemanticPage();
  return page ? page->GetAnnotationCount() : 0;
}

CAnnotation* CPage::GetAnnotation(int index) const {
  CPage_new* page = GetOrCreateSemanticPage();
  return page ? page->GetAnnotation(index) : nullptr;
}

bool CPage::AddAnnotation(CAnnotation* annotation) {
  CPage_new* page = GetOrCreateSemanticPage();
  return page && page->AddAnnotation(annotation);
}

bool CPage::RemoveAnnotation(CAnnotation* annotation) {
  CPage_new* page = GetOrCreateSemanticPage();
  return page && page->RemoveAnnotation(annotation);
}

CAnnotation* CDocument::AddHighlightAnnotation(int pageNumber, const BSE::CRect& inView, const DOC::CColor& color,
                                               int flags, const CTextString& contents, const CTextString& title) {
  if (pageNumber < 1 || pageNumber > GetPageCount()) return nullptr;
  CPage page = GetPage(pageNumber);
  BSE::CRect rect = inView;
  page.TransformRect(inView, rect, true);
  const auto highlight = BSE::MakeObject<CHighlightAnnotation>();
  highlight->SetPage(page.GetSemanticPage());
  highlight->SetRect(rect);
  highlight->SetQuadRect(rect);
  highlight->SetFlags(flags);
  highlight->SetColor(color);
  highlight->SetContents(contents);
  highlight->SetTitle(title);
  // Drawn first, so a failure here leaves the page without the annotation. The raw pointer
  // outlives the local reference because the page's list holds one too.
  const bool isDrawn = highlight->GenerateAppearance(CAnnotation::Normal, nullptr, true);
  return isDrawn && page.AddAnnotation(highlight) ? highlight.Get() : nullptr;
}

}  // namespace PDF
