/*
 * Keeps the children of an inner node of the field tree in two structures: an ordered list that
 * holds them, and a map from name to child. Adding, renaming and removing must keep the two in
 * step, because lookups and the check for duplicates ask only the map. Load creates the children
 * from "Kids", Save brings changed ones up to date, and Flush rebuilds the array with the elements
 * that are no children back between them.
 */
#include "interactive/forms/sub_form.h"

#include <algorithm>

#include "interactive/forms/form_field_root.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

static std::u16string ToNameKey(const BSE::WChar* name) { return name ? name : u""; }

CSubForm::~CSubForm() {
  // Something else may still hold a child, so its pointer back to this form must not outlive the
  // form.
  for (const auto& child : m_children) child->m_parent = nullptr;
}

// True for the form itself and for each of its ancestors. AddChild would close a loop by taking
// one of them in.
bool CSubForm::IsWithin(const CFormField* field) const {
  for (const CSubForm* form = this; form; form = form->GetParent())
    if (form == field) return true;
  return false;
}

bool CSubForm::AddChild(const BSE::WChar* name, CFormField* child) {
  if (!name || !child || IsWithin(child)) return false;
  if (m_names.contains(ToNameKey(name))) {
    TraceFormError("Duplicate form field identifier.");
    return false;
  }
  // The child is looked up under its present name, before SetName changes it. One that is already
  // listed here would otherwise enter the list twice.
  const auto listed = m_names.find(ToNameKey(child->GetName()));
  if ((listed != m_names.end() && listed->second == child) || !child->SetName(name, this)) {
    TraceFormError("Form field already has a parent.");
    return false;
  }
  m_names.emplace(ToNameKey(name), child);
  m_children.emplace_back(child);
  MarkModified();
  return true;
}

bool CSubForm::Rename(CFormField* child, const BSE::WChar* name) {
  // A name that the child itself holds counts as success. The null entry of an unloaded element
  // equals no child, so that name is refused.
  if (const auto taken = m_names.find(ToNameKey(name)); taken != m_names.end()) return taken->second == child;
  // A child that is not listed yet passes without an entry; AddChild makes it afterwards.
  if (const auto old = m_names.find(ToNameKey(child->GetName())); old != m_names.end() && old->second == child) {
    m_names.erase(old);
    m_names.emplace(ToNameKey(name), child);
  }
  return true;
}

void CSubForm::RemoveChild(CFormField* child) {
  const auto named = child ? m_names.find(ToNameKey(child->GetName())) : m_names.end();
  // The name alone is not enough: the entry may belong to another child, or to an unloaded
  // element.
  if (named == m_names.end() || named->second != child) return;
  m_names.erase(named);
  child->m_parent = nullptr;
  size_t place = m_children.size() - 1;  // one that fails to load is the last
  while (m_children[place].Get() != child) --place;
  // Places never decrease along this list, so the walk from the back can stop at the first that is
  // not behind the child. With children A, B, C and an element at place 2, removing A moves it to
  // 1, still between B and C.
  for (auto kept = m_unloaded.rbegin(); kept != m_unloaded.rend() && kept->place > place; ++kept) --kept->place;
  m_children.erase(m_children.begin() + place);
  MarkModified();
}

CFormField* CSubForm::FindField(const BSE::WChar* name) {
  const BSE::WChar* dot = name ? BSE::StrChr(name, '.') : nullptr;
  if (!name || dot == name) return nullptr;
  if (!dot && BSE::StrCmp(name, GetName()) == 0) return this;
  const auto found = m_names.find(dot ? std::u16string(name, dot) : ToNameKey(name));
  CFormField* child = found == m_names.end() ? nullptr : found->second;
  auto* form = dynamic_cast<CSubForm*>(child);
  // For "a.b" the form "a" is asked for "b". When the last name belongs to a form, that form gets
  // the name once more and answers with itself.
  return form ? form->FindField(dot ? dot + 1 : name) : child;
}

bool CSubForm::Load() {
  if (!CFormField::Load()) return false;
  const CObjectPtr kids = m_object["Kids"];
  int depth = 0;
  for (const CSubForm* form = this; form; form = form->GetParent()) ++depth;
  CFormFieldRoot* root = GetRoot();
  // Without a root nothing records the visited objects, and the depth limit alone ends a loop.
  if (depth > MaxObjectNesting || (root && !(root->Visit(m_object) && root->Visit(kids)))) {
    TraceFormError("Loop in form field hierarchy detected.");
    return false;
  }
  for (int i = 0; kids->IsArray() && i < kids->GetSize(); ++i)
    if (!Create(this, kids[i])) return false;
  m_needsUpdate = false;
  return true;
}

void CSubForm::ReserveUnloadedNames() {
  for (const SUnloaded& kept : m_unloaded)
    if (const BSE::CWString name = GetText(kept.object["T"]); !name.IsEmpty())
      m_names.emplace(ToNameKey(name), nullptr);
}

bool CSubForm::SaveChildren() {
  return std::ranges::all_of(m_children, [](const auto& child) { return !child->IsModified() || child->Save(); });
}

CObjectPtr CSubForm::Save() {
  if (!m_needsUpdate) return m_object;
  if (!CFormField::Save() || !SaveChildren()) return nullptr;
  // Cleared only after everything succeeded, so that a failed save is tried again.
  m_needsUpdate = false;
  return m_object;
}

CObjectPtr CSubForm::Flush() {
  if (!m_hasChanges) return m_object;
  return Save() ? FlushChildren("Kids") : nullptr;
}

CObjectPtr CSubForm::FlushChildren(const char* key) {
  const CObjectPtr list = MakeArray();
  bool isWritten = true;
  auto kept = m_unloaded.begin();
  // Runs one step past the last child, for the elements that stand behind it.
  for (size_t place = 0; place <= m_children.size(); ++place) {
    for (; kept != m_unloaded.end() && kept->place == place; ++kept) list->Add(kept->object);
    if (place == m_children.size()) break;
    // A failure does not end the loop: the list still becomes complete, but the dictionary is not
    // written.
    if (!m_children[place]->Flush()) isWritten = false;
    list->Add(m_children[place]->GetObject());
  }
  m_object->AddEntry(key, list);
  return isWritten ? WriteDictionary() : nullptr;
}

}  // namespace PDF
