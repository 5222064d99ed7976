#include "interactive/forms/choice_fields.h"

#include <algorithm>
#include <map>

#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

// Items.

bool CChoiceItem::Attach(CChoiceField* field, int position) {
  if (m_field) return false;
  m_field = field;
  m_position = position;
  return true;
}

void CChoiceItem::Detach() {
  m_field = nullptr;
  m_position = -1;
}

void CChoiceItem::Change(BSE::CWString& own, const BSE::WChar* text) {
  if (own == text) return;
  own = text;
  if (m_field) m_field->MarkValueChanged();
}

// The list of them.

CChoiceField::CChoiceField(CDocument* document, const CChoiceField& source) : CTerminalFormField(document, source) {
  for (const auto& item : source.m_items) AppendItem(new CChoiceItem(item->GetDisplayText(), item->GetExportValue()));
}

CChoiceField::~CChoiceField() {
  for (const auto& item : m_items) item->Detach();
}

void CChoiceField::AppendItem(CChoiceItem* item) {
  item->Attach(this, static_cast<int>(m_items.size()));
  m_items.emplace_back(item);
}

CChoiceItem* CChoiceField::AddItem(const BSE::WChar* displayText, const BSE::WChar* exportValue) {
  AddItem(new CChoiceItem(displayText, exportValue));
  return m_items.back();
}

bool CChoiceField::AddItem(CChoiceItem* item) {
  if (!item || item->GetField()) return false;
  AppendItem(item);
  MarkValueChanged();
  return true;
}

bool CChoiceField::RemoveItem(CChoiceItem* item) {
  if (!Owns(item)) return false;
  OnRemove(item);
  const auto place = m_items.begin() + item->GetPosition();
  item->Detach();
  for (auto later = m_items.erase(place); later != m_items.end(); ++later) --(*later)->m_position;
  MarkValueChanged();
  return true;
}

std::vector<CChoiceItem*> CChoiceField::FindItems(const CObjectPtr& strings) const {
  std::map<BSE::CWString, CChoiceItem*> byKey;
  for (const auto& item : m_items)
    if (!item->GetKey().IsEmpty()) byKey.emplace(item->GetKey(), item);
  std::vector<CChoiceItem*> found;
  for (int i = 0; i < strings->GetSize(); ++i) found.push_back(byKey[GetText(strings[i])]);
  return found;
}

bool CChoiceField::Load() {
  if (!CTerminalFormField::Load()) return false;
  const CObjectPtr options = m_object["Opt"];
  for (int i = 0; options->IsArray() && i < options->GetSize(); ++i) {
    const CObjectPtr option = options[i];
    const bool isPair = option->IsArray() && option->GetSize() == 2;
    AppendItem(isPair ? new CChoiceItem(GetText(option[1]), GetText(option[0]))
                      : new CChoiceItem(GetText(option), nullptr));
  }
  return true;
}

CObjectPtr CChoiceField::Save() {
  if (!CTerminalFormField::Save()) return nullptr;
  const CObjectPtr options = m_items.empty() ? nullptr : MakeArray();
  for (const auto& item : m_items) {
    const CObjectPtr shown = MakeTextString(item->GetDisplayText());
    options->Add(item->GetExportValue() ? MakeArray({MakeTextString(item->GetExportValue()), shown}) : shown);
  }
  m_object->AddEntry("FT", MakeName("Ch"));
  SetOrDeleteEntry(m_object, "Opt", options);
  return m_object;
}

// List boxes.

CListBoxField::CListBoxField(CDocument* document, const CListBoxField& source) : CChoiceField(document, source) {
  for (const CChoiceItem* item : source.m_selection) m_selection.push_back(GetItems()[item->GetPosition()]);
  SaveNew();
}

bool CListBoxField::Select(CChoiceItem* item) {
  if (!Owns(item) || std::ranges::count(m_selection, item) > 0) return false;
  m_selection.push_back(item);
  MarkValueChanged();
  return true;
}

void CListBoxField::ClearSelection() {
  if (!std::exchange(m_selection, {}).empty()) MarkValueChanged();
}

