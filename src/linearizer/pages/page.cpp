// A PDPage in its tree, with its boxes and entries.
#include "linearizer/pages/page.h"

#include <algorithm>
#include <cmath>

#include "linearizer/annotations/annot.h"
#include "linearizer/pages/pdf_input.h"
#include "linearizer/pages/pdf_output.h"

namespace {

// An integer when the first decimal is 0.
PDValuePtr NewBoxNumber(float number) {
  // The remainder is the first decimal: 612.04 gives 6120 and so 0, and is written as 612, while
  // 612.5 gives 5 and stays real. The limit keeps the cast in range.
  const bool isWhole = std::fmod(std::trunc(10 * number), 10.f) == 0 && std::fabs(number) < 1e9f;
  return isWhole ? PDValue::NewInteger(static_cast<int64_t>(number)) : PDValue::NewReal(number);
}

}  // namespace

PDPage::PDPage(PDFInput* input, PDFile* output, PDValuePtr value)
    : PDObj(PDObjKind::Other, std::move(value), input),
      m_input(input),
      m_output(output),
      m_resourcesHolder(input ? input->GetResourcesHolder() : 0) {}

PDObjPtr PDPage::Create(PDValuePtr value) const {
  return std::make_unique<PDPage>(m_input, m_output, std::move(value));
}

// The clone has a value of its own but the same number, so it stands for the same object. Stream
// data is loaded first, so that the copy is made from a complete value.
PDPagePtr PDPage::Clone() {
  LoadStreamData();
  auto clone = std::make_shared<PDPage>(m_input, m_output, PDValue::Copy(GetValue()));
  clone->SetNumber(GetNumber(), GetGeneration());
  clone->SetKind(GetKind());
  clone->m_parent = m_parent;
  return clone;
}

// The input's present output goes before the one given at construction.
PDFile* PDPage::GetOutput() const { return m_input && m_input->GetOutput() ? m_input->GetOutput() : m_output; }

PDValue* PDPage::Follow(PDValue* value) const {
  if (m_input) return m_input->Follow(value);
  return value && !value->IsReference() ? value : nullptr;
}

// The tree.

PDPage* PDPage::GetParent() const {
  if (const PDPagePtr known = m_parent.lock()) return known.get();
  return m_input ? m_input->GetObj(Value()[PDSlot::Parent].GetReference()) : nullptr;
}

// Held weakly, so that a page does not keep its tree alive. Once the node is gone, GetParent falls
// back on the "Parent" entry.
void PDPage::SetParent(PDPage* node) { m_parent = node ? node->weak_from_this() : std::weak_ptr<PDPage>(); }

// Starts with this object itself and answers the first that is wanted. The climb stops on 0 both
// at a match and where no parent is left; in the latter case `object` has become null. A climb
// reported as having no end gives null too.
PDPage* PDPage::FindUpward(const std::function<bool(PDPage&)>& isWanted) {
  // A page without a number needs another start, as 0 means the end of the climb.
  constexpr int64_t Unnumbered = -1;
  PDPage* object = this;
  const bool hasEnd = PDClimbParents(GetNumber() ? GetNumber() : Unnumbered, [&](int64_t) -> int64_t {
    if (isWanted(*object)) return 0;
    object = object->GetParent();
    return object ? object->GetNumber() : 0;
  });
  return hasEnd ? object : nullptr;
}

const PDValue& PDPage::FindInherited(std::string_view key) {
  const PDPage* holder = FindUpward([&](PDPage& object) { return object.Value().Lookup(key); });
  return PDValue::OrNone(holder ? holder->Value().Lookup(key) : nullptr);
}

// A count given by reference is replaced by its integer in place. Callers can then change it
// without touching the object that it came from.
PDValue* PDPage::GetCountValue() {
  PDValue* count = Value().At(PDSlot::Count);
  if (const PDValue* target = Follow(count); target && target != count && target->IsInteger())
    count->InitNumber(target->GetInteger(), PDKind::Integer);
  return count && count->IsInteger() ? count : nullptr;
}

