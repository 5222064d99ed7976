/*
 * Searches trees of names and of numbers with one recursive walk, Find, which is told how to judge
 * a node's limits and how to search a leaf. A leaf search that returns null lets the walk go on to
 * the next kid, and another result ends it. ForEachNameTreeEntry relies on this: it accepts
 * whatever limits it meets and returns null from each leaf, so that the walk goes on to the end.
 */
#include "pdf/document/name_tree.h"

#include "bse/limits.h"
#include "pdf/object/met_objects.h"

namespace PDF {

namespace {

// Walks down a tree: `covers` tells from a node's limits whether the key can be below it, `search` looks through a
// leaf.
template <class Covers, class Search>
CObjectPtr Find(const CObjectPtr& node, const char* leafKey, Covers covers, Search search, CMetObjects& visited,
                int depth) {
  if (!node->IsDictionary() || depth > BSE::MaxNesting || !visited.IsNew(node)) return nullptr;
  CObjectPtr limits = node["Limits"];
  // Only an array of two limits can rule a node out; without one its contents are searched.
  if (limits->IsArray() && limits->GetSize() == 2 && !covers(limits[0], limits[1])) return nullptr;
  CObjectPtr leaf = node[leafKey];
  if (leaf->IsArray()) return search(leaf);
  CObjectPtr kids = node["Kids"];
  // Different nodes may share one array of kids, so that is noted as well as the node.
  if (!visited.IsNew(kids)) return nullptr;
  for (int i = 0, size = kids->GetSize(); i < size; ++i)
    if (CObjectPtr found = Find(kids[i], leafKey, covers, search, visited, depth + 1)) return found;
  return nullptr;
}

}  // namespace

CObjectPtr FindNameTreeEntry(const CObjectPtr& root, const CString& key) {
  auto covers = [&](const CObjectPtr& first, const CObjectPtr& last) {
    return key >= first->GetStringValue() && key <= last->GetStringValue();
  };
  auto search = [&](const CObjectPtr& names) {
    for (int i = 0, size = names->GetSize(); i < size; i += 2)
      if (names[i]->GetStringValue() == key) return names[i + 1];
    return CObjectPtr();
  };
  CMetObjects visited;
  return Find(root, "Names", covers, search, visited, 0);
}

void ForEachNameTreeEntry(const CObjectPtr& root, const std::function<void(const CString&, const CObjectPtr&)>& visit) {
  auto covers = [](const CObjectPtr&, const CObjectPtr&) { return true; };
  auto search = [&](const CObjectPtr& names) {
    for (int i = 0; i + 1 < names->GetSize(); i += 2) visit(names[i]->GetStringValue(), names[i + 1]);
    return CObjectPtr();
  };
  CMetObjects visited;
  Find(root, "Names", covers, search, visited, 0);
}

CObjectPtr FindNumberTreeEntry(const CObjectPtr& root, int key, int& matched) {
  auto covers = [&](const CObjectPtr& first, const CObjectPtr& last) {
    return key >= first->GetIntegerValue() && key <= last->GetIntegerValue();
  };
  auto search = [&](const CObjectPtr& numbers) {
    for (int i = 0, size = numbers->GetSize(); i < size; i += 2) {
      const int64_t own = numbers[i]->GetIntegerValue();
      // The last key that is not above wins: with 0, 5 and 9, key 7 passes over 0, as 5 fits too,
      // and stops at 5, as 9 is above.
      if (own > key || (i + 2 < size && numbers[i + 2]->GetIntegerValue() <= key)) continue;
      matched = static_cast<int>(own);
      return numbers[i + 1];
    }
    return CObjectPtr();
  };
  CMetObjects visited;
  return Find(root, "Nums", covers, search, visited, 0);
}

}  // namespace PDF
