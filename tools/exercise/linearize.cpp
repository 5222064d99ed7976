// Saves a copy of the file linearized. With "update" the file itself is changed and saved so; with "alone" it goes
// through the linearizer and nothing else.
#include "edit/copy/document_copier.h"
#include "linearizer/linearizer.h"
#include "pdf/file/file.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

// For PDF 2.0, which the document copier does not linearize.
static bool LinearizeObjects(const SJob& job, PDF::CDocument& source) {
  const auto output = job.CreateOutput();
  PDF::CFile &from = *source.GetFile(), to(job.errors);
  if (!output || !to.Create(output.Get())) return false;
  to.UpgradeVersion(from.GetMajorVersion(), from.GetMinorVersion());
  PDF::CObjectCopier copier(&from, &to);
  to.SetRoot(copier.Traverse(from.GetRoot()));
  if (from.GetInfo()->IsDictionary()) to.SetInfo(copier.Traverse(from.GetInfo()));
  to.SetLinearizationOptions(true);
  return to.Close() && output->Close();
}

static bool LinearizeCopy(const SJob& job) {
  PDF::CDocumentCopier copier(job.errors);
  if (!job.OpenSource(copier)) return false;
  copier.SetLinearize(true);
  return copier.GetSourceFile()->GetMajorVersion() > 1 ? LinearizeObjects(job, *copier.GetSourceDocument())
                                                       : job.CopyDocument(copier);
}

static bool LinearizeUpdate(const SJob& job) {
  return job.UpdateCopy([&](PDF::CDocument& document) {
    document.SetModified();
    document.GetFile()->SetLinearizationOptions(true);
  });
}

static bool LinearizeAlone(const SJob& job) {
  const PDF::CTextString password(job.password);
  const PDF::ELinearized result =
      LinearizeFile(job.input, job.output, {.user = std::string(password.GetView()), .owner = {}});
  if (result != PDF::ELinearized::Done) fprintf(stderr, "The linearizer answers %d.\n", static_cast<int>(result));
  return result == PDF::ELinearized::Done;
}

static bool Linearize(const SJob& job) {
  const std::string_view option = job.option;
  return option == "alone" ? LinearizeAlone(job) : option == "update" ? LinearizeUpdate(job) : LinearizeCopy(job);
}

static const CRoad LinearizeRoad("linearize", Linearize);

}  // namespace EXERCISE
