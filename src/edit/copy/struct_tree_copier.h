// Copies the logical structure of a document.
#pragma once

#include "edit/copy/link_copier.h"

namespace PDF {

// The copies share object streams of their own, and the kids of an element come before all else that it leads to.
class CStructTreeCopier : public CLinkCopier {
public:
  static constexpr unsigned Group = StructureObjectStream;

  CStructTreeCopier(CFile* source, CFile* target) : CLinkCopier(source, target) { SetGroup(Group); }
  CObjectPtr CopyStructTree(const CObjectPtr& root) { return Traverse(root); }

protected:
  CObjectPtr OnDictionary(const CObjectPtr& object) override;
};

}  // namespace PDF
