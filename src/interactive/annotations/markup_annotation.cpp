#include "interactive/annotations/annotation.h"

namespace PDF {

double CMarkupAnnotation::GetOpacity() const {
  CObjectPtr opacity = m_object["CA"];
  return opacity->IsNumber() ? opacity->GetRealValue() : 1.0;
}

CObjectPtr CMarkupAnnotation::GetGroupSource() const {
  CObjectPtr group = m_object["IRT"];
  return group->IsDictionary() && EqualsName(m_object["RT"], "Group") ? group : m_object;
}

BSE::CObjectPtr<CMarkupAnnotation> CPopupAnnotation::GetParent() const {
  BSE::CObjectPtr<CAnnotation> parent = Create(m_object["Parent"], GetPage());
  return dynamic_cast<CMarkupAnnotation*>(parent.Get());
}

}  // namespace PDF
