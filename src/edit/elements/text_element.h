// A text object as an element: a fragment for each of its runs.
#pragma once

#include <vector>

#include "edit/elements/element.h"
#include "edit/elements/text_fragment.h"

namespace PDF::Edit {

// A fragment that somebody holds stays usable, with its run, when it is removed or the element goes.
class CTextElement final : public CElement {
public:
  // Runs without strings are dropped. The cache may be null.
  CTextElement(CElementStateTerminal* state, DOC::COperator op, CTextHelperCache* cache, BSE::IErrorContext* context);
  ~CTextElement() override { Clear(); }

  EKind GetKind() const override { return Text; }
  CElementPtr Create(CElementStateTerminal* state, DOC::COperator op) const override;
  void GetBBox(BSE::CRect& box) override;

  bool IsKnockout() const { return m_operator.Get<DOC::CTextRunList>()->knockout; }
  const std::vector<BSE::CObjectPtr<CTextFragment>>& GetFragments() const { return m_fragments; }
  void RemoveFragment(int index);  // nothing for an index outside
  void Clear();

private:
  auto& GetRuns() { return m_operator.Get<DOC::CTextRunList>()->runs; }

  std::vector<BSE::CObjectPtr<CTextFragment>> m_fragments;  // one for each run
};

}  // namespace PDF::Edit
