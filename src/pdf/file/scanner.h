// Splits the bytes of a file, an object stream or a content stream into tokens.
//
// Reads straight from the window of a buffered stream. Never fails on bad input: it gives unknown or invalid tokens and
// goes on behind them.
#pragma once

#include <cstdint>
#include <string>

#include "bse/error_context.h"
#include "bse/stream/buffered_stream.h"
#include "pdf/object/characters.h"
#include "pdf/object/token.h"

namespace PDF {

class CScanner {
public:
  // Holds a reference to the stream. The conformance code (see conformance.h) sets the limits that are checked.
  CScanner(BSE::CBufferedInputStream* stream, BSE::IErrorContext* context, int conformance);

  // False only at the end of the data.
  bool NextToken();
  EToken GetToken() const { return m_token; }
  int64_t GetInteger() const { return m_integer; }  // reals are cut toward 0
  double GetReal() const { return m_real; }
  const char* GetText() const { return m_text.c_str(); }  // of a string or name, terminated
  int GetLength() const { return static_cast<int>(m_text.size()); }
  const std::string& GetTextString() const { return m_text; }

  // When the current token is an integer followed by a generation and "R": consumes both and returns true. Else leaves
  // everything as it was.
  bool TakeReference(int64_t& generation);

  // Where the next token is looked for.
  int64_t GetPosition() const { return m_stream->Tell(); }
  bool Seek(int64_t position);
  bool Rewind();
  bool SeekToEnd();
  bool IsNumber() const { return m_token == TokInteger || m_token == TokReal; }
  bool IsAtEnd() const { return m_token == TokEnd; }
  BSE::CBufferedInputStream* GetStream() const { return m_stream; }
  unsigned GetLastError() const { return m_lastError; }

  struct SState {
    EToken token = TokNone;
    int64_t integer = 0;
    double real = 0;
    std::string text;
    int64_t position = -1;
  };
  void SaveState(SState& state) const;
  void RestoreState(SState& state);

  int64_t SkipOneWhiteSpace();  // a space, LF or CR; returns the position
  int64_t SkipToWhiteSpace();
  int64_t SkipEOLAfterStream();  // returns where the data of a stream begins
  // Reads white space and the keyword, or the white space alone: there may be any data instead. Unlike NextToken
  // these two need no separator behind what they read.
  bool TakeKeyword(EToken keyword);
  bool TakeDigits(int64_t& value);  // at most INT32_MAX
  // Goes to the next "endstream", or to the "endobj" of an object that lacks it; -1 when there is neither.
  int64_t FindEndStream();

  // Search for a text from the current position; the stream is left at its start. -1 when it is not found.
  int64_t FindForward(const char* text);
  int64_t FindBackward(const char* text);
  // One line without its end, cut to size - 1 bytes. False at the end of the data.
  bool ReadLine(char* buffer, int size);

  // Start of the current token, kept only while recording is on.
  void SetRecording(bool on) { m_isRecording = on; }
  bool IsRecording() const { return m_isRecording; }
  int64_t GetTokenStart() const { return m_tokenStart; }

  // How the white space before the current token looked; kept for PDF/A only.
  bool HadSingleSpace() const { return m_hadSingleSpace; }
  bool HadSingleEOL() const { return m_hadSingleEOL; }
  bool WasLastEOL() const { return m_wasLastEOL; }
  bool HadStreamEOL() const { return m_hadStreamEOL; }
  bool IsPdfA() const { return m_isPdfA; }

private:
  void ForgetWhiteSpace() { m_hadSingleSpace = m_hadSingleEOL = m_wasLastEOL = false; }
  int SkipWhiteSpace();
  int64_t SeekAndTell(int64_t position) { return Seek(position) ? position : -1; }
  void SkipComment();
  void ScanNumber();
  void ScanLiteral();
  void ScanHex();
  void ScanName();
  void ScanKeyword(int first);
  void CheckLimit(int64_t limit, unsigned warning);
  void Warn(unsigned code);

  BSE::CObjectPtr<BSE::CBufferedInputStream> m_stream;
  BSE::IErrorContext* m_errorContext;
  EToken m_token = TokInvalid;
  int64_t m_integer = 0;
  double m_real = 0;
  std::string m_text;
  int64_t m_tokenStart = -1;
  int64_t m_stringLimit = -1, m_nameLimit = -1;
  unsigned m_lastError = 0;
  bool m_isRecording = false, m_isPdfA = false;
  bool m_hadSingleSpace = false, m_hadSingleEOL = false, m_wasLastEOL = false, m_hadStreamEOL = false;
};

}  // namespace PDF
