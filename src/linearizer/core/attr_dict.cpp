/*
 * Stores dictionary entries in a vector that keeps their order, and finds them by way of slot
 * numbers. A key is first turned into its slot, from a fixed list shared by all tables or from the
 * table's own keys, and the slot then leads to the value. Small tables are searched from end to
 * end; once a table has enough keys of its own, an index of keys and value pointers takes over.
 * From then on each change to the entries must also reach the index.
 */
#include "linearizer/core/attr_dict.h"

#include <algorithm>
#include <unordered_map>

#include "linearizer/core/trace.h"
#include "linearizer/core/value.h"

namespace {

// The position of a key here is its slot, so the order must match the enumerators of PDSlot.
constexpr std::string_view PreloadedKeys[PDSlot::Preloaded] = {
    "/Length", "/Pages", "/Outlines", "/Kids",    "/Parent", "/Type", "/Count",   "/Resources", "/Dest", "/Contents",
    "/Annots", "/Font",  "/MediaBox", "/XObject", "/Filter", "/Name", "/ProcSet", "/First",     "/Next", "/Prev"};
constexpr size_t LeastIndexedKeys = 32;

}  // namespace

// The vector's size doubles as the next free slot. Keys must therefore be added in the order of
// m_keys, the first of them getting slot 20.
struct PDAttrDict::Index {
  std::unordered_map<std::string, int> slots;
  std::vector<PDValue*> values = std::vector<PDValue*>(PDSlot::Preloaded);  // by slot

  void AddKey(const PDString& key) {
    slots.emplace(key, static_cast<int>(values.size()));
    values.push_back(nullptr);
  }
};

PDAttrDict::PDAttrDict() = default;
PDAttrDict::~PDAttrDict() = default;

bool PDAttrDict::GetEntry(int i, PDValue*& value, std::string_view& key) const {
  int slot;
  // Past the last entry the slot is PDSlot::None, for which KeyAt gives an empty key.
  const bool exists = GetEntrySlot(i, value, slot);
  key = KeyAt(slot);
  return exists;
}

bool PDAttrDict::GetEntrySlot(int i, PDValue*& value, int& slot) const {
  const bool exists = i >= 0 && i < GetCount();
  value = exists ? m_entries[i].value.get() : nullptr;
  slot = exists ? m_entries[i].slot : PDSlot::None;
  return exists;
}

int PDAttrDict::FindKey(std::string_view key) const {
  if (auto found = std::ranges::find(PreloadedKeys, key); found != std::end(PreloadedKeys))
    return static_cast<int>(found - PreloadedKeys);
  if (m_index) {
    const auto found = m_index->slots.find(std::string(key));
    return found != m_index->slots.end() ? found->second : PDSlot::None;
  }
  const auto found = std::find(m_keys.begin(), m_keys.end(), key);
  return found != m_keys.end() ? PDSlot::Preloaded + static_cast<int>(found - m_keys.begin()) : PDSlot::None;
}

int PDAttrDict::AddKey(std::string_view key) {
  if (const int slot = FindKey(key); slot != PDSlot::None) return slot;
  m_keys.emplace_back(key);
  if (m_index) {
    m_index->AddKey(m_keys.back());
  } else if (m_keys.size() == LeastIndexedKeys) {
    // The 32nd own key builds the index. Keys go in before values, because NoteValue writes to
    // places that AddKey makes.
    m_index = std::make_unique<Index>();
    for (const PDString& known : m_keys) m_index->AddKey(known);
    for (const Entry& entry : m_entries) NoteValue(entry.slot, entry.value.get());
  }
  return PDSlot::Preloaded + static_cast<int>(m_keys.size()) - 1;
}

std::string_view PDAttrDict::KeyAt(int slot) const {
  if (slot < 0 || slot >= PDSlot::Preloaded + std::ssize(m_keys)) return {};
  return slot < PDSlot::Preloaded ? PreloadedKeys[slot] : std::string_view(m_keys[slot - PDSlot::Preloaded]);
}

