// Fields that offer a list of options.
#pragma once

#include "interactive/forms/terminal_form_field.h"

namespace PDF {

class CChoiceField;

class CChoiceItem final : public BSE::CObject {
public:
  CChoiceItem(const BSE::WChar* displayText, const BSE::WChar* exportValue)
      : m_displayText(displayText), m_exportValue(exportValue) {}

  const BSE::WChar* GetDisplayText() const { return m_displayText; }
  const BSE::WChar* GetExportValue() const { return CFormField::OrNull(m_exportValue); }
  const BSE::CWString& GetKey() const { return m_exportValue.IsEmpty() ? m_displayText : m_exportValue; }  // its value
  void SetDisplayText(const BSE::WChar* text) { Change(m_displayText, text); }
  void SetExportValue(const BSE::WChar* text) { Change(m_exportValue, text); }

  CChoiceField* GetField() const { return m_field; }
  int GetPosition() const { return m_position; }  // -1 without a field
  bool operator==(const CChoiceItem& other) const { return m_field == other.m_field && m_position == other.m_position; }

private:
  friend class CChoiceField;

  bool Attach(CChoiceField* field, int position);  // false while it has a field
  void Detach();
  void Change(BSE::CWString& own, const BSE::WChar* text);

  CChoiceField* m_field = nullptr;
  int m_position = -1;
  BSE::CWString m_displayText, m_exportValue;
};

class CChoiceField : public CTerminalFormField {
public:
  ~CChoiceField() override;

  const std::vector<BSE::CObjectPtr<CChoiceItem>>& GetItems() const { return m_items; }
  CChoiceItem* AddItem(const BSE::WChar* displayText, const BSE::WChar* exportValue);
  bool AddItem(CChoiceItem* item);     // false for one that has a field
  bool RemoveItem(CChoiceItem* item);  // from the selection too; false for another field's

  bool Load() override;
  CObjectPtr Save() override;

protected:
  CChoiceField(CSubForm* parent, const CObjectPtr& dictionary) : CTerminalFormField(parent, dictionary) {}
  explicit CChoiceField(CDocument* document) : CTerminalFormField(document) {}
  CChoiceField(CDocument* document, const CChoiceField& source);

  bool Owns(const CChoiceItem* item) const { return item && item->GetField() == this; }
  // For each of the strings the first item with that key, or null.
  std::vector<CChoiceItem*> FindItems(const CObjectPtr& strings) const;
  virtual void OnRemove(CChoiceItem* item) = 0;

private:
  friend class CChoiceItem;
  void AppendItem(CChoiceItem* item);

  std::vector<BSE::CObjectPtr<CChoiceItem>> m_items;
};

class CListBoxField final : public CChoiceField {
public:
  CListBoxField(CSubForm* parent, const CObjectPtr& dictionary) : CChoiceField(parent, dictionary) {}
  explicit CListBoxField(CDocument* document) : CChoiceField(document) { SaveNew(); }
  CListBoxField(CDocument* document, const CListBoxField& source);

  EKind GetKind() const override { return ListBox; }
  int GetTopIndex() const { return m_topIndex; }
  const std::vector<CChoiceItem*>& GetSelection() const { return m_selection; }
  bool Select(CChoiceItem* item);  // adds it; false for one that is selected already, and for another field's
  void ClearSelection();

  bool Load() override;
  CObjectPtr Save() override;

private:
  void OnRemove(CChoiceItem* item) override;

  int m_topIndex = 0;
  std::vector<CChoiceItem*> m_selection;
};

// A combo box: its value is an item or, with the flag Edit, any text.
class CComboBoxField final : public CChoiceField {
public:
  CComboBoxField(CSubForm* parent, const CObjectPtr& dictionary) : CChoiceField(parent, dictionary) {}
  explicit CComboBoxField(CDocument* document);
  CComboBoxField(CDocument* document, const CComboBoxField& source);

  EKind GetKind() const override { return ComboBox; }
  CChoiceItem* GetSelectedItem() const { return m_selected; }
  bool SelectItem(CChoiceItem* item);  // or null; false for another field's
  const BSE::WChar* GetEditText() const { return m_selected ? nullptr : m_editText.GetData(); }
  bool SetEditText(const BSE::WChar* text);  // false when it is not editable, and for the text that it has
  void SetEditable(bool editable);

  bool Load() override;  // fails for a value that is no text
  CObjectPtr Save() override;

private:
  void OnRemove(CChoiceItem* item) override;

  CChoiceItem* m_selected = nullptr;
  BSE::CWString m_editText;
};

}  // namespace PDF
