// Between the texts of the abstract interfaces and those of PDF objects.
#pragma once

#include <algorithm>
#include <string>
#include <string_view>

#include "pdf/object/make.h"

namespace PDFDOC {

inline constexpr char16_t FirstByteUnit = 0xDC00;

// Null is the empty text.
inline std::u16string ToText(const BSE::WChar* text) { return text ? text : u""; }
inline std::u16string ToText(const char* utf8) { return ToText(BSE::Utf8ToWide(utf8 ? utf8 : "").GetData()); }
inline std::u16string ToText(const PDF::CString& string) { return ToText(PDF::CTextString(string).GetUnicode()); }

inline std::string ToUtf8(const std::u16string& text) { return std::string(BSE::WideToUtf8(text).GetView()); }

// The name of a font may be in any encoding. The bytes of one that is not UTF-8 go along as halves of surrogate pairs,
// so that the same name can be written again.
inline std::u16string ToNameText(std::string_view name) {
  if (BSE::Utf8ToUtf32(name.data(), name.size(), nullptr, 0) > 0) return ToText(std::string(name).c_str());
  std::u16string text;
  for (unsigned char byte : name) text += char16_t(byte < 0x80 ? byte : FirstByteUnit + byte);
  return text;
}
inline PDF::CObjectPtr MakeNameOfText(const std::u16string& text) {
  const auto isByte = [](char16_t unit) {
    return unit < 0x80 || (unit >= FirstByteUnit + 0x80 && unit <= FirstByteUnit + 0xFF);
  };
  if (!std::ranges::all_of(text, isByte)) return PDF::MakeName(ToUtf8(text).c_str());
  std::string bytes;
  for (char16_t unit : text) bytes += static_cast<char>(unit);
  return PDF::MakeName(bytes.c_str());
}
inline PDF::CObjectPtr MakeTextString(const std::u16string& text) { return PDF::MakeTextString(ToUtf8(text).c_str()); }

}  // namespace PDFDOC
