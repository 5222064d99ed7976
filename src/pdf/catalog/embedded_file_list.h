// All files that a document carries, as attachments or in annotations, in the order in which its collection shows them.
#pragma once

#include <vector>

#include "pdf/document/document_part.h"
#include "pdf/object/object.h"

namespace PDF {

class CEmbeddedFileList : public IDocumentPart {
public:
  explicit CEmbeddedFileList(CDocument& document);  // reads every page

  int GetCount() const { return static_cast<int>(m_specs.size()); }
  CObjectPtr Get(int index) const { return size_t(index) < m_specs.size() ? m_specs[index] : nullptr; }
  void Add(const CObjectPtr& spec) { m_specs.push_back(spec); }
  // By the column that the collection (may be null) sorts by, else by name. A file that is listed twice stays once.
  void Sort(const CObjectPtr& collection);

private:
  std::vector<CObjectPtr> m_specs;
};

}  // namespace PDF
