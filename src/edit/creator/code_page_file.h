// Encodings of simple fonts that are given as text files: each line "0x80 0x20AC" assigns a character to a code.
#pragma once

#include <array>

#include "pdf/object/object.h"

namespace PDF {

class CFontProgram;

using CGlyphNameTable = std::array<const char*, 256>;  // by code

// Fills the table for "WinAnsiEncoding", or for the file of that name with ".txt" in the working folder, and answers
// the /Encoding entry. A file that can't be read leaves WinAnsiEncoding. Names live as long as the program is
// unchanged.
CObjectPtr ReadCodePage(const char* encoding, CFontProgram& program, CGlyphNameTable& names);

}  // namespace PDF