// Null stands both for an unknown key, whose slot is -1, and for a known key that has no entry
// now.
PDValue* PDAttrDict::At(int slot) const {
  if (m_index) return slot >= 0 && slot < std::ssize(m_index->values) ? m_index->values[slot] : nullptr;
  const auto found = std::ranges::find(m_entries, slot, &Entry::slot);
  return found != m_entries.end() ? found->value.get() : nullptr;
}

PDValue* PDAttrDict::Lookup(std::string_view key) const {
  if (key.starts_with('/')) return At(FindKey(key));
  // The encoded spelling is tried first because it can use the index. The slower pass finds names
  // stored in another spelling, such as "/A#42" for "AB".
  if (PDValue* value = At(FindKey(PDValue::EncodeName(key)))) return value;
  const auto found =
      std::ranges::find_if(m_entries, [&](auto& e) { return PDValue::DecodeName(KeyAt(e.slot)) == key; });
  return found != m_entries.end() ? found->value.get() : nullptr;
}

std::vector<PDAttrDict::Entry>::iterator PDAttrDict::FindEntry(int slot) {
  return At(slot) ? std::ranges::find(m_entries, slot, &Entry::slot) : m_entries.end();
}

void PDAttrDict::NoteValue(int slot, PDValue* value) {
  if (m_index) m_index->values[slot] = value;
}

bool PDAttrDict::SetValue(int slot, PDValuePtr value) {
  if (slot < 0 || slot >= PDSlot::Preloaded + std::ssize(m_keys) || !value) {
    PDTrace::Printf("SaveAttrVal: internal error\n");
    return false;
  }
  // The new content moves into the existing object, so pointers to it, the index's among them,
  // stay valid.
  if (PDValue* old = At(slot)) {
    *old = std::move(*value);
  } else {
    // The pointer is noted before the move, which leaves `value` null.
    NoteValue(slot, value.get());
    m_entries.push_back({slot, std::move(value)});
  }
  return true;
}

PDValue& PDAttrDict::Set(std::string_view key, PDValuePtr value) {
  const int slot = AddKey(key);
  // A null value is stored as a default PDValue, which keeps the rule that entries are never null.
  SetValue(slot, value ? std::move(value) : std::make_unique<PDValue>());
  return *At(slot);
}

void PDAttrDict::RenameEntry(int i, std::string_view key) {
  if (i < 0 || i >= GetCount()) return;
  const int from = m_entries[i].slot, to = AddKey(key);
  if (from == to) return;
  // Removing the other entry can shift the positions, so `i` may no longer fit and the entry is
  // found again by its old slot.
  RemoveAt(to);
  const auto entry = FindEntry(from);
  entry->slot = to;
  NoteValue(from, nullptr);
  NoteValue(to, entry->value.get());
}

void PDAttrDict::MoveEntry(std::string_view key, PDAttrDict& target) {
  // The key is passed on, not the slot, since beyond the preloaded keys each table numbers its
  // own.
  if (PDValuePtr value = TakeAt(FindKey(key))) target.Set(key, std::move(value));
}

PDValuePtr PDAttrDict::TakeAt(int slot) {
  const auto entry = FindEntry(slot);
  if (entry == m_entries.end()) return nullptr;
  PDValuePtr value = std::move(entry->value);
  m_entries.erase(entry);
  NoteValue(slot, nullptr);
  return value;
}

void PDAttrDict::RemoveAt(int slot) { TakeAt(slot); }

// The callback must not add or remove entries, as the vector is being compacted while it runs.
void PDAttrDict::RemoveIf(const std::function<bool(int slot, PDValue& value)>& isRefused) {
  std::erase_if(m_entries, [&](const Entry& entry) {
    if (!isRefused(entry.slot, *entry.value)) return false;
    NoteValue(entry.slot, nullptr);
    return true;
  });
}

void PDAttrDict::DeleteValues() {
  RemoveIf([](int, PDValue&) { return true; });
}
