/*
 * Places elements by changing matrices in their chain of states, and works out boxes and matrices
 * for paths and groups. A move that leaves the clips alone only sets the matrix of the element's
 * own last state; one that takes them along first copies part of the chain for this element.
 * Concat puts its argument before the present matrix, Append puts it after.
 */
#include "edit/elements/element.h"

#include <ranges>

#include "bse/path.h"

namespace PDF::Edit {

namespace {

BSE::CMatrix GetMatrixAbove(const CElementState& state) {
  return state.GetParent() ? state.GetParent()->GetEffectiveMatrix() : BSE::CMatrix();
}

}  // namespace

CElementState* CElement::FindTopmostClip() const {
  CElementState* clip = nullptr;
  for (CElementState* state = m_state; state; state = state->GetParent())
    if (state->GetKind() != CElementState::Ctm) clip = state;
  return clip;
}

bool CElement::SetMatrix(const BSE::CMatrix& matrix, int mode) {
  if (mode == MoveNothing) return true;
  if (mode == MoveClips || !matrix.IsInvertible()) return false;
  CElementState* clip = mode & MoveClips ? FindTopmostClip() : nullptr;
  BSE::CMatrix placement = GetMatrixAbove(clip ? *clip : *m_state);
  if (!placement.Invert()) return false;
  // Solves own × above = matrix. Where the states above scale by 2 and a scale of 6 is wanted, the
  // element gets 3.
  placement.Concat(matrix);
  if (clip) return MoveChain(*clip, placement, false);
  m_state->SetMatrix(placement);
  return true;
}

bool CElement::Transform(const BSE::CMatrix& matrix, int mode) {
  if (mode == MoveNothing) return true;
  if (mode == MoveClips || !matrix.IsInvertible()) return false;
  // The new matrix acts first, in the element's own space: with an own scale of 2, a move by 5
  // takes 1 to 6 and then to 12.
  const BSE::CMatrix placement = BSE::CMatrix(m_state->GetMatrix()).Concat(matrix);
  if (CElementState* clip = mode & MoveClips ? FindTopmostClip() : nullptr) return MoveChain(*clip, placement, true);
  m_state->SetMatrix(placement);
  return true;
}

// Gives the element its own copy of the states from the clip down, under one more matrix. The placement leads into the
// space of the clip or, when it is relative, into that of the element's last state.
bool CElement::MoveChain(CElementState& clip, BSE::CMatrix placement, bool isRelative) {
  std::vector<CElementState*> chain;
  BSE::CMatrix between;
  for (CElementState* state = m_state->GetParent(); state != clip.GetParent(); state = state->GetParent()) {
    chain.push_back(state);
    if (state->GetKind() == CElementState::Ctm) between.Append(static_cast<CElementStateCtm*>(state)->GetMatrix());
  }
  if (isRelative) placement.Append(between);
  if (!between.Invert()) return false;
  // The element has to end at the placement although the copied chain still applies, so the new
  // state first undoes that chain. If the chain doubles and the placement adds 10, the state
  // halves and adds 10: 3 becomes 6, then 3, then 13.
  CStatePtr copy = new CElementStateCtm(clip.GetParent(), between.Append(placement));
  for (const CElementState* state : std::views::reverse(chain)) copy = state->Clone(copy, nullptr);
  m_state->Reparent(copy);
  m_state->SetMatrix({});
  return true;
}

const BSE::CRect& CPathElement::GetPathBBox() {
  if (m_pathBox) return *m_pathBox;
  m_pathBox = {0, 0, 0, 0};
  DOC::IPath* path = m_operator.Get<DOC::CPathPaint>()->path;
  if (const BSE::CPath* points = path ? path->GetStorage() : nullptr) points->GetBoundingBox(*m_pathBox, 0, -1);
  return *m_pathBox;
}

void CPathElement::GetBBox(BSE::CRect& box) {
  const DOC::CStrokePaint& stroke = m_operator.Get<DOC::CPathPaint>()->stroke;
  const double reach = stroke.IsPresent() ? stroke.line.width / 2 : 0;
  const BSE::CRect& points = GetPathBBox();
  box = {points.x1 - reach, points.y1 - reach, points.x2 + reach, points.y2 + reach};
}

void CGroupElement::GetMatrix(BSE::CMatrix& matrix) const {
  CElement::GetMatrix(matrix);
  matrix.Concat(GetForm().form->GetMatrix());
}

bool CGroupElement::SetMatrix(const BSE::CMatrix& matrix, int mode) {
  BSE::CMatrix own = GetForm().form->GetMatrix();
  // The form's matrix is taken out here because GetMatrix puts it in: for a scale of 6 and a form
  // that scales by 2, the base class gets 3.
  return mode == MoveNothing || (own.Invert() && CElement::SetMatrix(own.Append(matrix), mode));
}

bool CGroupElement::CanInline(const DOC::CFormOperation& form) {
  const DOC::CTransparencyState& transparency = form.transparency;
  // Anything else is composited as a whole, and its overlapping parts could look different when
  // painted one by one.
  return form.form->GetGroupFlags() == 0 && !transparency.softMask && transparency.alpha == 1 &&
         transparency.blendMode == 0;
}

}  // namespace PDF::Edit
