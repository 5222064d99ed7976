// Copies the file, and appends an update in which every annotation is written anew. With the option "generate" those
// without an appearance get one.
#include "interactive/annotations/annotation.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool RewriteAnnotations(const SJob& job) {
  return job.UpdateCopy([&](PDF::CDocument& document) {
    for (int number = 1; number <= document.GetPageCount(); ++number) {
      const PDF::CScopedPage page = document.GetPage(number);
      for (int i = 0; i < page.GetAnnotationCount(); ++i) {
        PDF::CAnnotation& annotation = *page.GetAnnotation(i);
        annotation.SetFlags(annotation.GetFlags());
        const char* state = annotation.GetAppearanceState();
        if (std::string_view(job.option) == "generate" && !annotation.GetAppearance(annotation.Normal, state))
          annotation.GenerateAppearance(annotation.Normal, state, true);  // not every subtype can
      }
    }
  });
}

static const CRoad AnnotationsRoad("annotations", RewriteAnnotations);

}  // namespace EXERCISE
