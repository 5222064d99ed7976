// The base of the copiers that carry a document over piece by piece.
#pragma once

#include <initializer_list>
#include <string_view>

#include "pdf/object/copier.h"

namespace PDF {

// It does not follow links into the page tree, which would bring all pages along: a page that has no copy becomes null,
// and so does a node of the tree.
class CLinkCopier : public CObjectCopier {
public:
  using CObjectCopier::CObjectCopier;

protected:
  CObjectPtr PushIndirect(const CObjectPtr& source) override;
  void OnFill(const CObjectPtr& source, const CObjectPtr& copy) override;

  CObjectPtr FindCopy(const CObjectPtr& source) const;  // null when there is none, as for direct objects
  // For a copy that the derived class fills itself; a direct object gets a numbered one. Finish unlocks and writes it.
  CObjectPtr BeginCopy(const CObjectPtr& source);
  void FinishCopy(const CObjectPtr& source, const CObjectPtr& copy);
  // Adds the copies of all entries but those under the keys.
  void CopyEntries(const CObjectPtr& source, const CObjectPtr& copy, std::initializer_list<std::string_view> except);
};

}  // namespace PDF
