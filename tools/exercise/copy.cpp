// Copies the document with the source's encryption: plainly, or along the schema. With "2-3" only those pages.
#include <cstdio>

#include "edit/copy/context_document_copier.h"
#include "tools/exercise/road.h"

namespace EXERCISE {
namespace {

template <class Copier>
class CRangeCopier : public Copier {
public:
  explicit CRangeCopier(const SJob& job) : Copier(job.errors) { sscanf(job.option, "%9d-%9d", &m_first, &m_last); }
  bool CopyPages(int, int) override { return Copier::CopyPages(m_first, m_last); }

private:
  int m_first = 1, m_last = 0;
};

template <class Copier>
bool CopyRange(const SJob& job) {
  CRangeCopier<Copier> copier(job);
  copier.SetGroup(0);  // from PDF 1.5 on all go into object streams, also those that the source keeps apart
  return job.OpenSource(copier) && job.CopyDocument(copier);
}

const CRoad CopyRoad("copy", CopyRange<PDF::CDocumentCopier>);
const CRoad SchemaCopyRoad("schema-copy", CopyRange<PDF::CContextDocumentCopierNonRec>);

}  // namespace
}  // namespace EXERCISE
