// Copies the file, and appends an update that sets its title.
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool Update(const SJob& job) {
  const auto input = BSE::MakeObject<BSE::CFileStream>(job.input, BSE::CFileStream::ForReading, job.errors);
  const auto copy = input->IsValid() ? job.CreateOutput() : nullptr;
  if (!copy || !copy->CopyFrom(input, BSE::CopyAll)) return false;

  PDF::CDocument document(job.errors);
  document.SetUnwrap(false);
  if (!document.Open(copy.Get(), PDF::CTextString(job.password), true)) return false;
  PDF::CFile& file = *document.GetFile();
  if (!file.GetInfo()->IsDictionary()) file.SetInfo(file.CreateObject());
  file.GetInfo()->AddEntry("Title", PDF::MakeString(PDF::CTextString(*job.option ? job.option : "Updated")));
  document.SetModified();
  return document.Close() && copy->Close();
}

static const CRoad UpdateRoad("update", Update);

}  // namespace EXERCISE
