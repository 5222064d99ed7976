// Copies the bookmarks of a document.
#pragma once

#include <vector>

#include "edit/copy/link_copier.h"

namespace PDF {

// Traverse takes the "Outlines" dictionary. Only "First" and "Next" are believed: all links and counts of the copy are
// made anew, closed items stay closed. A list ends, with a trace, before an item that has been met already.
class CTreeCopier : public CLinkCopier {
public:
  using CLinkCopier::CLinkCopier;
  CObjectPtr Traverse(const CObjectPtr& object) override;

private:
  // The children of an item stand side by side, somewhere behind it. The root is the first.
  struct SItem {
    CObjectPtr source, copy;
    size_t parent;
    bool isClosed = false;
    size_t first = 0, end = 0;  // of its children
    int64_t shown = 0;          // descendants that show when it is open
  };
  std::vector<SItem> ListItems(const CObjectPtr& root);
  void FillItem(const std::vector<SItem>& items, size_t index);

  bool m_isInTree = false;
};

}  // namespace PDF
