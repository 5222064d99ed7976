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

// Replaces the file on disk that the output stream is. For a file that was put together in memory, `inMemory` is set to
// the result instead. Failures are reported and change nothing.
enum class ELinearized { Yes, No, Failed };
ELinearized LinearizeSavedFile(CFile& file, CStreamPtr* inMemory);

// Defined with the linearizer. The result is encrypted as the saved file is, which the password opens. Done means that
// all has been written into the result; the caller finishes it.
enum class ELinearizerResult { Done, NoPages, CannotOpen, WrongPassword, CannotCreate, Failed };
ELinearizerResult RunLinearizer(BSE::IStream& saved, BSE::IStream& result, const CTextString& password);

}  // namespace PDF
