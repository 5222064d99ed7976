#include "interactive/annotations/widget_annotation.h"

#include "bse/trace.h"
#include "pdf/document/document.h"

namespace PDF {

CObjectPtr CWidgetAnnotation::FindInheritableFieldEntry(const CObjectPtr& field, const char* key,
                                                        const CObjectPtr& fallback) {
  constexpr int MostLevels = 1000;
  CObjectPtr node = field;
  for (int level = 0; node; ++level, node = node["Parent"]) {
    if (CObjectPtr value = node[key]) return value;
    if (level == MostLevels) {
      BSE::Trace("E", "PDF Annotation", "Loop in form field hierarchy detected.");
      break;
    }
  }
  return fallback[key];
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
