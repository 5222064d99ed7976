#include "interactive/annotations/widget_annotation.h"

#include "bse/trace.h"
#include "pdf/document/document.h"

namespace PDF {

CObjectPtr FindInheritableFieldEntry(const CObjectPtr& field, const char* key, const CObjectPtr& fallback) {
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
  auto exists = [this](const char* state) {
    CObjectPtr appearance = m_object["AP"];
    for (const char* key : {"N", "R", "D"})
      if (!appearance[key]->IsStream() && appearance[key][state]->IsStream()) return true;
    return false;
  };
  const char* state = GetAppearanceState();
  if (state && exists(state)) return;
  CObjectPtr value = GetInheritedFieldEntry("V");
  if (value->IsName() && (!state || exists(value->GetName()))) SetAppearanceState(value->GetName());
}

CObjectPtr CWidgetAnnotation::GetForm() const {
  CDocument* document = GetDocument();
  return document ? document->GetCatalog()["AcroForm"] : CObjectPtr();
}

CWidgetAnnotation::EFieldType CWidgetAnnotation::GetFieldType() const {
  CObjectPtr type = GetInheritedFieldEntry("FT", GetForm());
  constexpr const char* Names[] = {"Btn", "Tx", "Ch", "Sig"};
  int index = 0;
  while (index < NoField && !EqualsName(type, Names[index])) ++index;
  return EFieldType(index);
}

int CWidgetAnnotation::GetFieldFlags() const { return int(GetInheritedFieldEntry("Ff", GetForm())->GetIntegerValue()); }

}  // namespace PDF
