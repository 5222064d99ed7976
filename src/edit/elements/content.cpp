#include "edit/elements/content.h"

namespace PDF::Edit {

bool CContent::Begin(COperatorSink* output) {
  if (m_output) return false;
  m_output = output;
  return true;
}

bool CContent::End(bool detach) {
  if (!m_output) return false;
  RestoreTo(0);
  if (detach) m_output = nullptr;
  return true;
}

void CContent::Abandon() {
  if (m_output) m_output->Abandon();
  m_output = nullptr;
  m_written.clear();
  m_levels = 0;
}

void CContent::Add(CElementPtr element) {
  if (!m_output || !element) return;
  const CElementStateTerminal& own = *element->GetState();
  MoveTo(own.GetParent());
  if (own.GetMatrix().IsIdentity()) return m_output->Add(element->GetOperator().Clone());
  m_output->Add(DOC::COperator(DOC::COperator::Save));
  own.Write(*m_output);
  m_output->Add(element->GetOperator().Clone());
  m_output->Add(DOC::COperator(DOC::COperator::Restore));
}

// Then so is all above it, which spares comparing whole chains.
bool CContent::IsInForce(const CElementState& state) const {
  const size_t depth = state.GetDepth();
  return depth < m_written.size() && m_written[depth].state.Get() == &state &&
         m_written[depth].revision == state.GetRevision();
}

void CContent::MoveTo(CElementState* state) {
  std::vector<CStatePtr> missing;  // the outermost last
  for (; state && !IsInForce(*state); state = state->GetParent()) missing.emplace_back(state);
  size_t kept = state ? state->GetDepth() + 1 : 0;
  for (; !missing.empty() && kept < m_written.size() && missing.back()->IsEqual(*m_written[kept].state); ++kept) {
    m_written[kept] = {missing.back(), missing.back()->GetRevision(), m_written[kept].hasLevel};
    missing.pop_back();
  }
  // States that share a level can only be left together.
  while (kept > 0 && kept < m_written.size() && !m_written[kept].hasLevel) missing.push_back(m_written[--kept].state);
  RestoreTo(kept);
  for (; !missing.empty(); missing.pop_back()) Enter(missing.back());
}

void CContent::RestoreTo(size_t count) {
  for (; m_written.size() > count; m_written.pop_back()) {
    if (!m_written.back().hasLevel) continue;
    m_output->Add(DOC::COperator(DOC::COperator::Restore));
    --m_levels;
  }
}

// Readers keep only a few dozen levels, and a page may have thousands of "cm" in a row. So deep down a state gets a
// level only if its parent has later children, which will want to come back.
void CContent::Enter(CElementState* state) {
  constexpr int FreeLevels = 8;
  const bool isPlainRoot = m_written.empty() && state->GetKind() == CElementState::Ctm &&
                           static_cast<CElementStateCtm*>(state)->GetMatrix().IsIdentity();
  const bool hasLevel = !isPlainRoot && (m_levels < FreeLevels || !state->IsLastChild());
  if (hasLevel) {
    m_output->Add(DOC::COperator(DOC::COperator::Save));
    ++m_levels;
  }
  m_written.push_back({state, state->GetRevision(), hasLevel});
  if (!isPlainRoot) state->Write(*m_output);
}

}  // namespace PDF::Edit
