/*
 * Keeps runs and fragments paired by index: the fragments are made from the runs that are left
 * after filtering, and removal takes the same index out of both lists.
 */
#include "edit/elements/text_element.h"

namespace PDF::Edit {

CTextElement::CTextElement(CElementStateTerminal* state, DOC::COperator op, CTextHelperCache* cache,
                           BSE::IErrorContext* context)
    : CElement(state, std::move(op), context) {
  std::erase_if(GetRuns(), [](const auto& run) { return run->strings.empty(); });
  for (const auto& run : GetRuns()) m_fragments.emplace_back(new CTextFragment(state, run.get(), cache));
}

CElementPtr CTextElement::Create(CElementStateTerminal* state, DOC::COperator op) const {
  return new CTextElement(state, std::move(op), m_fragments.empty() ? nullptr : m_fragments[0]->GetCache(), m_context);
}

void CTextElement::GetBBox(BSE::CRect& box) {
  for (size_t i = 0; i < m_fragments.size(); ++i) {
    BSE::CRect part = m_fragments[i]->GetBBox();
    // The fragment's box lies before the run's text matrix, so boxes of different runs can be
    // united just after this step.
    m_fragments[i]->GetRun().textMatrix.TransformRect(part);
    box = i == 0 ? part : box.Union(part);
  }
}

void CTextElement::RemoveFragment(int index) {
  if (size_t(index) >= m_fragments.size()) return;
  // The run is handed over before the lists shrink, as the fragment goes on using it after the
  // element has dropped it.
  m_fragments[index]->TakeRun(std::move(GetRuns()[index]));
  m_fragments.erase(m_fragments.begin() + index);
  GetRuns().erase(GetRuns().begin() + index);
}

void CTextElement::Clear() {
  while (!m_fragments.empty()) RemoveFragment(static_cast<int>(m_fragments.size()) - 1);
}

}  // namespace PDF::Edit
