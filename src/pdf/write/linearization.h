// The last step of saving, when it is asked for: the finished file is written again so that its first page can be shown
// before the rest has arrived. Whatever goes wrong here, the file as it was saved stays.
#pragma once

#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

struct SLinearizationOptions {
  bool isOn = false;
  bool isAutomatic = false;  // not where the file would grow much, and not from PDF 2.0 on
};

// How it went.
enum class ELinearized {
  Done,        // the result is complete
  Unsuitable,  // no fault: the file has no pages, would lose by it as signed ones do, or it is not worth it
  CannotOpen,
  WrongPassword,
  CannotCreate,  // the result; a part may have been written
  Failed
};

// Replaces the file on disk that the output stream is, or writes a file that was put together in memory to its
// destination, which the caller finishes. Failures are reported. `sectionPosition` is that of the last cross
// references; `savedBytes` are lost again, with the object streams.
ELinearized LinearizeSavedFile(CFile& file, const SLinearizationOptions& options, BSE::IStream* destination,
                               int64_t sectionPosition, int64_t savedBytes);

// Defined with the linearizer. The result is encrypted as the saved file is, which the password opens. Unless the
// answer is `Done` or `CannotCreate`, nothing was written into it.
ELinearized RunLinearizer(BSE::IStream& saved, BSE::IStream& result, const CTextString& password);

}  // namespace PDF
