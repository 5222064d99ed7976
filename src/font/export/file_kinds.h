// The kinds of files that several kinds of font programs can be exported as.
#pragma once

#include <cstring>

#include "font/program/font_program.h"

namespace PDF {

// The name may be null; its folders do not count.
inline bool AsksFor(const char* fileName, const char* extension) {
  const char* slash = fileName ? strrchr(fileName, '/') : nullptr;
  return fileName && strstr(slash ? slash : fileName, extension);
}

bool ExportAsTrueType(CFontProgram& program, BSE::IStream* stream, CFont* font, bool byUnicode);
bool ExportAsOpenType(CFontProgram& program, CFF::CCFF& outlines, BSE::IStream* stream, CFont* font, bool byUnicode);

}  // namespace PDF
