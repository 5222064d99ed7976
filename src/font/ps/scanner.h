// Splits PostScript text into tokens: font programs and CMaps are read with it.
//
// The byte that ends a name or a number stays unread, so raw data may follow a token.
#pragma once

#include <cstddef>
#include <memory>

#include "bse/object.h"
#include "font/base/font_data.h"

namespace PS {

enum EToken {
  Integer = 1,
  Real,
  String,
  LiteralName,
  ExecutableName,
  OpenArray,
  CloseArray,
  OpenProcedure,
  CloseProcedure,
  OpenDictionary,
  CloseDictionary,
  Invalid,
  EndOfInput,
  FirstOperator = 14  // operators of the PostScript language follow, in the order of their names; see operators.h
};

class CScanner {
public:
  // Reads the stream from where it stands, in blocks; it keeps a reference. Null is an empty input.
  explicit CScanner(BSE::IStream* stream);
  // Reads bytes in memory, which outlive the scanner.
  explicit CScanner(FONT::CBytes bytes);
  virtual ~CScanner();
  CScanner(const CScanner&) = delete;
  CScanner& operator=(const CScanner&) = delete;

  // Reads the next token into the fields below. False at the end of the input.
  bool GetToken();

  static constexpr int MaxNameLength = 127;

  // The token read last.
  int kind = Invalid;
  int integer = 0;               // also the whole part of a real
  double real = 0;               // also set for integers
  const unsigned char* string;   // bytes of a string, followed by a 0
  int stringLength = 0;          // at most 65535
  char name[MaxNameLength + 1];  // text of a name (without its slash), an operator or a number
  int nameLength = 0;

  bool IsOperator() const { return kind >= FirstOperator; }
  bool Rewind() { return Seek(0); }
  bool Seek(int64_t position);                         // from the start of the input
  size_t ReadRaw(unsigned char* target, size_t size);  // bytes from where the last token ended; how many there were
  // Bytes that can still come, as far as that is known; otherwise a very large number.
  size_t GetRemaining() const;
  bool IsAtEnd() const { return m_exhausted; }  // whether anything asked for more than there is

private:
  int Peek() { return m_next != m_end || Refill() ? *m_next : -1; }
  int Get() { return m_next != m_end || Refill() ? *m_next++ : -1; }
  bool Refill();
  bool Accept(int c);  // reads the next byte when it is this one
  void SkipComment();
  void ReadDelimited(int delimiter);
  void ReadExecutableName();
  void ReadLiteralName();
  void ReadNumber();
  unsigned ReadRestOfNumber(unsigned value);
  void ReadLiteralString();
  void ReadHexString();
  void ReadBase85String();
  void PutName(int c) {
    if (nameLength < MaxNameLength) name[nameLength++] = char(c);
  }
  void PutString(int c) {
    if (stringLength < m_stringRoom || GrowString()) m_string[stringLength++] = (unsigned char)c;
  }
  bool GrowString();
  void EndString();

  const unsigned char* m_next = nullptr;
  const unsigned char* m_end = nullptr;
  const unsigned char* m_start = nullptr;  // of an input in memory
  BSE::CObjectPtr<BSE::IStream> m_stream;
  bool m_exhausted = false;
  std::unique_ptr<unsigned char[]> m_buffer;
  unsigned char m_short[256];
  std::unique_ptr<unsigned char[]> m_long;
  unsigned char* m_string = m_short;
  int m_stringRoom = sizeof(m_short) - 1;
};

}  // namespace PS
