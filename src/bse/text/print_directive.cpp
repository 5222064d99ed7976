/*
 * Turns one numeric directive and its argument into text, choosing the formatter by the
 * directive's letter.
 */
#include "bse/text/print_directive.h"

namespace BSE {

constexpr int DecimalField = 11, HexField = 8;  // characters of an integer without a width

const char* FormatNumber(const SDirective& directive, CFormatArguments& arguments, char (&buffer)[NumberRoom]) {
  // The size with the terminator, at most the 80 of the buffer. Without a width "%d" gets 12,
  // enough for the eleven characters of -2147483648.
  auto room = [&directive](int standard) {
    return static_cast<size_t>(directive.width < 0 ? standard : std::min<int>(directive.width, NumberRoom - 1)) + 1;
  };
  bool isLong = directive.length == 'l';
  switch (directive.letter) {
    case 'd':
    case 'i': {
      // A short arrives as int, so 'h' needs no case of its own.
      int64_t value = isLong ? va_arg(arguments.list, long) : va_arg(arguments.list, int);
      return FormatDecimal(value, buffer, room(DecimalField), directive.zeroFill);
    }
    case 'u': {
      uint64_t value = isLong ? va_arg(arguments.list, unsigned long) : va_arg(arguments.list, unsigned);
      return FormatUnsigned(value, buffer, room(DecimalField), directive.zeroFill);
    }
    case 'x':
    case 'X': {
      uint64_t value = isLong ? va_arg(arguments.list, unsigned long) : va_arg(arguments.list, unsigned);
      return FormatHex(value, buffer, room(HexField), directive.zeroFill);
    }
    case 'p':
      // Two digits for each byte of the pointer, and the terminator; a width doesn't count.
      return FormatHex(reinterpret_cast<uintptr_t>(va_arg(arguments.list, void*)), buffer, 2 * sizeof(void*) + 1, true);
    case 'e':
    case 'E':
    case 'f':
    case 'g':
    case 'G':
      return FormatReal(buffer, NumberRoom, std::max(directive.width, 0), directive.precision,
                        va_arg(arguments.list, double));
    default:
      return nullptr;
  }
}

}  // namespace BSE
