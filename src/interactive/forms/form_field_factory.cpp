// Which class stands for which dictionary.
#include <string>

#include "interactive/forms/choice_fields.h"
#include "interactive/forms/form_field_root.h"
#include "interactive/forms/radio_button_field.h"
#include "interactive/forms/text_fields.h"
#include "schema/types.h"

namespace PDF {

namespace {

// Widgets of one check box have the same states.
bool HasWidgetsOfDifferentStates(const CObjectPtr& kids) {
  std::string first;
  for (int i = 0; kids->IsArray() && i < kids->GetSize(); ++i) {
    const CObjectPtr states = kids[i]["AP"]["N"];
    if (states->GetBegin() == states->GetEnd()) break;
    const char* name = states->GetKey(states->GetBegin());
    if (i == 0) first = name;
    if (first != name) return true;
  }
  return false;
}

CFormField::EKind ClassifyButton(const CObjectPtr& dictionary, int64_t flags) {
  if (flags & CFormField::Pushbutton) return CFormField::PushButton;
  if (flags & CFormField::Radio) return CFormField::RadioButton;
  if (!HasWidgetsOfDifferentStates(dictionary["Kids"])) return CFormField::CheckBox;
  TraceFormError("Radio button field has missing Radio flag.");
  return CFormField::RadioButton;
}

CFormField* NewField(CFormField::EKind kind, CSubForm* parent, const CObjectPtr& dictionary) {
  switch (kind) {
    case CFormField::SubForm:
      return new CSubForm(parent, dictionary);
    case CFormField::GeneralText:
      return new CGeneralTextField(parent, dictionary);
    case CFormField::CombText:
      return new CCombTextField(parent, dictionary);
    case CFormField::PushButton:
      return new CPushButtonField(parent, dictionary);
    case CFormField::CheckBox:
      return new CCheckBoxField(parent, dictionary);
    case CFormField::RadioButton:
      return new CRadioButtonField(parent, dictionary);
    case CFormField::ListBox:
      return new CListBoxField(parent, dictionary);
    case CFormField::ComboBox:
      return new CComboBoxField(parent, dictionary);
    default:
      return nullptr;
  }
}

}  // namespace

CFormField::EKind CFormField::ClassifyDictionary(const CObjectPtr& dictionary) {
  if (dictionary["Fields"]) return NoField;
  const CTX::IContext* context = CTX::CFormField::GetContext(dictionary);
  if (context == CTX::CSignatureFormField::Instance() || context == CTX::CSigFieldWidgetAnnot::Instance())
    return Unsupported;
  if (context != CTX::CTerminalFormField::Instance() && context != CTX::CFormFieldWidgetAnnot::Instance())
    return SubForm;
  const CObjectPtr type = GetDictEntryInherited(dictionary, "FT");
  const int64_t flags = GetDictEntryInherited(dictionary, "Ff")->GetIntegerValue();
  if (EqualsName(type, "Tx")) return flags & Comb ? CombText : GeneralText;
  if (EqualsName(type, "Ch")) return flags & Combo ? ComboBox : ListBox;
  return EqualsName(type, "Btn") ? ClassifyButton(dictionary, flags) : Unsupported;
}

BSE::CObjectPtr<CFormField> CFormField::Create(CSubForm* parent, const CObjectPtr& dictionary) {
  if (!dictionary["T"]->IsString()) return nullptr;
  const BSE::CObjectPtr<CFormField> field = NewField(ClassifyDictionary(dictionary), parent, dictionary);
  if (!field) return nullptr;
  if (field->Load()) {
    field->m_hasChanges = false;
    return field;
  }
  if (parent) parent->RemoveChild(field);
  return nullptr;
}

}  // namespace PDF
