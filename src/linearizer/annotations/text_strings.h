// Texts of annotations between UTF-16 and one byte a character, by the older object library's own WinAnsi table.
#pragma once

#include <span>
#include <vector>

#include "linearizer/core/string.h"

class PDFile;

bool IsUtf16BE(const PDString& text);  // a byte order mark and something more
// What the table lacks comes back unchanged. The no-break space becomes a blank.
uint16_t UnicodeToWinAnsi(uint16_t code);
uint16_t WinAnsiToUnicode(uint16_t code);
bool Utf16BEToWinAnsi(const PDString& text, PDString& result);  // false when a character does not fit

// True when the result is UTF-16. That has a byte order mark only if the units are WinAnsi codes.
bool EncodeTextString(std::span<const uint16_t> units, PDString& result, bool areWinAnsi);
// A unit for each byte, unless the text is UTF-16 or is to be taken for it.
std::vector<uint16_t> ToUtf16Units(const PDString& text, bool forceWide);
inline std::vector<uint16_t> ToUtf16UnitsOnly(const PDString& text) { return ToUtf16Units(text, false); }

bool WriteTextString(PDFile& output, const PDString& text);  // in the short form, where that holds it
