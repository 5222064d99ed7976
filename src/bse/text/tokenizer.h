// Splits texts at separators, and joins items again, with quotes around those that need them.
#pragma once

#include "bse/text/string.h"

namespace BSE {

// for (CTokenizer<char> t(text, ','); t.HasToken(); t.Next()) use(t.GetToken());
// Within quotes separators are ordinary characters and two quotes stand for one. A quote that never ends gives no
// token.
template <class T>
class CTokenizer {
public:
  // `quote` 0: no quoting. Backwards starts with the last token; each reads in its usual order. Unless `skipEmpty` is
  // set an empty text has one empty token, and so has the place after a final separator.
  CTokenizer(const T* text, T separator, T quote = 0, bool backwards = false, bool skipEmpty = false)
      : CTokenizer(text, &separator, 1, quote, backwards, skipEmpty) {}
  CTokenizer(const T* text, const T* separators, T quote = 0, bool backwards = false, bool skipEmpty = false)
      : CTokenizer(text, separators, StrLen(separators), quote, backwards, skipEmpty) {}
  CTokenizer(const T* text, const T* separators, size_t count, T quote, bool backwards, bool skipEmpty)
      : m_text(text), m_separators(separators, count), m_quote(quote), m_backwards(backwards), m_skipEmpty(skipEmpty) {
    m_position = backwards ? m_text.GetLength() - 1 : 0;
    Next();
  }

  void Next();
  bool HasToken() const { return m_hasToken; }
  const CBasicString<T>& GetToken() const { return m_token; }
  bool IsSeparator(T unit) const { return m_separators.Find(unit) != CBasicString<T>::NotFound; }

private:
  void AddChar(T unit) { m_backwards ? m_token.Prepend(unit) : m_token += unit; }

  CBasicString<T> m_text, m_separators, m_token;
  T m_quote;
  bool m_backwards, m_skipEmpty;
  bool m_hasToken = false, m_afterSeparator = true;
  size_t m_position;
};

template <class T>
class CTokenJoiner {
public:
  CTokenJoiner(T separator, T quote = 0, bool prepend = false, bool skipEmpty = false, bool quoteEmpty = false)
      : m_separator(separator), m_quote(quote), m_prepend(prepend), m_skipEmpty(skipEmpty), m_quoteEmpty(quoteEmpty) {}

  bool Add(const T* item);
  const CBasicString<T>& GetString() const { return m_output; }

private:
  CBasicString<T> m_output;
  T m_separator, m_quote;
  bool m_prepend, m_skipEmpty, m_quoteEmpty, m_first = true;
};

}  // namespace BSE
