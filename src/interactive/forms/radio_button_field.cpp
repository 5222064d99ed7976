/*
 * Keeps a radio button group, its buttons and their widgets in step. Load makes buttons from the
 * states of the widgets, takes the selection from the first that is on, and mends "V" to agree.
 * After that a selection only moves m_selected and marks the field; Save writes the state to "V"
 * and has the buttons switch their widgets. State names go into "V" and the widgets, export texts
 * into "Opt".
 */
#include "interactive/forms/radio_button_field.h"

#include <algorithm>

#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

// One button.

bool CRadioButton::IsSelected() const { return m_field && m_field->GetSelected() == this; }

// The two lists need not run in parallel: CreateWidget adds a widget without a page, which AddPage
// brings later.
void CRadioButton::AddWidget(CWidgetAnnotation* widget, CPage_new* page) {
  m_widgets.emplace_back(widget);
  m_pages.emplace_back(page);
}

// Stops at the first widget that cannot be serialized; those after it keep their old state.
bool CRadioButton::UpdateWidgets() {
  return m_field && std::ranges::all_of(m_widgets, [this](const auto& widget) {
           widget->SetAppearanceState(IsSelected() ? GetOnStateName() : OffState);
           return widget->Serialize(m_field->GetDocument()) != nullptr;
         });
}

CWidgetAnnotation* CRadioButton::CreateWidget(const BSE::CRect& rect) {
  CWidgetAnnotation* widget = m_field ? m_field->CreateWidget(rect) : nullptr;
  if (!widget) return nullptr;
  m_widgets.emplace_back(widget);
  CButtonField::SetUsualColors(*widget);
  widget->GetBorder()->SetWidth(1);
  auto* border = dynamic_cast<CAnnotBorderStyle*>(widget->GetBorder());
  if (border && m_field->GetDocument()->GetFile()->GetMajorVersion() <= 1) border->SetStyle(CBaseAnnotBorder::Inset);
  CButtonField::DrawStates(*widget, m_onState);
  // Off even if the button is selected; UpdateWidgets puts that right at the next Save.
  widget->SetAppearanceState(OffState);
  // When the field is copied, AddWidget finds the button again by this text.
  if (!m_exportValue.IsEmpty()) widget->SetText(CTextString(m_exportValue.GetData()));
  return widget;
}

// The group.

// A new array with the texts of "Opt".
static CObjectPtr CopyExportValues(const CObjectPtr& options) {
  // Fresh strings, because the array may belong to another document.
  const CObjectPtr copy = MakeArray();
  for (int i = 0; i < options->GetSize(); ++i) copy->Add(MakeString(options[i]->GetStringValue()));
  return copy;
}

CRadioButtonField::CRadioButtonField(CDocument* document) : CButtonField(document) {
  SetFlag(Radio);
  SaveNew();
}

CRadioButtonField::CRadioButtonField(CDocument* document, const CRadioButtonField& source)
    : CButtonField(document, source) {
  // Takes over the buttons without their widgets, which come one by one through AddWidget.
  for (const auto& button : source.m_buttons) {
    CRadioButton* copy = AppendButton(button->m_onState, button->m_exportValue);
    if (button->IsSelected()) m_selected = copy;
  }
  // "Opt" may stand in a parent of the source that is not copied, so the copy gets its own.
  if (const CObjectPtr options = source.GetEntryInherited("Opt"); options->IsArray())
    m_object->AddEntry("Opt", CopyExportValues(options));
  SaveNew();
}

CRadioButtonField::~CRadioButtonField() {
  // Others may still hold a button. With a null field it is no longer selected and creates no
  // widgets.
  for (const auto& button : m_buttons) button->m_field = nullptr;
}

CRadioButton* CRadioButtonField::AppendButton(const std::string& onState, const BSE::WChar* exportValue) {
  CRadioButton* button = m_buttons.emplace_back(new CRadioButton(this, onState, exportValue));
  // Does not replace an entry, so of several buttons with the same state the first stays in the
  // map.
  m_firstOfState.emplace(onState, button);
  return button;
}

bool CRadioButtonField::Load() {
  if (!CButtonField::Load()) return false;
  const CObjectPtr options = GetEntryInherited("Opt");
  for (int i = 0; i < GetWidgetCount(); ++i) {
    CRadioButton* button = LoadButton(i, options);
    const char* state = GetWidget(i)->GetAppearanceState();
    if (!state || std::string_view(state) == OffState) continue;
    // If the button is null, the selection stays open for the next widget. A second widget that is
    // on is only reported if its state differs.
    if (!m_selected)
      m_selected = button;
    else if (m_selected->m_onState != state)
      TraceFormError("Radio button field has multiple widgets in differing 'on' state.");
  }
  // Widgets that viewers have to draw themselves say nothing against the value.
  const CObjectPtr value = m_object["V"];
  // With "V" 2 and widget b on, "V" becomes b; with "V" b and all buttons off, it becomes Off. If
  // none is on and "V" is no name, nothing is written.
  if (!m_buttons.empty() && (m_selected || value->IsName()) && !EqualsName(value, GetState())) {
    TraceFormError("Radio button field has inconsistent appearance state.");
    m_object->AddEntry("V", MakeName(GetState()));
  }
  return true;
}

