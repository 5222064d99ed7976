// Texts with numbers in them, and numbers from texts.
#include <algorithm>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "bse/text/print_directive.h"
#include "font/encoding/simple_encoding.h"
#include "pdf/write/generator.h"

namespace PDF {

namespace {

// Lengths such as "l" mean nothing here, and there are neither unsigned decimals nor pointers.
const char* FormatPdfNumber(BSE::SDirective directive, BSE::CFormatArguments& arguments,
                            char (&buffer)[BSE::NumberRoom]) {
  // With the length cleared, an integer is fetched as a plain int whatever the format says, so a
  // 64-bit argument must not be passed here.
  directive.length = 0;
  // Null leaves the directive in the text as it was written: "%u" with the argument 1 comes out as
  // "%u", and the next directive still gets its own argument.
  return directive.letter == 'u' || directive.letter == 'p' ? nullptr : BSE::FormatNumber(directive, arguments, buffer);
}

// The directive is a copy, so dropping width and precision affects this one number only: "%.2f"
// with 3.14159 gives "3.14159".
const char* FormatWithWholeReals(BSE::SDirective directive, BSE::CFormatArguments& arguments,
                                 char (&buffer)[BSE::NumberRoom]) {
  if (std::string_view("eEfgG").find(static_cast<char>(directive.letter)) != std::string_view::npos)
    directive.width = directive.precision = -1;
  return FormatPdfNumber(directive, arguments, buffer);
}

// Each unit gives exactly one byte. One that the encoding lacks becomes a bullet, so text keeps
// its length in units.
char ToWinAnsiCode(BSE::WChar unit) {
  constexpr uint32_t Bullet = 0x95;
  const uint32_t code = CEncoding::FindCode(GetWinAnsiEncoding(), unit);
  return static_cast<char>(code == NoCode ? Bullet : code);
}

// Sprintf, Format and Printf all run through here and differ only in where `put` sends the bytes.
// Characters and strings go to putText, the other directives to FormatPdfNumber.
template <class Put>
void FormatNarrow(const char* format, va_list list, Put put) {
  auto putText = [&](const BSE::SDirective& directive, BSE::CFormatArguments& arguments) {
    // A variadic call promotes char to int, so it has to be fetched as one.
    if (directive.IsCharacter()) return put(static_cast<char>(va_arg(arguments.list, int)));
    const void* text = va_arg(arguments.list, const void*);
    // A null text fails this test for "%S" too and falls to the other branch, which writes
    // "(null)".
    if (text && directive.letter == 'S')
      for (auto* unit = static_cast<const BSE::WChar*>(text); *unit; ++unit) put(ToWinAnsiCode(*unit));
    else
      for (auto* byte = text ? static_cast<const char*>(text) : "(null)"; *byte; ++byte) put(*byte);
  };
  BSE::WriteFormatted(format, list, BSE::EBackslash::Escapes, put, putText, FormatPdfNumber);
}

template <class Put>
void FormatWide(const BSE::WChar* format, va_list list, Put put) {
  auto putText = [&](const BSE::SDirective& directive, BSE::CFormatArguments& arguments) {
    // A character is cut to a byte and taken as the unit itself, without the encoding: 0x80 stays
    // U+0080 here, while "%S" turns it into the euro sign.
    if (directive.IsCharacter()) return put(static_cast<unsigned char>(va_arg(arguments.list, int)));
    const void* text = va_arg(arguments.list, const void*);
    // A null text ends either loop at once and writes nothing, unlike in FormatNarrow.
    if (directive.letter == 's')
      for (auto* unit = static_cast<const BSE::WChar*>(text); unit && *unit; ++unit) put(*unit);
    else
      for (auto* byte = static_cast<const unsigned char*>(text); byte && *byte; ++byte)
        put(GetWinAnsiEncoding().GetUnicode(*byte));
  };
  BSE::WriteFormatted(format, list, BSE::EBackslash::Escapes, put, putText, FormatWithWholeReals);
}

// Fills a buffer as far as it goes.
template <class T>
class CBoundedText {
public:
  explicit CBoundedText(std::span<T> buffer) : m_buffer(buffer) {}

