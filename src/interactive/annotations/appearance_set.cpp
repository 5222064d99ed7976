/*
 * Answers which form shows a kind and state by looking first at the forms set since the last Read
 * and then at the stored dictionary. That dictionary is not edited: a bit in m_droppedKinds hides
 * the stored forms of a kind once Set or ClearStates has made them void. Write gathers what Get
 * now returns into a new dictionary and calls Read on it, so that the set forms become stored ones
 * and the bits start from zero again.
 */
#include "interactive/annotations/appearance_set.h"

#include <algorithm>
#include <string_view>
#include <unordered_set>

#include "pdf/object/make.h"

namespace PDF {

namespace {

constexpr const char* KindKeys[] = {"N", "R", "D"};
constexpr int KindCount = std::size(KindKeys);

bool IsForm(const CObjectPtr& object) { return object->IsStream() && object["BBox"]->IsArray(); }

}  // namespace

void CAppearanceSet::Read(const CObjectPtr& dictionary) {
  m_stored = dictionary;
  m_set.clear();
  m_droppedKinds = 0;
}

CObjectPtr CAppearanceSet::Write() {
  const CObjectPtr all = MakeDictionary();
  // These names point into m_set and the stored keys, so they must be used up before Read replaces
  // both.
  const std::vector<const char*> states = GetStates();
  for (int kind = 0; kind < KindCount; ++kind) {
    if (const CObjectPtr form = Get(kind, nullptr)) {
      all->AddEntry(KindKeys[kind], form);
      continue;
    }
    const CObjectPtr forms = MakeDictionary();
    for (const char* state : states)
      if (const CObjectPtr form = Get(kind, state)) forms->AddEntry(state, form);
    if (forms->GetSize() > 0) all->AddEntry(KindKeys[kind], forms);
  }
  Read(all->GetSize() > 0 ? all : nullptr);
  return m_stored;
}

CObjectPtr CAppearanceSet::GetStored(int kind) const {
  return m_droppedKinds & 1u << kind ? nullptr : m_stored[KindKeys[kind]];
}

CObjectPtr CAppearanceSet::GetStoredStates(int kind) const {
  CObjectPtr stored = GetStored(kind);
  return stored->IsDictionary() && !stored->IsStream() ? stored : nullptr;
}

CObjectPtr CAppearanceSet::Get(int kind, const char* state) const {
  for (const SSetForm& set : m_set)
    if (set.kind == kind && (!set.state || (state && set.state == state))) return set.form;
  CObjectPtr stored = GetStored(kind);
  if (!stored->IsStream()) stored = state ? stored[state] : nullptr;
  return IsForm(stored) ? stored : nullptr;
}

void CAppearanceSet::Set(int kind, const char* state, const CObjectPtr& form) {
  SSetForm added{kind, state ? std::optional<std::string>(state) : std::nullopt, form};
  std::erase_if(m_set, [&](const SSetForm& set) {
    return set.kind == kind && (!added.state || !set.state || set.state == added.state);
  });
  // A form for one state ends a single stored form for all, but leaves a stored dictionary of
  // states in force: setting Off keeps a stored On.
  if (!added.state || !GetStoredStates(kind)) m_droppedKinds |= 1u << kind;
  m_set.push_back(std::move(added));
}

bool CAppearanceSet::HasState(const char* state) const {
  if (!state) return false;
  for (int kind = 0; kind < KindCount; ++kind)
    if (IsForm(GetStoredStates(kind)[state])) return true;
  return std::ranges::any_of(m_set, [state](const SSetForm& set) { return set.state == state; });
}

// Stored names come first, then those set, each once. A pointer into m_set holds only until m_set
// next changes.
std::vector<const char*> CAppearanceSet::GetStates() const {
  std::vector<const char*> states;
  std::unordered_set<std::string_view> seen;
  for (int kind = 0; kind < KindCount; ++kind) {
    const CObjectPtr forms = GetStoredStates(kind);
    for (int i = forms->GetBegin(); i != forms->GetEnd(); i = forms->GetNext(i))
      if (IsForm(forms->GetValue(i)) && seen.insert(forms->GetKey(i)).second) states.push_back(forms->GetKey(i));
  }
  for (const SSetForm& set : m_set)
    if (set.state && seen.insert(*set.state).second) states.push_back(set.state->c_str());
  return states;
}

void CAppearanceSet::ClearStates() {
  // Forms set for all states stay, as do stored ones that are a single stream.
  std::erase_if(m_set, [](const SSetForm& set) { return set.state.has_value(); });
  for (int kind = 0; kind < KindCount; ++kind)
    if (GetStoredStates(kind)) m_droppedKinds |= 1u << kind;
}

}  // namespace PDF