// A page counts as 1, and so does a node without a readable count. A negative count gives 0.
int64_t PDPage::GetPagesBelow() {
  const PDValue* count = IsPage() ? nullptr : GetCountValue();
  return count ? std::clamp<int64_t>(count->GetInteger(), 0, PDHighestObjectNumber) : 1;
}

PDValue* PDPage::GetFirstKid() const { return PDValue::OrNone(Follow(Value().At(PDSlot::Kids))).FirstElement(); }

// Called on the node that loses the kid; a kid of 0 changes just the counts. Suppose node 7 with a
// count of 1 loses page 9: its count becomes 0, so 7 is the kid to delete one level up. There a
// count of 5 becomes 4, the kid becomes 0, and further up only the counts fall.
void PDPage::RemoveKidPages(int64_t kid, int64_t pageCount) {
  FindUpward([&](PDPage& node) {
    PDValue* count = node.GetCountValue();
    if (!count) return true;
    count->InitNumber(std::max<int64_t>(node.GetPagesBelow() - std::max<int64_t>(pageCount, 0), 0), PDKind::Integer);
    if (PDValue* kids = kid ? Follow(node.Value().At(PDSlot::Kids)) : nullptr) kids->DeleteRef(kid);
    kid = count->GetInteger() == 0 ? node.GetNumber() : 0;
    // The top is told by the link that SetParent made, not by the "Parent" entry.
    const bool isTop = node.m_parent.expired();
    if (kid && isTop) PDTrace::Printf("top /Pages to be removed\n");
    return isTop;
  });
}

void PDPage::PushDownInherited() {
  PDAttrDict* own = Value().GetDict();
  if (!own) return;
  // Must come before the climb, or the page would take over the "Type" of a tree node.
  if (!own->At(PDSlot::Type)) own->SetValue(PDSlot::Type, PDValue::NewText("/Page"));
  FindUpward([&](PDPage& node) {
    const PDAttrDict* entries = node.Value().GetDict();
    // Skips the page itself, whose dictionary must not be changed while it is walked.
    if (!entries || entries == own) return false;
    for (const auto& [slot, value] : *entries) {
      const bool isOfTree = slot == PDSlot::Parent || slot == PDSlot::Kids || slot == PDSlot::Count;
      // The climb goes on to the top, and the nearest node wins, since its entries are found here
      // when higher nodes are reached. Values are copied because the nodes keep theirs.
      if (!isOfTree && !own->Lookup(entries->KeyAt(slot))) own->Set(entries->KeyAt(slot), value->Copy());
    }
    return false;
  });
}

// Boxes and attributes.

PDPage* PDPage::FindMediaBoxHolder() {
  return FindUpward([](PDPage& object) { return object.Value().At(PDSlot::MediaBox); });
}

// Reads the page's own entry, without inheritance; FindMediaBoxHolder finds the object to ask. A
// single value in place of an array becomes x0.
PDRect PDPage::GetMediaBox() const {
  const PDObjRef box(m_input, Value()[PDSlot::MediaBox]);
  if (box->IsNone()) return {};
  if (!box->IsArray()) {
    PDTrace::Printf("MediaBox: array expected\n");
    return {.x0 = box->GetReal()};
  }
  if (box->GetCount() != 4) PDTrace::Printf("MediaBox: 4 values expected\n");
  return ReadRect(*box, m_input);
}

// The nearest object with either box decides, and within one object "/CropBox" goes first.
PDRect PDPage::GetCropBox() {
  const PDValue* box = nullptr;
  FindUpward([&](PDPage& object) {
    box = object.Value().Lookup("/CropBox");
    return box || (box = object.Value().At(PDSlot::MediaBox));
  });
  return ReadRect(PDValue::OrNone(box), m_input);
}

PDRect PDPage::GetBoxOrCropBox(std::string_view key) {
  const PDValue* box = Value().Lookup(key);
  return box ? ReadRect(*box, m_input) : GetCropBox();
}

