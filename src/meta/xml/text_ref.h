// The texts of the metadata rooms: UTF-16, borrowed, possibly absent.
#pragma once

#include <concepts>
#include <string>
#include <string_view>

#include "bse/text/string.h"

namespace XML {

// A text that ends in 0 and belongs to somebody else, or null. It takes every kind of UTF-16 text, passes for a
// `const WChar*`, and compares by content: null equals only null.
class CTextRef {
public:
  constexpr CTextRef() = default;
  constexpr CTextRef(std::nullptr_t) {}
  constexpr CTextRef(const char16_t* text) : m_text(text) {}
  CTextRef(const std::u16string& text) : m_text(text.c_str()) {}
  CTextRef(const BSE::CWString& text) : CTextRef(text.GetData()) {}

  operator const BSE::WChar*() const { return m_text; }
  bool IsEmpty() const { return !m_text || !*m_text; }
  std::u16string_view GetView() const { return m_text ? m_text : u""; }
  std::u16string ToString() const { return std::u16string(GetView()); }

  // Units that were copied with the terminator, or that a null buffer would need; 0 for null and when they do not fit.
  size_t CopyTo(BSE::WChar* buffer, size_t size) const;

  template <std::convertible_to<CTextRef> T>
  bool operator==(const T& other) const {
    const CTextRef text = other;
    return m_text && text.m_text ? GetView() == text.GetView() : m_text == text.m_text;
  }

private:
  const char16_t* m_text = nullptr;
};

// Bytes that are no UTF-8 become U+FFFD.
std::u16string FromUtf8(std::string_view text);
// UTF-8 that XML can hold: control characters become spaces; lone surrogates, U+FFFE and U+FFFF become U+FFFD.
std::string ToXmlText(std::u16string_view text);
std::u16string ToDecimal(int64_t number);

constexpr bool IsForbiddenControl(char32_t c) { return c < ' ' && c != '\t' && c != '\n' && c != '\r'; }
constexpr bool IsWhiteSpace(char16_t c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool StartsWithIgnoringCase(std::u16string_view text, std::u16string_view start);
inline bool EqualsIgnoringCase(std::u16string_view a, std::u16string_view b) {
  return a.size() == b.size() && StartsWithIgnoringCase(a, b);
}

// These cut something off the front of a text, if it is there.
template <class Test>
std::u16string_view TakeWhile(std::u16string_view& text, Test test) {
  size_t count = 0;
  while (count < text.size() && test(text[count])) ++count;
  const std::u16string_view part = text.substr(0, count);
  text.remove_prefix(count);
  return part;
}
inline std::u16string_view TakeUntil(std::u16string_view& text, std::u16string_view ends) {
  return TakeWhile(text, [ends](char16_t c) { return ends.find(c) == ends.npos; });
}
inline bool Take(std::u16string_view& text, std::u16string_view start) {
  if (!text.starts_with(start)) return false;
  text.remove_prefix(start.size());
  return true;
}

}  // namespace XML
