// SNPrintF and SScanF for UTF-16 texts (declared in cstring.h).

#include <cmath>

#include "bse/text/cstring.h"
#include "bse/text/digits.h"
#include "bse/text/print_directive.h"

namespace BSE {

// Returns the units stored without the terminator, not the length that the whole text would need
// as C's snprintf does. What exceeds `size` is dropped, and a result equal to `size` means that
// there was no room for the terminator.
size_t VSNPrintF(WChar* buffer, size_t size, const WChar* format, va_list args) {
  size_t count = 0;
  auto put = [&](WChar unit) {
    if (count < size) buffer[count++] = unit;
  };
  auto putAll = [&](const auto* text) {
    while (text && *text) put(*text++);
  };
  // "%s" takes a UTF-16 text and "%S" one of bytes, read as unsigned char so that the byte 0xE4
  // becomes the unit 0x00E4 and not a sign-extended 0xFFE4. A null text writes nothing; width and
  // precision don't count for texts.
  WriteFormatted(format, args, EBackslash::Escapes, put, [&](const SDirective& directive, CFormatArguments& arguments) {
    if (directive.IsCharacter())
      put(WChar(va_arg(arguments.list, int)));
    else if (directive.letter == 's')
      putAll(va_arg(arguments.list, const WChar*));
    else
      putAll(va_arg(arguments.list, const unsigned char*));
  });
  if (count < size) buffer[count] = 0;
  return count;
}

size_t SNPrintF(WChar* buffer, size_t size, const WChar* format, ...) {
  va_list args;
  va_start(args, format);
  size_t count = VSNPrintF(buffer, size, format, args);
  va_end(args);
  return count;
}

namespace {

// A sign (for decimals) and digits, at most `width` units. False when there is neither.
bool ScanInteger(const WChar*& text, int width, bool hexadecimal, uint64_t& value) {
  const WChar* begin = text;
  const bool negative = !hexadecimal && *text == '-';
  if (negative || (!hexadecimal && *text == '+')) ++text;
  const int base = hexadecimal ? 16 : 10;
  for (value = 0; text - begin < width; ++text) {
    // One lookup serves both bases: for decimals the test against the base ends "12ab" after 12.
    const int digit = GetHexDigit(*text);
    if (digit < 0 || digit >= base) break;
    value = value * base + digit;
  }
  // Negation modulo 2^64 keeps the low bits right, so -5 is still -5 when Store narrows it to 16
  // or 32 bits.
  if (negative) value = 0 - value;
  return text != begin;
}

// Gathers the digits as one integer and counts in the exponent where the point belongs: "12.50"
// gives 1250 and -2, hence 12.5. An "e" ends the number. The width includes the sign and the
// point.
bool ScanReal(const WChar*& text, int width, double& value) {
  constexpr uint64_t Full = INT64_MAX / 10;  // digits beyond this only move the point
  const WChar* begin = text;
  const bool negative = *text == '-';
  if (negative || *text == '+') ++text;
  bool point = false;
  uint64_t digits = 0;
  int exponent = 0;
  for (; text - begin < width; ++text) {
    if (*text == '.') {
      if (point) return false;
      point = true;
    } else if (!IsDigit(*text)) {
      break;
    } else if (digits <= Full) {
      digits = digits * 10 + (*text - '0');
      exponent -= point;
    } else {
      exponent += !point;
    }
  }
  // Negative powers of ten have no exact double. Dividing by 10^2 instead of multiplying by 10^-2
  // avoids that extra rounding.
  value = exponent < 0 ? double(digits) / std::pow(10.0, -exponent) : double(digits) * std::pow(10.0, exponent);
  if (negative) value = -value;
  return text != begin;
}

// Takes two arguments, the buffer and its size in units with the terminator. A longer word is read
// to its end but stored cut: with size 4, "Arial" leaves "Ari".
template <class T>
void ScanWord(const WChar*& text, CFormatArguments& arguments) {
  T* buffer = va_arg(arguments.list, T*);
  int size = va_arg(arguments.list, int);
  for (; *text > ' '; ++text)
    if (size > 1) *buffer++ = T(*text), --size;
  if (size > 0) *buffer = 0;
}

template <class T, class V>
void Store(CFormatArguments& arguments, V value) {
  *va_arg(arguments.list, T*) = static_cast<T>(value);
}

// Reads one value and stores it. False when the text has none of that kind.
bool ScanValue(const WChar*& text, const SDirective& directive, CFormatArguments& arguments) {
  // Characters are taken as they come, even a blank; the other kinds skip blanks first.
  if (directive.IsCharacter()) {
    directive.letter == 'c' ? Store<WChar>(arguments, *text++) : Store<char>(arguments, *text++);
    return true;
  }
  while (*text && *text <= ' ') ++text;
  const int width = directive.width > 0 ? directive.width : INT32_MAX;
  const bool isLong = directive.length == 'l';
  if (directive.IsText()) {
    directive.letter == 's' ? ScanWord<WChar>(text, arguments) : ScanWord<char>(text, arguments);
  } else if (StrChr(u"eEfgG", directive.letter)) {
    double value;
    if (!ScanReal(text, width, value)) return false;
    isLong ? Store<double>(arguments, value) : Store<float>(arguments, value);
  } else {
    uint64_t value;
    if (!ScanInteger(text, width, directive.letter == 'x' || directive.letter == 'X', value)) return false;
    if (directive.length == 'h')
      Store<uint16_t>(arguments, value);
    else
      isLong ? Store<uint64_t>(arguments, value) : Store<uint32_t>(arguments, value);
  }
  return true;
}

}  // namespace

// Returns how many values were stored up to the first mismatch or the end of either text, or -1
// for a letter that it doesn't know. "%d,%d" gives 2 for "7,9" but 1 for "7;9".
int VSScanF(const WChar* text, const WChar* format, va_list args) {
  CFormatArguments arguments(args);
  int stored = 0;
  while (*format && *text) {
    if (*format != '%' || format[1] == '%') {
      // Of "%%" the first is skipped and the second compared like an ordinary character.
      if (*format == '%') ++format;
      if (*text++ != (*format == '\\' ? ReadEscape(format) : *format++)) break;
      continue;
    }
    const SDirective directive = ReadDirective(format);
    if (!StrChr(u"cCsSdiuxXeEfgG", directive.letter)) return -1;
    if (!ScanValue(text, directive, arguments)) break;
    ++stored;
  }
  return stored;
}

int SScanF(const WChar* text, const WChar* format, ...) {
  va_list args;
  va_start(args, format);
  int stored = VSScanF(text, format, args);
  va_end(args);
  return stored;
}

}  // namespace BSE
