#include "pdf/document/output_name_tree.h"

#include "pdf/document/document.h"
#include "pdf/document/name_tree.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// Builds a tree from the front, so that only the nodes on the way to the next entry are in memory.
class CNameTreeBuilder {
public:
  CNameTreeBuilder(CFile& file, const std::map<CString, CObjectPtr>& entries)
      : m_file(file), m_next(entries.begin()), m_end(entries.end()), m_count(entries.size()) {}

  CObjectPtr Build() {
    int level = 0;
    for (size_t room = FanOut; room < m_count; room *= FanOut) ++level;
    return MakeNode(level, true);
  }

private:
  static constexpr int FanOut = 64;

  CObjectPtr MakeNode(int level, bool isRoot) {
    const CString& firstKey = m_next->first;
    const CObjectPtr elements = MakeArray();
    for (int i = 0; i < FanOut && m_next != m_end; ++i) {
      if (level > 0) {
        elements->Add(MakeNode(level - 1, false));
      } else {
        elements->Add(MakeString(m_next->first));
        elements->Add(m_next++->second);
      }
    }
    const CObjectPtr node = AddEntries(m_file.CreateObject(), {{level > 0 ? "Kids" : "Names", elements}});
    if (!isRoot) node->AddEntry("Limits", MakeArray({MakeString(firstKey), MakeString(std::prev(m_next)->first)}));
    node->Flush(true);
    return node;
  }

  CFile& m_file;
  std::map<CString, CObjectPtr>::const_iterator m_next, m_end;
  size_t m_count;
};

}  // namespace

PDF::CObject* COutputNameTree::Lookup(const CString& key) const {
  const auto found = m_entries.find(key);
  return found == m_entries.end() ? nullptr : found->second.Get();
}

bool COutputNameTree::SetAt(const CString& key, const CObjectPtr& value) {
  m_entries[key] = value;
  return m_needsUpdate = true;
}

bool COutputNameTree::AddUnique(CTextString& key, const CObjectPtr& value) {
  constexpr int LastVariant = 32768;
  if (!Lookup(key)) return SetAt(key, value);
  const int length = key.GetLength();
  for (int& variant = m_nextVariants[key]; variant <= LastVariant; ++variant) {
    key.SetLength(length);
    key.Append((" (" + std::to_string(variant) + ")").c_str());
    if (!Lookup(key)) return SetAt(key, value);
  }
  return false;
}

bool COutputNameTree::RemoveKey(const CString& key) {
  if (m_entries.erase(key)) m_needsUpdate = true;
  m_nextVariants.clear();
  return true;
}

void COutputNameTree::RemoveAll() {
  m_needsUpdate |= !m_entries.empty();
  m_entries.clear();
  m_nextVariants.clear();
  m_document = nullptr;
}

bool COutputNameTree::Load(const CObjectPtr& root) {
  const bool wasChanged = m_needsUpdate;
  bool isComplete = true;
  ForEachNameTreeEntry(root, [&](const CString& key, const CObjectPtr& value) {
    CTextString name(key);
    if (value && Lookup(key) != value.Get()) isComplete = isComplete && AddUnique(name, value);
  });
  m_needsUpdate = wasChanged;
  return isComplete;
}

PDF::CObject* COutputNameTree::Serialize(CDocument* document) {
  if (document) m_document = document;
  if (!m_document) return nullptr;
  m_object = m_entries.empty() ? nullptr : CNameTreeBuilder(*m_document->GetFile(), m_entries).Build();
  m_needsUpdate = false;
  return m_object;
}

}  // namespace PDF
