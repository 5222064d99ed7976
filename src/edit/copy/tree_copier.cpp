/*
 * Copies a tree of linked items in three passes. ListItems lays the tree out level by level in one
 * vector and begins all copies, Traverse sums up the counts from the back, and FillItem writes
 * each copy with links derived from positions in the vector.
 */
#include "edit/copy/tree_copier.h"

#include "bse/scoped_value.h"
#include "bse/system/trace.h"
#include "pdf/object/make.h"
#include "pdf/object/met_objects.h"

namespace PDF {

CObjectPtr CTreeCopier::Traverse(const CObjectPtr& object) {
  // Calls made while the tree is being filled come here for the values of entries, and take the
  // ordinary way.
  if (m_isInTree) return CLinkCopier::Traverse(object);
  const BSE::CScopedValue inTree(m_isInTree, true);
  if (!object->IsDictionary() || FindCopy(object)) return CLinkCopier::Traverse(object);

  // All items have their copies before any is filled, so that no entry can lead the plain copier into the tree.
  std::vector<SItem> items = ListItems(object);
  // Children stand behind their parent, so going backwards completes an item's count before it is
  // added to the parent's. With an open A that has two leaves and a closed B that has one, A gets
  // 2 and B gets 1; the root gets 3 from A and 1 from B, which makes 4.
  for (size_t i = items.size() - 1; i > 0; --i)
    items[items[i].parent].shown += 1 + (items[i].isClosed ? 0 : items[i].shown);
  for (size_t i = 0; i < items.size(); ++i) FillItem(items, i);
  return items[0].copy;
}

std::vector<CTreeCopier::SItem> CTreeCopier::ListItems(const CObjectPtr& root) {
  std::vector<SItem> items{{root, BeginCopy(root), 0, root["Count"]->GetIntegerValue() < 0}};
  // Runs parallel to items: firsts[i] is where the children of items[i] begin.
  std::vector<CObjectPtr> firsts{root["First"]};
  CMetObjects met;
  met.IsNew(root);
  for (size_t i = 0; i < items.size(); ++i) {
    items[i].first = items.size();
    // The item added last is the sibling just read, so its "Next" goes on with the same list, and
    // the children of item i fill first to end without a gap. Items are reached by index because
    // push_back may move them.
    for (CObjectPtr child = std::move(firsts[i]); child; child = items.back().source["Next"]) {
      if (!met.IsNew(child)) {
        BSE::Trace("E", "pdfcopy", "Loop detected in tree for obj %d", child->GetObjNumber());
        break;
      }
      if (!child->IsDictionary()) break;
      items.push_back({child, BeginCopy(child), i, child["Count"]->GetIntegerValue() < 0});
      firsts.push_back(child["First"]);
    }
    items[i].end = items.size();
  }
  return items;
}

void CTreeCopier::FillItem(const std::vector<SItem>& items, size_t index) {
  const SItem &item = items[index], &parent = items[item.parent];
  item.copy->SetValueObject(MakeDictionary());
  CopyEntries(item.source, item.copy, {"First", "Last", "Prev", "Next", "Parent", "Count"});
  if (index > 0)
    AddEntries(item.copy, {{"Parent", parent.copy},
                           {"Prev", index > parent.first ? items[index - 1].copy : nullptr},
                           {"Next", index + 1 < parent.end ? items[index + 1].copy : nullptr}});
  if (item.first < item.end)
    AddEntries(item.copy, {{"First", items[item.first].copy},
                           {"Last", items[item.end - 1].copy},
                           {"Count", MakeInteger(item.isClosed ? -item.shown : item.shown)}});
  FinishCopy(item.source, item.copy);
}

}  // namespace PDF
