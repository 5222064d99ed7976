// What the printf-like writers of the library have in common: reading a directive and formatting its number.
//
// They all write reals in plain decimal form and cut integers to the width, and differ in how they take texts.
#pragma once

#include "bse/text/cstring.h"

#include <algorithm>
#include <cstdarg>
#include <cstddef>
#include <cstdint>

namespace BSE {

// The arguments of a call, passed on by reference so that every helper takes from the same list.
struct CFormatArguments {
  explicit CFormatArguments(va_list from) { va_copy(list, from); }
  ~CFormatArguments() { va_end(list); }
  CFormatArguments(const CFormatArguments&) = delete;
  CFormatArguments& operator=(const CFormatArguments&) = delete;

  va_list list;
};

struct SDirective {
  bool IsCharacter() const { return letter == 'c' || letter == 'C'; }
  bool IsText() const { return letter == 's' || letter == 'S'; }

  bool zeroFill = false;
  int width = -1;      // -1: none
  int precision = -1;  // -1: none
  char length = 0;     // 'h', 'l', 'L' or 0
  int letter = 0;      // 0: the format ended before it
};

inline constexpr size_t NumberRoom = 80;

// Reads a directive, from its '%' to past its letter.
template <class T>
SDirective ReadDirective(const T*& format) {
  auto readNumber = [&format] {
    int number = 0;
    for (; *format >= '0' && *format <= '9'; ++format) number = std::min(number * 10 + (*format - '0'), 100000);
    return number;
  };
  SDirective directive;
  ++format;
  for (; *format == '-' || *format == ' ' || *format == '+' || *format == '#' || *format == '0'; ++format)
    directive.zeroFill |= *format == '0';
  if (*format >= '0' && *format <= '9') directive.width = readNumber();
  if (*format == '.') {
    ++format;
    directive.precision = readNumber();
  }
  for (; *format == 'h' || *format == 'l' || *format == 'L'; ++format) directive.length = static_cast<char>(*format);
  if (*format) directive.letter = *format++;
  return directive;
}

// Reads an escape, from its backslash to past its end, and returns the character that it means; 0 at the format's end.
template <class T>
unsigned ReadEscape(const T*& format) {
  ++format;
  if (*format >= '0' && *format <= '9') {
    unsigned value = 0;
    for (; *format >= '0' && *format <= '9'; ++format) value = value * 8 + (*format - '0');
    return value;
  }
  if (!*format) return 0;
  switch (unsigned c = *format++) {
    case 'b':
      return '\b';
    case 'f':
      return '\f';
    case 'n':
      return '\n';
    case 'r':
      return '\r';
    case 't':
      return '\t';
    default:
      return c;
  }
}

// Formats the argument of a numeric directive; null when the letter isn't one (no argument is taken then).
const char* FormatNumber(const SDirective& directive, CFormatArguments& arguments, char (&buffer)[NumberRoom]);

// Writes a format with its arguments. put(T) takes the characters of the format and of numbers; putText(directive,
// arguments) takes the argument of "%c", "%C", "%s" or "%S", which each writer understands in its own way. Letters that
// mean nothing take an argument and appear as they stand.
enum class EBackslash { Plain, Escapes };
template <class T, class Put, class PutText, class Number = decltype(&FormatNumber)>
void WriteFormatted(const T* format, va_list list, EBackslash backslash, Put put, PutText putText,
                    Number formatNumber = FormatNumber) {
  CFormatArguments arguments(list);
  while (*format) {
    if (*format == '\\' && backslash == EBackslash::Escapes) {
      if (!format[1]) return;
      put(static_cast<T>(ReadEscape(format)));
      continue;
    }
    if (*format != '%') {
      put(*format++);
      continue;
    }
    const SDirective directive = ReadDirective(format);
    char number[NumberRoom];
    if (directive.IsCharacter() || directive.IsText()) {
      putText(directive, arguments);
    } else if (const char* text = formatNumber(directive, arguments, number)) {
      while (*text) put(static_cast<T>(*text++));
    } else {
      put(T('%'));
      if (directive.letter == '%' || directive.letter == 0) continue;
      (void)va_arg(arguments.list, void*);
      put(static_cast<T>(directive.letter));
    }
  }
}

}  // namespace BSE
