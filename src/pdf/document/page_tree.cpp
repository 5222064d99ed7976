#include "pdf/document/page_tree.h"

#include <algorithm>

#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// This many kids are always looked at before one is taken for the page of its position.
constexpr int MostKidsPassed = 256;

// A node without "Kids" is a page, whatever its type says. One that can't be read keeps its place too.
bool IsPage(const CObjectPtr& node) { return node && !node["Kids"]; }

// Pages inherit through "Parent", so a wrong one is mended.
void SetParent(const CObjectPtr& node, const CObjectPtr& parent) {
  if (node["Parent"] == parent) return;
  if (parent->IsIndirect())
    node->AddEntry("Parent", parent);
  else if (!parent)
    node->DeleteEntry("Parent");
}

}  // namespace

CBTree::CBTree(CFile* file, const CConformance* conformance) : m_file(file), m_conformance(conformance) {}

CObjectPtr CBTree::GetRoot() const { return m_file->GetRoot()["Pages"]; }

int CBTree::GetPageCount() {
  if (m_count >= 0) return m_count;
  CObjectPtr count = GetRoot()["Count"];
  // A file can't have more pages than objects, unless it repeats them.
  bool plausible =
      count->IsInteger() && count->GetIntegerValue() >= 0 && count->GetIntegerValue() <= m_file->GetObjectCount();
  return m_count = plausible ? static_cast<int>(count->GetIntegerValue()) : Repair();
}

CObjectPtr CBTree::GetPage(int number) {
  if (number < 1 || number > GetPageCount()) return nullptr;
  CObjectPtr page = number <= std::ssize(m_objectNumbers) ? m_file->GetObject(m_objectNumbers[number - 1]) : nullptr;
  if (page["Parent"]) return page;
  page = FindPage(number);
  if (!page && !m_isRepaired) {
    Repair();  // the number of pages stays: callers know it
    page = FindPage(number);
  }
  if (!page->IsDictionary()) return nullptr;
  if (!page["Parent"] && !m_path.empty()) SetParent(page, m_path.back().node);
  return page;
}

CObjectPtr CBTree::PeekAtPage(int number, const char* key) {
  const CObjectPtr page = GetPage(number), entry = page[key];
  page->Unload();
  return entry;
}

CObjectPtr CBTree::FindPage(int number) {
  while (!m_path.empty() && (number < m_path.back().first || number >= m_path.back().end)) m_path.pop_back();
  if (m_path.empty()) {
    CObjectPtr root = GetRoot();
    if (IsPage(root)) return number == 1 ? root : nullptr;  // the only page, without a tree
    if (!EnterNode(root, 1, m_count + 1)) return nullptr;
  }
  for (;;) {
    SLevel& level = m_path.back();
    if (CObjectPtr page = GuessPage(level, number)) return page;
    int position = FindKid(level, number);
    if (position < 0) return nullptr;
    CObjectPtr kid = level.kids[position];
    if (IsPage(kid)) return kid;
    if (!EnterNode(kid, level.starts[position], level.starts[position + 1])) return nullptr;
  }
}

// Makes the node, which is to hold the pages from `first` to before `end`, the end of the path.
bool CBTree::EnterNode(const CObjectPtr& node, int first, int end) {
  CObjectPtr parent = m_path.empty() ? nullptr : m_path.back().node, kids = node["Kids"];
  if (m_path.size() >= MaxObjectNesting || !kids->IsArray()) return false;
  bool isListedTwice = node->IsIndirect() && m_firstPages.emplace(node, first).first->second != first;
  if (isListedTwice || std::ranges::any_of(m_path, [&](const SLevel& level) { return level.node == node; })) {
    m_file->Report(new CError(Code::BadKids));
    return false;
  }
  // More kids than pages: its count is too small, or some kids are empty.
  if (parent && !m_isRepaired && kids->GetSize() > end - first) return false;
  SetParent(node, parent);
  m_path.push_back({node, kids, first, end, {first}});
  return true;
}

// As many kids as pages, and all seen so far were pages: then a page far ahead is taken without reading those between.
CObjectPtr CBTree::GuessPage(const SLevel& level, int number) {
  int passed = static_cast<int>(level.starts.size()) - 1, position = number - level.first;
  if (position - passed < MostKidsPassed || level.kids->GetSize() != level.end - level.first ||
      level.starts.back() != level.first + passed)
    return nullptr;
  CObjectPtr kid = level.kids[position];
  return IsPage(kid) ? kid : nullptr;
}

// The position of the kid that the page belongs to; -1 when the counts don't lead to it.
int CBTree::FindKid(SLevel& level, int number) {
  std::vector<int>& starts = level.starts;
  while (starts.back() <= number) {
    int position = static_cast<int>(starts.size()) - 1;
    if (position == level.kids->GetSize()) return -1;
    CObjectPtr kid = level.kids[position];
    bool isPage = IsPage(kid);
    int64_t count = isPage ? 1 : kid["Count"]->GetIntegerValue();
    if (count < 1 && kid["Kids"]->GetSize() > 0 && !m_isRepaired) return -1;
    starts.push_back(starts.back() + static_cast<int>(std::clamp<int64_t>(count, 0, level.end - starts.back())));
    if (isPage && starts.back() <= number) kid->Unload();
  }
  return static_cast<int>(std::ranges::upper_bound(starts, number) - starts.begin()) - 1;
}

// Counts every page, and takes out of the tree what holds no page, is listed twice, or lies within itself.
int CBTree::Repair() {
  m_isRepaired = true;
  m_path.clear();
  m_firstPages.clear();
  CMetObjects visited;
  CObjectPtr root = GetRoot();
  return root->IsDictionary() ? RepairNode(root, nullptr, visited, 0) : 0;
}

int CBTree::RepairNode(const CObjectPtr& node, const CObjectPtr& parent, CMetObjects& visited, int depth) {
  if (IsPage(node)) {
    node->Unload();
    return 1;
  }
  CObjectPtr kids = node["Kids"];
  if (!kids->IsArray() || depth >= MaxObjectNesting || !visited.IsNew(node) || !visited.IsNew(kids)) return 0;
  SetParent(node, parent);
  CObjectPtr good = MakeArray();
  int count = 0;
  for (int i = 0; i < kids->GetSize(); ++i) {
    int pages = RepairNode(kids[i], node, visited, depth + 1);
    if (pages > 0) good->Add(kids[i]);
    count += pages;
  }
  if (good->GetSize() != kids->GetSize()) node->AddEntry("Kids", good);
  if (!node["Count"]->IsInteger() || node["Count"]->GetIntegerValue() != count)
    node->AddEntry("Count", MakeInteger(count));
  return count;
}

int CBTree::GetPageNumber(const CObjectPtr& page) {
  if (!page->IsIndirect() || page->GetFile() != m_file) return 0;
  BuildPageIndex();
  auto found = m_index.find(page->GetObjNumber());
  return found == m_index.end() ? 0 : found->second;
}

bool CBTree::BuildPageIndex() {
  if (std::exchange(m_isIndexed, true)) return true;
  Repair();
  for (int number = 1; number <= GetPageCount(); ++number) {
    CObjectPtr page = FindPage(number);
    if (!page) break;
    AddToIndex(page);
    page->Unload();
  }
  return true;
}

// A page that is listed again keeps its first number.
void CBTree::AddToIndex(const CObjectPtr& page) {
  m_objectNumbers.push_back(page->GetObjNumber());
  m_index.emplace(page->GetObjNumber(), static_cast<int>(m_objectNumbers.size()));
}

}  // namespace PDF