// Null for a widget that cannot be on.
CRadioButton* CRadioButtonField::LoadButton(int index, const CObjectPtr& options) {
  CWidgetAnnotation* widget = GetWidget(index);
  const std::vector<std::string> states = GetOnStates(*widget, "Radio button");
  if (states.empty()) return nullptr;
  if (states.size() > 1) TraceFormError("Radio button widget has multiple 'on' state names.");
  // "Opt" is counted by kids, whose index can differ from that of the widget. For kid 1 and
  // [(x)(y)] the text is y; without an entry the state name serves.
  const int place = GetKidIndex(index);
  const BSE::CWString value =
      options->IsArray() && place < options->GetSize()
          ? GetText(options[place])
          : ReadStateAsText(states[0], "Radio button field's button name has non-UTF8 characters.");
  // Outside unison the search is skipped, so each widget gets a button of its own even if states
  // repeat.
  const auto same = HasFlag(RadiosInUnison) ? m_firstOfState.find(states[0]) : m_firstOfState.end();
  CRadioButton* button = same != m_firstOfState.end() ? same->second : AppendButton(states[0], value);
  widget->SetText(CTextString(value.GetData()));
  if (value != button->m_exportValue) TraceFormError("Radio button has multiple widgets with differing export names");
  button->AddWidget(widget, GetPage(index));
  return button;
}

// The number starts at the count of buttons and goes up past names in use: with the states "2" and
// "b" it tries 2 and settles on 3.
CRadioButton* CRadioButtonField::AddRadioButton(const BSE::WChar* exportValue) {
  size_t number = m_buttons.size();
  while (m_firstOfState.contains(std::to_string(number))) ++number;
  const CObjectPtr old = m_object["Opt"], options = old->IsArray() ? CopyExportValues(old) : MakeArray();
  // A new "Opt" first gets the texts of the earlier buttons, so that the added one lands at its
  // own place.
  if (!old->IsArray())
    for (const auto& button : m_buttons) options->Add(MakeTextString(button->m_exportValue));
  options->Add(MakeTextString(exportValue));
  m_object->AddEntry("Opt", options);
  MarkModified();
  return AppendButton(std::to_string(number), exportValue);
}

bool CRadioButtonField::SetSelected(CRadioButton* button) {
  if (button ? button->m_field != this : HasFlag(NoToggleToOff)) return false;
  // Choosing the same button again is no change. "V" and the widgets follow only in Save.
  if (std::exchange(m_selected, button) != button) MarkModified();
  return true;
}

void CRadioButtonField::AddWidget(CWidgetAnnotation* widget, CPage_new* page) {
  if (!widget || widget->GetAppearanceStateCount() != 2) return TraceFormError("Invalid radio button widget.");
  const std::vector<const char*> states = widget->GetAppearanceStates();
  // The order of the two states is not fixed, so Off may come first or second.
  const std::string onState = std::string_view(states[0]) == OffState ? states[1] : states[0];
  const BSE::CWString text = widget->GetText().GetUnicode();
  // Outside unison a button takes one widget only. Two buttons with equal state and text thus get
  // theirs in turn.
  const auto found = std::ranges::find_if(m_buttons, [&](const auto& button) {
    return button->m_onState == onState &&
           (HasFlag(RadiosInUnison) || (button->m_widgets.empty() && button->m_exportValue == text));
  });
  if (found == m_buttons.end()) return TraceFormError("Failed to assign copied widget to radio button.");
  (*found)->AddWidget(widget, page);
  // A widget of the selected button is switched on only if it names a state at all.
  if (!(*found)->IsSelected())
    widget->SetAppearanceState(OffState);
  else if (widget->GetAppearanceState())
    widget->SetAppearanceState(onState.c_str());
  CButtonField::AddWidget(widget, page);
}

void CRadioButtonField::AddPage(CWidgetAnnotation* widget, CPage_new* page) {
  // The base class's overload, which the one here would hide without the using declaration.
  AddPage(page);
  for (const auto& button : m_buttons) {
    if (std::ranges::any_of(button->m_widgets, [widget](const auto& own) { return own.Get() == widget; }))
      button->m_pages.emplace_back(page);
    button->UpdateWidgets();
  }
  if (widget) widget->Serialize(GetDocument());
}

CObjectPtr CRadioButtonField::Save() {
  if (!m_needsUpdate) return m_object;
  if (!CButtonField::Save()) return nullptr;
  // Without buttons a "V" from the file is kept, as there is nothing to derive a better one from.
  if (!m_buttons.empty() || !m_object["V"]) m_object->AddEntry("V", MakeName(GetState()));
  if (!std::ranges::all_of(m_buttons, [](const auto& button) { return button->UpdateWidgets(); })) return nullptr;
  m_needsUpdate = false;
  return m_object;
}

}  // namespace PDF
