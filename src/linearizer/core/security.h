// How a PDFile is encrypted.
#pragma once

#include "linearizer/core/string.h"
#include "pdf/crypt/password_keys.h"

enum class PDPermission {
  Print = 4,
  Modify = 8,
  Copy = 16,
  Annotate = 32,
  FillForms = 256,
  ExtractForAccessibility = 512,
  Assemble = 1024,
  PrintHighQuality = 2048,
};

struct PDSecurity {
  PDSecurity() { keys.p = -4; }

  PDF::CPasswordKeys keys;
  PDString userPassword, ownerPassword;  // PDFDocEncoding, or UTF-16 behind its mark
  int version = 0;                       // "V"
  bool usesAES = false;
  bool isEncrypting = false;  // the keys are ready: output is encrypted, input decrypted
  // Of input only.
  bool hasPlainStrings = false, hasPlainStreams = false;
  bool isUniform = true;  // one method serves for everything, as in the files that are written here
};
