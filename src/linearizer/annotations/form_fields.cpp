// Gathering form fields.
#include "linearizer/annotations/form_fields.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "linearizer/pages/pdf_input.h"

namespace {

bool HaveSameRect(const PDFormFieldObj& first, const PDFormFieldObj& second) {
  const PDValue &a = first.Value()["/Rect"], &b = second.Value()["/Rect"];
  return a.IsArray() && b.IsArray() &&
         std::ranges::equal(ReadRect(a, nullptr).GetNumbers(), ReadRect(b, nullptr).GetNumbers(),
                            [](float x, float y) { return std::fabs(x - y) < 0.01f; });
}

PDString GetOnStateName(const PDValue& widget, PDFInput& input) {
  const PDObjRef appearances(&input, widget["/AP"]), normal(&input, (*appearances)["/N"]);
  if (const PDAttrDict* states = normal->GetDict())
    for (const auto& entry : *states)
      if (states->KeyAt(entry.slot) != "/Off") return PDValue::DecodeName(states->KeyAt(entry.slot));
  return {};
}

// -1 for anything but a whole number.
int64_t ParsePlace(std::string_view state) {
  int64_t place = -1;
  const auto [end, error] = std::from_chars(state.data(), state.data() + state.size(), place);
  return error == std::errc() && end == state.data() + state.size() ? place : -1;
}

}  // namespace

PDFormFieldObj* PDFormFields::Find(int64_t number) const {
  const auto found = m_fields.find(number);
  return found != m_fields.end() ? found->second.get() : nullptr;
}

PDFormFieldObj* PDFormFields::Find(int64_t number, const PDString& partialName, int64_t parent) const {
  for (const auto& [own, field] : m_fields) {
    if (!parent != !field->GetParent()) continue;
    const bool isSibling = !parent || (!partialName.empty() && GetSurvivor(field->GetParent()) == GetSurvivor(parent));
    if (own == number || (isSibling && field->GetPartialName() == partialName)) return field.get();
  }
  return nullptr;
}

int64_t PDFormFields::GetSurvivor(int64_t number) const {
  for (auto next = m_survivors.find(number); next != m_survivors.end(); next = m_survivors.find(number))
    number = next->second;
  return number;
}

void PDFormFields::Clear() {
  m_roots.clear();
  m_rootIndexes.clear();
  m_widgets.clear();
  m_survivors.clear();
  m_fields.clear();
}

PDFormFieldObj& PDFormFields::Own(FieldPtr field) {
  const int64_t number = field->GetNumber();
  return *m_fields.try_emplace(number, std::move(field)).first->second;
}

bool PDFormFields::Store(const PDObj& object, PDFInput* input) {
  if (!object.Value().IsDictionary()) return false;
  if (!input) {
    const int64_t number =
        object.GetNumber() ? m_output.MapObjectNumber(object.GetNumber()) : m_output.NewObjectNumber();
    if (Find(GetSurvivor(number))) return true;
    const PDString name = ReadDecodedText(nullptr, object.Value()["/T"]);
    StoreRoot(std::make_unique<PDFormFieldObj>(number, object.Value().Copy(), name));
    return true;
  }
  int64_t parent = 0;
  if (!StoreOne(object, *input, parent)) return false;
  PDClimbParents(parent, [&](int64_t number) {
    int64_t next = 0;
    const PDPage* above = input->GetObj(number);
    if (above && above->Value().IsDictionary() && !above->IsInPageTree()) StoreOne(*above, *input, next);
    return next;
  });
  return true;
}

