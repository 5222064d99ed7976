// Making one field of those that have one name, and writing them all.
#include <algorithm>
#include <unordered_set>

#include "linearizer/annotations/form_fields.h"
#include "linearizer/core/file.h"

// An empty field with the name and the parent of another.
PDFormFieldObj& PDFormFields::NewField(const PDFormFieldObj& model) {
  PDFormFieldObj& field =
      Own(std::make_unique<PDFormFieldObj>(m_output.NewObjectNumber(), PDValue::NewDictionary(), model.GetFullName()));
  field.CopyMissing(model.Value(), {"/T", "/Parent"});
  return field;
}

void PDFormFields::Retire(const PDFormFieldObj& field, const PDFormFieldObj& survivor) {
  const int64_t number = field.GetNumber();
  m_survivors[number] = survivor.GetNumber();
  m_fields.erase(number);
}

// A field with kids hands them over and is gone; one without becomes a kid that has no name of its own. So does a
// widget with kids, which is seen on a page.
void PDFormFields::Absorb(PDFormFieldObj& field, PDFormFieldObj& survivor) {
  if (field.HasKids() && !field.IsWidget()) {
    for (const PDValue& kid : field.Value()[PDSlot::Kids]) survivor.AddKid(kid.GetReference());
    return Retire(field, survivor);
  }
  field.Entries().Remove("/T");
  field.SetParent(survivor.GetNumber());
  survivor.AddKid(field.GetNumber());
}

int64_t PDFormFields::GetPlaceAmongKids(const PDFormFieldObj& field) const {
  const PDFormFieldObj* parent = Find(GetSurvivor(field.GetParent()));
  const PDValue* kid = parent ? parent->Value()[PDSlot::Kids].FirstElement() : nullptr;
  int64_t place = 0;
  for (; kid && kid->GetReference() != field.GetNumber(); kid = kid->Next()) ++place;
  return place;
}

// Of those that name one page, the one that its parent lists first stays.
void PDFormFields::DropRepeats(const Group& fields) {
  const PDFormFieldObj* kept = nullptr;
  for (const PDFormFieldObj* field : fields) {
    if (!kept || !field->GetPage() || field->GetPage() != kept->GetPage()) {
      kept = field;
      continue;
    }
    if (GetPlaceAmongKids(*field) < GetPlaceAmongKids(*kept)) std::swap(field, kept);
    Retire(*field, *kept);
  }
}

void PDFormFields::MergeNamesakes(const Group& group) {
  Group named;
  std::ranges::copy_if(group, std::back_inserter(named), [](auto* field) { return !field->GetPartialName().empty(); });
  if (named.size() < 2) return;
  const auto withKids = std::ranges::find_if(named, &PDFormFieldObj::HasKids);
  PDFormFieldObj* survivor = withKids != named.end() ? *withKids : nullptr;
  if (!survivor) {
    // Fields that only hold a value would lose it as nameless kids.
    if (std::ranges::none_of(named, &PDFormFieldObj::IsWidget)) return DropRepeats(named);
    if (!Find(GetSurvivor(named.front()->GetParent()))) return m_output.SetError(PDFile::BadArgument);
    survivor = &NewField(*named.front());
    for (const PDFormFieldObj* field : named) survivor->CopyMissing(field->Value(), {"/FT", "/AA", "/Ff"});
  }
  for (PDFormFieldObj* field : named)
    if (field != survivor) Absorb(*field, *survivor);
}

// A field with several widgets and no value takes that of the last which has one.
void PDFormFields::ShareValue(const Group& group) {
  auto isBare = [](const PDFormFieldObj* field) { return field->IsWidget() && !field->Value().Lookup("/T"); };
  if (std::ranges::count_if(group, isBare) < 2) return;
  for (auto last = group.rbegin(); last != group.rend(); ++last) {
    const PDFormFieldObj* widget = *last;
    PDFormFieldObj* parent = isBare(widget) ? Find(GetSurvivor(widget->GetParent())) : nullptr;
    if (parent) parent->CopyMissing(widget->Value(), {"/V"});
  }
}

// All but the roots, by full name; in the order of their pages.
std::map<std::string, PDFormFields::Group> PDFormFields::GroupByName() const {
  std::map<std::string, Group> groups;
  for (const auto& [number, field] : m_fields)
    if (field->GetParent()) groups[field->GetFullName()].push_back(field.get());
  for (auto& [name, group] : groups)
    std::ranges::sort(group, {}, [](auto* field) { return std::pair(field->GetPage(), -field->GetNumber()); });
  return groups;
}

// A kid may be listed twice afterwards.
void PDFormFields::LinkToParents() {
  for (const auto& [number, field] : m_fields) {
    if (!field->GetParent()) continue;
    field->SetParent(GetSurvivor(field->GetParent()));
    if (PDFormFieldObj* parent = Find(field->GetParent())) parent->AddKid(number);
  }
}

// Each field lists, once and in the order it had, those that name it as their parent; and kids that were written as
// plain objects. What was not copied drops out.
void PDFormFields::RebuildKids() {
  LinkToParents();
  for (const auto& [number, field] : m_fields) {
    PDValue* kids = field->Value().At(PDSlot::Kids);
    if (!kids) continue;
    std::unordered_set<int64_t> listed;
    kids->RemoveElementsIf([&](PDValue& kid) {
      const PDFormFieldObj* stored = Find(kid.GetReference());
      const bool belongs =
          stored ? !stored->GetParent() || stored->GetParent() == number : m_output.IsWritten(kid.GetReference());
      return !belongs || !listed.insert(kid.GetReference()).second;
    });
  }
}

void PDFormFields::RebuildRadioOptions(PDFormFieldObj& root) {
  if (!root.HasKids() || !HasRadioOptions(root.Value())) return;
  PDValuePtr options = PDValue::NewArray();
  bool isNeeded = false;
  for (const PDValue& kid : root.Value()[PDSlot::Kids]) {
    const PDFormFieldObj* widget = Find(kid.GetReference());
    if (!widget || !widget->GetParent()) continue;
    const PDValue* option = widget->Value().Lookup(ExportValueKey);
    isNeeded |= option != nullptr;
    if (!option) option = widget->Value().Lookup(StateValueKey);
    if (!option) m_output.SetError(PDFile::BadArgument);
    options->AppendEl(option ? option->Copy() : PDValue::NewText("(NA)"));
  }
  root.Entries().Remove("/Opt");
  if (isNeeded) root.Entries().Set("/Opt", std::move(options));
}

void PDFormFields::Write() {
  LinkToParents();
  // Merging changes no full name, so one pass is enough.
  for (const auto& [name, group] : GroupByName()) MergeNamesakes(group);
  for (const auto& [name, group] : GroupByName()) ShareValue(group);
  RebuildKids();
  for (PDFormFieldObj* root : m_roots) RebuildRadioOptions(*root);
  for (const auto& [number, field] : m_fields) {
    field->Entries().Remove(ExportValueKey);
    field->Entries().Remove(StateValueKey);
    if (!m_output.IsWritten(number)) field->Write(m_output);
  }
}
