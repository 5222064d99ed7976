// Takes every page apart into elements, and appends an update with those written back. Option "expand": forms too.
// A page that can't be read to its end stays as it is.
#include "edit/elements/editor_page.h"
#include "pdfdoc/adapter/document.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool EditPages(const SJob& job) {
  const auto document = BSE::MakeObject<PDFDOC::CDocument>(new PDFDOC::CErrorContextPlug(job.errors));
  const auto output = job.OpenForUpdate(*document);
  if (!output) return false;
  PDF::Edit::CEditorPageFactory factory(job.option == std::string_view("expand"), job.errors);
  factory.document = document;
  bool isWritten = true;
  for (int number = 1; number <= document->GetPageCount(); ++number) {
    const auto page = factory.OpenPage(number);
    if (page && page->IsComplete()) isWritten &= page->WriteBack();
  }
  return document->Close() && output->Close() && isWritten;
}

static const CRoad EditorRoad("editor", EditPages);

}  // namespace EXERCISE
