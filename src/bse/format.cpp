// SNPrintF and SScanF for UTF-16 texts.
#include <algorithm>
#include <cmath>
#include <type_traits>

#include "bse/cstring.h"

namespace BSE {

namespace {

// Reads the escape after a backslash and returns the unit it stands for.
WChar ReadEscape(const WChar*& format) {
  WChar c = *format;
  if (c >= '0' && c <= '9') {
    // Octal, with as many digits as follow: \101 gives 1 * 64 + 0 * 8 + 1 = 65.
    unsigned value = 0;
    for (; *format >= '0' && *format <= '9'; ++format) value = value * 8 + (*format - '0');
    return WChar(value);
  }
  // The terminator is not stepped over, so the caller's loop still finds the end of the format.
  if (c) ++format;
  switch (c) {
    case 'b':
      return 8;
    case 'f':
      return 12;
    case 'n':
      return 10;
    case 'r':
      return 13;
    case 't':
      return 9;
    default:
      return c;
  }
}

// What stands between "%" and the conversion letter.
struct SConversion {
  // A width of 0 and a precision of -1 mean that none was given.
  WChar flag = 0, length = 0, letter = 0;
  int width = 0, precision = -1;
};

// The cap keeps the next multiplication by ten within an int, however many digits follow. Without
// digits the result is 0.
int ReadNumber(const WChar*& format) {
  int value = 0;
  for (; *format >= '0' && *format <= '9'; ++format) value = std::min(value * 10 + (*format - '0'), 100000);
  return value;
}

// Takes the parts in their fixed order, with at most one flag and one length letter: "%08lx" gives
// flag '0', width 8, length 'l' and letter 'x'. The letter stays 0 if the format ends first.
SConversion ReadConversion(const WChar*& format) {
  SConversion conversion;
  if (StrChr(W(u"- 0#+"), *format)) conversion.flag = *format++;
  conversion.width = ReadNumber(format);
  if (*format == '.') conversion.precision = ReadNumber(++format);
  if (StrChr(W(u"hlL"), *format)) conversion.length = *format++;
  if (*format) conversion.letter = *format++;
  return conversion;
}

// Units that no longer fit are dropped. Finish adds a terminator only if there is room: four units
// in a buffer of four are returned as count 4 without a closing zero.
class CUnitWriter {
public:
  CUnitWriter(WChar* buffer, size_t size) : m_pBuffer(buffer), m_nSize(size) {}
  void Put(WChar unit) {
    if (m_nCount < m_nSize) m_pBuffer[m_nCount++] = unit;
  }
  template <class T>
  void PutText(const T* text) {
    // Going through the unsigned type keeps a char above 127 from being sign-extended: byte 0xE9
    // becomes 0x00E9, not 0xFFE9. A null text writes nothing.
    for (; text && *text; ++text) Put(std::make_unsigned_t<T>(*text));
  }
  bool IsFull() const { return m_nCount == m_nSize; }
  size_t Finish() {
    if (!IsFull()) m_pBuffer[m_nCount] = 0;
    return m_nCount;
  }

private:
  WChar* m_pBuffer;
  size_t m_nSize, m_nCount = 0;
};

}  // namespace

size_t VSNPrintF(WChar* buffer, size_t size, const WChar* format, va_list args) {
  CUnitWriter out(buffer, size);
  char digits[80];
  while (*format && !out.IsFull()) {
    WChar c = *format++;
    if (c == '\\') {
      if (!*format) break;
      out.Put(ReadEscape(format));
      continue;
    }
    // "%%" writes one percent sign, and a lone one at the end of the format stands for itself.
    if (c != '%' || *format == '%' || !*format) {
      if (c == '%' && *format) ++format;
      out.Put(c);
      continue;
    }
    SConversion conversion = ReadConversion(format);
    bool pad = conversion.flag == '0', wide = conversion.length == 'l';
    // The size passed to the number formatters: the width plus one, at most the 80 chars of
    // digits, or the usual size when no width was given.
    auto room = [&](int usual) { return conversion.width ? std::min(conversion.width + 1, 80) : usual; };
    switch (conversion.letter) {
      case 'c':
      case 'C':
        // A character passed through the ellipsis is promoted to int and has to be fetched as one.
        out.Put(WChar(va_arg(args, int)));
        break;
      case 's':
        // Lower-case s takes UTF-16 text, upper-case S takes chars.
        out.PutText(va_arg(args, const WChar*));
        break;
      case 'S':
        out.PutText(va_arg(args, const char*));
        break;
      case 'd':
      case 'i': {
        // An 'l' means 64 bits here on every platform. An 'h' needs no case, since shorter
        // integers arrive promoted to int.
        int64_t value = wide ? va_arg(args, int64_t) : va_arg(args, int32_t);
        out.PutText(FormatDecimal(value, digits, room(12), pad));
        break;
      }
      case 'u':
      case 'x':
      case 'X': {
        uint64_t value = wide ? va_arg(args, uint64_t) : va_arg(args, uint32_t);
        out.PutText(conversion.letter == 'u' ? FormatUnsigned(value, digits, room(12), pad)
                                             : FormatHex(value, digits, room(9), pad));
        break;
      }
      case 'p':
        out.PutText(FormatHex(reinterpret_cast<uintptr_t>(va_arg(args, void*)), digits, 17, true));
        break;
      case 'e':
      case 'E':
      case 'f':
      case 'g':
      case 'G':
        out.PutText(FormatReal(digits, sizeof digits, conversion.width, conversion.precision, va_arg(args, double)));
        break;
      // An unknown letter is written out after its percent sign, and one argument is used up for
      // it.
      default:
        (void)va_arg(args, void*);
        out.Put('%');
        if (conversion.letter) out.Put(conversion.letter);
    }
  }
  return out.Finish();
}

size_t SNPrintF(WChar* buffer, size_t size, const WChar* format, ...) {
  va_list args;
  va_start(args, format);
  size_t count = VSNPrintF(buffer, size, format, args);
  va_end(args);
  return count;
}

namespace {

// The length letter must match the caller's variable: 'h' writes 16 bits, 'l' 64 and anything else
// 32. Higher bits are cut off, which keeps negative values right in two's complement.
void StoreInteger(uint64_t value, WChar length, void* target) {
  if (length == 'h')
    *static_cast<uint16_t*>(target) = uint16_t(value);
  else if (length == 'l')
    *static_cast<uint64_t*>(target) = value;
  else
    *static_cast<uint32_t*>(target) = uint32_t(value);
}

// A sign (for decimals) and digits, at most `width` units. False when there is neither.
bool ScanInteger(const WChar*& text, int width, bool hexadecimal, uint64_t& value) {
  // The sign counts towards the width, because the end is fixed before it is read.
  const WChar* end = text + width;
  bool negative = !hexadecimal && *text == '-', any = negative || (!hexadecimal && *text == '+');
  if (any) ++text;
  value = 0;
  for (; text < end; ++text, any = true) {
    // Unsigned wraparound lets one comparison check both ends of a range, and the terminator fails
    // it too. Setting bit 32 folds upper case, so 'F' gives letter 5 and the digit 15.
    unsigned digit = *text - '0', letter = (*text | 32u) - 'a';
    if (digit > 9 && (!hexadecimal || letter > 5)) break;
    value = value * (hexadecimal ? 16 : 10) + (digit <= 9 ? digit : letter + 10);
  }
  if (negative) value = 0 - value;
  return any;
}

// Gathers the digits as one integer and counts the decimal places: "12.5" becomes 125 with
// exponent -1. Exponent notation is not read, so an 'e' ends the number.
bool ScanReal(const WChar*& text, int width, double& value) {
  // Below this limit another digit still fits into 64 bits.
  constexpr int64_t Full = INT64_MAX / 10;  // digits beyond this only move the point
  const WChar* end = text + width;
  bool negative = *text == '-', any = negative || *text == '+', point = false;
  if (any) ++text;
  int64_t digits = 0;
  int exponent = 0;
  for (; text < end; ++text, any = true) {
    if (*text == '.') {
      if (point) return false;
      point = true;
    } else if (*text < '0' || *text > '9') {
      break;
    } else if (digits < Full) {
      digits = digits * 10 + (*text - '0');
      exponent -= point;
    } else {
      // A dropped digit before the point still multiplies the value by ten; one after it changes
      // nothing.
      exponent += !point;
    }
  }
  value = (negative ? -1.0 : 1.0) * double(digits) * std::pow(10.0, exponent);
  return any;
}

// The size includes the terminator. A longer word is cut but still consumed whole: with size 4,
// "abcdef" stores "abc" and the text moves past the "f".
template <class T>
void ScanWord(const WChar*& text, T* buffer, int size) {
  for (; *text > 32; ++text)
    if (size > 1) *buffer++ = T(*text), --size;
  if (size > 0) *buffer = 0;
}

}  // namespace

// Returns how many conversions were stored, stopping at the first mismatch, or -1 for an unknown
// conversion letter. Words take an extra int argument after the buffer, its size; a width in the
// format limits numbers only.
int VSScanF(const WChar* text, const WChar* format, va_list args) {
  int stored = 0;
  while (*format && *text) {
    WChar c = *format++;
    if (c != '%' || *format == '%') {
      if (c == '%') ++format;
      if (c == '\\') c = ReadEscape(format);
      // Text outside conversions must match unit for unit, blanks included.
      if (*text++ != c) return stored;
      continue;
    }
    SConversion conversion = ReadConversion(format);
    int width = conversion.width ? conversion.width : 1000000;
    // Characters are taken as they come, while the other conversions first skip blanks and control
    // units.
    if (conversion.letter != 'c' && conversion.letter != 'C')
      while (*text && *text <= 32) ++text;
    switch (conversion.letter) {
      case 'c':
        *va_arg(args, WChar*) = *text++;
        break;
      case 'C':
        *va_arg(args, char*) = char(*text++);
        break;
      case 's': {
        // Fetched in a statement of its own, because the order in which function arguments are
        // evaluated is not fixed and the buffer must come before the size.
        WChar* buffer = va_arg(args, WChar*);
        ScanWord(text, buffer, va_arg(args, int));
        break;
      }
      case 'S': {
        char* buffer = va_arg(args, char*);
        ScanWord(text, buffer, va_arg(args, int));
        break;
      }
      case 'd':
      case 'i':
      case 'u':
      case 'x':
      case 'X': {
        uint64_t value;
        if (!ScanInteger(text, width, (conversion.letter | 32) == 'x', value)) return stored;
        StoreInteger(value, conversion.length, va_arg(args, void*));
        break;
      }
      case 'e':
      case 'E':
      case 'f':
      case 'g':
      case 'G': {
        double value;
        if (!ScanReal(text, width, value)) return stored;
        // Without an 'l' the target is a float, not a double.
        if (conversion.length == 'l')
          *va_arg(args, double*) = value;
        else
          *va_arg(args, float*) = float(value);
        break;
      }
      default:
        return -1;
    }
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
