/*
 * Walks a graph of objects with a stack in place of recursion: Traverse hands references to
 * PushIndirect, and while the outermost call empties the stack, the calls nested in OnIndirect
 * only add to it.
 */
#include "edit/copy/traverser_non_rec.h"

#include "bse/scoped_value.h"

namespace PDF {

CObjectPtr CObjectTraverserNonRec::Traverse(const CObjectPtr& object) {
  const bool isOutermost = !m_isRunning;
  const BSE::CScopedValue running(m_isRunning, true);
  CObjectPtr result = object->GetType() == ObjIndirect ? PushIndirect(object) : CObjectTraverser::Traverse(object);
  if (isOutermost) ProcessPending();
  return result;
}

CObjectPtr CObjectTraverserNonRec::OnIndirect(const CObjectPtr& object) {
  Traverse(object->GetValueObject());
  Traverse(object->GetStreamObject());
  return object;
}

CObjectPtr CObjectTraverserNonRec::PushIndirect(const CObjectPtr& object) {
  if (!m_visited.contains(object->GetObjNumber())) m_pending.push_back(object);
  return object;
}

void CObjectTraverserNonRec::ProcessPending() {
  while (!m_pending.empty()) {
    const CObjectPtr object = std::move(m_pending.back());
    m_pending.pop_back();
    // An object can be pending several times, as PushIndirect checks only for visited ones; the
    // insertion lets the first through.
    if (m_visited.insert(object->GetObjNumber()).second) OnIndirect(object);
  }
}

}  // namespace PDF
