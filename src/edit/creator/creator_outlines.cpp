// Bookmarks.
#include "edit/creator/creator.h"
#include "pdf/catalog/outline.h"

namespace PDF {

COutline* CCreator::GetOrCreateOutlineRoot() { return GetOutlines(); }

COutlineItemPtr CCreator::CreateOutlineItem(const CString& title, const CObjectPtr& destination) {
  const auto item = BSE::MakeObject<COutlineItem>();
  item->SetTitle(title);
  // Without a destination the item gets no such entry and is just a title.
  if (destination) item->SetDest(destination);
  return item;
}

// The item is made before the parent is looked at. Null comes back without a parent, or when the
// parent does not take the child.
COutlineItemPtr CCreator::AddOutlineItem(COutline* parent, const CString& title, const CObjectPtr& destination) {
  const COutlineItemPtr item = CreateOutlineItem(title, destination);
  return parent && parent->AppendChild(item) ? item : nullptr;
}

}  // namespace PDF
