/*
 * Ties a page's dictionary to the document's register of semantic objects. Loading registers the
 * object under its number and destruction removes it, unless the document was detached before; the
 * annotation list goes back into the dictionary on serializing.
 */
#include "pdf/document/semantic_page.h"

#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/object/make.h"

namespace PDF {

CPage_new::~CPage_new() {
  if (m_document) m_document->UnregisterSemanticObject(m_object->GetObjNumber());
}

bool CPage_new::Load(const CObjectPtr& page, CDocument* document) {
  if (!CSemanticObject::Load(page)) return false;
  // Loading again without a document keeps the one known so far.
  if (document) m_document = document;
  if (m_document) m_document->RegisterSemanticObject(m_object->GetObjNumber(), this);
  m_annots = m_object["Annots"];
  if (!m_annots->IsArray()) m_annots = nullptr;
  m_annotations.clear();
  m_hasLoadedAnnotations = false;
  m_needsUpdate = false;
  return true;
}

PDF::CObject* CPage_new::Serialize(CDocument* document) {
  if (m_object && !m_needsUpdate) return m_object;
  if (document) m_document = document;
  // An empty list removes the entry instead of leaving an empty array in the page.
  SetOrDeleteEntry(m_object, "Annots", m_annots->GetSize() > 0 ? m_annots : nullptr);
  m_needsUpdate = false;
  return m_object;
}

void CPage_new::DetachDocument() { m_document = nullptr; }

bool CPage_new::GetMediaBox(BSE::CRect& box) const { return CPage(m_object).GetMediaBox(box); }
bool CPage_new::GetCropBox(BSE::CRect& box) const { return CPage(m_object).GetCropBox(box); }
int CPage_new::GetRotate() const { return CPage(m_object).GetRotate(); }
int CPage_new::TransformRect(const BSE::CRect& in, BSE::CRect& out, bool inverse) const {
  return CPage(m_object).TransformRect(in, out, inverse);
}

}  // namespace PDF
