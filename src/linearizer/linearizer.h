// Rewrites a finished PDF file so that its first page can be shown before the rest has arrived (ISO 32000-1, Annex F).
#pragma once

#include <cstdint>
#include <string>

class PDFIO;

// Passwords are counted bytes: PDFDocEncoding, or UTF-16BE after FE FF. A file that is encrypted stays exactly so, and
// one of the passwords must open it. Another is encrypted when there is a password or a restriction.
struct PDLSettings {
  std::string user, owner;
  int32_t permissions = -1;
  int keyBits = 0;
};

enum class PDLResult {
  Done,  // the result is complete and closed
  NoPages,
  CannotOpen,
  WrongPassword,
  CannotCreate,
  Failed,
  Unsuitable,  // see PDLInput::IsSuitable; like NoPages no fault, and nothing is written
};

// The result is written from front to back, and begun only when every object has been read once.
PDLResult LinearizeFile(const char* saved, const char* result, const PDLSettings& settings);
PDLResult LinearizeMemory(const uint8_t* saved, int64_t length, PDFIO& result, const PDLSettings& settings);
PDLResult LinearizeChannel(PDFIO& saved, PDFIO& result, const PDLSettings& settings);
