#include "linearizer/core/tree_walk.h"

namespace {
constexpr int DeepestRecursion = 500;
}

bool PDClimbParents(int64_t start, const std::function<int64_t(int64_t number)>& step) {
  std::unordered_set<int64_t> seen;
  for (int64_t number = start; number; number = step(number))
    if (!seen.insert(number).second) return false;
  return true;
}

bool PDDescendKids(int64_t root, const PDKidVisitor& visit) {
  std::unordered_set<int64_t> entered;
  std::vector<std::pair<int64_t, int64_t>> waiting = {{root, 0}};
  bool isTree = true;
  while (!waiting.empty()) {
    const auto [number, parent] = waiting.back();
    waiting.pop_back();
    if (entered.contains(number)) {
      isTree = false;
      continue;
    }
    const std::vector<int64_t> kids = visit(number, parent);
    if (!kids.empty()) entered.insert(number);
    for (auto kid = kids.rbegin(); kid != kids.rend(); ++kid) waiting.emplace_back(*kid, number);
  }
  return isTree;
}

PDDescent::Level::Level(PDDescent& descent, int64_t number) : m_nesting(descent.m_depth, DeepestRecursion) {
  if (descent.m_depth == 1) descent.m_entered.clear();
  m_isOpen = m_nesting && descent.m_entered.insert(number).second;
}
