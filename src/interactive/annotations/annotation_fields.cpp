// What a widget asks of the form field that it shows.
#include "interactive/annotations/annotation.h"
#include "pdf/document/document.h"
#include "pdf/object/inherited.h"

namespace PDF {

// The field and its parents come first. The fallback is asked last, and only for its own entry.
CObjectPtr CAnnotation::FindInheritableFieldEntry(const CObjectPtr& field, const char* key,
                                                  const CObjectPtr& fallback) {
  const CObjectPtr value = FindInheritedFieldEntry(field, key);
  return value ? value : fallback[key];
}

// The nearest value wins: the annotation's own, then that of its parents, then the fallback. With
// no Ff in the widget or its parents and /Ff 2 in the form, the result is 2.
CObjectPtr CAnnotation::GetInheritedFieldEntry(const char* key, const CObjectPtr& fallback) const {
  const CObjectPtr own = GetOwnFieldEntry(key);
  return own ? own : FindInheritableFieldEntry(GetEntry("Parent"), key, fallback);
}

CObjectPtr CAnnotation::GetAcroForm() const {
  CDocument* document = GetDocument();
  return document ? document->GetCatalog()["AcroForm"] : CObjectPtr();
}

CAnnotation::EFieldType CAnnotation::GetFieldType() const {
  // The position in this list is cast to EFieldType, so both must keep the same order.
  constexpr const char* Types[] = {"Btn", "Tx", "Ch", "Sig"};
  return EFieldType(FindName(GetInheritedFieldEntry("FT", GetAcroForm()), Types, NoField));
}

bool CAnnotation::IsTextOrChoiceField() const {
  const EFieldType type = GetFieldType();
  return type == TextField || type == Choice;
}

int CAnnotation::GetFieldFlags() const {
  return static_cast<int>(GetInheritedFieldEntry("Ff", GetAcroForm())->GetIntegerValue());
}

// Push buttons have no states to draw, so they give false, as do other field types and a null
// state, without generating anything.
bool CAnnotation::GenerateStateAppearance(EAppearance kind, const char* state) {
  return GetFieldType() == Button && !(GetFieldFlags() & Pushbutton) && state && GenerateAppearance(kind, state, true);
}

}  // namespace PDF