void PDPage::SetBox(std::string_view key, const PDRect& box) {
  if (!Value().IsDictionary()) return;
  PDValue* old = Value().Lookup(key);
  // A box given by reference is replaced rather than changed, as other pages may share it. A
  // direct array is refilled in place.
  if (!old || !old->IsArray()) {
    Value().GetDict()->Set(key, NewRectArrayValue(box));
    return;
  }
  if (old->GetCount() != 4) PDTrace::Printf("%s: 4 values expected\n", key.substr(1));
  old->TakeElements();
  for (float number : box.GetNumbers()) old->AppendEl(NewBoxNumber(number));
}

int64_t PDPage::GetRotate() {
  const PDValue& rotate = FindInherited("/Rotate");
  if (rotate.IsInteger()) return rotate.GetInteger();
  if (!rotate.IsNone()) PDTrace::Printf("unexpected value for /Rotate attribute\n");
  return 0;
}

// The unit may be given by reference; without one it is 1.
float PDPage::GetUserUnit() {
  const PDObjRef unit(m_input, FindInherited("/UserUnit"));
  return unit->IsNone() ? 1 : unit->GetReal();
}

// Entries.

void PDPage::AddEntry(int slot, int64_t number, bool append) {
  PDAttrDict* entries = Value().GetDict();
  if (!entries || (!entries->At(slot) && !entries->SetValue(slot, PDValue::NewArray()))) return;
  PDValue* list = entries->At(slot);
  // An array is extended where it stands, also behind a reference. A reference to anything else
  // becomes the first element of a new array: 5 0 R with 8 appended turns into [5 0 R 8 0 R].
  if (PDValue* target = Follow(list); target && target->IsArray()) {
    list = target;
  } else if (list->IsReference()) {
    // Copied first, because the next step turns this very value into the array.
    PDValuePtr only = list->Copy();
    list->InitNumber(0, PDKind::Array);
    list->AppendEl(std::move(only));
  } else {
    return PDTrace::Printf("Unexpected type encountered during AddEntry\n");
  }
  // To put the new reference in front, the old elements are taken out and added again behind it.
  PDValuePtr behind = append ? nullptr : list->TakeElements();
  list->AppendEl(PDValue::NewReference(number));
  list->AppendEl(std::move(behind));
}

// A number of 0 asks the output for a new one. Without an output the answer is 0 and the page
// stays unchanged.
int64_t PDPage::AddContents(bool append, int64_t number) {
  if (!number && GetOutput()) number = GetOutput()->NewObjectNumber();
  if (number) AddEntry(PDSlot::Contents, number, append);
  return number;
}

void PDPage::RemoveEntry(int slot) {
  if (PDAttrDict* entries = Value().GetDict()) entries->RemoveAt(slot);
}

// The page gets an array of its own: one that stands apart may be shared, or have been copied already.
bool PDPage::AddAnnot(std::unique_ptr<PDAnnot> annotation) {
  auto* output = dynamic_cast<PDFOutput*>(GetOutput());
  if (!output || !annotation || !Value().IsDictionary()) return false;
  // GetObject is set when the list came by reference; the page then gets a copy. A direct array is
  // left alone, and anything else gives way to an empty one.
  if (const PDObjRef list(m_input, Value()[PDSlot::Annots]); list.GetObject() || !list->IsArray())
    Value().GetDict()->SetValue(PDSlot::Annots, list->IsArray() ? list->Copy() : PDValue::NewArray());
  annotation->SetNumber(output->NewObjectNumber());
  // A failure here leaves the list in place, but without a reference to the annotation.
  if (!annotation->SetPage(*this)) return false;
  // Must come before the annotation is moved into the queue, as its number is read here.
  AddEntry(PDSlot::Annots, annotation->GetNumber(), true);
  output->QueueStoredObject(std::move(annotation));
  return true;
}

// Drops the page's list, not the annotation objects that it refers to.
void RemoveAnnots(PDObj& page) {
  if (PDAttrDict* entries = page.Value().GetDict()) entries->RemoveAt(PDSlot::Annots);
}
