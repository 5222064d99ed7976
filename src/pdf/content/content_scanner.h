// The tokenizer of content streams.
//
// It reads the stream through a window of its own and parses numbers in place; strings and names go to a small arena
// that is emptied whenever the operands before an operator have been used up. Nothing is allocated for a token.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "bse/object.h"
#include "bse/stream/stream.h"
#include "pdf/content/operand.h"

namespace PDF {

class CContentScanner {
public:
  explicit CContentScanner(BSE::IStream* content);
  ~CContentScanner();
  CContentScanner(const CContentScanner&) = delete;
  CContentScanner& operator=(const CContentScanner&) = delete;

  // Back to the first byte; false when the stream can't go there.
  bool Rewind();
  // No byte is left, not even white space.
  bool IsAtEnd() { return m_cursor == m_end && !Refill(); }

  // Reads one token and answers its kind (see operand.h). Closing brackets come without their number of entries.
  uint32_t Next(COperand& token);
  // Forgets the texts of all tokens so far.
  void ReleaseTexts();
  // Whether that would be worth while.
  bool HasManyTexts() const;

  // Neither white space nor a delimiter.
  static bool IsRegular(int byte);

  // Single bytes, for the data of inline images; -1 at the end.
  int PeekByte() { return m_cursor == m_end && !Refill() ? -1 : static_cast<unsigned char>(*m_cursor); }
  int GetByte() { return m_cursor == m_end && !Refill() ? -1 : static_cast<unsigned char>(*m_cursor++); }
  size_t Read(unsigned char* buffer, size_t size);
  // Puts bytes back in front of the next one.
  void Unread(const unsigned char* bytes, size_t size);

private:
  class CArena;

  // Reads on behind what is left of the window; false when nothing more came. Moves the window.
  bool Refill();
  // The same for a token that reaches the end of the window. False when it is to be taken as it stands: the data has
  // ended, or the token is as long as the window.
  bool Extend();
  uint32_t ScanNumber(COperand& token);
  uint32_t ScanWord(COperand& token);
  uint32_t ScanName(COperand& token);
  uint32_t ScanLiteralString(COperand& token);
  uint32_t ScanHexString(COperand& token);
  uint32_t FinishText(COperand& token, uint32_t kind);

  BSE::CObjectPtr<BSE::IStream> m_stream;
  std::vector<char> m_window;
  const char* m_cursor = nullptr;  // between the two lies what has been read but not used; behind m_end stands a NUL
  const char* m_end = nullptr;
  bool m_atEnd = false;
  std::string m_text;  // the string or name being read
  std::unique_ptr<CArena> m_arena;
};

}  // namespace PDF
