#include "linearizer/route.h"

#include "linearizer/core/arrays.h"
#include "linearizer/core/value.h"

namespace {

class PDLRouteMaker {
public:
  // `step` is what a reference in this place becomes.
  void Add(const PDValue& value, PDLStep step, bool isTop = false) {
    if (value.IsReference() && value.GetReference() <= PDHighestObjectNumber) {
      step.number = static_cast<int32_t>(value.GetReference());
      route.push_back(step);
    }
    if (step.action != PDLStep::Note) step.action = PDLStep::Follow;
    for (const PDValue& element : value) Add(element, step);
    if (value.IsDictionary()) AddDictionary(value, step, isTop);
  }

  PDLRoute route;

private:
  void AddDictionary(const PDValue& value, const PDLStep& step, bool isTop) {
    PDLStep resources = step;
    resources.inResources = true;
    Add(value[PDSlot::Resources], resources);
    Add(value[PDSlot::Contents], step);
    AddResume();
    const PDAttrDict& entries = *value.GetDict();
    for (const auto& [slot, entry] : entries) {
      if (slot == PDSlot::XObject)
        AddDeferred(*entry, step);
      else if (slot != PDSlot::Resources && slot != PDSlot::Contents)
        Add(*entry, GetEntryStep(slot, entries.KeyAt(slot), step, isTop));
    }
  }

  static PDLStep GetEntryStep(int slot, std::string_view key, PDLStep step, bool isTop) {
    if (slot == PDSlot::Parent || slot == PDSlot::Prev) step.action = PDLStep::Note;
    if (step.action == PDLStep::Note) return step;
    if (isTop && slot == PDSlot::First) step.action = PDLStep::FollowFirst;
    if (isTop && slot == PDSlot::Next) step.action = PDLStep::FollowNext;
    if (key == "/P") step.action = PDLStep::FollowP;
    step.leavesStructure |= key == "/P" || key == "/Pg";
    return step;
  }

  void AddResume() {
    if (route.size() > m_lastResume || route.empty()) route.push_back({.action = PDLStep::Resume});
    m_lastResume = route.size();
  }

  void AddDeferred(const PDValue& value, const PDLStep& step) {
    AddResume();
    route.push_back({.action = PDLStep::Defer});
    const size_t start = route.size();
    Add(value, step);
    route[start - 1].number = static_cast<int32_t>(route.size() - start);
    m_lastResume = 0;
  }

  size_t m_lastResume = 0;  // the route's length after it: two in a row are one
};

}  // namespace

PDLRoute MakeRoute(const PDValue& value) {
  PDLRouteMaker maker;
  maker.Add(value, {}, true);
  maker.route.shrink_to_fit();
  return std::move(maker.route);
}
