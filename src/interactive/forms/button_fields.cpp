/*
 * Keeps the state of a button field, its widgets and its dictionary in step. A check box has one
 * 'on' state name and one export value; Load takes them from the widgets and Opt, and corrects V
 * and the first widget where they disagree. Such faults are traced and do not stop the loading.
 * Changes go the other way: SetChecked marks the field as modified, and Save passes the state on
 * to the widgets, Opt and V.
 */
#include "interactive/forms/button_fields.h"

#include "bse/system/trace.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

CObjectPtr CButtonField::Save() {
  if (!CTerminalFormField::Save()) return nullptr;
  m_object->AddEntry("FT", MakeName("Btn"));
  return m_object;
}

// For the names Off and Yes this gives Yes alone. Empty names are dropped; a missing Off or 'on'
// state is traced, but what is left is still answered.
std::vector<std::string> CButtonField::GetOnStates(const CWidgetAnnotation& widget, const char* kind) {
  const std::vector<const char*> all = widget.GetAppearanceStates();
  std::vector<std::string> states(all.begin(), all.end());
  if (all.size() != 2) BSE::Trace("E", "PDF Forms", "%s field has %d named appearances.", kind, int(all.size()));
  std::erase(states, "");
  if (std::erase(states, OffState) == 0 || states.empty())
    BSE::Trace("E", "PDF Forms", "%s field lacks appearances.", kind);
  return states;
}

BSE::CWString CButtonField::ReadStateAsText(const std::string& state, const char* traceUnlessUtf8) {
  // UTF-16 never needs more units than UTF-8 needs bytes; the extra one is for the ending zero.
  std::vector<BSE::WChar> text(state.size() + 1);
  if (NarrowToUtf16(text.data(), text.size(), state.c_str()) != 0) TraceFormError(traceUnlessUtf8);
  return text.data();
}

// Makes four appearances: Off and the 'on' state, each for the normal and the pressed button.
void CButtonField::DrawStates(CWidgetAnnotation& widget, const std::string& onState) {
  for (const auto kind : {CAnnotation::Normal, CAnnotation::Down})
    for (const char* state : {OffState, onState.c_str()}) widget.GenerateStateAppearance(kind, state);
}

void CButtonField::SetUsualColors(CWidgetAnnotation& widget) {
  const auto looks = BSE::MakeObject<CAppearanceCharacts>();
  looks->SetBackground({1.0});
  looks->SetBorderColor({0.0});
  widget.SetAppearanceCharacteristics(looks);
}

CPushButtonField::CPushButtonField(CDocument* document) : CButtonField(document) {
  SetFlag(Pushbutton);
  SaveNew();
}

// Check boxes.

CCheckBoxField::CCheckBoxField(CDocument* document, const CCheckBoxField& source)
    : CButtonField(document, source),
      m_isChecked(source.m_isChecked),
      m_onState(source.m_onState),
      m_exportValue(source.m_exportValue) {
  SaveNew();
}

bool CCheckBoxField::Load() {
  if (!CButtonField::Load()) return false;
  const std::string shown = ReadWidgets();
  if (m_onState.empty() && !shown.empty() && shown != OffState) TakeOnState(shown);  // viewers draw it themselves
  m_isChecked = shown != OffState && !m_onState.empty();
  if (m_isChecked && shown != m_onState) {
    TraceFormError("Check box field has inconsistent appearance names.");
    GetWidget(0)->SetAppearanceState(GetState());
  }
  // The widgets win over V: with Yes shown, a V of On becomes Yes. A missing V is added only for a
  // checked box, and a V that is no name is left alone.
  if (const CObjectPtr value = m_object["V"];
      value->IsName() ? !EqualsName(value, GetState()) : !value && m_isChecked) {
    TraceFormError("Check box field has inconsistent appearance state.");
    m_object->AddEntry("V", MakeName(GetState()));
  }
  return true;
}

// Answers the first state that is not empty and, on the way, takes the first 'on' name for the
// field if it has none yet. Later widgets that differ are only traced.
std::string CCheckBoxField::ReadWidgets() {
  std::string shown;
  for (int i = 0; i < GetWidgetCount(); ++i) {
    const char* state = GetWidget(i)->GetAppearanceState();
    if (shown.empty())
      shown = state ? state : "";
    else if (!state || shown != state)
      TraceFormError("Check box field has multiple widgets with differing appearance states.");
    for (const std::string& name : GetOnStates(*GetWidget(i), "Check box")) {
      if (m_onState.empty()) TakeOnState(name);
      if (name != m_onState) TraceFormError("Check box field has multiple widgets with differing 'on' state names.");
    }
  }
  return shown;
}

// The export value is the state name itself unless Opt gives another: with the state 1 and Opt
// [(Blue)] it is Blue. Only the first entry of Opt counts.
void CCheckBoxField::TakeOnState(const std::string& name) {
  m_onState = name;
  const CObjectPtr options = GetEntryInherited("Opt");
  if (!options)
    m_exportValue = ReadStateAsText(name, "Check box field 'on' state name has non-UTF8 characters.");
  else if (options->IsArray())
    m_exportValue = GetText(options[0]);
}

void CCheckBoxField::ProvideOnState() {
  if (m_onState.empty()) TakeOnState("Yes");
}

void CCheckBoxField::SetChecked(bool checked) {
  m_isChecked = checked;
  if (checked) ProvideOnState();
  MarkModified();
}

CWidgetAnnotation* CCheckBoxField::CreateWidget(const BSE::CRect& rect) {
  // The appearances are drawn under the name of the 'on' state, so there must be one before the
  // widget is made.
  ProvideOnState();
  CWidgetAnnotation* widget = CButtonField::CreateWidget(rect);
  if (!widget) return nullptr;
  SetUsualColors(*widget);
  DrawStates(*widget, m_onState);
  widget->SetAppearanceState(GetState());
  return widget;
}

void CCheckBoxField::AddWidget(CWidgetAnnotation* widget, CPage_new* page) {
  if (!widget) return;
  widget->SetAppearanceState(GetState());
  widget->Serialize(GetDocument());
  CButtonField::AddWidget(widget, page);
}

CObjectPtr CCheckBoxField::Save() {
  if (!m_needsUpdate) return m_object;
  if (!CButtonField::Save()) return nullptr;
  // Opt is needed only when the export value differs from the state name: for the state Yes and
  // the value Oui, two widgets give [(Oui)(Oui)]. Otherwise the null removes an old Opt.
  const CObjectPtr options = BSE::WideToUtf8(m_exportValue.GetView()).GetView() == m_onState ? nullptr : MakeArray();
  for (int i = 0; i < GetWidgetCount(); ++i) {
    if (options) options->Add(MakeTextString(m_exportValue));
    GetWidget(i)->SetAppearanceState(GetState());
    if (!GetWidget(i)->Serialize(GetDocument())) return nullptr;
  }
  SetOrDeleteEntry(m_object, "Opt", options);
  m_object->AddEntry("V", MakeName(GetState()));
  // Cleared last, so a save that failed on the way is done in full the next time.
  m_needsUpdate = false;
  return m_object;
}

}  // namespace PDF
