// The tokenizer of the older object library, for files, object streams and content alike. It reads one character ahead:
// after a token the input stands behind the character that ended it, except after a literal string.
#pragma once

#include "linearizer/core/input.h"

enum class PDToken {
  Integer,
  Reference,     // "12 0 R"; the text is the object number
  ObjectHeader,  // "12 0 obj", likewise
  Word,          // a keyword, an operator or a real
  Name,
  ArrayStart,
  ArrayEnd,
  String,  // with its brackets and escapes
  DictStart = 9,
  DictEnd,
  Backslash,
  ImageData,  // of an inline image; made by readers of content only
  End,        // of the input, or a character that begins no token
};

class PDScan {
public:
  enum Keyword { Obj, EndObj, Stream, EndStream, NoKeyword };

  // Only with `findReferences` do references and object headers become one token each.
  PDScan(PDInput& input, bool findReferences, char first = ' ');

  PDToken GetToken();
  PDToken GetKind() const { return m_kind; }
  const PDString& GetText() const { return m_text; }
  int64_t GetTokenStart() const { return m_start; }        // position in the input
  int GetGeneration() const { return m_tokenGeneration; }  // of a reference or an object header
  bool IsNumber() const;
  bool IsWord(std::string_view word) const { return m_kind == PDToken::Word && m_text == word; }
  static Keyword KeywordIndex(std::string_view text);

  // For those who read raw bytes between tokens. The current character is the one read ahead, or PDInput::End.
  PDInput& GetInput() const { return *m_input; }
  void SetInput(PDInput& input) { m_input = &input; }
  int GetCurrent() const { return m_current; }
  void SetCurrent(int c) { m_current = c; }
  // Reading adds to the text of the token. ReadWord expects the current character at its end, and leaves the terminator
  // out.
  void NextChar();
  void ReadChars(int count);
  void ReadWord(bool digitsOnly = false);

protected:
  PDToken m_kind = PDToken::End;
  PDString m_text;

private:
  void Advance() { m_current = m_input->Get(); }
  void SkipBlanks();
  PDToken ReadToken();
  PDToken ReadNumber();
  PDToken LookForReference();
  PDToken ReadLiteralString();
  PDToken ReadAngleBracket();

  PDInput* m_input;
  int m_current;
  int64_t m_start = 0;
  int m_tokenGeneration = 0;
  bool m_findsReferences, m_traces;
};
