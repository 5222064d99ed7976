// A group of buttons of which at most one is on.
#pragma once

#include <unordered_map>

#include "interactive/forms/button_fields.h"

namespace PDF {

class CRadioButtonField;

// One widget, or with RadiosInUnison all that have the same state. It belongs to its field, and does nothing without.
class CRadioButton final : public BSE::CObject {
public:
  CRadioButton(CRadioButtonField* field, std::string onState, const BSE::WChar* exportValue)
      : m_field(field), m_onState(std::move(onState)), m_exportValue(exportValue) {}

  const char* GetOnStateName() const { return m_onState.c_str(); }
  const BSE::WChar* GetExportValue() const { return CFormField::OrNull(m_exportValue); }
  bool IsSelected() const;
  bool operator==(const CRadioButton& other) const { return m_field == other.m_field && m_onState == other.m_onState; }

  const std::vector<BSE::CObjectPtr<CWidgetAnnotation>>& GetWidgets() const { return m_widgets; }
  CWidgetAnnotation* CreateWidget(const BSE::CRect& rect);  // see CTerminalFormField
  void AddWidget(CWidgetAnnotation* widget, CPage_new* page);
  bool UpdateWidgets();  // makes them show whether it is selected

private:
  friend class CRadioButtonField;

  CRadioButtonField* m_field;
  std::string m_onState;
  BSE::CWString m_exportValue;
  std::vector<BSE::CObjectPtr<CWidgetAnnotation>> m_widgets;
  std::vector<BSE::CObjectPtr<CPage_new>> m_pages;
};

// Where the file contradicts itself, the first widget that is on holds.
class CRadioButtonField final : public CButtonField {
public:
  CRadioButtonField(CSubForm* parent, const CObjectPtr& dictionary) : CButtonField(parent, dictionary) {}
  explicit CRadioButtonField(CDocument* document);
  CRadioButtonField(CDocument* document, const CRadioButtonField& source);
  ~CRadioButtonField() override;

  EKind GetKind() const override { return RadioButton; }
  const std::vector<BSE::CObjectPtr<CRadioButton>>& GetButtons() const { return m_buttons; }
  CRadioButton* AddRadioButton(const BSE::WChar* exportValue);  // its state is named by a number that is free
  CRadioButton* GetSelected() const { return m_selected; }
  bool SetSelected(CRadioButton* button);  // false for another field's, and for null with NoToggleToOff

  // For copies: gives the widget to the button of its state and text. One that fits none is traced and left out.
  void AddWidget(CWidgetAnnotation* widget, CPage_new* page) override;
  using CButtonField::AddPage;
  void AddPage(CWidgetAnnotation* widget, CPage_new* page);

  bool Load() override;
  CObjectPtr Save() override;

private:
  bool Redraw(CWidgetAnnotation&) override { return true; }  // it has an appearance for each state
  const char* GetState() const { return m_selected ? m_selected->GetOnStateName() : OffState; }
  CRadioButton* AppendButton(const std::string& onState, const BSE::WChar* exportValue);
  CRadioButton* LoadButton(int index, const CObjectPtr& options);

  std::vector<BSE::CObjectPtr<CRadioButton>> m_buttons;
  std::unordered_map<std::string, CRadioButton*> m_firstOfState;
  CRadioButton* m_selected = nullptr;
};

}  // namespace PDF
