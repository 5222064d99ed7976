#include "pdf/document/page_tree.h"

#include <algorithm>

#include "pdf/document/page.h"
#include "pdf/file/file.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/values.h"

namespace PDF {

static constexpr int MaxDepth = 500;

CBTree::CBTree(CFile* file, const CConformance* conformance) : m_pFile(file), m_pConformance(conformance) {}

CObjectPtr CBTree::GetRoot() const { return m_pFile->GetRoot()["Pages"]; }

int CBTree::GetPageCount() {
  if (m_nCount >= 0) return m_nCount;
  CObjectPtr root = GetRoot(), count = root["Count"];
  // A file can't have more pages than objects, unless it repeats them.
  if (count->IsInteger() && count->GetIntegerValue() >= 0 && count->GetIntegerValue() <= m_pFile->GetObjectCount())
    m_nCount = static_cast<int>(count->GetIntegerValue());
  else
    Repair();
  return m_nCount;
}

// A node without "Kids" is a page, whatever its type says.
static bool IsPage(const CObjectPtr& node) { return !node["Kids"]; }

int CBTree::CountPages(const CObjectPtr& kid) {
  if (!kid->IsDictionary()) return 0;
  int64_t count = IsPage(kid) ? 1 : kid["Count"]->GetIntegerValue();
  // What only this walk has needed does not stay in memory: the table, the list of kids and this function hold it.
  if (kid->IsIndirect() && kid->GetRefCount() <= 3) kid->Unload();
  return static_cast<int>(std::clamp<int64_t>(count, 0, m_nCount));
}

// Makes the node the end of the path. Its "Parent" is what pages inherit through, so a wrong one is mended.
bool CBTree::EnterNode(const CObjectPtr& node, const CObjectPtr& parent, int first) {
  for (const SLevel& level : m_path)
    if (level.node == node) return false;
  if (m_path.size() >= MaxDepth) return false;
  if (node["Parent"] != parent) {
    if (m_entered.contains(node)) {
      m_pFile->Report(new CError(0x80410403));
      return false;
    }
    if (parent)
      node->AddEntry("Parent", parent);
    else
      node->DeleteEntry("Parent");
  }
  m_entered.insert(node);
  CObjectPtr kids = node["Kids"];
  if (!kids->IsArray() || kids->GetSize() == 0) return false;
  int count = parent ? static_cast<int>(std::clamp<int64_t>(node["Count"]->GetIntegerValue(), 0, m_nCount)) : m_nCount;
  m_path.push_back({node, kids, first, count, {first}});
  return true;
}

// The position of the kid that the page belongs to; -1 when there is none. Its first page is then
// level.starts[position].
int CBTree::FindKid(SLevel& level, int number) {
  int size = level.kids->GetSize();
  // Pages side by side: no need to look at those before.
  if (level.count == size && level.starts.size() == 1) {
    int position = number - level.first;
    CObjectPtr kid = level.kids[position];
    if (kid->IsDictionary() && IsPage(kid)) {
      m_nDirectStart = number;
      return position;
    }
  }
  auto found = std::upper_bound(level.starts.begin(), level.starts.end(), number) - level.starts.begin() - 1;
  for (int position = static_cast<int>(found); position < size; ++position) {
    int start = level.starts[position];
    if (position + 1 == static_cast<int>(level.starts.size()))
      level.starts.push_back(start + CountPages(level.kids[position]));
    if (number < level.starts[position + 1]) {
      m_nDirectStart = start;
      return position;
    }
  }
  return -1;
}

CObjectPtr CBTree::FindPage(int number) {
  while (!m_path.empty() && (number < m_path.back().first || number >= m_path.back().first + m_path.back().count))
    m_path.pop_back();
  if (m_path.empty()) {
    CObjectPtr root = GetRoot();
    if (number == 1 && root->IsDictionary() && IsPage(root)) return root;  // the only page, without a tree
    if (!EnterNode(root, nullptr, 1)) return nullptr;
  }
  for (;;) {
    SLevel& level = m_path.back();
    int position = FindKid(level, number);
    if (position < 0) return nullptr;
    CObjectPtr kid = level.kids[position], node = level.node;
    if (IsPage(kid)) return kid;
    if (!EnterNode(kid, node, m_nDirectStart)) return nullptr;
  }
}

CObjectPtr CBTree::GetPage(int number) {
  if (number < 1 || number > GetPageCount()) return nullptr;
  CObjectPtr page = FindPage(number);
  if (page || m_bRepaired) return page;
  int count = m_nCount;
  Repair();
  m_nCount = std::max(m_nCount, count);  // callers know the old number; pages that were promised are missing
  return FindPage(number);
}

// Counts every page, and takes out of the tree what is no page, listed twice, or within itself.
void CBTree::Repair() {
  m_bRepaired = true;
  m_path.clear();
  m_index.clear();
  std::unordered_set<const CObject*> visited;
  CObjectPtr root = GetRoot();
  m_nCount = RepairNode(root, nullptr, visited, 0);
}

int CBTree::RepairNode(const CObjectPtr& node, const CObjectPtr& parent, std::unordered_set<const CObject*>& visited,
                       int depth) {
  if (!node->IsDictionary() || depth > MaxDepth) return 0;
  if (IsPage(node)) {
    if (node->IsIndirect() && node->GetRefCount() <= 4) node->Unload();
    return 1;
  }
  if (!visited.insert(node).second) return 0;
  if (parent && node["Parent"] != parent) node->AddEntry("Parent", parent);
  m_entered.insert(node);
  CObjectPtr kids = node["Kids"];
  if (!kids->IsArray() || kids->GetSize() == 0) return 0;
  CObjectPtr good(new CArrayObject);
  int64_t count = 0;
  for (int i = 0; i < kids->GetSize(); ++i) {
    CObjectPtr kid = kids[i];
    int pages = RepairNode(kid, node, visited, depth + 1);
    if (pages > 0) good->Add(kid);
    count += pages;
  }
  int result = static_cast<int>(std::min<int64_t>(count, INT32_MAX - 1));
  if (good->GetSize() != kids->GetSize()) node->AddEntry("Kids", good);
  if (node["Count"]->GetIntegerValue() != result || !node["Count"]->IsInteger())
    node->AddEntry("Count", new CIntegerObject(result));
  return result;
}

int CBTree::GetPageNumber(const CObjectPtr& page) {
  int number = page->GetObjNumber();
  if (number < 1) return 0;
  if (m_index.empty()) BuildPageIndex();
  auto found = m_index.find(number);
  return found == m_index.end() ? 0 : found->second;
}

void CBTree::BuildPageIndex() {
  for (int i = 1, count = GetPageCount(); i <= count; ++i) {
    CObjectPtr page = GetPage(i);
    if (!page && m_bRepaired) break;
    m_index.emplace(page->GetObjNumber(), i);  // a page that is listed again keeps its first number
    if (page->IsIndirect() && page->GetRefCount() <= 3) page->Unload();
  }
}

}  // namespace PDF
