#include "pdf/document/joined_contents.h"

#include "bse/limits.h"
#include "bse/work_limit.h"

namespace PDF {

CJoinedContents::CJoinedContents(const CObjectPtr& array) {
  std::unordered_set<const PDF::CObject*> entered;
  AddParts(array, entered, 0);
}

// An array within the array counts once: a few that hold each other many times would never end.
void CJoinedContents::AddParts(const CObjectPtr& array, std::unordered_set<const PDF::CObject*>& entered, int depth) {
  if (depth > BSE::MaxNesting || !entered.insert(array).second) return;
  for (int i = 0; i < array->GetSize(); ++i) {
    const CObjectPtr element = array[i];
    if (element->IsArray())
      AddParts(element, entered, depth + 1);
    else if (element->IsStream())
      m_parts.push_back(element);
  }
}

bool CJoinedContents::Rewind() {
  m_next = 0;
  m_current = nullptr;
  m_position = 0;
  return true;
}

bool CJoinedContents::OpenNext() {
  constexpr int OpeningWork = 2000;
  while (m_next < m_parts.size() && BSE::CWorkLimit::Spend(OpeningWork)) {
    m_current = m_parts[m_next++]->OnGetDecodedStream();
    if (BSE::IsValidStream(m_current.Get()) && m_current->Rewind()) return true;
  }
  m_current = nullptr;
  return false;
}

size_t CJoinedContents::Read(unsigned char* buffer, size_t count) {
  if (!buffer || (!m_current && !OpenNext())) return 0;
  size_t done = 0;
  while (done < count) {
    const size_t read = m_current->Read(buffer + done, count - done);
    done += read;
    if (read > 0) continue;
    if (!OpenNext()) break;
    buffer[done++] = ' ';
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

}  // namespace PDF
