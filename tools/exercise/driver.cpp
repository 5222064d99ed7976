// Takes every page apart into operators and resources, and puts it together again in a new file.
#include "edit/driver/document_driver.h"
#include "pdfdoc/adapter/document.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool CopyThroughDriver(const SJob& job) {
  const auto source = BSE::MakeObject<PDFDOC::CDocument>(new PDFDOC::CErrorContextPlug(job.errors));
  const auto target = BSE::MakeObject<PDFDOC::CDocument>(new PDFDOC::CErrorContextPlug(job.errors));
  const auto output = job.OpenInput(*source) ? job.CreateOutput() : nullptr;
  if (!output || !target->Create(output)) return false;
  DOC::CDocumentDriver driver(job.errors);
  driver.CopyDocument(source, target);
  return target->Close() && output->Close() && driver.IsComplete();
}

static const CRoad DriverRoad("driver", CopyThroughDriver);

}  // namespace EXERCISE
