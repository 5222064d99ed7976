#include "pdf/catalog/page_ranges.h"

#include <charconv>
#include <optional>
#include <string>

#include "bse/text/digits.h"
#include "bse/text/tokenizer.h"
#include "pdf/document/document.h"

namespace PDF {

namespace {

// Blanks become spaces, and what is no ASCII a character without a meaning. Of narrow text that counts as a blank.
template <class T>
std::string ToPlainToken(const BSE::CBasicString<T>& token) {
  std::string plain;
  for (const unsigned unit : token.GetView())
    plain += unit <= ' ' || (unit > 127 && sizeof(T) == 1) ? ' ' : unit > 127 ? '?' : static_cast<char>(unit);
  return plain;
}

class CRangeScanner {
public:
  CRangeScanner(std::string_view token, bool extended) : m_rest(token), m_isExtended(extended) {}

  std::string_view GetRest() const { return m_rest; }
  bool AtDigit() { return BSE::IsDigit(Peek()); }
  bool AtPartOfRange() { return AtDigit() || Peek() == '-' || (m_isExtended && Peek() == '^'); }
  bool TakeCaret() { return m_isExtended && Take('^'); }

  bool Take(char c) {
    if (Peek() != c) return false;
    m_rest.remove_prefix(1);
    return true;
  }

  // 0 when there is none, or it is too large.
  int TakeBound(bool fromEnd) {
    int value = 0;
    if (AtDigit())
      m_rest.remove_prefix(std::from_chars(m_rest.data(), m_rest.data() + m_rest.size(), value).ptr - m_rest.data());
    return fromEnd ? -value : value;
  }

private:
  char Peek() {
    while (m_rest.starts_with(' ')) m_rest.remove_prefix(1);
    return m_rest.empty() ? 0 : m_rest.front();
  }

  std::string_view m_rest;
  bool m_isExtended;
};

}  // namespace

template <class T>
bool CPageRanges::ParseText(const T* text, bool extended) {
  if (!text) return false;
  for (BSE::CTokenizer<T> tokens(text, T(',')); tokens.HasToken(); tokens.Next())
    if (!ParseToken(ToPlainToken(tokens.GetToken()), extended)) return false;
  return true;
}

bool CPageRanges::Parse(const char* text) { return ParseText(text, false); }
bool CPageRanges::Parse(const BSE::WChar* text) { return ParseText(text, false); }
bool CPageRanges::ParseExtended(const BSE::WChar* text) { return ParseText(text, true); }

bool CPageRanges::ParseToken(std::string_view token, bool extended) {
  CRangeScanner scanner(token, extended);
  const bool fromEnd = scanner.TakeCaret();
  if (!scanner.AtPartOfRange()) {
    AddKeywords(scanner.GetRest());
    return true;
  }
  const int first = scanner.TakeBound(fromEnd);
  const int last = scanner.Take('-') ? scanner.TakeBound(scanner.TakeCaret()) : first;
  const bool isBackwards = (first < 0) == (last < 0) && last < first;
  if (first == 0 || last == 0 || isBackwards || scanner.AtPartOfRange()) return false;
  AddRange(first, last);
  return true;
}

void CPageRanges::AddKeywords(std::string_view text) {
  auto flag = [text](const char* word, unsigned bits, unsigned otherwise = 0) {
    return text.find(word) != text.npos ? bits : otherwise;
  };
  m_flags |= flag("not_first", NotFirst, flag("first", First)) | flag("not_last", NotLast, flag("last", Last)) |
             flag("even", Even) | flag("odd", Odd) | flag("all", Even | Odd);
}

bool CPageRanges::Contains(int page, CDocument& document) const {
  std::optional<int> count;
  auto resolve = [&](int bound) {
    if (bound < 0 && !count) count = document.GetPageCount();
    return bound < 0 ? *count + bound + 1 : bound;
  };
  if (page == 1 && (m_flags & (First | NotFirst))) return m_flags & First;
  if ((m_flags & (Last | NotLast)) && page == resolve(-1)) return m_flags & Last;
  if (m_flags & (page % 2 ? Odd : Even)) return true;
  for (const SRange& range : m_ranges)
    if (resolve(range.first) <= page && page <= resolve(range.last)) return true;
  return false;
}

}  // namespace PDF
