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

// `sectionPosition` is that of the last cross references; `savedBytes` are lost again, with the object streams.
bool IsWorthLinearizing(CFile& file, const SLinearizationOptions& options, int64_t sectionPosition, int64_t savedBytes);

// Replaces the file on disk that the output stream is, or writes a file that was put together in memory to its
// destination. Failures are reported and change nothing, unless it is the destination that fails: that is `Spoiled`.
enum class ELinearized { Yes, No, Failed, Spoiled };
ELinearized LinearizeSavedFile(CFile& file, BSE::IStream* destination);

// Defined with the linearizer. The result is encrypted as the saved file is, which the password opens. Done means that
// all has been written into the result, which the caller finishes; CannotCreate that a part may have been. Skipped are
// files without pages and those that would lose by it, such as signed ones.
enum class ELinearizerResult { Done, Skipped, CannotOpen, WrongPassword, CannotCreate, Failed };
ELinearizerResult RunLinearizer(BSE::IStream& saved, BSE::IStream& result, const CTextString& password);

}  // namespace PDF
