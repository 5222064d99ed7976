/*
 * Builds strings from the converters in two passes: a first call with a null buffer asks for the
 * size, a second fills the reserved buffer. A size of 0, which also stands for text that can't be
 * converted, gives the empty string.
 */
#include "bse/text/string.h"

namespace BSE {

namespace {

// Asks for the size needed, converts into a string of that size.
template <class To, class Convert>
CBasicString<To> Converted(Convert convert) {
  CBasicString<To> result;
  size_t needed = convert(static_cast<To*>(nullptr), size_t(0));
  if (!needed) return result;
  result.Reserve(needed);
  size_t written = convert(result.GetData(), needed);
  // Reserve adds a unit for the terminator, so this write stays inside even when `written` equals
  // `needed`.
  result.GetData()[written] = 0;
  // Measured again up to the first 0, so a terminator counted in `written` doesn't become part of
  // the length.
  result.SetLength();
  return result;
}

}  // namespace

CWString ToWide(const char* text) {
  return Converted<WChar>([&](WChar* dest, size_t capacity) { return MultiByteToUtf16(dest, capacity, text); });
}

CString ToNarrow(const WChar* text) {
  return Converted<char>([&](char* dest, size_t capacity) { return Utf16ToMultiByte(dest, capacity, text); });
}

CWString Utf8ToWide(std::string_view text) {
  return Converted<WChar>(
      [&](WChar* dest, size_t capacity) { return Utf8ToUtf16(text.data(), text.size(), dest, capacity); });
}

CString WideToUtf8(std::u16string_view text) {
  return Converted<char>(
      [&](char* dest, size_t capacity) { return Utf16ToUtf8(text.data(), text.size(), dest, capacity); });
}

}  // namespace BSE
