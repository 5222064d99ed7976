/*
 * Holds the layers of a document and answers whether content is visible. Load registers the
 * groups, brings them into the order of the configuration, with labels in between, and then
 * applies the base state and the lists of exceptions. ApplyUsage may change the states afterwards,
 * and IsVisible reads them for a single group or for a membership with a policy. Lookups go
 * through m_byObject, whose plain pointers refer to entries that m_groups owns.
 */
#include "pdf/document/optional_content.h"

#include <algorithm>
#include <cstring>

#include "bse/limits.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"

namespace PDF {

// What is not a dictionary is a label and is visible from the start; a group stays hidden until
// Load turns it on.
COCG::COCG(const CObjectPtr& object) : m_object(object), m_isLabel(!object->IsDictionary()), m_isVisible(m_isLabel) {}

void COptionalContent::Clear() {
  m_groups.clear();
  m_byObject.clear();
}

COCG* COptionalContent::Get(int index) const {
  // A negative index becomes a huge size_t, so it gives null as well.
  return size_t(index) < m_groups.size() ? m_groups[index].get() : nullptr;
}

COCG* COptionalContent::Add(const CObjectPtr& object) {
  constexpr int LayerWork = 200, LayerBytes = 200;
  BSE::CWorkLimit::SpendOnStep(LayerWork);
  BSE::CWorkLimit::RequireRoomFor(std::ssize(m_groups) * LayerBytes);
  // The entries are on the heap, so the pointers handed out stay valid while m_groups grows or is
  // rearranged.
  return m_groups.emplace_back(std::make_unique<COCG>(object)).get();
}

COCG* COptionalContent::Find(const CObjectPtr& object) const {
  constexpr int FindingWork = 30;
  BSE::CWorkLimit::SpendOnStep(FindingWork);
  auto found = m_byObject.find(object);
  return found == m_byObject.end() ? nullptr : found->second;
}

template <class Function>
void COptionalContent::ForEach(const CObjectPtr& array, Function function) {
  for (int i = 0, size = array->GetSize(); i < size; ++i)
    if (COCG* group = Find(array[i])) function(group);
}

void COptionalContent::Load(const CObjectPtr& properties) {
  Clear();
  CObjectPtr groups = properties["OCGs"];
  for (int i = 0, size = groups->GetSize(); i < size; ++i) {
    if (CObjectPtr object = groups[i]) m_byObject.emplace(object, Add(object));
  }

  CObjectPtr configuration = properties["D"];
  ArrangeByOrder(configuration["Order"]);

  const char* base = configuration["BaseState"]->GetName();
  // No base state means ON. With another one, groups keep the hidden state they were made with.
  for (auto& group : m_groups)
    if (!group->IsLabel() && (!base || strcmp(base, "ON") == 0)) group->m_isVisible = true;
  // OFF comes after ON, so a group in both lists ends up hidden.
  ForEach(configuration["ON"], [](COCG* group) { group->m_isVisible = true; });
  ForEach(configuration["OFF"], [](COCG* group) { group->m_isVisible = false; });
  ForEach(configuration["Locked"], [](COCG* group) { group->m_isLocked = true; });
  ReadRadioGroups(configuration["RBGroups"]);
}

// A layer belongs to the last group that lists it. So they are read from the end, and one that is listed again once.
void COptionalContent::ReadRadioGroups(const CObjectPtr& arrays) {
  CMetObjects read;
  for (int i = arrays->GetSize(); i-- > 0;) {
    const CObjectPtr array = arrays[i];
    if (!read.IsNew(array)) continue;
    auto members = std::make_shared<COCG::CRadioGroup>();
    ForEach(array, [&](COCG* group) { members->push_back(group); });
    // A lone member excludes nobody, and skipping the array leaves the layer free for an earlier
    // one.
    if (members->size() < 2) continue;
    for (COCG* group : *members)
      if (!group->m_radioGroup) group->m_radioGroup = members;
  }
}

// Lists what "Order" mentions. A group takes its first place; each array counts once, for they may hold each other.
void COptionalContent::ReadOCGOrder(const CObjectPtr& order, int level, std::vector<COCG*>& listed,
                                    CMetObjects& entered) {
  if (!order->IsArray() || level > BSE::MaxNesting || !entered.IsNew(order)) return;
  for (int i = 0, size = order->GetSize(); i < size; ++i) {
    CObjectPtr element = order[i];
    COCG* entry = nullptr;
    if (element->IsArray())
      ReadOCGOrder(element, level + 1, listed, entered);
    else if (element->IsDictionary())
      entry = Find(element);
    else if (element->IsString())
      entry = Add(element);
    else if (element)
      BSE::Trace("E", "PDF OCG", "Invalid object of type %d in OCG order.", int(element->GetType()));
    // A level from 0 up marks a group that has its place already; each label is a new entry.
    if (!entry || entry->m_level >= 0) continue;
    entry->m_level = level;
    listed.push_back(entry);
  }
}

// Each listed group changes places with the entry that stands where it belongs, and each label is put in between. The
// groups that are not listed end up behind, in the order that this leaves them in.
void COptionalContent::ArrangeByOrder(const CObjectPtr& order) {
  // Taken before the labels are added behind the groups, so a place from here on means a label.
  size_t groupCount = m_groups.size();
  std::vector<COCG*> listed;
  CMetObjects entered;
  ReadOCGOrder(order, 0, listed, entered);

  std::unordered_map<const COCG*, size_t> places;
  for (size_t i = 0; i < m_groups.size(); ++i) places[m_groups[i].get()] = i;
  std::vector<std::unique_ptr<COCG>> arranged;
  size_t next = 0;
  for (const COCG* entry : listed) {
    size_t place = places[entry];
    arranged.push_back(std::move(m_groups[place]));
    if (place >= groupCount) continue;  // a label
    // Places from `next` to groupCount hold the groups still waiting. From A, B, C, D with D
    // listed first, D leaves place 3, A moves there from place 0, and B, C, A remain.
    if (place != next) {
      places[m_groups[next].get()] = place;
      m_groups[place] = std::move(m_groups[next]);
    }
    ++next;
  }
  std::move(m_groups.begin() + next, m_groups.begin() + groupCount, std::back_inserter(arranged));
  m_groups = std::move(arranged);
}

bool COptionalContent::IsVisible(const CObjectPtr& object) const {
  if (m_groups.empty()) return true;
  if (!EqualsName(object["Type"], "OCMD")) {
    COCG* group = Find(object);
    return !group || group->m_isVisible;
  }
  CObjectPtr groups = object["OCGs"];
  int size = groups->IsArray() ? groups->GetSize() : groups ? 1 : 0;
  if (size == 0) return true;
  const char* name = object["P"]->GetName();
  std::string_view policy = name ? name : "AnyOn";
  if (policy != "AnyOn" && policy != "AllOn" && policy != "AnyOff" && policy != "AllOff") return true;
  // The answer that one group can settle, and the state that settles it.
  const bool any = policy.starts_with("Any"), settling = any == policy.ends_with("On");
  // AllOff gives `any` false and `settling` true: the first visible group answers false, and if
  // there is none the result is true. With AnyOn both are true. When the work limit is used up,
  // the groups not yet looked at don't count.
  for (int i = 0; i < size && !BSE::CWorkLimit::IsUsedUp(); ++i) {
    COCG* group = Find(groups->IsArray() ? groups[i] : groups);
    // One entry that is not a known layer makes the content visible, unless a group before it has
    // settled the answer.
    if (!group) return true;
    if (group->m_isVisible == settling) return any;
  }
  return !any;
}

void COptionalContent::ApplyUsage(const CObjectPtr& configuration, EEvent event) {
  const char* name = event == View ? "View" : "Print";
  const char* stateKey = event == View ? "ViewState" : "PrintState";
  CObjectPtr applications = configuration["AS"];
  if (!applications->IsArray()) return;
  CMetObjects applied;  // what a layer says does not depend on who asks
  for (int i = 0, size = applications->GetSize(); i < size; ++i) {
    CObjectPtr application = applications[i], category = application["Category"];
    if (!EqualsName(application["Event"], name) || !category->IsArray() || !ArrayContainsName(category, name)) continue;
    const CObjectPtr groups = application["OCGs"];
    if (!applied.IsNew(groups)) continue;
    // A layer whose usage says neither ON nor OFF keeps its state. Nothing is reset first, so the
    // changes of an earlier call remain.
    ForEach(groups, [&](COCG* group) {
      CObjectPtr state = group->m_object["Usage"][name][stateKey];
      if (EqualsName(state, "ON")) group->m_isVisible = true;
      if (EqualsName(state, "OFF")) group->m_isVisible = false;
    });
  }
}

}  // namespace PDF
