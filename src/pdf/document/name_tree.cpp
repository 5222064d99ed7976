#include "pdf/document/name_tree.h"

#include <unordered_set>

#include "bse/limits.h"

namespace PDF {

namespace {

// Walks down a tree: `covers` tells from a node's limits whether the key can be below it, `search` looks through a
// leaf.
template <class Covers, class Search>
CObjectPtr Find(const CObjectPtr& node, const char* leafKey, Covers covers, Search search,
                std::unordered_set<const CObject*>&& visited = {}, int depth = 0) {
  if (!node->IsDictionary() || depth > BSE::MaxNesting || !visited.insert(node).second) return nullptr;
  CObjectPtr limits = node["Limits"];
  if (limits->IsArray() && limits->GetSize() == 2 && !covers(limits[0], limits[1])) return nullptr;
  CObjectPtr leaf = node[leafKey];
  if (leaf->IsArray()) return search(leaf);
  CObjectPtr kids = node["Kids"];
  for (int i = 0, size = kids->GetSize(); i < size; ++i)
    if (CObjectPtr found = Find(kids[i], leafKey, covers, search, std::move(visited), depth + 1)) return found;
  return nullptr;
}

}  // namespace

CObjectPtr FindNameTreeEntry(const CObjectPtr& root, const CString& key) {
  return Find(
      root, "Names",
      [&](const CObjectPtr& first, const CObjectPtr& last) {
        return key >= first->GetStringValue() && key <= last->GetStringValue();
      },
      [&](const CObjectPtr& names) {
        for (int i = 0, size = names->GetSize(); i < size; i += 2)
          if (names[i]->GetStringValue() == key) return names[i + 1];
        return CObjectPtr();
      });
}

CObjectPtr FindNumberTreeEntry(const CObjectPtr& root, int key, int& matched) {
  return Find(
      root, "Nums",
      [&](const CObjectPtr& first, const CObjectPtr& last) {
        return key >= first->GetIntegerValue() && key <= last->GetIntegerValue();
      },
      [&](const CObjectPtr& numbers) {
        for (int i = 0, size = numbers->GetSize(); i < size; i += 2) {
          int64_t own = numbers[i]->GetIntegerValue();
          if (own > key || (i + 2 < size && numbers[i + 2]->GetIntegerValue() <= key)) continue;
          matched = static_cast<int>(own);
          return numbers[i + 1];
        }
        return CObjectPtr();
      });
}

}  // namespace PDF
