// Takes every page apart into operators and resources, and puts it together again in a new file. With the option
// "resources" the file also gets those that the pages list but never use.
#include "edit/driver/document_driver.h"
#include "pdfdoc/adapter/document.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool CopyListedResources(DOC::CDocumentDriver& driver, PDFDOC::CDocument* source, PDFDOC::CDocument* target) {
  driver.SetContainers(source, target);
  const auto pages = source->CreatePageExtractor();
  while (const auto page = pages->GetNext()) {
    const auto resources = page->CreateResourceExtractor(driver.GetErrorContext());
    while (const auto resource = resources->GetNext()) driver.CopyResource(resource, source, target);
  }
  return driver.IsComplete();
}

static bool CopyThroughDriver(const SJob& job) {
  const auto source = BSE::MakeObject<PDFDOC::CDocument>(new PDFDOC::CErrorContextPlug(job.errors));
  const auto target = BSE::MakeObject<PDFDOC::CDocument>(new PDFDOC::CErrorContextPlug(job.errors));
  const auto output = job.OpenInput(*source) ? job.CreateOutput() : nullptr;
  if (!output || !target->Create(output)) return false;
  DOC::CDocumentDriver driver(job.errors);
  const bool hasListed = job.option != std::string_view("resources") ||
                         job.DoWithinLimit([&] { return CopyListedResources(driver, source, target); });
  driver.CopyDocument(source, target);
  return target->Close() && output->Close() && hasListed && driver.IsComplete();
}

static const CRoad DriverRoad("driver", CopyThroughDriver);

}  // namespace EXERCISE
