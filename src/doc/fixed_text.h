// Numbers in names and descriptions: three decimals, whatever the host's locale.
#pragma once

#include <charconv>
#include <string>

namespace DOC {

// At least five characters, filled up with spaces in front.
inline void AppendFixed(std::string& text, double value) {
  char buffer[340];
  auto [end, error] = std::to_chars(buffer, buffer + sizeof buffer, value, std::chars_format::fixed, 3);
  size_t length = error == std::errc() ? end - buffer : 0;
  if (length < 5) text.append(5 - length, ' ');
  text.append(buffer, length);
}

}  // namespace DOC
