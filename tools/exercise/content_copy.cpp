// Copies the document, and writes the content of each page anew with the content copier.
#include "bse/stream/memory_stream.h"
#include "edit/copy/document_copier.h"
#include "pdf/content/write/content_copier.h"
#include "pdf/object/make.h"
#include "tools/exercise/road.h"

namespace EXERCISE {
namespace {

// XObjects, and what forms without resources of their own may need.
void AddMissingResources(const PDF::CObjectPtr& all, PDF::CResources& resources) {
  // The outer keys are the kinds of resources, the inner ones the names that content uses for
  // them.
  for (int i = all->GetBegin(); i != all->GetEnd(); i = all->GetNext(i)) {
    const PDF::CObjectPtr entries = all->GetValue(i);
    for (int k = entries->GetBegin(); k != entries->GetEnd(); k = entries->GetNext(k))
      resources.AddNamedResource(all->GetKey(i), entries->GetKey(k), entries->GetValue(k));
  }
}

class CContentRewriter : public PDF::CDocumentCopier {
public:
  explicit CContentRewriter(const SJob& job) : CDocumentCopier(job.errors), m_job(job) {}
  bool IsWhole() const { return m_isWhole; }

protected:
  PDF::CObjectPtr CopyPageEntry(const char* key, const PDF::CObjectPtr& value) override {
    // The old content is left out here because FillPage appends the rewritten one; with both, the
    // page would be painted twice.
    return key == std::string_view("Contents") ? nullptr : CDocumentCopier::CopyPageEntry(key, value);
  }

  bool FillPage(int number, const PDF::CPage& source, PDF::CPage& page) override {
    // The base class goes first: the resources that it copies to the page are read again below.
    if (!CDocumentCopier::FillPage(number, source, page)) return false;
    const PDF::CStreamPtr content = source.GetContents(), written = new BSE::CMemoryStream;
    if (!content) return true;
    BSE::CRect box;
    source.GetCropBox(box);
    PDF::CParserContext context(GetSourceDocument(), source.GetResources());
    PDF::CResources resources(PDF::MakeDictionary());
    PDF::CContentCopier copier(GetSourceDocument(), content, box, source.GetRotate(), GetTargetDocument(), this);
    // A page that fails or reaches the limit is still written as far as it came, and the next
    // pages follow. Only IsWhole remembers it, so ask after the whole document is copied.
    m_isWhole &= m_job.DoWithinLimit([&] { return copier.Copy(&context, &resources, written, false); });
    // This has to come before SetResources, while the page still has the copied dictionary to read
    // from.
    AddMissingResources(page.GetResources(), resources);
    return page.SetResources(resources) && page.AppendContents(written);
  }

private:
  const SJob& m_job;
  bool m_isWhole = true;
};

bool CopyContents(const SJob& job) {
  CContentRewriter copier(job);
  return job.OpenSource(copier) && job.CopyDocument(copier) && copier.IsWhole();
}

const CRoad ContentCopyRoad("content-copy", CopyContents);

}  // namespace
}  // namespace EXERCISE
