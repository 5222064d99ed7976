#include "linearizer/pages/page_cursor.h"

#include "linearizer/pages/pdf_input.h"

void PDPageCursor::Reset() {
  m_path.clear();
  m_entered.clear();
  m_passed = 0;
}

PDPage* PDPageCursor::MoveTo(int64_t index) {
  const bool isNext = !m_path.empty() && index == m_passed;
  return isNext || Restart(index) ? Advance(index, !isNext && index > 0) : nullptr;
}

bool PDPageCursor::Restart(int64_t index) {
  Reset();
  PDPage* root = m_input.GetObj(m_input.GetPagesNumber());
  if (!root) return m_input.Fail(PDFile::ObjectUnreadable);
  if (!root->GetCountValue()) return m_input.Fail(PDFile::BadPageTree);
  if (index < 0 || index >= root->GetPagesBelow()) return false;
  Enter(*root);
  return true;
}

void PDPageCursor::Enter(PDPage& node) {
  if (m_entered.insert(node.GetNumber()).second)
    m_path.push_back({node.GetNumber(), m_input.GetKidNumbers(node.Value())});
  else
    m_input.SetError(PDFile::BadPageTree);
}

PDPage* PDPageCursor::Advance(int64_t index, bool trustsCounts) {
  while (!m_path.empty()) {
    Level& level = m_path.back();
    if (level.next == level.kids.size()) {
      m_path.pop_back();
      continue;
    }
    PDPage* kid = m_input.GetObj(level.kids[level.next++]);
    if (!kid || !kid->Value().IsDictionary()) {
      if (m_passed++ < index) continue;
      m_input.SetError(PDFile::ObjectUnreadable);
      return nullptr;
    }
    PDFInput::SettleTreeKind(*kid);
    kid->SetParent(m_input.GetObj(level.node));
    if (kid->IsPage()) {
      if (m_passed++ == index) return kid;
    } else if (trustsCounts && kid->GetCountValue() && m_passed + kid->GetPagesBelow() <= index) {
      m_passed += kid->GetPagesBelow();
    } else {
      Enter(*kid);
    }
  }
  return nullptr;
}
