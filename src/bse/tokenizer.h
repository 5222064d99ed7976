// Splits texts at separators, and joins items again, with quotes around those that need them.
#pragma once

#include "bse/string.h"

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
  CTokenizer(const T* text, const T* separators, size_t count, T quote, bool backwards, bool skipEmpty)
      : m_Text(text),
        m_Separators(separators, count),
        m_Quote(quote),
        m_bBackwards(backwards),
        m_bSkipEmpty(skipEmpty) {
    m_nPosition = backwards ? m_Text.GetLength() - 1 : 0;
    Next();
  }

  void Next();
  bool HasToken() const { return m_bHasToken; }
  const CBasicString<T>& GetToken() const { return m_Token; }
  bool IsSeparator(T unit) const { return m_Separators.Find(unit) != CBasicString<T>::NotFound; }

private:
  void AddChar(T unit) { m_bBackwards ? m_Token.Prepend(unit) : m_Token += unit; }

  CBasicString<T> m_Text, m_Separators, m_Token;
  T m_Quote;
  bool m_bBackwards, m_bSkipEmpty;
  bool m_bHasToken = false, m_bAfterSeparator = true;
  size_t m_nPosition;
};

template <class T>
class CTokenJoiner {
public:
  CTokenJoiner(T separator, T quote = 0, bool prepend = false, bool skipEmpty = false, bool quoteEmpty = false)
      : m_Separator(separator),
        m_Quote(quote),
        m_bPrepend(prepend),
        m_bSkipEmpty(skipEmpty),
        m_bQuoteEmpty(quoteEmpty) {}

  bool Add(const T* item);
  const CBasicString<T>& GetString() const { return m_Output; }

private:
  CBasicString<T> m_Output;
  T m_Separator, m_Quote;
  bool m_bPrepend, m_bSkipEmpty, m_bQuoteEmpty, m_bFirst = true;
};

}  // namespace BSE