  // The length goes on counting when the buffer is full, which is how Terminate knows that
  // something was lost.
  void Put(T unit) {
    if (m_length < m_buffer.size()) m_buffer[m_length] = unit;
    ++m_length;
  }
  // Five digits "12345" in a buffer of four: "1234" is stored, the zero replaces the "4", and the
  // answer is -1. A text exactly as long as the buffer is cut too. An empty buffer is left alone
  // and gives -1.
  int Terminate() {
    if (!m_buffer.empty()) m_buffer[std::min(m_length, m_buffer.size() - 1)] = 0;
    return m_length < m_buffer.size() ? 0 : -1;
  }

private:
  std::span<T> m_buffer;
  size_t m_length = 0;
};

// Hands the digits and points at the start of a text to take(byte) while it answers true. True for a negative number.
template <class Take>
bool ReadLooseNumber(const char* text, const char* reader, Take take) {
  // Null is only traced; the loop below then does not run, and the number is 0.
  if (!text) BSE::Trace("E", "PDF Generator", "%s: Invalid string", reader);
  bool isNegative = false;
  // Minus signs and blanks are passed over before `take` sees them, so "12 3-4a5" hands over 1, 2,
  // 3 and 4, stops at the "a" and counts as negative.
  for (; text && (*text == '-' || *text == ' ' || take(*text)); ++text) isNegative |= *text == '-';
  return isNegative;
}

}  // namespace

int CGenerator::Sprintf(std::span<char> buffer, const char* format, ...) {
  CBoundedText text(buffer);
  va_list arguments;
  va_start(arguments, format);
  FormatNarrow(format, arguments, [&](char byte) { text.Put(byte); });
  va_end(arguments);
  return text.Terminate();
}

std::string CGenerator::Format(const char* format, ...) {
  std::string text;
  va_list arguments;
  va_start(arguments, format);
  FormatNarrow(format, arguments, [&](char byte) { text += byte; });
  va_end(arguments);
  return text;
}

void CGenerator::Printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  FormatNarrow(format, arguments, [this](char byte) { WriteByte(byte); });
  va_end(arguments);
}

int CGenerator::SprintfW(std::span<BSE::WChar> buffer, const BSE::WChar* format, ...) {
  CBoundedText text(buffer);
  va_list arguments;
  va_start(arguments, format);
  FormatWide(format, arguments, [&](BSE::WChar unit) { text.Put(unit); });
  va_end(arguments);
  return text.Terminate();
}

char* CGenerator::FormatDecimal(int64_t value, char* buffer, int size, bool zeroFill) {
  return BSE::FormatDecimal(value, buffer, size, zeroFill);
}

char* CGenerator::FormatHex(uint64_t value, char* buffer, int size, bool zeroFill) {
  return BSE::FormatHex(value, buffer, size, zeroFill);
}

int64_t CGenerator::atol(const char* text) {
  // Unsigned, so that too many digits wrap around instead of overflowing, and the smallest 64-bit
  // number survives the negation.
  uint64_t value = 0;
  const bool isNegative = ReadLooseNumber(text, "atol", [&](char byte) {
    if (BSE::IsDigit(byte)) value = value * 10 + (byte - '0');
    // A point is refused and ends the number: "12.7" gives 12.
    return BSE::IsDigit(byte);
  });
  return static_cast<int64_t>(isNegative ? -value : value);
}

double CGenerator::atof(const char* text) {
  // The scale is the place of the latest digit behind the point. A second point changes nothing:
  // "-1.2.3" adds 1, 2 * 0.1 and 3 * 0.01 and gives -1.23.
  double value = 0, scale = 1;
  bool isFraction = false;
  const bool isNegative = ReadLooseNumber(text, "atof", [&](char byte) {
    if (byte == '.') return isFraction = true;
    if (!BSE::IsDigit(byte)) return false;
    value = isFraction ? value + (byte - '0') * (scale /= 10) : value * 10 + (byte - '0');
    return true;
  });
  return isNegative ? -value : value;
}

}  // namespace PDF
