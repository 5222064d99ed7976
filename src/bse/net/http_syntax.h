// What readers and writers of HTTP messages share.
#pragma once

#include <algorithm>
#include <charconv>
#include <cstdint>
#include <optional>
#include <string_view>

namespace BSE {

// A size that a peer has sent. Nothing when there is no number, or one that no file can have.
inline std::optional<int64_t> ReadHttpSize(std::string_view text, int base) {
  text.remove_prefix(std::min(text.find_first_not_of(" \t"), text.size()));
  int64_t size;
  auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), size, base);
  if (error != std::errc() || size < 0) return std::nullopt;
  return size;
}

// A text with control characters must not go into the head of a message: a line break would begin a header of its own.
inline bool HasControlCharacters(std::string_view text) {
  return std::any_of(text.begin(), text.end(), [](unsigned char c) { return (c < ' ' && c != '\t') || c == 0x7F; });
}

}  // namespace BSE
