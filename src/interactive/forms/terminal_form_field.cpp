/*
 * Ties a field to its widgets and to their entries in "Kids". Every kid has a slot: a widget's
 * slot is empty and its index is noted, and anything else is kept there as it was read. Setters
 * only mark the field; Save rebuilds "Kids" from the slots, and Flush then draws the widgets of a
 * changed value and writes the dictionary.
 */
#include "interactive/forms/terminal_form_field.h"

#include "interactive/forms/form_field_root.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {

CWidgetAnnotation* CTerminalFormField::GetWidget(int index) const {
  // The cast turns a negative index into a huge one, so one comparison covers both ends.
  return size_t(index) < m_widgets.size() ? m_widgets[index].Get() : nullptr;
}

CPage_new* CTerminalFormField::GetPage(int index) const {
  // Pages are matched to widgets by order alone. CreateWidget adds no page, so the list can be
  // shorter until AddPage is called.
  return size_t(index) < m_pages.size() ? m_pages[index].Get() : nullptr;
}

// Loading.

bool CTerminalFormField::Load() {
  if (!CFormField::Load() || !GetDocument()) return false;
  // Must be known before LoadWidget, which picks its messages by it.
  m_isMerged = EqualsName(m_object["Subtype"], "Widget");
  if (m_isMerged && !LoadWidget(m_object)) return false;
  const CObjectPtr kids = m_isMerged ? nullptr : m_object["Kids"];
  // Kids W1, X, W2, where X is no widget, give the slots empty, X, empty and the indices 0, 2.
  for (int i = 0; kids->IsArray() && i < kids->GetSize(); ++i)
    if (!LoadWidget(kids[i])) m_kids.push_back(kids[i]);
  if (m_widgets.empty()) {
    TraceFormError("Terminal form field has no widgets.");
    return false;
  }
  m_needsAppearance = GetRoot()->GetNeedAppearances();
  m_needsUpdate = false;
  return true;
}

bool CTerminalFormField::LoadWidget(const CObjectPtr& dictionary) {
  const auto drop = [this](const char* whenMerged, const char* whenKid) {
    TraceFormError(m_isMerged && whenMerged ? whenMerged : whenKid);
    return false;
  };
  if (!dictionary["P"]) GetRoot()->LinkAnnotationsToPages();
  // Asked a second time because linking the annotations may have supplied the entry.
  if (!dictionary["P"])
    return drop("Form field is merged with widget that does not belong to any page.",
                "Dropping form field widget that does not belong to any page.");
  CPage_new* page = GetDocument()->GetSemanticPage(dictionary["P"]);
  if (!page) return drop(nullptr, "Dropping form field widget that belongs to non-existing page.");
  const BSE::CObjectPtr<CAnnotation> annotation = CAnnotation::Create(dictionary, page);
  auto* widget = dynamic_cast<CWidgetAnnotation*>(annotation.Get());
  if (!widget)
    return drop("Failed to load widget from dict merged with form field.",
                "Dropping form field widget because it cannot be loaded.");
  // Widget and page are added together, and only after every check, so that their indexes agree.
  AppendWidget(widget);
  AddPage(page);
  return true;
}

// Changing.

void CTerminalFormField::AppendWidget(CWidgetAnnotation* widget) {
  m_widgets.emplace_back(widget);
  m_kidIndices.push_back(static_cast<int>(m_kids.size()));
  m_kids.emplace_back();
}

CWidgetAnnotation* CTerminalFormField::CreateWidget(const BSE::CRect& rect) {
  // A merged dictionary has no list that could take another widget. For others, Save brings the
  // dictionary up to date before the widget is made from it.
  if (m_isMerged || !Save()) return nullptr;
  const auto widget = BSE::MakeObject<CWidgetAnnotation>(m_object);
  widget->SetRect(rect);
  if (!widget->Serialize(GetDocument())) return nullptr;
  AppendWidget(widget);
  // Makes the next Flush draw the new widget. AddWidget only marks the field as modified, so it
  // does not cause a redraw.
  MarkValueChanged();
  return widget;
}

void CTerminalFormField::AddWidget(CWidgetAnnotation* widget, CPage_new* page) {
  if (!widget) return;
  AppendWidget(widget);
  AddPage(page);
  MarkModified();
}

bool CTerminalFormField::SetFontSize(double size) {
  // Written as a negation so that NaN is refused too.
  if (!(size >= 0) || !GetDocument()) return false;
  // Without an appearance of its own the field has no size to reset, so it stays unmodified.
  if (!m_appearance && size == 0) return true;
  if (!m_appearance) m_appearance = new CDefaultAppearance({}, GetDocument());
  MarkValueChanged();
  return m_appearance->SetFontSize(size);
}

void CTerminalFormField::MarkValueChanged() {
  m_needsAppearance = m_isValueChanged = true;
  MarkModified();
}

// Saving.

void CTerminalFormField::SaveNew() {
  // Save is virtual, and inside a constructor it reaches no override of a class further derived.
  // The constructor of the concrete class therefore makes this call, after its members are set.
  MarkModified();
  Save();
}

CObjectPtr CTerminalFormField::Save() {
  if (!CFormField::Save()) return nullptr;
  if (m_isMerged) return m_object;
  const CObjectPtr kids = MakeArray();
  // Copies the empty slots as well; the loop below puts the widgets into them.
  for (const CObjectPtr& kid : m_kids) kids->Add(kid);
  for (int i = 0; i < GetWidgetCount(); ++i) {
    const CObjectPtr widget = m_widgets[i]->Serialize(GetDocument());
    if (!widget) return nullptr;
    // Only an indirect object can be referred to. A link that is already right is left alone.
    if (m_object->IsIndirect() && widget["Parent"] != m_object) widget->AddEntry("Parent", m_object);
    kids->SetAt(m_kidIndices[i], widget);
  }
  m_object->AddEntry("Kids", kids);
  return m_object;
}

bool CTerminalFormField::Redraw(CWidgetAnnotation& widget) {
  // False also for a value held as a stream; Flush then asks the form to have viewers make the
  // appearances.
  return widget.GenerateAppearance(CAnnotation::Normal, nullptr, false) && !m_object["V"]->IsStream();
}

CObjectPtr CTerminalFormField::Flush() {
  if (!m_hasChanges) return m_object;
  if (!Save()) return nullptr;
  for (const auto& widget : m_widgets) {
    if (m_isValueChanged && !Redraw(*widget)) GetRoot()->RequestAppearances();
    // Save serialized the widgets before they were redrawn, so they are serialized again.
    if (!widget->Serialize(GetDocument())) return nullptr;
  }
  // Read after the loop, so that a request made there counts.
  if (std::exchange(m_isValueChanged, false)) m_needsAppearance = GetRoot()->GetNeedAppearances();
  return WriteDictionary();
}

}  // namespace PDF
