#include "interactive/annotations/widget_annotation.h"

#include "bse/system/trace.h"
#include "pdf/document/document.h"
#include "pdf/object/inherited.h"

namespace PDF {

CObjectPtr CWidgetAnnotation::FindInheritableFieldEntry(const CObjectPtr& field, const char* key,
                                                        const CObjectPtr& fallback) {
  const CObjectPtr value = FindInheritedFieldEntry(field, key);
  return value ? value : fallback[key];
}

bool CWidgetAnnotation::Load(const CObjectPtr& dictionary, CPage_new* page) {
  if (!CAnnotation::Load(dictionary, page)) return false;
  if (GetFieldType() != Button) return true;
  const int flags = GetFieldFlags();
  if (flags & Radio)
    ChooseRadioState();
  else if (!(flags & Pushbutton))
    ChooseCheckBoxState();
  return true;
}

// Without a state of its own a radio button is on when the group's value names it.
void CWidgetAnnotation::ChooseRadioState() {
  CObjectPtr states = m_object["AP"]["N"];
  if (GetAppearanceState() || !states->IsDictionary() || states->IsStream()) return;
  CObjectPtr value = FindInheritableFieldEntry(m_object["Parent"], "V");
  SetAppearanceState(value->IsName() && states[value->GetName()] ? value->GetName() : "Off");
}

// The value decides when there is no state, or one that has no appearance.
void CWidgetAnnotation::ChooseCheckBoxState() {
  const char* state = GetAppearanceState();
  if (state && HasAppearanceState(state)) return;
  CObjectPtr value = GetInheritedFieldEntry("V");
  if (value->IsName() && (!state || HasAppearanceState(value->GetName()))) SetAppearanceState(value->GetName());
}

CObjectPtr CWidgetAnnotation::GetForm() const {
  CDocument* document = GetDocument();
  return document ? document->GetCatalog()["AcroForm"] : CObjectPtr();
}

CWidgetAnnotation::EFieldType CWidgetAnnotation::GetFieldType() const {
  constexpr const char* Types[] = {"Btn", "Tx", "Ch", "Sig"};
  return EFieldType(FindName(GetInheritedFieldEntry("FT", GetForm()), Types, NoField));
}

CObjectPtr CWidgetAnnotation::GetFieldEntry(const char* key) const {
  if (CObjectPtr own = m_object[key]) return own;
  CObjectPtr parent = m_object["Parent"];
  return parent["Kids"] ? parent[key] : nullptr;
}

int CWidgetAnnotation::GetFieldFlags() const { return int(GetInheritedFieldEntry("Ff", GetForm())->GetIntegerValue()); }

}  // namespace PDF
