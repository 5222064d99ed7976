// `exercise ROAD IN OUT` sends a file down one road through the library that the C interface does not reach.
// Each road is a source file of this folder that defines one CRoad.
#pragma once

#include <functional>
#include <map>
#include <string>

#include "bse/error_context.h"
#include "bse/file/file_stream.h"
#include "pdf/document/document.h"

namespace PDF {
class CDocumentCopier;
}

namespace EXERCISE {

struct SJob {
  const char* input;
  const char* output;
  const char* option;          // a word after the two names, for roads that have variants; else empty
  const char* password;        // of the input, from the variable PDF_PASSWORD; else empty
  BSE::IErrorContext* errors;  // prints to standard error

  bool OpenInput(PDF::CDocument& document) const;
  // Null, after a report, when the file can't be made.
  BSE::CObjectPtr<BSE::CFileStream> CreateOutput() const;
  // Makes the output a copy of the input, and opens that so that changes can be appended; null when that fails.
  BSE::CObjectPtr<BSE::CFileStream> OpenForUpdate(PDF::CDocument& document) const;
  // The same, and appends what `change` does to it.
  bool UpdateCopy(const std::function<void(PDF::CDocument&)>& change) const;
  // The input as the copier's source, and that into the output, encrypted as it is.
  bool OpenSource(PDF::CDocumentCopier& copier) const;
  bool CopyDocument(PDF::CDocumentCopier& copier) const;
  // Runs the task under the work limit of one page. False, after a report, also when that is reached.
  bool DoWithinLimit(const std::function<bool()>& task) const;
};

class CRoad {
public:
  using FRun = bool (*)(const SJob& job);  // true only when all of the work was done

  CRoad(const char* name, FRun run) { All()[name] = run; }
  static std::map<std::string, FRun>& All();
  static bool Run(const std::string& name, const SJob& job);  // reports what the road throws
};

}  // namespace EXERCISE
