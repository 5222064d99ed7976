/*
 * Keeps states in a tree that is linked both ways: a child owns a reference to its parent, while
 * plain pointers lead to the last child and between siblings. Link and Unlink keep those pointers
 * and the child count in step; Reparent builds on them and then renews the subtree's depths and
 * revisions. Equality looks at one state by itself, and Clone rebuilds one under a given parent,
 * translating paths and fonts when it has a copier.
 */
#include "edit/elements/element_state.h"

#include <algorithm>
#include <tuple>

#include "bse/system/trace.h"
#include "edit/elements/element_copier.h"

namespace PDF::Edit {

namespace {

bool HaveSameVertices(DOC::IPath* a, DOC::IPath* b) {
  if (a == b || !a || !b) return a == b;
  const auto first = a->CreateVertexExtractor(), second = b->CreateVertexExtractor();
  for (;;) {
    const BSE::CVertex vertex = first->GetNext();
    // The End vertex is compared like the others, so a shorter path differs right there and
    // neither extractor is read past its end.
    if (vertex != second->GetNext()) return false;
    if (vertex.command == BSE::CVertex::End) return true;
  }
}

bool ShowSameGlyphs(const DOC::CTextRun& a, const DOC::CTextRun& b) {
  auto describe = [](const DOC::CTextRun& run) {
    return std::tie(run.fontSize, run.charSpacing, run.wordSpacing, run.horizontalScaling, run.rise, run.textMatrix,
                    run.strings);
  };
  if (a.font.Get() != b.font.Get() || describe(a) != describe(b)) return false;
  for (size_t i = 0; i < a.strings.size(); ++i)
    if (a.GetAdjustment(i) != b.GetAdjustment(i)) return false;
  return true;
}

}  // namespace

// The tree.

CElementState::~CElementState() {
  // Plain destructors would nest one call per state of a long chain. Here a parent that nothing
  // else holds first gives up its own parent, and the assignment then deletes it with no link left
  // to follow. The loop stops at a parent that is still in use.
  for (CStatePtr parent = Unlink(); parent && parent->GetRefCount() == 1;) parent = parent->Unlink();
}

void CElementState::Link(CElementState* parent) {
  m_parent = parent;
  m_depth = parent ? parent->m_depth + 1 : 0;
  if (!parent) return;
  m_previous = std::exchange(parent->m_lastChild, this);
  if (m_previous) m_previous->m_next = this;
  ++parent->m_childCount;
}

CStatePtr CElementState::Unlink() {
  if (!m_parent) return nullptr;
  if (m_previous) m_previous->m_next = m_next;
  (m_next ? m_next->m_previous : m_parent->m_lastChild) = m_previous;
  m_previous = m_next = nullptr;
  --m_parent->m_childCount;
  return std::exchange(m_parent, nullptr);
}

void CElementState::Reparent(CElementState* parent) {
  // Holds the old parent until the new link stands, since the new parent may be an ancestor that
  // is kept alive just through the old one.
  const CStatePtr old = Unlink();
  Link(parent);
  // A state is popped with its depth already right, so its children can take theirs from it: one
  // that moves from depth 2 to 3 puts its children at 4.
  for (std::vector<CElementState*> moved = {this}; !moved.empty();) {
    CElementState* state = moved.back();
    moved.pop_back();
    ++state->m_revision;
    for (CElementState* child = state->m_lastChild; child; child = child->m_previous) {
      child->m_depth = state->m_depth + 1;
      moved.push_back(child);
    }
  }
}

bool CElementState::InsertMatrix(const BSE::CMatrix& matrix) {
  if (!m_parent) return false;
  // The new state becomes one more child of the old parent, whose other children stay unmoved.
  Reparent(BSE::MakeObject<CElementStateCtm>(m_parent.Get(), matrix));
  return true;
}

BSE::CMatrix CElementState::GetEffectiveMatrix() const {
  BSE::CMatrix product;
  // Works from the inside out, the terminal included, as its kind is Ctm too. A move by (10, 20)
  // under a scaling by 2 gives a move by (20, 40).
  for (const CElementState* state = this; state; state = state->m_parent)
    if (state->GetKind() == Ctm) product.Append(static_cast<const CElementStateCtm*>(state)->GetMatrix());
  return product;
}

void CElementState::GetTextRunMatrix(const DOC::CTextRun& run, BSE::CMatrix& matrix) const {
  matrix = GetEffectiveMatrix().Concat(run.textMatrix);
}

// Clips by a path.

bool CElementStateClipPath::EqualsClipPath(const CElementStateClipPath& other) const {
  return m_rule == other.m_rule && HaveSameVertices(m_path, other.m_path);
}

void CElementStateClipPath::Write(COperatorSink& output) const {
  auto paint = std::make_unique<DOC::CPathPaint>(m_path);
  paint->clip = true;
  paint->clipRule = m_rule;
  output.Add(DOC::COperator(std::move(paint)));
}

CStatePtr CElementStateClipPath::Clone(CElementState* parent, CElementCopier* copier) const {
  const auto path = copier && m_path ? copier->CopyPath(m_path, copier->GetSource(), copier->GetTarget()) : m_path;
  return new CElementStateClipPath(parent, m_rule, path);
}

// Clips by text.

CElementStateClipText::CElementStateClipText(CElementState* parent, const DOC::CTextRunList& text)
    : CElementState(parent), m_text(text) {
  m_text.knockout = true;
  for (const auto& run : m_text.runs) {
    static_cast<DOC::CPaintState&>(*run) = {};
    run->clip = true;
  }
}

bool CElementStateClipText::EqualsClipText(const CElementStateClipText& other) const {
  return std::ranges::equal(m_text.runs, other.m_text.runs,
                            [](const auto& a, const auto& b) { return ShowSameGlyphs(*a, *b); });
}

void CElementStateClipText::Write(COperatorSink& output) const {
  output.Add(DOC::COperator(std::make_unique<DOC::CTextRunList>(m_text)));
}

CStatePtr CElementStateClipText::Clone(CElementState* parent, CElementCopier* copier) const {
  const auto clone = BSE::MakeObject<CElementStateClipText>(parent, m_text);
  if (!copier) return clone.Get();
  for (const auto& run : clone->m_text.runs) {
    // Read ahead, because the font is already replaced by null when the message is written.
    std::u16string name;
    if (run->font) run->font->GetName(name);
    run->font = run->font ? copier->CopyAs<DOC::IFont>(run->font, copier->GetSource(), copier->GetTarget()) : nullptr;
    if (!run->font) BSE::Trace("E", EditTrace, "Failed to copy font %S, discarding text fragment.", name.c_str());
  }
  std::erase_if(clone->m_text.runs, [](const auto& run) { return !run->font; });
  return clone.Get();
}

}  // namespace PDF::Edit
