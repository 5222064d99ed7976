/*
 * Copies UTF-16 texts and converts them from and to UTF-8. Both converters walk their input by
 * code points and write U+FFFD where decoding fails, so bad input still gives a result.
 */
#include "meta/xml/text_ref.h"

#include <algorithm>

namespace XML {
namespace {

constexpr uint32_t ReplacementCharacter = 0xFFFD;

}  // namespace

size_t CTextRef::CopyTo(BSE::WChar* buffer, size_t size) const {
  const size_t needed = GetView().size() + 1;
  // GetView is empty for null, so null needs its own test here. For "ab" a null buffer gives 3,
  // and a buffer of 2 gives 0 and stays untouched.
  if (!m_text || (buffer && size < needed)) return 0;
  if (buffer) std::copy_n(m_text, needed, buffer);
  return needed;
}

std::u16string FromUtf8(std::string_view text) {
  std::u16string result;
  result.reserve(text.size());
  for (const char *at = text.data(), *end = at + text.size(); at != end;) {
    if (static_cast<unsigned char>(*at) < 0x80) {
      result += char16_t(*at++);
      continue;
    }
    uint32_t c;
    at = BSE::DecodeUtf8Char(c, at, end);
    // Two units are enough, as a code point above U+FFFF takes a surrogate pair.
    BSE::WChar units[2];
    BSE::WChar* last = BSE::EncodeUtf16Char(units, units + 2, c == BSE::InvalidCodePoint ? ReplacementCharacter : c);
    result.append(units, last);
  }
  return result;
}

std::string ToXmlText(std::u16string_view text) {
  std::string result;
  result.reserve(text.size());
  for (const BSE::WChar *at = text.data(), *end = at + text.size(); at != end;) {
    uint32_t c;
    at = BSE::DecodeUtf16Char(c, at, end);
    if (c < 0x80) {
      result += IsForbiddenControl(c) ? ' ' : char(c);
      continue;
    }
    if (c == BSE::InvalidCodePoint || c == 0xFFFE || c == 0xFFFF) c = ReplacementCharacter;
    char bytes[4];
    result.append(bytes, BSE::EncodeUtf8Char(bytes, bytes + 4, c));
  }
  return result;
}

std::u16string ToDecimal(int64_t number) { return FromUtf8(std::to_string(number)); }

bool StartsWithIgnoringCase(std::u16string_view text, std::u16string_view start) {
  // The sizes are compared first because std::equal reads start.size() units of the text.
  return text.size() >= start.size() &&
         std::equal(start.begin(), start.end(), text.begin(),
                    [](char16_t a, char16_t b) { return BSE::FoldCase(a) == BSE::FoldCase(b); });
}

}  // namespace XML
