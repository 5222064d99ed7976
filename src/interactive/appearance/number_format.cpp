/*
 * Shows a number the way a call of AFNumber_Format asks for, without running the script.
 * CFormatCallReader turns the text of the call into an SNumberFormat, ReadAmount reads the field's
 * value with the separators of that format, and AppendDigits writes the rounded amount.
 * ApplyNumberFormat joins these steps and adds the sign and the currency. A call that can't be
 * read, an empty value or an amount out of range gives NotANumberFormat.
 */
#include "interactive/appearance/number_format.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <optional>

#include "bse/text/digits.h"

namespace PDF {

namespace {

// The styles go from 0 to 3 and each holds two choices. Separators 0 to 3 show 1,234.50, 1234.50,
// 1.234,50 and 1234,50. Negatives 0 to 3 show a minus, red, parentheses, and red with parentheses.
struct SNumberFormat {
  bool HasDecimalComma() const { return separators >= 2; }
  bool HasThousands() const { return separators % 2 == 0; }
  bool HasParentheses() const { return negatives >= 2; }
  bool IsColored() const { return negatives % 2 == 1; }

  size_t decimals = 0;
  int separators = 0, negatives = 0;
  std::u16string currency;
  bool isCurrencyFirst = false;
};

// Reads AFNumber_Format(decimals, separators, negatives, unused, "currency", currencyFirst.
class CFormatCallReader {
public:
  explicit CFormatCallReader(std::u16string_view text) : m_text(text) {}

  std::optional<SNumberFormat> Read() {
    constexpr std::u16string_view Name = u"AFNumber_Format";
    if (!m_text.starts_with(Name)) return std::nullopt;
    m_text.remove_prefix(Name.size());
    SNumberFormat format;
    int currencyStyle;
    if (!(Take('(') && ReadDecimals(format.decimals) && Take(',') && ReadStyle(format.separators) &&
          ReadStyle(format.negatives) && ReadStyle(currencyStyle) && Take('"') && ReadCurrency(format.currency) &&
          Take(',')))
      return std::nullopt;
    // One letter decides, so "true" and "t" are the same, and whatever follows it is not looked
    // at.
    format.isCurrencyFirst = Take('t');
    return format.isCurrencyFirst || Take('f') ? std::optional(format) : std::nullopt;
  }

private:
  // When only spaces are left the search gives npos, which the minimum turns into the whole
  // length.
  void SkipSpaces() { m_text.remove_prefix(std::min(m_text.find_first_not_of(' '), m_text.size())); }

  // Takes away the token only when it is there, so a caller can try one token after another.
  bool Take(char16_t token) {
    SkipSpaces();
    if (!m_text.starts_with(token)) return false;
    m_text.remove_prefix(1);
    return true;
  }

  bool ReadDecimals(size_t& decimals) {
    constexpr size_t MostDecimals = 15;
    // The limit is checked after each digit, so a long number is refused before it can overflow:
    // 999999999 fails at its second digit. No digits at all mean 0 decimals.
    for (SkipSpaces(); !m_text.empty() && BSE::IsDigit(m_text[0]); m_text.remove_prefix(1))
      if ((decimals = decimals * 10 + (m_text[0] - '0')) > MostDecimals) return false;
    return true;
  }

  // The comma belongs to the style, so "12" fails after its 1.
  bool ReadStyle(int& style) {
    for (style = 0; style <= 3; ++style)
      if (Take('0' + style)) return Take(',');
    return false;
  }

  bool ReadCurrency(std::u16string& currency) {
    const size_t end = m_text.find('"');
    if (end == m_text.npos) return false;
    std::u16string_view text = m_text.substr(0, end);
    m_text.remove_prefix(end + 1);
    while (!text.empty()) {
      char16_t unit = text[0];
      text.remove_prefix(1);
      if (unit == '\\' && !ReadEscape(text, unit)) return false;
      currency += unit;
    }
    return true;
  }

