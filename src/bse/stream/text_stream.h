// Lines of text in a chosen encoding, over byte streams.
#pragma once

#include "bse/stream/filter.h"
#include "bse/text/cstring.h"
#include "bse/text/string.h"

#include <vector>

namespace BSE {

enum ETextEncoding {
  DetectEncodingOfText = 0,  // reading: by the byte-order mark, else by the data
  LocaleText = 1,            // the locale's multibyte encoding
  Utf8Text = 2,
  Utf16Text = 3,      // writing: low byte first
  LocaleTextToo = 5,  // the same as 1
};

class CTextInputStream : public CBufferedDecodeFilter {
public:
  enum ELineEnd { None, CRLF, LF, CR };

  // Lines longer than maxLineLength units are split; 0 doesn't. Detection looks at probeSize bytes.
  explicit CTextInputStream(IStream* source, int encoding = DetectEncodingOfText, bool isBigEndian = false,
                            int maxLineLength = 0, size_t probeSize = 8192);

  // The next UTF-16 unit, or -1 at the end and for bytes that are no character of the locale (see IsAtEnd).
  int ReadChar();

  // The next line without its end; null when the text had ended already. Valid until the next call.
  const WChar* ReadLine();
  ELineEnd GetLineEnd() const { return m_lineEnd; }  // how the last line ended

  bool ReadAllText(CWString& text);  // appends
  int GetEncoding() const { return m_encoding; }

  bool Rewind() override;
  size_t Read(unsigned char* buffer, size_t count) override { return 0; }  // only as text

private:
  bool ReadMark();
  int DetectEncoding();
  int ReadLocaleChar();
  int ReadUtf8Char();
  int ReadPlainByte();  // leaves out zero bytes
  int PushPair(const WChar* units, size_t count);

  int m_encoding;
  int m_maxLineLength;
  size_t m_probeSize;
  ELineEnd m_lineEnd = None;
  int m_pushedBack[4];
  int m_pushedBackCount = 0;
  std::vector<WChar> m_line;
};

class CTextOutputStream : public CBufferedEncodeFilter {
public:
  // What is written for a line feed.
  enum ELineEnd { None, CRLF, LF, CR };

  // The mark is only written at the start of the target.
  CTextOutputStream(IStream* target, int encoding, bool writeMark, int lineEnd);
  ~CTextOutputStream() override;

  bool PutChar(WChar unit);  // surrogates in two calls
  bool PutByteChar(char c);  // in the locale's encoding
  bool PutText(const WChar* text);

  // printf with plain decimal reals; widths cut integers. With a narrow format %s is narrow and %S UTF-16, with a
  // UTF-16 format the other way round.
  bool Printf(const char* format, ...);
  bool VPrintf(const char* format, va_list arguments);
  bool VPrintf(const WChar* format, va_list arguments);

  bool Flush() { return m_output && m_output->Flush(); }

  size_t Write(const unsigned char* buffer, size_t count) override;  // bytes as they are

private:
  template <class T>
  bool Format(const T* format, va_list arguments);
  void PutFormatted(WChar unit) { PutChar(unit); }
  void PutFormatted(char c) { PutByteChar(c); }
  bool PutEncoded(const WChar* units, size_t count);
  bool PutLineEnd();
  void PutNarrowText(const char* text);

  int m_encoding;
  int m_lineEnd;
  WChar m_pendingSurrogate = 0;
};

}  // namespace BSE
