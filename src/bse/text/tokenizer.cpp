/*
 * Reads one token per call with a small state machine over the text, forwards or backwards, and
 * joins items so that the tokenizer can split them again. Position and `m_afterSeparator` carry
 * over from one call of Next to the following one; the token is built anew.
 */
#include "bse/text/tokenizer.h"

namespace BSE {

template <class T>
void CTokenizer<T>::Next() {
  enum { Nothing, Plain, Quoted, QuoteInQuotes, Done, Empty } state = Nothing;
  const size_t end = m_backwards ? size_t(-1) : m_text.GetLength();
  m_token = CBasicString<T>();
  // Nothing is left, but a separator came just before, or the text was empty from the start: that
  // place holds one last empty token.
  if (m_afterSeparator && m_position == end) {
    m_afterSeparator = false;
    m_hasToken = !m_skipEmpty;
    return;
  }
  while (m_position != end && state != Done) {
    const T c = m_text[m_position];
    const bool quote = m_quote && c == m_quote;
    m_afterSeparator = state != Quoted && IsSeparator(c);
    if (m_afterSeparator)
      state = state == Nothing ? Empty : Done;
    else if (state == Quoted && quote)
      state = QuoteInQuotes;
    else if (state == Quoted)
      AddChar(c);
    else if (quote) {
      // A second quote right after a closing one was a doubled quote: it adds one quote and the
      // quoted part goes on.
      if (state == QuoteInQuotes) AddChar(c);
      state = Quoted;
    } else {
      AddChar(c);
      state = Plain;
    }
    m_position += m_backwards ? -1 : 1;
    if (state == Empty) {
      if (!m_skipEmpty) break;
      state = Nothing;
    }
  }
  m_hasToken = state != Nothing && state != Quoted;
}

template <class T>
bool CTokenJoiner<T>::Add(const T* item) {
  CBasicString<T> text(item);
  if (m_skipEmpty && text.IsEmpty()) return true;
  const size_t absent = CBasicString<T>::NotFound;
  if (m_quote &&
      (text.Find(m_quote) != absent || text.Find(m_separator) != absent || (m_quoteEmpty && text.IsEmpty()))) {
    // The inserted quote and the old one stand at i and i + 1, so the search goes on at i + 2.
    for (size_t i = text.Find(m_quote); i != absent; i = text.Find(m_quote, i + 2)) text.Insert(i, m_quote);
    text.Prepend(m_quote);
    text += m_quote;
  }
  if (m_prepend) {
    if (!m_output.IsEmpty()) m_output.Prepend(m_separator);
    m_output.Prepend(text);
  } else {
    if (!m_first) m_output += m_separator;
    m_output += text;
  }
  m_first = false;
  return true;
}

template class CTokenizer<char>;
template class CTokenizer<WChar>;
template class CTokenJoiner<char>;
template class CTokenJoiner<WChar>;

}  // namespace BSE
