// The diagnostics of the older object library, and its own small printf. Nothing is written unless the embedding
// program opens the trace.
#pragma once

#include <concepts>
#include <cstdint>
#include <cstdio>
#include <initializer_list>
#include <span>
#include <string_view>

struct PDFormatArgument {
  PDFormatArgument(std::integral auto value) : integer(static_cast<int64_t>(value)), real(static_cast<double>(value)) {}
  PDFormatArgument(std::floating_point auto value) : real(value) {}
  PDFormatArgument(const char* value) : text(value ? value : "") {}
  PDFormatArgument(const std::convertible_to<std::string_view> auto& value) : text(value) {}

  int64_t integer = 0;
  double real = 0;
  std::string_view text;
};
using PDFormatArguments = std::initializer_list<PDFormatArgument>;

// Knows %c, %s, %d, %x, %f and their kin, and backslash escapes. A width cuts integers, and pads them with the flag
// "0"; reals have at most three decimals. The output is cut to fit and terminated.
void PDFormat(std::span<char> output, std::string_view format, PDFormatArguments arguments);

class PDTrace {
public:
  // "-" is standard error, null closes the trace. Not while another thread may be tracing.
  static void Open(const char* path);

  static void Printf(std::string_view format, const auto&... arguments) {
    if (s_stream) Print(s_stream, LongestTrace, format, {arguments...});
  }
  static void FilePrintf(FILE* stream, std::string_view format, const auto&... arguments) {
    Print(stream, LongestText, format, {arguments...});
  }
  static void StdoutPrintf(std::string_view format, const auto&... arguments) {
    FilePrintf(stdout, format, arguments...);
  }

private:
  static constexpr size_t LongestTrace = 439, LongestText = 455;

  static void Print(FILE* stream, size_t longest, std::string_view format, PDFormatArguments arguments);

  static constinit inline FILE* s_stream = nullptr;
};

// The library's version, and the text after a comma. Valid until the thread's next call.
const char* PDGetVersion(const char* text);
