#include "linearizer/core/scan.h"

#include <algorithm>
#include <cstdlib>

#include "bse/text/digits.h"
#include "linearizer/core/trace.h"

namespace {

bool IsBlankByte(int c) { return c >= 0 && c <= ' '; }
bool EndsWord(int c) {
  return c <= ' ' || c == '/' || c == '[' || c == ']' || c == '<' || c == '>' || c == '(' || c == '%';
}

}  // namespace

PDScan::PDScan(PDInput& input, bool findReferences, char first)
    : m_input(&input),
      m_current(static_cast<unsigned char>(first)),
      m_findsReferences(findReferences),
      m_traces(getenv("PDF_TEST") != nullptr) {}

PDScan::Keyword PDScan::KeywordIndex(std::string_view text) {
  constexpr std::string_view Keywords[] = {"obj", "endobj", "stream", "endstream"};
  return static_cast<Keyword>(std::ranges::find(Keywords, text) - Keywords);
}

bool PDScan::IsNumber() const {
  if (m_kind != PDToken::Word) return m_kind == PDToken::Integer;
  const char first = m_text[m_text[0] == '-' || m_text[0] == '+'];
  return BSE::IsDigit(first) || first == '.';
}

void PDScan::NextChar() {
  Advance();
  if (m_current != PDInput::End) m_text += static_cast<char>(m_current);
}

void PDScan::ReadChars(int count) {
  while (count-- > 0) NextChar();
}

void PDScan::ReadWord(bool digitsOnly) {
  while (digitsOnly ? BSE::IsDigit(m_current) : !EndsWord(m_current)) NextChar();
  if (m_current != PDInput::End && !m_text.empty()) m_text.pop_back();
}

void PDScan::SkipBlanks() {
  for (; IsBlankByte(m_current) || m_current == '%'; Advance())
    if (m_current == '%')
      while (m_current != '\r' && m_current != '\n' && m_current != PDInput::End) Advance();
}

PDToken PDScan::GetToken() {
  if (m_current == PDInput::End) Advance();  // the input may have been moved or changed
  SkipBlanks();
  m_text.clear();
  m_start = m_input->Tell() - 1;
  m_kind = m_current == PDInput::End ? PDToken::End : ReadToken();
  if (m_traces) PDTrace::Printf("GetToken: %d %s\n", static_cast<int>(m_kind), m_text);
  return m_kind;
}

PDToken PDScan::ReadToken() {
  const int first = m_current;
  m_text += static_cast<char>(first);
  if (BSE::IsDigit(first) || first == '-' || first == '+' || first == '.') return ReadNumber();
  if (first == '/' || BSE::IsLetter(first)) {
    NextChar();
    ReadWord();
    return first == '/' ? PDToken::Name : PDToken::Word;
  }
  if (first == '(') return ReadLiteralString();
  if (first == '<') return ReadAngleBracket();
  Advance();
  if (first == '>' && m_current == '>') {
    m_text += '>';
    Advance();
    return PDToken::DictEnd;
  }
  return first == '['                    ? PDToken::ArrayStart
         : first == ']'                  ? PDToken::ArrayEnd
         : first == '\\'                 ? PDToken::Backslash
         : first == '"' || first == '\'' ? PDToken::Word
                                         : PDToken::End;
}

PDToken PDScan::ReadNumber() {
  ReadWord();
  const bool hasSign = m_text[0] == '-' || m_text[0] == '+';
  if (m_text.size() == hasSign || !std::all_of(m_text.begin() + hasSign, m_text.end(), BSE::IsDigit))
    return PDToken::Word;
  return m_findsReferences && !hasSign && IsBlankByte(m_current) ? LookForReference() : PDToken::Integer;
}

PDToken PDScan::LookForReference() {
  constexpr int HighestGeneration = 65535;
  m_input->SetMark();
  SkipBlanks();
  if (BSE::IsDigit(m_current)) {
    for (m_tokenGeneration = 0; BSE::IsDigit(m_current); Advance())
      m_tokenGeneration = std::min(m_tokenGeneration * 10 + m_current - '0', HighestGeneration);
    SkipBlanks();
    std::string word;
    for (; BSE::IsLetter(m_current) && word.size() < 4; Advance()) word += static_cast<char>(m_current);
    if (word == "R" || word == "obj") {
      m_input->ClearMark();
      return word == "R" ? PDToken::Reference : PDToken::ObjectHeader;
    }
  }
  m_input->RestoreMark();
  m_current = ' ';
  return PDToken::Integer;
}

// A string that is not balanced must not swallow the objects behind it: after an inner bracket, "endobj" ends it.
PDToken PDScan::ReadLiteralString() {
  m_current = ' ';
  bool hasInner = false;
  for (int64_t depth = 0; depth >= 0;) {
    int c = m_input->Get();
    if (c == '\\' && m_input->Peek() == '\r') {
      m_input->Get();
      if (m_input->Peek() == '\n') m_input->Get();
      continue;
    }
    if (c == '\\') {
      m_text += '\\';
      c = m_input->Get();
    } else {
      depth += (c == '(') - (c == ')');
      hasInner |= c == '(';
    }
    if (c == PDInput::End) return PDToken::End;
    m_text += static_cast<char>(c);
    if (c == 'j' && hasInner && m_text.ends_with("endobj")) return PDToken::End;
  }
  return PDToken::String;
}

PDToken PDScan::ReadAngleBracket() {
  NextChar();
  const bool isDictionary = m_current == '<';
  while (!isDictionary && m_current != '>') {
    if (m_current == ']' || m_current == PDInput::End) return PDToken::End;
    NextChar();
  }
  Advance();
  return isDictionary ? PDToken::DictStart : PDToken::String;
}
