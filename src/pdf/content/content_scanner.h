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

  // Single bytes, for the data of inline images; -1 at the end.
  int PeekByte() { return m_cursor == m_end && !Refill() ? -1 : static_cast<unsigned char>(*m_cursor); }
  int GetByte() { return m_cursor == m_end && !Refill() ? -1 : static_cast<unsigned char>(*m_cursor++); }
  size_t Read(unsigned char* buffer, size_t size);
  // Puts bytes back in front of the next one.
  void Unread(const unsigned char* bytes, size_t size);

private:
  class CArena;

  bool Refill() { return RefillKeeping(m_cursor); }
  // Reads on while the bytes from `start` to the end of the window stay; false at the end of the data.
  bool RefillKeeping(const char* start);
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