  // "u" and four hexadecimal digits, or three octal ones.
  static bool ReadEscape(std::u16string_view& text, char16_t& unit) {
    // With fewer than four characters after it, the "u" is left in place and then fails as an
    // octal digit.
    const bool isHexadecimal = text.size() >= 5 && text[0] == 'u';
    if (isHexadecimal) text.remove_prefix(1);
    const size_t count = isHexadecimal ? 4 : 3;
    if (text.size() < count) return false;
    char digits[4];
    // Clamping keeps a wide character from turning into a digit when it is narrowed: U+0130 would
    // become "0", but 0x7F is no digit in any base.
    for (size_t i = 0; i < count; ++i) digits[i] = static_cast<char>(std::min<char16_t>(text[i], 0x7F));
    text.remove_prefix(count);
    unsigned value = 0;
    if (std::from_chars(digits, digits + count, value, isHexadecimal ? 16 : 8).ptr != digits + count) return false;
    unit = static_cast<char16_t>(value);
    return true;
  }

  std::u16string_view m_text;
};

// Calculated fields are stored with a decimal point, whatever they are shown with.
bool HasDecimalPoint(std::u16string_view value) {
  // A lone point may also group thousands. One to three digits before it and exactly three after
  // it are read that way, so "1.234" is 1234 under a decimal comma, while "1234.5" keeps its
  // fraction.
  const size_t point = value.find('.');
  if (point == value.npos || point != value.rfind('.') || value.find(',') != value.npos) return false;
  const auto before = std::ranges::count_if(value.substr(0, point), BSE::IsDigit);
  const auto after = std::ranges::count_if(value.substr(point), BSE::IsDigit);
  return !(before >= 1 && before <= 3 && after == 3);
}

// Whatever is neither a digit nor the decimal separator is passed over.
double ReadAmount(std::u16string_view value, const SNumberFormat& format) {
  const char16_t separator = format.HasDecimalComma() && !HasDecimalPoint(value) ? ',' : '.';
  // Only a minus at the very start counts: "-12-34" is read as -1234.
  std::string number = value.starts_with('-') ? "-" : "";
  for (char16_t c : value)
    if (BSE::IsDigit(c) || c == separator) number += c == separator ? '.' : static_cast<char>(c);
  double amount = 0;
  const std::errc error = std::from_chars(number.data(), number.data() + number.size(), amount).ec;
  // A failed conversion leaves the amount at 0, which is right for a value without digits such as
  // "-". A number too large for a double must not pass as 0, so it becomes NAN, which the caller
  // refuses.
  return error == std::errc::result_out_of_range ? NAN : amount;
}

// `scaled` is a whole number whose last digits are the decimals.
void AppendDigits(std::u16string& output, double scaled, const SNumberFormat& format) {
  // The largest double has 309 digits before the point, so this is enough.
  char buffer[320];
  std::string digits(buffer, std::to_chars(buffer, std::end(buffer), scaled, std::chars_format::fixed, 0).ptr);
  // Makes sure that a digit stands before the separator: 5 with two decimals becomes "005" and is
  // shown as 0.05.
  if (digits.size() <= format.decimals) digits.insert(0, format.decimals + 1 - digits.size(), '0');
  size_t following = digits.size();
  for (char digit : digits) {
    output += digit;
    // `following` counts the digits still to come. For 123450 with two decimals, it is 5 after the
    // 1, which gives a thousands separator, and 2 after the 4, which gives the decimal one:
    // 1,234.50.
    if (--following == format.decimals && following > 0) output += format.HasDecimalComma() ? ',' : '.';
    if (following > format.decimals && (following - format.decimals) % 3 == 0 && format.HasThousands())
      output += format.HasDecimalComma() ? '.' : ',';
  }
}

}  // namespace

ENumberFormat ApplyNumberFormat(std::u16string& output, std::u16string_view value, std::u16string_view script) {
  const std::optional<SNumberFormat> format = CFormatCallReader(script).Read();
  if (!format || value.empty()) return NotANumberFormat;
  const double scaled = std::floor(ReadAmount(value, *format) * std::pow(10.0, format->decimals) + 0.5);
  if (!std::isfinite(scaled)) return NotANumberFormat;

  // Decided after rounding, so that -0.004 with two decimals shows as 0.00 without a sign.
  const bool isNegative = scaled < 0;
  // In the style that is red without parentheses, the colour alone marks a negative number.
  output = !isNegative ? u"" : format->HasParentheses() ? u"(" : format->IsColored() ? u"" : u"-";
  if (format->isCurrencyFirst) output += format->currency;
  AppendDigits(output, std::fabs(scaled), *format);
  if (!format->isCurrencyFirst) output += format->currency;
  if (isNegative && format->HasParentheses()) output += ')';
  return !format->IsColored() ? NumberInOwnColor : isNegative ? NumberInRed : NumberInBlack;
}

}  // namespace PDF
