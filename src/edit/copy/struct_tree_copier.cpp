/*
 * Copies each dictionary by traversing "K" first, and then skips that key in CopyEntries.
 */
#include "edit/copy/struct_tree_copier.h"

#include "pdf/object/make.h"

namespace PDF {

CObjectPtr CStructTreeCopier::OnDictionary(const CObjectPtr& object) {
  const CObjectPtr copy = MakeDictionary({{"K", Traverse(object["K"])}});
  CopyEntries(object, copy, {"K"});
  return copy;
}

}  // namespace PDF
