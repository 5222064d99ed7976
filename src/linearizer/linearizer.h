// Rewrites a finished PDF file so that its first page can be shown before the rest has arrived (ISO 32000-1, Annex F).
#pragma once

#include <cstdint>
#include <string>

#include "pdf/write/linearization.h"

class PDFIO;

// Passwords are counted bytes: PDFDocEncoding, or UTF-16BE after FE FF. A file that is encrypted stays exactly so, and
// one of the passwords must open it. Another is encrypted when there is a password or a restriction.
struct PDLSettings {
  std::string user, owner;
  int32_t permissions = -1;
  int keyBits = 0;
};

// The result is written from front to back, and begun only when every object has been read once. After `Done` it is
// complete and closed.
PDF::ELinearized LinearizeFile(const char* saved, const char* result, const PDLSettings& settings);
PDF::ELinearized LinearizeMemory(const uint8_t* saved, int64_t length, PDFIO& result, const PDLSettings& settings);
PDF::ELinearized LinearizeChannel(PDFIO& saved, PDFIO& result, const PDLSettings& settings);
