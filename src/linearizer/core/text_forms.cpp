// The text forms of numbers, and of the strings and names that values hold.
#include "linearizer/core/text_forms.h"

#include <cmath>

#include "bse/text/cstring.h"
#include "bse/text/digits.h"
#include "linearizer/core/trace.h"
#include "linearizer/core/value.h"

namespace {

class PDBackwardText {
public:
  PDBackwardText(char* buffer, int size) : m_begin(buffer), m_text(buffer + size - 1) { *m_text = 0; }

  void Put(char c) {
    if (m_text > m_begin) *--m_text = c;
  }
  void PutDigits(uint64_t value, int least = 1) {
    for (; value || least > 0; value /= 10, --least) Put(static_cast<char>('0' + value % 10));
  }
  const char* Get() const { return m_text; }

private:
  char *m_begin, *m_text;
};

constexpr std::string_view EscapedControls = "\r\n\t\b\f", EscapeLetters = "rntbf";

bool IsOctalDigit(char c) { return c >= '0' && c <= '7'; }

PDString DecodeHexString(std::string_view text) {
  PDString bytes;
  bool isHigh = true;
  for (char c : text.substr(0, text.find('>'))) {
    const int digit = BSE::GetHexDigit(c);
    if (digit < 0) continue;
    if (isHigh)
      bytes += static_cast<char>(digit << 4);
    else
      bytes.back() |= static_cast<char>(digit);
    isHigh = !isHigh;
  }
  return bytes;
}

// `text` begins behind a backslash. Returns how much of it belongs to the escape.
size_t DecodeEscape(std::string_view text, PDString& bytes) {
  if (text.empty()) return 0;
  if (text.starts_with("\r\n")) return 2;
  if (text[0] == '\r' || text[0] == '\n') return 1;
  size_t digits = 0;
  int value = 0;
  for (; digits < 3 && digits < text.size() && IsOctalDigit(text[digits]); ++digits)
    value = value * 8 + text[digits] - '0';
  const size_t letter = EscapeLetters.find(text[0]);
  bytes += digits ? static_cast<char>(value) : letter != text.npos ? EscapedControls[letter] : text[0];
  return digits ? digits : 1;
}

PDString DecodeLiteralString(std::string_view text) {
  PDString bytes;
  int64_t depth = 0;
  for (size_t i = 1; i < text.size(); ++i) {
    if (text[i] == '\\') {
      i += DecodeEscape(text.substr(i + 1), bytes);
      continue;
    }
    if (text[i] == '(') ++depth;
    if (text[i] == ')' && --depth < 0) break;
    bytes += text[i];
  }
  return bytes;
}

// UTF-16 without a unit above 255 becomes its low bytes.
PDString Narrowed(const PDString& wide) {
  PDString narrow;
  for (size_t i = PDString::ByteOrderMark.size(); i + 1 < wide.size(); i += 2) {
    if (wide[i]) return wide;
    narrow += wide[i + 1];
  }
  return narrow;
}

}  // namespace

const char* PDIntegerText(int64_t value, char* buffer, int size, bool zeroPad) {
  return BSE::FormatDecimal(value, buffer, size, zeroPad);
}

const char* PDHexText(uint64_t value, char* buffer, int size, bool zeroPad) {
  return BSE::FormatHex(value, buffer, size, zeroPad);
}

const char* PDRealText(char* buffer, int size, double value) {
  constexpr double Largest = 1e15;
  const double magnitude = std::isnan(value) ? 0 : std::fmin(std::fabs(value), Largest);
  const auto thousandths = static_cast<uint64_t>((magnitude + 0.0005) * 1000);
  PDBackwardText text(buffer, size);
  if (uint64_t fraction = thousandths % 1000) {
    int decimals = 3;
    for (; fraction % 10 == 0; fraction /= 10) --decimals;
    text.PutDigits(fraction, decimals);
    text.Put('.');
  }
  text.PutDigits(thousandths / 1000);
  if (value < 0) text.Put('-');
  return text.Get();
}

int64_t PDValue::ParseInteger(std::string_view text) {
  bool isNegative = false;
  int64_t value = 0;
  for (char c : text) {
    if (c == '-')
      isNegative = true;
    else if (BSE::IsDigit(c))
      value = value > (INT64_MAX - (c - '0')) / 10 ? INT64_MAX : value * 10 + (c - '0');
    else if ((c != ' ' && c != '+') || value)
      break;
  }
  return isNegative ? -value : value;
}

double PDValue::ParseReal(std::string_view text) {
  bool isNegative = false, inFraction = false;
  double value = 0, weight = 1;
  for (char c : text) {
    if (c == '-')
      isNegative = true;
    else if (c == '.')
      inFraction = true;
    else if (BSE::IsDigit(c))
      value = inFraction ? value + (c - '0') * (weight /= 10) : value * 10 + (c - '0');
    else if (c != ' ' && c != '+')
      break;
  }
  return isNegative ? -value : value;
}

PDString PDValue::EncodeString(std::string_view bytes, PDStringForm form) {
  if (form == PDStringForm::Hexadecimal)
    return "<" + BSE::ToHex({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()}, BSE::SmallHexDigits) +
           ">";
  PDString text = "(";
  for (size_t i = 0; i < bytes.size(); ++i) {
    const char c = bytes[i], next = i + 1 < bytes.size() ? bytes[i + 1] : 0;
    const bool staysEscape = form == PDStringForm::KeepOctal && next >= '0' && next <= '3';
    if (c == 0)
      text += "\\000";
    else if (const size_t control = EscapedControls.find(c); control != text.npos)
      text += {'\\', EscapeLetters[control]};
    else if (c == '(' || c == ')' || (c == '\\' && !staysEscape))
      text += {'\\', c};
    else
      text += c;
  }
  text += ')';
  return text;
}

PDString PDValue::DecodeString(std::string_view text, bool keepWide) {
  if (text.starts_with('/')) return DecodeName(text);
  if (!text.starts_with('(') && !text.starts_with('<')) {
    PDTrace::Printf("Encoded PDF string must start with '('\n");
    PDTrace::Printf("\"%s\"\n", text);
    return {};
  }
  PDString bytes = text[0] == '<' ? DecodeHexString(text) : DecodeLiteralString(text);
  return keepWide || !bytes.IsWide() ? bytes : Narrowed(bytes);
}

PDString PDValue::EncodeName(std::string_view name) {
  PDString text = "/";
  for (unsigned char c : name) {
    if (c < '!' || c > '~' || std::string_view("#/()%[]<>{}").find(c) != text.npos)
      text += "#" + BSE::ToHex({&c, 1});
    else
      text += static_cast<char>(c);
  }
  return text;
}

PDString PDValue::DecodeName(std::string_view text) {
  if (!text.starts_with('/')) return text;
  PDString name;
  for (size_t i = 1; i < text.size(); ++i) {
    const bool isEscape = text[i] == '#' && i + 2 < text.size() && BSE::GetHexDigit(text[i + 1]) >= 0 &&
                          BSE::GetHexDigit(text[i + 2]) >= 0;
    name += isEscape ? DecodeHexString(text.substr(i + 1, 2))[0] : text[i];
    if (isEscape) i += 2;
  }
  return name;
}
