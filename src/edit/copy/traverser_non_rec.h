// Visits each numbered object that a root leads to once, however long the chains of references are.
#pragma once

#include <unordered_set>
#include <vector>

#include "pdf/object/traverser.h"

namespace PDF {

// A reference is only noted where it is met. The outermost Traverse then gives them to OnIndirect, the last one first.
// What has been visited is not visited again as long as the traverser lives, so it serves one file.
class CObjectTraverserNonRec : public CObjectTraverser {
public:
  virtual ~CObjectTraverserNonRec() = default;
  CObjectPtr Traverse(const CObjectPtr& object) override;

protected:
  CObjectPtr OnIndirect(const CObjectPtr& object) override;
  virtual CObjectPtr PushIndirect(const CObjectPtr& object);
  virtual void ProcessPending();

private:
  std::vector<CObjectPtr> m_pending;
  std::unordered_set<int> m_visited;
  bool m_isRunning = false;
};

}  // namespace PDF
