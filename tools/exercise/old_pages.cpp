// Copies all pages with the older object library, with their annotations, form fields and named destinations: by
// InsertPages, or with "tree" by CopyPageTree, or with "extract" by ExtractPages.
#include "linearizer/pages/pdf_input.h"
#include "linearizer/pages/pdf_output.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool CopyAllPages(PDFInput& input, PDFOutput& output, std::string_view way) {
  if (way == "tree") return input.CopyPageTree(output);
  if (way == "extract") return input.ExtractPages(output, 1, input.GetPageCount());
  return input.InsertPages(output, 1, PDFInput::ToTheEnd);
}

static bool CopyOldPages(const SJob& job) {
  PDFOutput output;
  PDFInput input;
  const PDF::CTextString password(job.password);
  bool isCopied = input.OpenFile(job.input, 0, password.GetView()) && output.OpenForWriting(job.output) &&
                  CopyAllPages(input, output, job.option) && input.CopyFormResources(output);
  if (isCopied) {
    input.ImportDestsNameTree(output);
    if (input.NeedAppearances()) output.GetFormEntries().Set("/NeedAppearances", PDValue::NewText("true"));
    isCopied = output.Close() && !output.GetError() && !input.HasLostObjects();
  }
  if (input.HasLostObjects()) fputs("Damaged objects are left out.\n", stderr);
  if (!isCopied) fprintf(stderr, "Error %d of the input, %d of the output.\n", input.GetError(), output.GetError());
  return isCopied;
}

static const CRoad OldPagesRoad("old-pages", CopyOldPages);

}  // namespace EXERCISE
