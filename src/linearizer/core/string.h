// The one string type of the older object library: counted bytes, which may hold zeros. Text that begins with FE FF is
// UTF-16 with the high byte first.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class PDString : public std::string {
public:
  static constexpr std::string_view ByteOrderMark = "\xFE\xFF";

  PDString() = default;
  PDString(const char* text) : std::string(text ? text : "") {}
  PDString(const char* bytes, int64_t count) : std::string(bytes ? bytes : "", bytes && count > 0 ? count : 0) {}
  PDString(std::string bytes) : std::string(std::move(bytes)) {}
  PDString(std::string_view bytes) : std::string(bytes) {}
  PDString(const PDString& first, const PDString& second) : std::string(first + second) {}
  explicit PDString(const char16_t* units);  // up to a zero unit; they get a byte order mark

  static const PDString& EmptyString();
  static PDString FromInteger(int64_t value);
  static PDString FromReal(float value);  // at most three decimals

  int64_t GetLength() const { return static_cast<int64_t>(size()); }
  bool IsWide() const { return starts_with(ByteOrderMark); }

  void Clear() { clear(); }
  PDString& Append(char c);
  PDString& Append(const PDString& bytes);
  // Behind a byte order mark the text ends at a zero unit, not a zero byte: never pass the c_str() of a wide string.
  PDString& Append(const char* text);
  // Sets the length and hands out the bytes to be filled. Null, and an empty string, without memory.
  char* GetBuffer(int64_t length);
  void MakeUpper();

  PDString Mid(int64_t start, int64_t count = INT64_MAX) const;  // what of the range lies inside
  // -1 when it is not there. The forms for C texts look no further than the first zero byte.
  int64_t Find(char c) const { return static_cast<int64_t>(find(c)); }
  int64_t Find(const char* text) const { return static_cast<int64_t>(std::string_view(c_str()).find(text)); }
  int Compare(const char* text) const { return std::string_view(c_str()).compare(text); }
  int Compare(const PDString& other) const;  // -1, 0 or 1
};
