#include "interactive/annotations/annotation.h"

#include "pdf/document/document.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

DOC::CColor ReadColor(const CObjectPtr& array) {
  DOC::CColor color;
  if (array->IsArray())
    for (int i = 0, count = std::min(array->GetSize(), DOC::CColor::kMaxComponents); i < count; ++i)
      color.Add(array[i]->GetRealValue());
  return color;
}

CAnnotation::~CAnnotation() {
  if (m_object->GetSemanticObject() == static_cast<BSE::IObject*>(this)) m_object->SetSemanticObject(nullptr);
}

bool CAnnotation::Load(const CObjectPtr& dictionary, CPage_new* page) {
  if (!CSemanticObject::Load(dictionary)) return false;
  m_pPage = page;
  m_object->SetSemanticObject(this);
  SetAppearanceState(m_object["AS"]->GetName());
  m_bNeedsUpdate = false;
  return true;
}

CDocument* CAnnotation::GetDocument() const {
  if (m_pPage && m_pPage->GetDocument()) return m_pPage->GetDocument();
  CFile* file = m_object->GetFile();
  return file ? file->GetDocument() : nullptr;
}

BSE::CRect CAnnotation::GetRect() const { return PDF::GetRect(m_object["Rect"]); }

DOC::CColor CAnnotation::GetColor() const {
  CObjectPtr color = m_object["C"];
  return color->IsReal() ? DOC::CColor{color->GetRealValue()} : ReadColor(color);
}

BSE::CDate CAnnotation::GetModDate() const { return PDF::GetDate(m_object["M"]); }

void CAnnotation::SetAppearanceState(const char* name) {
  m_bHasState = name;
  m_State = name;
}

bool CAnnotation::IsVisible(bool printing) const {
  const int flags = GetFlags();
  if (flags & Hidden || (flags & Invisible && m_nSubtype == Other)) return false;
  if (printing ? !(flags & Print) : (flags & (NoView | ToggleNoView)) == NoView) return false;
  CObjectPtr layer = m_object["OC"];
  CDocument* document = GetDocument();
  return !layer || !document || document->IsContentVisible(layer);
}

}  // namespace PDF
