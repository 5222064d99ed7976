/*
 * Ties a widget to its form field. On loading, check boxes and radio buttons without a usable
 * appearance state get one from the field's value. Field entries gathered before the widget has an
 * object wait in m_newFieldEntries, where lookups find them too, until SaveEntries writes them.
 * The appearance characteristics are read on first request and from then on written from the
 * object held here.
 */
#include "interactive/annotations/widget_annotation.h"

#include "interactive/annotations/entries.h"

namespace PDF {

namespace {

constexpr const char* FieldKeys[] = {"FT", "Kids", "T",  "TU",  "TM",     "Ff", "V", "DV",   "AA", "DA",
                                     "Q",  "DS",   "RV", "Opt", "MaxLen", "TI", "I", "Lock", "SV"};

}  // namespace

CWidgetAnnotation::CWidgetAnnotation(const CObjectPtr& parent) : CAnnotation(Widget) {
  if (parent) SetEntry("Parent", parent);
}

void CWidgetAnnotation::LoadEntries() {
  if (GetFieldType() != Button) return;
  const int flags = GetFieldFlags();
  // Radio is tested first, so it wins when both flags are set.
  if (flags & Radio)
    ChooseRadioState();
  else if (!(flags & Pushbutton))
    ChooseCheckBoxState();
}

// Without a state of its own a radio button is on when the group's value names it.
void CWidgetAnnotation::ChooseRadioState() {
  const CObjectPtr states = m_object["AP"]["N"];
  // A stream as "N" is a single appearance without states to choose from.
  if (GetAppearanceState() || !states->IsDictionary() || states->IsStream()) return;
  const CObjectPtr value = FindInheritableFieldEntry(GetParent(), "V");
  SetAppearanceState(value->IsName() && states[value->GetName()] ? value->GetName() : OffState);
}

// The value decides when there is no state, or one that has no appearance.
void CWidgetAnnotation::ChooseCheckBoxState() {
  const char* state = GetAppearanceState();
  if (HasAppearanceState(state)) return;
  const CObjectPtr value = GetInheritedFieldEntry("V");
  // With no state the value is taken even if it has no appearance; a state that lacks one gives
  // way only to a value that has one.
  if (value->IsName() && (!state || HasAppearanceState(value->GetName()))) SetAppearanceState(value->GetName());
}

bool CWidgetAnnotation::SaveEntries() {
  WriteActionAndHighlightMode();
  // Taken out of the member, so a second save doesn't write them again. Keys that the object
  // already has win over the waiting ones.
  const CObjectPtr entries = std::exchange(m_newFieldEntries, nullptr);
  for (int i = entries->GetBegin(); i != entries->GetEnd(); i = entries->GetNext(i))
    if (!m_object[entries->GetKey(i)]) Write(entries->GetKey(i), entries->GetValue(i));
  if (!m_looks) return true;
  Write("MK", m_looks->Serialize(GetDocument()));
  return m_object["MK"];
}

CObjectPtr CWidgetAnnotation::GetOwnFieldEntry(const char* key) const {
  const CObjectPtr own = GetEntry(key);
  return own || !m_newFieldEntries ? own : m_newFieldEntries[key];
}

CObjectPtr CWidgetAnnotation::GetFieldEntry(const char* key) const {
  if (CObjectPtr own = GetOwnFieldEntry(key)) return own;
  const CObjectPtr parent = GetParent();
  // Only a parent with "Kids" is asked, and no further ancestor.
  return parent["Kids"] ? parent[key] : nullptr;
}

CObjectPtr CWidgetAnnotation::GetFieldEntries() {
  // Before there is an object, callers get the waiting dictionary itself and what they add is
  // saved later. Afterwards they get a new one, and adding keys to it doesn't change the widget.
  if (!m_object) return m_newFieldEntries ? m_newFieldEntries : m_newFieldEntries = MakeDictionary();
  CObjectPtr entries = MakeDictionary();
  for (const char* key : FieldKeys) SetOrDeleteEntry(entries, key, GetEntry(key));
  return entries;
}

void CWidgetAnnotation::SetAdditionalAction(const char* key, const CObjectPtr& action) {
  // Works on a new dictionary, so the one in use isn't altered in place.
  const CObjectPtr actions = AddEntriesOf(MakeDictionary(), GetAdditionalActions());
  SetOrDeleteEntry(actions, key, action);
  Change("AA", actions);
}

CAppearanceCharacts* CWidgetAnnotation::GetAppearanceCharacteristics() const {
  if (const CObjectPtr dictionary = m_looks ? nullptr : GetEntry("MK"); dictionary->IsDictionary()) {
    HoldLooks(new CAppearanceCharacts);
    m_looks->Load(dictionary);
  }
  return m_looks;
}

void CWidgetAnnotation::SetAppearanceCharacteristics(CAppearanceCharacts* looks) {
  HoldLooks(looks);
  // Drops the old entry, or a null `looks` would be undone by the next read, which loads "MK"
  // again.
  Change("MK", nullptr);
}

void CWidgetAnnotation::HoldLooks(CAppearanceCharacts* looks) const {
  // Another widget may have taken these looks over since, and its ownership must stay. Clearing
  // before setting also keeps the owner right when the same object is passed again.
  if (m_looks && m_looks->m_owner == this) m_looks->m_owner = nullptr;
  m_looks = looks;
  if (looks) looks->m_owner = const_cast<CWidgetAnnotation*>(this);
}

}  // namespace PDF
