#include "linearizer/core/trace.h"

#include <algorithm>
#include <string>

#include "bse/text/digits.h"
#include "bse/version.h"
#include "linearizer/core/text_forms.h"

namespace {

// Takes the parts of a format from its front.
class PDFormatReader {
public:
  explicit PDFormatReader(std::string_view format) : m_rest(format) {}

  bool AtEnd() const { return m_rest.empty(); }
  char Take() {
    if (AtEnd()) return 0;
    const char c = m_rest[0];
    m_rest.remove_prefix(1);
    return c;
  }
  char TakeOneOf(std::string_view characters) {
    return !AtEnd() && characters.find(m_rest[0]) != characters.npos ? Take() : 0;
  }
  int TakeNumber(int base) {  // -1 without a digit
    constexpr int Largest = 1 << 20;
    int value = -1;
    while (char digit = TakeOneOf("0123456789")) value = std::clamp(value, 0, Largest) * base + digit - '0';
    return value;
  }

  char TakeEscape() {
    if (const int value = TakeNumber(8); value >= 0) return static_cast<char>(value);
    const char c = Take();
    return c == 'f' ? '\f' : c == 'n' ? '\n' : c == 'r' ? '\r' : c == 't' ? '\t' : c;
  }

  std::string TakeConversion(const PDFormatArgument& argument) {
    const bool zeroPad = TakeOneOf("- 0#+") == '0';
    const int width = TakeNumber(10);
    if (TakeOneOf(".")) TakeNumber(10);
    TakeOneOf("hlL");
    char buffer[80];
    auto size = [&](int usual) { return width > 0 ? std::min<int>(width + 1, sizeof buffer) : usual; };
    if (TakeOneOf("cC")) return {static_cast<char>(argument.integer)};
    if (TakeOneOf("sS")) return std::string(argument.text);
    if (TakeOneOf("di")) return PDIntegerText(argument.integer, buffer, size(12), zeroPad);
    if (TakeOneOf("xX")) return PDHexText(argument.integer, buffer, size(9), zeroPad);
    if (TakeOneOf("eEfgG")) return PDRealText(buffer, sizeof buffer, static_cast<float>(argument.real));
    return {'%', Take()};
  }

private:
  std::string_view m_rest;
};

}  // namespace

void PDFormat(std::span<char> output, std::string_view format, PDFormatArguments arguments) {
  std::string text;
  auto argument = arguments.begin();
  for (PDFormatReader reader(format); !reader.AtEnd();) {
    const char c = reader.Take();
    if (c == '\\')
      text += reader.TakeEscape();
    else if (c != '%' || reader.TakeOneOf("%"))
      text += c;
    else
      text += reader.TakeConversion(argument != arguments.end() ? *argument++ : PDFormatArgument(0));
  }
  if (!output.empty()) output[text.copy(output.data(), output.size() - 1)] = 0;
}

void PDTrace::Open(const char* path) {
  if (s_stream && s_stream != stderr) fclose(s_stream);
  s_stream = !path ? nullptr : std::string_view(path) == "-" ? stderr : fopen(path, "we");
}

void PDTrace::Print(FILE* stream, size_t longest, std::string_view format, PDFormatArguments arguments) {
  char text[LongestText + 1];
  PDFormat({text, longest + 1}, format, arguments);
  fputs(text, stream);
}

const char* PDGetVersion(const char* text) {
  if (!text) return VORLUX_VERSION_TEXT;
  static thread_local char version[200];
  PDFormat(version, VORLUX_VERSION_TEXT ", %s", {text});
  return version;
}
