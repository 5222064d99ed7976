// The object behind a handle, and the frame that every exported function runs in.
#pragma once

#include "api/converter.h"
#include "api/string_pair.h"
#include "bse/error_catalog.h"
#include "bse/error_handler.h"
#include "bse/memory_watch.h"
#include "bse/shield.h"
#include "vorlux.h"

#include <new>
#include <optional>
#include <type_traits>

// The layer that was chosen last. None again once the document is closed.
struct VorluxOcgObject {
  VorluxObject& owner;
  int index = -1;
  BSE::CAPIStringPair name = {};
  PDF::CObjectPtr nameSource = {};  // what the name was made of
};

struct VorluxObject {
  // Members are destroyed from the last to the first: the handler sees everything that the others report.
  BSE::CAPIErrorHandler errors;
  BSE::CAPIStringPair message;
  VorluxByteArray image = {};
  BSE::CObjectPtr<BSE::IStream> output;  // of the open image
  std::optional<bool> isOutputComplete;  // of an image that was set aside
  VorluxOcgObject ocg{*this};
  PDF::CVorlux converter{&errors};

  VorluxObject() = default;
  ~VorluxObject();

  bool Close();  // the document

  // Finishes the image and its stream. False when none is open, or when something didn't arrive.
  bool CloseImage();
  // Finishes the converter's image and the stream that it was written to.
  bool FinishImage(BSE::IStream& stream);
  // Frees the converter for another image: one in a file is closed, one in memory is finished and waits in `output`.
  void SetImageAside();
};

namespace API {

// Runs the work and turns everything it throws into the object's last error. Without an object nothing happens.
template <class Result, class Work>
Result Guard(VorluxObject* object, Result failure, Work work) noexcept {
  if (BSE::IsNull(object)) return failure;
  try {
    return work();
  } catch (const BSE::CContextError* error) {
    if (error == BSE::GetOutOfMemoryError())
      object->errors.SetFailure(error->GetCode());
    else
      BSE::ReportError(&object->errors, const_cast<BSE::CContextError*>(error));
  } catch (const BSE::IError* error) {
    BSE::DeleteError(error);
    object->errors.SetFailure(BSE::UnknownError);
  } catch (const std::bad_alloc&) {
    object->errors.SetFailure(BSE::GetOutOfMemoryError()->GetCode());
  } catch (...) {
    object->errors.SetFailure(BSE::UnknownError);
  }
  return failure;
}

// Guards a function that works, and so forgets the last error first. What gets no memory may only say that it can't go
// on, so that is made the reason of a failure without any.
template <class Result, class Work>
Result Run(VorluxObject* object, Result failure, Work work) noexcept {
  if (BSE::IsNull(object)) return failure;
  object->errors.ClearCodes();
  const BSE::CMemoryWatch memory;
  const Result result = Guard(object, failure, work);
  if (result == failure && !object->errors.GetLastCode() && memory.HasRunOut())
    object->errors.SetFailure(BSE::GetOutOfMemoryError()->GetCode());
  return result;
}

// Does the work, then the clean-up, also when the work throws. True when both answer true.
template <class Work, class CleanUp>
bool RunThen(Work work, CleanUp cleanUp) {
  bool isDone;
  try {
    isDone = work();
  } catch (...) {
    BSE::Shield(cleanUp);
    throw;
  }
  return cleanUp() && isDone;
}

// The texts of the C interface, as the library has them: UTF-16 is a type of its own there.
inline const char* ToText(const char* text) { return text; }
inline const BSE::WChar* ToText(const VorluxChar* text) { return reinterpret_cast<const BSE::WChar*>(text); }
inline const VorluxChar* ToInterface(const BSE::WChar* text) { return reinterpret_cast<const VorluxChar*>(text); }

// A UTF-16 file name in the encoding of the file system. Throws errno 84 when it can't be converted: an empty name
// would mean standard input.
class CFileName {
public:
  CFileName(const VorluxChar* name);
  operator const char*() const { return m_isNull ? nullptr : m_name.GetData(); }

private:
  bool m_isNull;
  BSE::CString m_name;
};

}  // namespace API
