// The ways up and down a tree of objects that are linked by "Parent" and "Kids". Files make rings of both, so every
// such walk goes through here.
#pragma once

#include <cstdint>
#include <functional>
#include <unordered_set>
#include <vector>

#include "bse/limits.h"

// `step` sees each object from `start` upward once, and answers its parent, or 0 to stop. False on a ring.
bool PDClimbParents(int64_t start, const std::function<int64_t(int64_t number)>& step);

// `visit` sees the objects below `root`, that included, depth first and in their order, and answers the kids to go on
// with. An object with kids is seen once, a leaf as often as it is listed. The depth costs no stack. False when an
// object with kids was met again.
using PDKidVisitor = std::function<std::vector<int64_t>(int64_t number, int64_t parent)>;
bool PDDescendKids(int64_t root, const PDKidVisitor& visit);

// A guard against rings and depth, for a descent that recurses: if (PDDescent::Level level(descent, number); level) {
// ...the kids... } A level is false for a node that this descent has been in already, or that lies too deep.
class PDDescent {
public:
  class Level {
  public:
    Level(PDDescent& descent, int64_t number);
    explicit operator bool() const { return m_isOpen; }

  private:
    BSE::CNesting m_nesting;
    bool m_isOpen;
  };

private:
  std::unordered_set<int64_t> m_entered;
  int m_depth = 0;
};