// `parent` becomes the object of the input that is to be stored next, if there is one.
bool PDFormFields::StoreOne(const PDObj& object, PDFInput& input, int64_t& parent) {
  const int64_t number = m_output.MapObjectNumber(object.GetNumber(), input.UseOutput(m_output));
  if (Find(GetSurvivor(number))) return true;
  auto field = std::make_unique<PDFormFieldObj>(object, m_output, input);
  if (IsDuplicateWidget(*field)) return true;
  const PDValue& above = input.Resolve(object.Value().At(PDSlot::Parent));
  if (field->GetParent() && (above.Lookup("/T") || above.At(PDSlot::Parent))) {
    if (field->GetFullName().find('.') == PDString::npos) NoteRadioOption(*field, object, above, input);
    if (field->IsWidget()) m_widgets[{field->GetFullName(), field->GetPage()}].push_back(number);
    Own(std::move(field));
    parent = object.Value()[PDSlot::Parent].GetReference();
    return true;
  }
  if (!field->Value().Lookup("/T")) {
    PDTrace::Printf("assertion failed in StoreField\n");
    return false;
  }
  // A top node without a name is left out, but not what it hands down.
  field->CopyMissing(above, {"/FT", "/Ff", "/V", "/DV", "/DA", "/Q"});
  field->GetValue()->RenumberReferences(m_output, input.GetSection());
  StoreRoot(std::move(field));
  return true;
}

bool PDFormFields::IsDuplicateWidget(const PDFormFieldObj& field) const {
  const auto namesakes = m_widgets.find({field.GetFullName(), field.GetPage()});
  return field.GetPage() && namesakes != m_widgets.end() && std::ranges::any_of(namesakes->second, [&](int64_t number) {
           const PDFormFieldObj* other = Find(number);
           return other && HaveSameRect(field, *other);
         });
}

// "Opt" goes by the order of the kids, which merging changes; so each widget carries its own element for the time.
void PDFormFields::NoteRadioOption(PDFormFieldObj& widget, const PDObj& source, const PDValue& parent,
                                   PDFInput& input) {
  if (!HasRadioOptions(parent)) return;
  const PDString state = GetOnStateName(source.Value(), input);
  const std::vector<int64_t> kids = input.GetKidNumbers(parent);
  const auto kid = std::ranges::find(kids, source.GetNumber());
  if (kid == kids.end() && !kids.empty()) return;
  // Without a list of kids the state has to tell: those of buttons with options are named by their places.
  const int64_t place = kids.empty() ? ParsePlace(state) : kid - kids.begin();
  const PDObjRef options(&input, parent["/Opt"]), option(&input, PDValue::OrNone(options->GetElement(place)));
  const bool isState = ReadDecodedText(&input, *option) == state;
  PDValuePtr copy = option->IsNone() ? PDValue::NewString(kids.empty() ? state : "") : option->Copy();
  copy->RenumberReferences(m_output, input.GetSection());
  widget.Entries().Set(isState ? StateValueKey : ExportValueKey, std::move(copy));
}

bool PDFormFields::HasRadioOptions(const PDValue& field) {
  constexpr int64_t RadioFlag = 1 << 15;
  return field["/FT"].Is("/Btn") && field["/Ff"].IsInteger() && field["/Ff"].GetInteger() & RadioFlag &&
         field.Lookup("/Opt");
}

void PDFormFields::StoreRoot(FieldPtr field) {
  PDFormFieldObj& root = Own(std::move(field));
  root.Entries().RemoveAt(PDSlot::Parent);
  const auto [index, isNew] = m_rootIndexes.emplace(root.GetFullName(), m_roots.size());
  if (isNew)
    m_roots.Append(&root);
  else
    m_roots[index->second] = &MergeRoots(*m_roots[index->second], root);
}

// Answers the root that takes the place of both.
PDFormFieldObj& PDFormFields::MergeRoots(PDFormFieldObj& earlier, PDFormFieldObj& later) {
  if (!earlier.HasKids() && !later.HasKids()) {
    PDFormFieldObj& parent = NewField(later);
    parent.CopyMissing(later.Value(), {"/FT", "/DA", "/Ff", "/AA"});
    later.Entries().Remove("/AA");
    Absorb(later, parent);
    Absorb(earlier, parent);
    return parent;
  }
  PDFormFieldObj &survivor = earlier.HasKids() ? earlier : later, &other = earlier.HasKids() ? later : earlier;
  Absorb(other, survivor);
  return survivor;
}
