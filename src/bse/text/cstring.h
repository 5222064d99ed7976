// Texts that end in 0, of bytes (char) and of UTF-16 units (WChar), and the writing and reading of numbers.
//
// Nothing here follows the host's locale: case rules are those of Windows-1252 for bytes and a fixed folding table for
// UTF-16, numbers have a point. Units of a surrogate pair count one by one.
#pragma once

#include <cstdarg>
#include <cstddef>
#include <cstdint>
#include <cstring>

#include "bse/memory.h"

namespace BSE {

using WChar = char16_t;  // one UTF-16 unit

inline size_t StrLen(const char* text) { return text ? strlen(text) : 0; }
inline int StrCmp(const char* a, const char* b) { return strcmp(a, b); }
inline int StrNCmp(const char* a, const char* b, size_t n) { return strncmp(a, b, n); }
inline const char* StrStr(const char* text, const char* part) { return strstr(text, part); }
inline const char* StrChr(const char* text, char unit) { return unit ? strchr(text, unit) : nullptr; }
inline const char* StrRChr(const char* text, char unit) { return strrchr(text, unit); }

// Windows-1252, in place (StrUpr: ASCII only); StrICmp compares lowered bytes.
char* StrUpr(char* text);
char* StrLwr(char* text);
int StrICmp(const char* a, const char* b);

// As their namesakes of the C library. A null text has length 0.
size_t StrLen(const WChar* text);
int StrCmp(const WChar* a, const WChar* b);
int StrNCmp(const WChar* a, const WChar* b, size_t n);
const WChar* StrStr(const WChar* text, const WChar* part);
const WChar* StrChr(const WChar* text, WChar unit);
const WChar* StrRChr(const WChar* text, WChar unit);
const WChar* StrPBrk(const WChar* text, const WChar* set);
WChar* StrCpy(WChar* dest, const WChar* source);
WChar* StrCat(WChar* dest, const WChar* source);
WChar* StrNCpy(WChar* dest, const WChar* source, size_t n);
WChar* StrDup(const WChar* text);  // to be freed with free(); null without memory
WChar FoldCase(WChar unit);
WChar* StrLwr(WChar* text);
int StrICmp(const WChar* a, const WChar* b);
int StrNICmp(const WChar* a, const WChar* b, size_t n);

// A copy to be given to Free; null stays null.
template <class T>
T* CopyText(const T* text) {
  if (!text) return nullptr;
  const size_t bytes = (StrLen(text) + 1) * sizeof(T);
  return static_cast<T*>(memcpy(MallocOrThrow(bytes), text, bytes));
}

// Write a number into the end of `buffer` (`size` characters with the terminator) and return where it begins. Digits
// that do not fit are lost from the front. With `pad` zeros fill the buffer.
char* FormatHex(uint64_t value, char* buffer, int size, bool pad);
char* FormatDecimal(int64_t value, char* buffer, int size, bool pad);
char* FormatUnsigned(uint64_t value, char* buffer, int size, bool pad);
WChar* FormatUnsigned(uint64_t value, WChar* buffer, int size, bool pad);

// A real as PDF files want it: plain decimals, never an exponent, at most 12 significant digits unless `digits` (above
// 0) asks for fewer, at most `decimals` (0 or more) of them after the point. Returns the buffer, null without one.
char* FormatReal(char* buffer, int size, int digits, int decimals, double value);

double AToF(const WChar* text);     // an optional "-", digits, a point, digits; 0 without any
int64_t AToI64(const WChar* text);  // also "0x" and hexadecimal digits

// Formatting and scanning of UTF-16 texts. Differences from printf: %s takes a UTF-16 text and %S a narrow one, the
// width of integers is the most they may write, reals come from FormatReal, and the format knows backslash escapes. The
// result counts the units written; when it equals `size` there was no room for the terminator.
size_t VSNPrintF(WChar* buffer, size_t size, const WChar* format, va_list args);
size_t SNPrintF(WChar* buffer, size_t size, const WChar* format, ...);

// Values stored, or -1 for a conversion that does not exist. "%s" and "%S" take the buffer and then its size in units
// (an int), and store what fits.
int VSScanF(const WChar* text, const WChar* format, va_list args);
int SScanF(const WChar* text, const WChar* format, ...);

}  // namespace BSE
