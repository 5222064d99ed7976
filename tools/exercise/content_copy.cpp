// Copies all objects of the file, and writes the content of each page anew with the content copier.
#include "bse/stream/memory_stream.h"
#include "pdf/content/write/content_copier.h"
#include "pdf/file/file.h"
#include "pdf/object/copier.h"
#include "pdf/object/make.h"
#include "tools/exercise/road.h"

namespace EXERCISE {
namespace {

class CCopierWithoutContents : public PDF::CObjectCopier {
public:
  using CObjectCopier::CObjectCopier;

protected:
  PDF::CObjectPtr OnDictionary(const PDF::CObjectPtr& object) override {
    if (!PDF::EqualsName(object["Type"], "Page")) return CObjectCopier::OnDictionary(object);
    const PDF::CObjectPtr rest = PDF::MakeDictionary();
    for (int i = object->GetBegin(); i != object->GetEnd(); i = object->GetNext(i))
      if (object->GetKey(i) != std::string_view("Contents")) rest->AddEntry(object->GetKey(i), object->GetValue(i));
    return CObjectCopier::OnDictionary(rest);
  }
};

// XObjects, and what forms without resources of their own may need.
void AddMissingResources(const PDF::CObjectPtr& all, PDF::CResources& resources) {
  for (int i = all->GetBegin(); i != all->GetEnd(); i = all->GetNext(i)) {
    const PDF::CObjectPtr entries = all->GetValue(i);
    for (int k = entries->GetBegin(); k != entries->GetEnd(); k = entries->GetNext(k))
      resources.AddNamedResource(all->GetKey(i), entries->GetKey(k), entries->GetValue(k));
  }
}

bool RewritePage(PDF::CDocument& source, const PDF::CPage& page, PDF::CDocument& target, PDF::CObjectCopier& objects) {
  const PDF::CStreamPtr content = page.GetContents(), written = new BSE::CMemoryStream;
  if (!content) return page;
  BSE::CRect box;
  page.GetCropBox(box);
  PDF::CParserContext context(&source, page.GetResources());
  PDF::CResources resources(PDF::MakeDictionary());
  PDF::CContentCopier copier(&source, content, box, page.GetRotate(), &target, &objects);
  const bool isWhole = copier.Copy(&context, &resources, written, false);

  PDF::CPage copy(objects.Traverse(page));
  AddMissingResources(copy.GetResources(), resources);
  copy->DeleteEntry("Contents");
  return copy.SetResources(resources) && copy.AppendContents(written) && isWhole;
}

bool CopyContents(const SJob& job) {
  PDF::CDocument source(job.errors);
  source.SetUnwrap(false);
  PDF::CFile file(job.errors);
  const auto output = job.OpenInput(source) ? job.CreateOutput() : nullptr;
  if (!output || !file.Create(output)) return false;
  file.UpgradeVersion(source.GetFile()->GetMajorVersion(), source.GetFile()->GetMinorVersion());
  CCopierWithoutContents objects(source.GetFile(), &file);
  objects.SetFlush(false);
  file.SetRoot(objects.Traverse(source.GetCatalog()));
  if (const PDF::CObjectPtr info = source.GetFile()->GetInfo(); info->IsIndirect())
    file.SetInfo(objects.Traverse(info));

  bool isWhole = true;
  {
    PDF::CDocument target(&file);
    for (int number = 1; number <= source.GetPageCount(); ++number)
      isWhole &= RewritePage(source, PDF::CScopedPage(source.GetPage(number)), target, objects);
  }
  return file.WriteChanges() && file.Close() && output->Close() && isWhole;
}

const CRoad ContentCopyRoad("content-copy", CopyContents);

}  // namespace
}  // namespace EXERCISE
