// The annotations that a page holds.
#include "interactive/annotations/annotation.h"
#include "pdf/document/page.h"
#include "pdf/document/semantic_page.h"

namespace PDF {

void CPage_new::LoadAnnotations() {
  if (m_hasLoadedAnnotations) return;
  m_hasLoadedAnnotations = true;
  for (int i = 0; i < m_annots->GetSize(); ++i)
    if (BSE::CObjectPtr<CAnnotation> annotation = CAnnotation::Create(m_annots[i], this)) {
      annotation->SetPage(this);  // several pages may list it
      m_annotations.push_back(annotation);
    }
}

int CPage_new::GetAnnotationCount() {
  LoadAnnotations();
  return int(m_annotations.size());
}

CAnnotation* CPage_new::GetAnnotation(int index) {
  LoadAnnotations();
  return size_t(index) < m_annotations.size() ? dynamic_cast<CAnnotation*>(m_annotations[index].Get()) : nullptr;
}

int CPage::GetAnnotationCount() const {
  CPage_new* page = GetOrCreateSemanticPage();
  return page ? page->GetAnnotationCount() : 0;
}

CAnnotation* CPage::GetAnnotation(int index) const {
  CPage_new* page = GetOrCreateSemanticPage();
  return page ? page->GetAnnotation(index) : nullptr;
}

}  // namespace PDF
