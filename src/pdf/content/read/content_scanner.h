// The tokenizer of content streams.
//
// It reads the stream through a window of its own and parses numbers in place; strings and names go to a small arena
// that is emptied whenever the operands before an operator have been used up. Nothing is allocated for a token.
#pragma once

#include <memory>
#include <memory_resource>
#include <string>

#include "bse/object.h"
#include "bse/stream/stream.h"
#include "pdf/content/read/operand.h"

namespace PDF {

class CContentScanner {
public:
  explicit CContentScanner(BSE::IStream* content);
  CContentScanner(const CContentScanner&) = delete;
  CContentScanner& operator=(const CContentScanner&) = delete;

  // Back to the first byte; false when the stream can't go there.
  bool Rewind();
  // No byte is left, not even white space.
  bool IsAtEnd() { return m_cursor == m_end && !Refill(); }

  // Reads one token and answers its kind (an EToken). Closing brackets come without their number of entries.
  uint32_t Next(COperand& token);
  // The bytes that the texts of tokens take, and forgetting them all.
  size_t GetTextSize() const { return m_textSize; }
  void ReleaseTexts();

  // The bytes from the next one on, in which the end of an inline image is looked for: at least `size`, unless the
  // content ends before. They stay valid until the scanner is used again, and are not used up but by Skip.
  std::string_view LookAhead(size_t size);
  void Skip(size_t size) { m_cursor += std::min<size_t>(size, m_end - m_cursor); }

  static bool IsSpace(char byte);
  // Neither white space nor a delimiter.
  static bool IsRegular(char byte);

private:
  // Reads on behind what is left of the window; false when nothing more came. Moves the window.
  bool Refill();
  // Reads on for a token that reaches the end of the window. False when it is to be taken as it stands: the data has
  // ended, or the token is longer than any sound one.
  bool Extend();
  // -1 at the end.
  int PeekByte() { return IsAtEnd() ? -1 : static_cast<unsigned char>(*m_cursor); }
  int GetByte() { return IsAtEnd() ? -1 : static_cast<unsigned char>(*m_cursor++); }
  bool SkipByte(char byte) { return PeekByte() == byte && ++m_cursor; }

  bool SkipSpace();
  uint32_t ScanNumber(COperand& token);
  uint32_t ScanWord(COperand& token);
  uint32_t ScanDelimited(COperand& token);
  uint32_t ScanName(COperand& token);
  uint32_t ScanLiteralString(COperand& token);
  uint32_t ScanHexString(COperand& token);
  void AddToText(int byte);
  uint32_t FinishText(COperand& token, uint32_t kind);

  static constexpr size_t ArenaSize = 2048;  // before it has to allocate

  BSE::CObjectPtr<BSE::IStream> m_stream;
  std::unique_ptr<char[]> m_window;
  size_t m_capacity = 0;
  const char* m_cursor = "";  // between the two lies what has been read but not used; at m_end stands a NUL
  const char* m_end = m_cursor;
  bool m_atEnd = false;
  std::string m_text;  // the string or name being read
  size_t m_textSize = 0;
  std::unique_ptr<char[]> m_arenaBlock = std::make_unique_for_overwrite<char[]>(ArenaSize);
  std::pmr::monotonic_buffer_resource m_arena{m_arenaBlock.get(), ArenaSize};
};

}  // namespace PDF
