/*
 * Converts text between UTF-8, UTF-16, UTF-32 and the encoding of the locale. The template Convert
 * takes one character at a time through a code point; overloads of Decode, Size and Encode select
 * the encoding by pointer type. The functions for the locale go straight to UTF-8 where that fits
 * and otherwise through wchar_t and the C library. A result of 0 stands for failure as well as for
 * no input.
 */
#include "bse/text/convert.h"

#include <langinfo.h>

#include <cstdlib>
#include <string_view>
#include <vector>

#include "bse/memory.h"
#include "bse/text/surrogates.h"

namespace BSE {

// Needs at least one byte before the end. E2 82 AC has length 3: the lead gives 2, then 2 << 6 |
// 02 = 82 and 82 << 6 | 2C = 20AC, all in hexadecimal.
const char* DecodeUtf8Char(uint32_t& codePoint, const char* position, const char* end) {
  auto byte = [&](int i) { return static_cast<unsigned char>(position[i]); };
  unsigned lead = byte(0);
  codePoint = lead;
  if (lead < 0x80) return position + 1;
  int length = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 4 : lead >= 0xE0 ? 3 : lead >= 0xC0 ? 2 : 0;
  codePoint = InvalidCodePoint;
  if (!length) return position + 1;
  if (end - position < length) return end;
  uint32_t value = lead & (0x7F >> length);
  for (int i = 1; i < length; ++i) {
    // The byte that doesn't continue the sequence is not consumed; it may begin the next
    // character.
    if ((byte(i) & 0xC0) != 0x80) return position + i;
    value = value << 6 | (byte(i) & 0x3F);
  }
  codePoint = value;
  return position + length;
}

const WChar* DecodeUtf16Char(uint32_t& codePoint, const WChar* position, const WChar* end) {
  unsigned unit = *position++;
  codePoint = unit;
  if (!IsSurrogate(unit)) return position;
  codePoint = InvalidCodePoint;
  // A surrogate without its partner consumes one unit, so the unit after it is decoded by itself.
  if (!IsHighSurrogate(unit) || position == end || !IsLowSurrogate(*position)) return position;
  codePoint = JoinSurrogates(unit, *position);
  return position + 1;
}

namespace {

int Utf8Size(uint32_t c) { return c < 0x80 ? 1 : c < 0x800 ? 2 : c < 0x10000 ? 3 : c <= LastCharacter ? 4 : 0; }
int Utf16Size(uint32_t c) { return c < FirstPairedCharacter ? 1 : c <= LastCharacter ? 2 : 0; }

}  // namespace

// With a null end nothing is written and the result only tells the length. When the room is too
// small, nothing is written either and the end is returned.
char* EncodeUtf8Char(char* position, const char* end, uint32_t codePoint) {
  int length = Utf8Size(codePoint);
  if (!length || !end) return position + length;
  if (end - position < length) return const_cast<char*>(end);
  for (int i = length - 1; i > 0; --i, codePoint >>= 6) position[i] = char(0x80 | (codePoint & 0x3F));
  // The shift yields the lead's marker: C0 for length 2, E0 for 3, F0 for 4. For 20AC the loop has
  // left 2, so the lead is E2.
  position[0] = char(length == 1 ? codePoint : (0xF00 >> length & 0xFF) | codePoint);
  return position + length;
}

WChar* EncodeUtf16Char(WChar* position, const WChar* end, uint32_t codePoint) {
  int length = Utf16Size(codePoint);
  if (!length || !end) return position + length;
  if (end - position < length) return const_cast<WChar*>(end);
  if (length == 1) {
    *position = WChar(codePoint);
  } else {
    position[0] = GetHighSurrogate(codePoint);
    position[1] = GetLowSurrogate(codePoint);
  }
  return position + length;
}

namespace {

const char* Decode(uint32_t& c, const char* p, const char* end) { return DecodeUtf8Char(c, p, end); }
const WChar* Decode(uint32_t& c, const WChar* p, const WChar* end) { return DecodeUtf16Char(c, p, end); }
const wchar_t* Decode(uint32_t& c, const wchar_t* p, const wchar_t*) { return c = uint32_t(*p), p + 1; }

// The pointer serves only to select the encoding, so it may be null when Convert just measures.
size_t Size(uint32_t c, const char*) { return Utf8Size(c); }
size_t Size(uint32_t c, const WChar*) { return Utf16Size(c); }
size_t Size(uint32_t, const wchar_t*) { return 1; }
void Encode(uint32_t c, char* p, const char* end) { EncodeUtf8Char(p, end, c); }
void Encode(uint32_t c, WChar* p, const WChar* end) { EncodeUtf16Char(p, end, c); }
void Encode(uint32_t c, wchar_t* p, const wchar_t*) { *p = wchar_t(c); }

// A length of SIZE_MAX means that the source ends with a zero. That zero is then written and
// counted: C3 A9 gives 2 units of UTF-16, but with a length of 2 it gives 1 and no zero. A null
// destination only measures.
template <class From, class To>
size_t Convert(const From* source, size_t length, To* dest, size_t capacity) {
  if (!source || length == 0 || (dest && capacity == 0)) return 0;
  const bool bounded = length != SIZE_MAX;
  const From* end = source + (bounded ? length : std::basic_string_view<From>(source).size() + 1);
  size_t count = 0;
  while (*source) {
    uint32_t codePoint;
    source = Decode(codePoint, source, end);
    // Malformed UTF-8 or UTF-16 fails the whole conversion. Values from wchar_t pass this test;
    // one beyond the last character has size 0 in UTF-8 and UTF-16 and is left out.
    if (codePoint == InvalidCodePoint && sizeof(From) < sizeof(wchar_t)) return 0;
    size_t size = Size(codePoint, dest);
    if (dest) {
      // Keeps count within capacity, so the subtraction can't wrap.
      if (size > capacity - count) return 0;
      Encode(codePoint, dest + count, dest + capacity);
    }
    count += size;
    // Leaves before the loop's condition would read beyond a source of given length.
    if (bounded && source >= end) return count;
  }
  if (dest) {
    if (count == capacity) return 0;
    dest[count] = 0;
  }
  return count + 1;
}

// Whether names are converted as UTF-8: where the locale says so, and where it knows only ASCII, as before any
// setlocale.
bool IsUtf8Locale() {
  const char* charset = nl_langinfo(CODESET);
  for (const char* plain : {"UTF-8", "ANSI_X3.4-1968", "US-ASCII", ""})
    if (!charset || !strcmp(charset, plain)) return true;
  return false;
}

}  // namespace

size_t Utf8ToUtf16(const char* s, size_t n, WChar* d, size_t c) { return Convert(s, n, d, c); }
size_t Utf16ToUtf8(const WChar* s, size_t n, char* d, size_t c) { return Convert(s, n, d, c); }
size_t Utf8ToUtf32(const char* s, size_t n, wchar_t* d, size_t c) { return Convert(s, n, d, c); }
size_t Utf16ToUtf32(const WChar* s, size_t n, wchar_t* d, size_t c) { return Convert(s, n, d, c); }
size_t Utf32ToUtf16(const wchar_t* s, size_t n, WChar* d, size_t c) { return Convert(s, n, d, c); }
size_t Utf32ToUtf8(const wchar_t* s, size_t n, char* d, size_t c) { return Convert(s, n, d, c); }

size_t MultiByteToUtf16(WChar* dest, size_t capacity, const char* source) {
  if (!source) {
    if (dest && capacity) *dest = 0;
    return 0;
  }
  // Enough room rather than the exact size: for C3 A9 in UTF-8 this is 3, while the conversion
  // returns 2.
  if (!dest || !capacity) return strlen(source) + 1;
  if (IsUtf8Locale()) return Utf8ToUtf16(source, SIZE_MAX, dest, capacity);
  // Each wide character comes from at least one byte, so there is room for the closing zero too.
  std::vector<wchar_t> wide(strlen(source) + 1);
  size_t length = mbstowcs(wide.data(), source, wide.size());
  return length == SIZE_MAX ? 0 : Utf32ToUtf16(wide.data(), SIZE_MAX, dest, capacity);
}

size_t Utf16ToMultiByte(char* dest, size_t capacity, const WChar* source) {
  if (!source) {
    if (dest && capacity) *dest = 0;
    return 0;
  }
  if (IsUtf8Locale()) return Utf16ToUtf8(source, SIZE_MAX, dest, capacity);
  size_t units = StrLen(source) + 1;
  std::vector<wchar_t> wide(units);
  if (!Utf16ToUtf32(source, SIZE_MAX, wide.data(), units)) return 0;
  // Measures first. The length leaves out the closing zero, so a capacity equal to it is too
  // small.
  size_t length = wcstombs(nullptr, wide.data(), 0);
  if (length == SIZE_MAX || (dest && length >= capacity)) return 0;
  if (dest) wcstombs(dest, wide.data(), capacity);
  return length + 1;
}

}  // namespace BSE
