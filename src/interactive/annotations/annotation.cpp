#include "interactive/annotations/annotation.h"

#include "interactive/annotations/border.h"
#include "pdf/document/document.h"
#include "pdf/document/semantic_page.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

DOC::CColor ReadColor(const CObjectPtr& array) {
  DOC::CColor color;
  if (array->IsArray())
    for (int i = 0, count = std::min(array->GetSize(), DOC::CColor::MaxComponents); i < count; ++i)
      color.Add(array[i]->GetRealValue());
  return color;
}

CAnnotation::~CAnnotation() {
  if (m_object->GetSemanticObject() == static_cast<BSE::IObject*>(this)) m_object->SetSemanticObject(nullptr);
  m_object->Unload();  // notes and their pop-ups, fields and their widgets hold each other in memory
}

bool CAnnotation::Load(const CObjectPtr& dictionary, CPage_new* page) {
  if (!CSemanticObject::Load(dictionary)) return false;
  SetPage(page);
  m_object->SetSemanticObject(this);
  SetAppearanceState(m_object["AS"]->GetName());
  m_needsUpdate = false;
  return true;
}

CPage_new* CAnnotation::GetPage() const { return CPage(m_page).GetSemanticPage(); }
void CAnnotation::SetPage(CPage_new* page) { m_page = page ? page->GetObject() : nullptr; }
int CAnnotation::GetPageRotation() const { return CPage(m_page).GetRotate(); }

CDocument* CAnnotation::GetDocument() const { return PDF::GetDocument(m_page ? m_page : m_object); }

BSE::CRect CAnnotation::GetRect() const { return PDF::GetRect(m_object["Rect"]); }

DOC::CColor CAnnotation::GetColor() const {
  CObjectPtr color = m_object["C"];
  return color->IsReal() ? DOC::CColor{color->GetRealValue()} : ReadColor(color);
}

BSE::CObjectPtr<CBaseAnnotBorder> CAnnotation::GetBorder() const { return CBaseAnnotBorder::Create(m_object); }

BSE::CDate CAnnotation::GetModDate() const { return GetDate(m_object["M"]); }

int CAnnotation::GetStructParent() const {
  CObjectPtr parent = m_object["StructParent"];
  return parent->IsNumber() ? GetInteger(parent) : -1;
}

CAnnotation::EHighlightMode CAnnotation::GetHighlightMode() const {
  constexpr const char* Modes[] = {"N", "I", "O", "P", "T"};
  return EHighlightMode(FindName(m_object["H"], Modes, Invert));
}

bool CAnnotation::IsVisible(bool printing) const {
  const int flags = GetFlags();
  if (flags & Hidden || (flags & Invisible && m_subtype == Other)) return false;
  if (printing ? !(flags & Print) : (flags & (NoView | ToggleNoView)) == NoView) return false;
  CObjectPtr layer = m_object["OC"];
  CDocument* document = GetDocument();
  return !layer || !document || document->IsContentVisible(layer);
}

}  // namespace PDF
