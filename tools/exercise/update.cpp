// Copies the file, and appends an update that sets its title.
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool Update(const SJob& job) {
  return job.UpdateCopy([&](PDF::CDocument& document) {
    PDF::CFile& file = *document.GetFile();
    if (!file.GetInfo()->IsDictionary()) file.SetInfo(file.CreateObject());
    file.GetInfo()->AddEntry("Title", PDF::MakeTextString(*job.option ? job.option : "Updated"));
    document.SetModified();
  });
}

static const CRoad UpdateRoad("update", Update);

}  // namespace EXERCISE
