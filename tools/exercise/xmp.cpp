// Prints whether the document's XMP is valid for the part of PDF/A that it claims, and writes the repaired packet.
// With the option "unrepaired" it writes the packet as it was read; with "findings" it prints warnings and repairs too.
#include <cstdio>

#include "bse/error_handler.h"
#include "meta/pdf/metadata.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool RepairXmp(const SJob& job) {
  PDF::CDocument document(job.errors);
  document.SetUnwrap(false);
  if (!job.OpenInput(document)) return false;
  const bool printsFindings = job.option == std::string_view("findings");
  if (printsFindings) job.errors->GetErrorHandler()->SetThreshold(0);
  PDF::CMetadata& metadata = *document.GetMetadata();
  std::puts(metadata.Validate(printsFindings ? job.errors : nullptr) ? "valid" : "invalid");

  if (job.option != std::string_view("unrepaired")) {
    metadata.Store();
    if (!metadata.GetMeta(false)) {  // one is made from Info, as saving would
      metadata.GetMeta(true);
      metadata.SetPdfaIdentification();
    }
    if (document.GetVersion().IsPdfA() && !metadata.Validate(job.errors)) return false;
  }
  metadata.Invalidate();
  BSE::IStream* packet = metadata.GetData(false);
  const auto output = packet ? job.CreateOutput() : nullptr;
  return output && output->CopyFrom(packet, BSE::CopyAll) && output->Close();
}

static const CRoad XmpRoad("xmp", RepairXmp);

}  // namespace EXERCISE
