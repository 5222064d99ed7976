// Turns the many reports that a file gives, one for each object or page, into a list with one line for each problem.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "bse/error_handler.h"

namespace PDF {

// While it is attached, it takes the errors that are reported to a handler in the handler's place.
class CErrorRecorder : public BSE::IErrorObserver {
public:
  // Errors are the same problem when code, page, message and file agree; in this order they make the key.
  struct SRecord {
    unsigned sequence = 0;  // in which problems were first seen
    unsigned code = 0;
    int pageNumber = 0;
    std::u16string message, file;
    std::optional<std::u16string> context;  // the first "ContextDesc" that came
    int objectNumber = 0;                   // of the error that gave the context, else of the first
    int count = 1;
  };
  enum ESort { Unsorted, BySequence, ByKey };

  explicit CErrorRecorder(BSE::CErrorHandler* handler) : m_handler(handler) {}

  void OnError(BSE::IError* error) override;  // leaves the records sorted by key
  virtual bool Attach();
  virtual void Detach();

  void Sort(ESort mode);
  void Append(CErrorRecorder& other);  // moves its records behind these
  int GetCount() const { return static_cast<int>(m_records.size()); }
  const SRecord& GetRecord(int index) const { return m_records[index]; }

private:
  BSE::CErrorHandler* m_handler;
  std::optional<BSE::CErrorObserverGuard> m_attachment;
  std::vector<SRecord> m_records;
  ESort m_sort = Unsorted;
};

}  // namespace PDF
