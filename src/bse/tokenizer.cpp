/*
 * Cuts a text into tokens with a small state machine that looks at one character in each round,
 * and joins items into such a text again. Between calls CTokenizer keeps its position and whether
 * a separator was just passed, and Next goes on from there. CTokenJoiner doubles the quotes that
 * Next turns back into one.
 */
#include "bse/tokenizer.h"

namespace BSE {

template <class T>
void CTokenizer<T>::Next() {
  enum { Nothing, Plain, Quoted, QuoteInQuotes, Done, Empty } state = Nothing;
  const size_t end = m_bBackwards ? size_t(-1) : m_Text.GetLength();
  m_Token = CBasicString<T>();
  // For "a," the position is at the end with a separator just passed, which stands for one more,
  // empty token. Clearing the flag lets the following call find nothing.
  if (m_bAfterSeparator && m_nPosition == end) {
    m_bAfterSeparator = false;
    m_bHasToken = !m_bSkipEmpty;
    return;
  }
  while (m_nPosition != end && state != Done) {
    const T c = m_Text[m_nPosition];
    const bool quote = m_Quote && c == m_Quote;
    m_bAfterSeparator = state != Quoted && IsSeparator(c);
    if (m_bAfterSeparator)
      state = state == Nothing ? Empty : Done;
    else if (state == Quoted)
      quote ? void(state = QuoteInQuotes) : AddChar(c);
    else if (quote) {
      if (state == QuoteInQuotes) AddChar(c);
      state = Quoted;
    } else {
      AddChar(c);
      state = Plain;
    }
    m_nPosition += m_bBackwards ? -1 : 1;
    if (state == Empty) {
      if (!m_bSkipEmpty) break;
      state = Nothing;
    }
  }
  m_bHasToken = state != Nothing && state != Quoted;
}

template <class T>
bool CTokenJoiner<T>::Add(const T* item) {
  CBasicString<T> text(item);
  if (m_bSkipEmpty && text.IsEmpty()) return true;
  const size_t absent = CBasicString<T>::NotFound;
  if (m_Quote &&
      (text.Find(m_Quote) != absent || text.Find(m_Separator) != absent || (m_bQuoteEmpty && text.IsEmpty()))) {
    // a"b becomes a""b. The search goes on at i + 2, behind both quotes, or it would find the
    // moved one again.
    for (size_t i = text.Find(m_Quote); i != absent; i = text.Find(m_Quote, i + 2)) text.Insert(i, m_Quote);
    text.Prepend(m_Quote);
    text += m_Quote;
  }
  if (m_bPrepend) {
    if (!m_Output.IsEmpty()) m_Output.Prepend(m_Separator);
    m_Output.Prepend(text);
  } else {
    if (!m_bFirst) m_Output += m_Separator;
    m_Output += text;
  }
  m_bFirst = false;
  return true;
}

template class CTokenizer<char>;
template class CTokenizer<WChar>;
template class CTokenJoiner<char>;
template class CTokenJoiner<WChar>;

}  // namespace BSE
