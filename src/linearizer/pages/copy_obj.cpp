/*
 * Copies what a value refers to by turns of scanning and of taking waiting objects from a stack.
 * The scan hands references to OnReference, which sifts them, loads, marks and writes the object,
 * and queues it so that its own references are followed later. m_current is the object being
 * scanned, and decides whether "Parent" and "Prev" may be followed. A failed write sets
 * m_hasFailed, which ends the loop and lets further references pass unchanged.
 */
#include "linearizer/pages/copy_obj.h"

#include "linearizer/pages/pdf_output.h"

namespace {

bool IsPageWithoutType(const PDValue& value) {
  return !value.At(PDSlot::Type) && value.At(PDSlot::Parent) && !value.Lookup("/Rect") &&
         (value.At(PDSlot::Contents) || value.At(PDSlot::MediaBox));
}

}  // namespace

PDCopyObj::PDCopyObj(PDFInput& input, PDFile& output, bool useCache)
    : m_input(input), m_output(output), m_section(input.UseOutput(output)), m_usesCache(useCache) {}

PDCopyObj::PDCopyObj(PDPage& object, bool useCache) : PDCopyObj(*object.GetInput(), *object.GetOutput(), useCache) {
  m_current = &object;
}

bool PDCopyObj::CopyFrom(PDPage& object) {
  if (!m_current) m_current = &object;
  return !object.GetValue() || CopyFrom(*object.GetValue());
}

bool PDCopyObj::CopyFrom(PDValue& value) {
  const PDPage* start = m_current;
  Scan(&value);
  while (!m_waiting.empty() && !m_hasFailed) {
    // Taken off the stack before its scan, which pushes onto the same vector. The local pointer
    // keeps the object alive while m_current points to it.
    const auto [object, slot] = std::move(m_waiting.back());
    m_waiting.pop_back();
    m_current = object.get();
    Scan(object->GetValue(), slot);
    // Annotations come after the scan, so that they and their list have no references that lead nowhere.
    if (slot == PDSlot::Annots) WriteObject(*object);
  }
  // The last object scanned may be gone by now, so its address must not stay behind.
  m_current = start;
  return !m_hasFailed;
}

bool PDCopyObj::IsFollowed(int slot, int64_t number) const {
  if ((slot == PDSlot::Parent || slot == PDSlot::Prev) && !m_current) return false;
  if (slot == PDSlot::Parent && m_current->IsInPageTree()) return false;
  return m_input.NeedsCopy(number) && !m_input.IsOnHold(number) && !m_skippedPages.contains(number);
}

PDPagePtr PDCopyObj::Fetch(int64_t number) {
  if (PDPage* loaded = m_usesCache ? m_input.GetObj(number) : m_input.FindObj(number))
    return loaded->shared_from_this();
  auto object = std::make_shared<PDPage>(&m_input, &m_output, nullptr);
  return !m_usesCache && object->Read(m_input, number) ? object : nullptr;
}

bool PDCopyObj::WriteObject(PDPage& object) {
  m_hasFailed |= !object.Write(m_output, m_section);
  return !m_hasFailed;
}

// What stands above a field is one too, also if it looks like none: it need not list its kids.
bool PDCopyObj::StoreFieldAbove(int slot, const PDPage& object) {
  auto* document = dynamic_cast<PDFOutput*>(&m_output);
  return document && slot == PDSlot::Parent && m_current->IsFormField() && document->StoreField(object, &m_input);
}

// False makes the scan remove the reference, true keeps it, also where nothing is copied.
bool PDCopyObj::OnReference(int slot, PDValue& reference) {
  const int64_t number = reference.GetReference();
  if (m_hasFailed || !IsFollowed(slot, number)) return true;
  PDPagePtr object = Fetch(number);
  if (!object && m_input.HasObject(number)) m_input.NoteLostObject();
  if (!object) return false;
  if (object->IsInPageTree() || IsPageWithoutType(object->Value())) {
    m_skippedPages.insert(number);
    return true;
  }
  if (!Accept(*object)) return false;
  // Marked before its own references are scanned, so that a cycle leading back here ends.
  m_input.SetCopied(number, true);
  if (slot != PDSlot::Annots && !StoreFieldAbove(slot, *object) && !WriteObject(*object)) return true;
  // The scan removes references, which must not change an object that stays loaded.
  if (m_input.FindObj(number)) object = object->Clone();
  // Annotations are still to be written after their scan, so they keep their data.
  if (slot != PDSlot::Annots && object->GetValue()) object->GetValue()->TakeData();
  m_waiting.push_back({std::move(object), slot});
  return true;
}