void CListBoxField::OnRemove(CChoiceItem* item) {
  if (std::erase(m_selection, item) > 0) m_object->DeleteEntry("V");
  if (m_topIndex > 0 && item->GetPosition() <= m_topIndex && --m_topIndex == 0) m_object->DeleteEntry("TI");
}

bool CListBoxField::Load() {
  if (!CChoiceField::Load()) return false;
  const CObjectPtr value = m_object["V"];
  if (value->IsString() || value->IsArray()) m_selection = FindItems(value->IsString() ? MakeArray({value}) : value);
  for (size_t missing = std::erase(m_selection, nullptr); missing > 0; --missing)
    TraceFormError("Selected item in choice field not found in Opt array.");
  m_topIndex = GetInteger(m_object["TI"]);
  if (m_selection.size() > 1 && LacksFlag(MultiSelect)) {
    TraceFormError("More than one selected item in choice field but MultiSelect field flag is not set.");
    SetFlag(MultiSelect);
  }
  return true;
}

CObjectPtr CListBoxField::Save() {
  if (!m_needsUpdate) return m_object;
  if (!CChoiceField::Save()) return nullptr;
  const CObjectPtr keys = m_selection.empty() ? nullptr : MakeArray(), indices = keys ? MakeArray() : nullptr;
  for (const CChoiceItem* item : m_selection) {
    keys->Add(MakeTextString(item->GetKey()));
    indices->Add(MakeInteger(item->GetPosition()));
  }
  if (GetItems().empty()) {
    m_object->DeleteEntry("TI");
  } else {
    if (m_topIndex != 0) m_object->AddEntry("TI", MakeInteger(m_topIndex));
    SetOrDeleteEntry(m_object, "V", keys);
  }
  SetOrDeleteEntry(m_object, "I", indices);
  m_needsUpdate = false;
  return m_object;
}

// Combo boxes.

CComboBoxField::CComboBoxField(CDocument* document) : CChoiceField(document) {
  SetFlag(Combo);
  SaveNew();
}

CComboBoxField::CComboBoxField(CDocument* document, const CComboBoxField& source)
    : CChoiceField(document, source), m_editText(source.m_editText) {
  if (source.m_selected) m_selected = GetItems()[source.m_selected->GetPosition()];
  SaveNew();
}

bool CComboBoxField::SelectItem(CChoiceItem* item) {
  if (item && !Owns(item)) return false;
  m_selected = item;
  m_editText.Empty();
  MarkValueChanged();
  return true;
}

bool CComboBoxField::SetEditText(const BSE::WChar* text) {
  if (LacksFlag(Edit)) return false;
  const bool wasSelected = std::exchange(m_selected, nullptr), isNew = ChangeText(m_editText, text);
  if (wasSelected || isNew) MarkValueChanged();
  return isNew || !text;
}

void CComboBoxField::SetEditable(bool editable) {
  if (editable == HasFlag(Edit)) return;
  SetFlags(GetFlags() ^ Edit);
  if (!editable && ChangeText(m_editText, nullptr)) MarkValueChanged();
}

void CComboBoxField::OnRemove(CChoiceItem* item) {
  if (m_selected == item) m_selected = nullptr;
}

bool CComboBoxField::Load() {
  if (!CChoiceField::Load()) return false;
  CObjectPtr value = m_object["V"];
  if (!value) return true;
  if (value->IsArray() && value->GetSize() == 1) value = value[0];
  if (!value->IsString()) {
    TraceFormError("Choice field's ComboBox flag is set but V does not contain a text string");
    return false;
  }
  m_selected = FindItems(MakeArray({value}))[0];
  if (!m_selected) m_editText = GetText(value);
  return true;
}

CObjectPtr CComboBoxField::Save() {
  if (!m_needsUpdate) return m_object;
  if (!CChoiceField::Save()) return nullptr;
  const BSE::CWString& value = m_selected ? m_selected->GetKey() : m_editText;
  SetOrDeleteEntry(m_object, "V", m_selected || !value.IsEmpty() ? MakeTextString(value) : nullptr);
  m_needsUpdate = false;
  return m_object;
}

}  // namespace PDF
