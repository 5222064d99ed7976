/*
 * Keeps the table of roads and does the file handling that they share. A road gets its SJob
 * through Run and opens the input for reading, as the source of a copier, or as a copy that takes
 * an appended update. Opening goes through DoWithinLimit, so input that asks for too much work
 * fails. The helpers answer failure with false or null, which the road passes on.
 */
#include "tools/exercise/road.h"

#include <filesystem>

#include "bse/work_limit.h"
#include "edit/copy/document_copier.h"

namespace EXERCISE {

// Roads register from constructors of static objects in several source files, whose order is not
// fixed. A static inside the function exists as soon as the first of them asks for it.
std::map<std::string, CRoad::FRun>& CRoad::All() {
  static std::map<std::string, FRun> roads;
  return roads;
}

bool CRoad::Run(const std::string& name, const SJob& job) {
  try {
    // For an unknown name at() throws an exception that is not caught here, so callers check the
    // name first.
    return All().at(name)(job);
  } catch (const BSE::CContextError* error) {
    BSE::ReportCaught(job.errors, error);
    return false;
  }
}

bool SJob::OpenInput(PDF::CDocument& document) const {
  const auto file = BSE::MakeObject<BSE::CFileStream>(input, BSE::CFileStream::ForReading, errors);
  // The file is checked first, because file_size in DoWithinLimit throws if there is no such file.
  return file->IsValid() && DoWithinLimit([&] { return document.Open(file.Get(), PDF::CTextString(password)); });
}

BSE::CObjectPtr<BSE::CFileStream> SJob::CreateOutput() const {
  const auto file = BSE::MakeObject<BSE::CFileStream>(output, BSE::CFileStream::ForWriting, errors);
  return file->IsValid() ? file : nullptr;
}

BSE::CObjectPtr<BSE::CFileStream> SJob::OpenForUpdate(PDF::CDocument& document) const {
  const auto original = BSE::MakeObject<BSE::CFileStream>(input, BSE::CFileStream::ForReading, errors);
  const auto copy = original->IsValid() ? CreateOutput() : nullptr;
  if (!copy || !copy->CopyFrom(original, BSE::CopyAll)) return nullptr;
  document.SetUnwrap(false);
  const auto open = [&] { return document.Open(copy.Get(), PDF::CTextString(password), true); };
  return DoWithinLimit(open) ? copy : nullptr;
}

bool SJob::UpdateCopy(const std::function<void(PDF::CDocument&)>& change) const {
  PDF::CDocument document(errors);
  const auto copy = OpenForUpdate(document);
  if (!copy) return false;
  change(document);
  // The document is closed first, as it still writes its update into the copy.
  return document.Close() && copy->Close();
}

bool SJob::OpenSource(PDF::CDocumentCopier& copier) const {
  copier.GetSourceDocument()->SetUnwrap(false);
  return OpenInput(*copier.GetSourceDocument());
}

bool SJob::CopyDocument(PDF::CDocumentCopier& copier) const {
  const auto file = CreateOutput();
  const PDF::SCreateOptions options{.userPassword = PDF::CTextString(password),
                                    .permissions = PDF::CDocumentCopier::SourcePermissions};
  return file && copier.CopyDocument(file, options) && file->Close();
}

bool SJob::DoWithinLimit(const std::function<bool()>& task) const {
  const BSE::CWorkLimit limit(std::filesystem::file_size(input));
  const bool isDone = task();
  if (limit.WasReached()) BSE::CWorkLimit::ReportLoss(errors, "Exercise");
  // A task may report success although the limit cut its work short, so both are asked.
  return isDone && !limit.WasReached();
}

}  // namespace EXERCISE
