// Conversion between UTF-8, UTF-16, UTF-32 and the multibyte encoding of the host's locale.
//
// All converters: a length of -1 (all ones) means up to the terminator, which is then converted and counted too;
// without a destination they only count; invalid text and lack of room give 0.
#pragma once

#include <cstddef>
#include <cstdint>

#include "bse/text/cstring.h"

namespace BSE {

inline constexpr uint32_t InvalidCodePoint = 0xFFFFFFFF;

// Read one character before `end` and return the position after it; the code point is InvalidCodePoint for a bad one.
const char* DecodeUtf8Char(uint32_t& codePoint, const char* position, const char* end);
const WChar* DecodeUtf16Char(uint32_t& codePoint, const WChar* position, const WChar* end);
// Write one character and return the position after it. Without an end they only count; a character that does not fit
// gives `end`, one above U+10FFFF writes nothing.
char* EncodeUtf8Char(char* position, const char* end, uint32_t codePoint);
WChar* EncodeUtf16Char(WChar* position, const WChar* end, uint32_t codePoint);

size_t Utf8ToUtf16(const char* source, size_t length, WChar* dest, size_t capacity);
size_t Utf16ToUtf8(const WChar* source, size_t length, char* dest, size_t capacity);
size_t Utf8ToUtf32(const char* source, size_t length, wchar_t* dest, size_t capacity);
size_t Utf16ToUtf32(const WChar* source, size_t length, wchar_t* dest, size_t capacity);
size_t Utf32ToUtf16(const wchar_t* source, size_t length, WChar* dest, size_t capacity);
size_t Utf32ToUtf8(const wchar_t* source, size_t length, char* dest, size_t capacity);

// The locale's encoding; UTF-8 where the locale knows only ASCII, as in a host that never calls setlocale. Results
// count the terminator. Without a destination MultiByteToUtf16 answers an upper bound.
size_t MultiByteToUtf16(WChar* dest, size_t capacity, const char* source);
size_t Utf16ToMultiByte(char* dest, size_t capacity, const WChar* source);

}  // namespace BSE
