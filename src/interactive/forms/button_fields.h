// Push buttons and check boxes, and what they share with radio buttons.
#pragma once

#include <string>

#include "interactive/forms/terminal_form_field.h"

namespace PDF {

class CButtonField : public CTerminalFormField {
public:
  CObjectPtr Save() override;

protected:
  using CTerminalFormField::CTerminalFormField;
  friend class CRadioButton;

  // The names of a widget's appearances other than "Off". `kind` begins the traces for one that has not one of each.
  static std::vector<std::string> GetOnStates(const CWidgetAnnotation& widget, const char* kind);
  static BSE::CWString ReadStateAsText(const std::string& state, const char* traceUnlessUtf8);
  static void DrawStates(CWidgetAnnotation& widget, const std::string& onState);
  static void SetUsualColors(CWidgetAnnotation& widget);
};

class CPushButtonField final : public CButtonField {
public:
  CPushButtonField(CSubForm* parent, const CObjectPtr& dictionary) : CButtonField(parent, dictionary) {}
  explicit CPushButtonField(CDocument* document);
  CPushButtonField(CDocument* document, const CPushButtonField& source) : CButtonField(document, source) { SaveNew(); }

  EKind GetKind() const override { return PushButton; }
};

// Where the file contradicts itself, the state that the first widget shows holds.
class CCheckBoxField final : public CButtonField {
public:
  CCheckBoxField(CSubForm* parent, const CObjectPtr& dictionary) : CButtonField(parent, dictionary) {}
  explicit CCheckBoxField(CDocument* document) : CButtonField(document) { SaveNew(); }
  CCheckBoxField(CDocument* document, const CCheckBoxField& source);

  EKind GetKind() const override { return CheckBox; }
  bool IsChecked() const { return m_isChecked; }
  void SetChecked(bool checked);
  const char* GetOnStateName() const { return m_onState.c_str(); }
  const BSE::WChar* GetExportValue() const { return OrNull(m_exportValue); }

  CWidgetAnnotation* CreateWidget(const BSE::CRect& rect) override;
  void AddWidget(CWidgetAnnotation* widget, CPage_new* page) override;
  bool Load() override;
  CObjectPtr Save() override;

private:
  bool Redraw(CWidgetAnnotation&) override { return true; }  // it has an appearance for each state
  const char* GetState() const { return m_isChecked ? m_onState.c_str() : OffState; }
  std::string ReadWidgets();  // answers the state that they show
  void TakeOnState(const std::string& name);
  void ProvideOnState();

  bool m_isChecked = false;
  std::string m_onState;
  BSE::CWString m_exportValue;
};

}  // namespace PDF
