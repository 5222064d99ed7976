/*
 * Rebuilds an element in another document from two halves: its operator, copied with its
 * resources, and the chain of states above it, cloned one by one. The chain is made anew for each
 * call, so copies of elements that shared states no longer share the objects, though the states
 * still compare as equal if their contents do.
 */
#include "edit/elements/element_copier.h"

#include <ranges>

#include "bse/system/trace.h"

namespace PDF::Edit {

namespace {

std::nullptr_t RefuseCopy(const char* reason) {
  BSE::Trace("E", EditTrace, "%s", reason);
  return nullptr;
}

}  // namespace

CElementCopier::CElementCopier(BSE::IErrorContext* context, CContainer source, CContainer target)
    : CDocumentDriver(context), m_source(source), m_target(target) {
  SetContainers(source, target);
}

BSE::CObjectPtr<CElementStateTerminal> CElementCopier::CopyStateChain(const CElement& element) {
  std::vector<const CElementState*> chain;
  for (const CElementState* state = element.GetState()->GetParent(); state; state = state->GetParent())
    chain.push_back(state);
  CStatePtr copy;
  // Clone needs the parent of the new state, so the chain, gathered upwards, is cloned from the
  // root down. An element under a clip under a matrix gathers clip, matrix and is rebuilt as
  // matrix, clip, new terminal.
  for (const CElementState* state : std::views::reverse(chain)) copy = state->Clone(copy, this);
  return new CElementStateTerminal(copy, element.GetState()->GetMatrix());
}

CElementPtr CElementCopier::CopyElement(const CElement& element) {
  DOC::COperator op = CopyOperator(element.GetOperator().Clone(), m_source, m_target);
  if (op.GetType() == DOC::COperator::None) return RefuseCopy("Failed to copy content operator");
  return element.Create(CopyStateChain(element), std::move(op));
}

BSE::CObjectPtr<CGroupElement> CElementCopier::CopyGroupElement(const CGroupElement& group) {
  const DOC::CFormOperation& source = group.GetForm();
  auto copy = std::make_unique<DOC::CFormOperation>(source);
  CopyTransparencyState(copy->transparency, m_source, m_target);
  // A mask that was there before and is gone now means that its copy failed; going on would paint
  // the group unmasked.
  if (source.transparency.softMask && !copy->transparency.softMask) return RefuseCopy("Failed to copy soft mask");
  BSE::CRect box;
  source.form->GetBBox(box);
  CPtr<DOC::IColorSpace> space = source.form->GetGroupColorSpace();
  if (space) space = CopyAs<DOC::IColorSpace>(space, m_source, m_target);
  copy->form = m_target->CreateTransparencyGroup(box, source.form->GetMatrix(), space, source.form->GetGroupFlags());
  if (!copy->form) return RefuseCopy("Failed to create group");
  return new CGroupElement(CopyStateChain(group), DOC::COperator(std::move(copy)), GetErrorContext());
}

}  // namespace PDF::Edit
