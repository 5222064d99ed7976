/*
 * Cuts the bytes of a content stream into tokens. Next skips white space and comments, looks at
 * the first byte and hands over to the scanner for a number, word, name or string. They share one
 * window with a NUL behind its last byte; Refill moves and enlarges it, so pointers into it don't
 * outlive a call that may read. Numbers and words are parsed in place, and once more from their
 * start if the window ends inside them. Names and strings are gathered in m_text and copied to the
 * arena, where they live until ReleaseTexts or Rewind.
 */
#include "pdf/content/read/content_scanner.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "pdf/content/read/nested_run.h"
#include "pdf/object/token_parts.h"

namespace PDF {
namespace {

// Most content is a glyph or a small form, so the window begins small.
constexpr size_t FirstWindow = 4096, UsualWindow = 65536;
constexpr int ByteWork = 4;
constexpr size_t MaxWord = 1024;
constexpr size_t MaxTexts = 32 << 20;  // of all pending operands; beyond it strings lose their end

using BSE::GetHexDigit;

unsigned char GetClass(char c) { return CharClass[static_cast<unsigned char>(c)]; }

// Digits that no longer fit the mantissa only count for the magnitude.
inline uint32_t ParseNumber(const char*& p, COperand& token) {
  // Up to this mantissa one more digit still fits: 922337203685477579 * 10 + 9 is below INT64_MAX.
  constexpr int64_t MaxMantissa = (INT64_MAX - 9) / 10;
  constexpr int MaxExponent = 280;  // keeps the value finite
  // The last sign wins: "--5" is -5 and "-+5" is 5.
  bool negative = false;
  while (*p == '-' || *p == '+') negative = *p++ == '-';
  int64_t mantissa = 0;
  int exponent = 0;
  for (; IsDigit(*p); ++p) {
    if (mantissa <= MaxMantissa)
      mantissa = mantissa * 10 + (*p - '0');
    else if (exponent < MaxExponent)
      ++exponent;
  }
  // Twenty nines leave 18 digits in the mantissa and an exponent of 2: the integer saturates, the
  // real becomes 1e20.
  token.integer = exponent > 0 ? INT64_MAX : mantissa;
  const bool isReal = exponent > 0 || *p == '.';
  if (*p == '.') {
    for (++p; IsDigit(*p); ++p) {
      // Decimals that no longer fit are passed over and leave the exponent alone, for they don't
      // move the point.
      if (mantissa > MaxMantissa || exponent <= -MaxExponent) continue;
      mantissa = mantissa * 10 + (*p - '0');
      --exponent;
    }
  }
  token.real = static_cast<double>(negative ? -mantissa : mantissa);
  if (negative) token.integer = -token.integer;
  if (!isReal) return TokInteger;
  token.real = TimesPowerOf10(token.real, exponent);
  return TokReal;
}

}  // namespace

CContentScanner::CContentScanner(BSE::IStream* content) : m_stream(content), m_atEnd(!BSE::IsValidStream(content)) {}

bool CContentScanner::IsSpace(char byte) { return GetClass(byte) == CharSpace; }
bool CContentScanner::IsRegular(char byte) { return GetClass(byte) == CharRegular; }

bool CContentScanner::Rewind() {
  ReleaseTexts();
  // What is left in the window belongs to the old position and is given up.
  m_cursor = m_end;
  m_atEnd = !BSE::IsValidStream<unsigned char>(m_stream.Get()) || !m_stream->Rewind();
  return !m_atEnd;
}

void CContentScanner::ReleaseTexts() {
  // The arena starts again with its first block, so the text of earlier tokens must not be used
  // any more.
  m_arena.release();
  m_textSize = 0;
}

bool CContentScanner::Refill() {
  if (m_atEnd) return false;
  const size_t kept = m_end - m_cursor;
  // The window grows only if the last read filled it: to 4096, then 65536, then to twice its size
  // whenever more than half is still unused. This leaves room for the Read below, so 0 bytes are
  // not the sign of a full window.
  const bool wasFull = m_capacity == 0 || m_end == m_window.get() + m_capacity;
  if (wasFull && (m_capacity < UsualWindow || kept > m_capacity / 2)) {
    m_capacity = m_capacity == 0 ? FirstWindow : std::max(UsualWindow, 2 * m_capacity);
    auto window = std::make_unique_for_overwrite<char[]>(m_capacity + 1);
    std::memcpy(window.get(), m_cursor, kept);
    m_window = std::move(window);
  } else if (m_cursor != m_window.get()) {
    std::memmove(m_window.get(), m_cursor, kept);
  }
  size_t read = m_stream->Read(reinterpret_cast<unsigned char*>(&m_window[kept]), m_capacity - kept);
  // When the work limit refuses, the bytes just read are dropped and the content counts as ended.
  // What was kept can still be scanned.
  if (!CNestedRun::Spend(read * ByteWork)) read = 0;
  m_window[kept + read] = 0;
  m_cursor = m_window.get();
  m_end = m_cursor + kept + read;
  m_atEnd = read == 0;
  return !m_atEnd;
}

bool CContentScanner::Extend() {
  if (m_atEnd || size_t(m_end - m_cursor) > MaxWord) return false;
  // If nothing came, m_atEnd is set now and the caller's next round takes the token as it stands.
  // The caller has to start again from m_cursor, since the window has moved.
  Refill();
  return true;
}

std::string_view CContentScanner::LookAhead(size_t size) {
  while (size_t(m_end - m_cursor) < size && Refill()) {
  }
  return {m_cursor, m_end};
}

// False at the end of the content.
inline bool CContentScanner::SkipSpace() {
  do {
    // The NUL behind the window counts as white space too, hence the comparison with m_end.
    const char* p = m_cursor;
    while (GetClass(*p) == CharSpace && p != m_end) ++p;
    m_cursor = p;
    if (p != m_end) return true;
  } while (Refill());
  return false;
}

inline uint32_t CContentScanner::ScanNumber(COperand& token) {
  for (;;) {
    const char* p = m_cursor;
    const uint32_t kind = ParseNumber(p, token);
    while (GetClass(*p) == CharRegular) ++p;  // what still belongs to the run is dropped, as in "12abc"
    if (p == m_end && Extend()) continue;
    m_cursor = p;
    return kind;
  }
}

inline uint32_t CContentScanner::ScanWord(COperand& token) {
  for (;;) {
    // The first byte is taken whatever it is, so a stray ")" or "{" is used up as well and Next
    // gets on.
    const char* p = m_cursor + 1;
    while (GetClass(*p) == CharRegular) ++p;
    if (p == m_end && Extend()) continue;
    const uint32_t kind = FindKeyword({m_cursor, p});
    m_cursor = p;
    token.real = 0.0;
    token.integer = kind == TokTrue;
    return kind;
  }
}

uint32_t CContentScanner::Next(COperand& token) {
  while (SkipSpace()) {
    const char first = *m_cursor;
    if (IsDigit(first) || first == '-' || first == '.' || first == '+') return token.kind = ScanNumber(token);
    if (GetClass(first) == CharRegular) return token.kind = ScanWord(token);
    if (first != '%') return token.kind = ScanDelimited(token);
    // CR LF needs no care here: the CR ends the comment, and the LF is skipped as white space.
    for (int byte = GetByte(); byte >= 0 && byte != '\r' && byte != '\n';) byte = GetByte();
  }
  return token.kind = TokEnd;
}

uint32_t CContentScanner::ScanDelimited(COperand& token) {
  token.real = 0.0;
  token.integer = 0;
  switch (*m_cursor++) {
    case '/':
      return ScanName(token);
    case '(':
      return ScanLiteralString(token);
    case '[':
      return TokArrayBegin;
    case ']':
      return TokArrayEnd;
    case '<':
      return SkipByte('<') ? uint32_t(TokDictBegin) : ScanHexString(token);
    case '>':
      return SkipByte('>') ? TokDictEnd : TokInvalid;
    default:
      --m_cursor;
      return ScanWord(token);
  }
}

inline void CContentScanner::AddToText(int byte) {
  // Beyond the limit bytes are dropped but still scanned, so the token ends at its proper place.
  if (m_textSize + m_text.size() < MaxTexts) m_text += static_cast<char>(byte);
}

uint32_t CContentScanner::FinishText(COperand& token, uint32_t kind) {
  // The closing NUL is copied and counted as well, so the text can serve as a C string; the
  // token's length leaves it out.
  const size_t size = m_text.size() + 1;
  token.text = static_cast<char*>(std::memcpy(m_arena.allocate(size, 1), m_text.c_str(), size));
  token.length = static_cast<uint32_t>(m_text.size());
  m_textSize += size;
  return kind;
}

uint32_t CContentScanner::ScanName(COperand& token) {
  m_text.clear();
  for (int c; (c = PeekByte()) >= 0 && CharClass[c] == CharRegular;) {
    ++m_cursor;
    // Without two hex digits behind it, the "#" is dropped, and so is a single digit: "/A#4x"
    // gives "Ax".
    if (c == '#') {
      int high = GetHexDigit(PeekByte());
      if (high < 0) continue;
      ++m_cursor;
      int low = GetHexDigit(PeekByte());
      if (low < 0) continue;
      ++m_cursor;
      c = high << 4 | low;
    }
    AddToText(c);
  }
  return FinishText(token, TokName);
}

uint32_t CContentScanner::ScanLiteralString(COperand& token) {
  m_text.clear();
  // Inner parentheses belong to the text, and only the one that brings the depth to 0 ends it. If
  // the content ends before, what was read so far is the string.
  int64_t depth = 1;
  for (int byte; (byte = GetByte()) >= 0;) {
    if (byte == '(') {
      ++depth;
    } else if (byte == ')') {
      if (--depth == 0) break;
    } else if (byte == '\r') {
      SkipByte('\n');
      byte = '\n';
    } else if (byte == '\\') {
      // A negative answer means that the escape adds no byte, as with a backslash before a line
      // end.
      if ((byte = ReadEscape([this] { return PeekByte(); }, [this] { return GetByte(); })) < 0) continue;
    }
    AddToText(byte);
  }
  return FinishText(token, TokString);
}

uint32_t CContentScanner::ScanHexString(COperand& token) {
  m_text.clear();
  int high = -1;
  for (int c; (c = GetByte()) != '>' && c >= 0;) {
    if (CharClass[c] == CharSpace) continue;
    int digit = GetHexDigit(c);
    // One bad digit spoils the whole string, but it is read up to its ">" so that the rest doesn't
    // come out as tokens.
    if (digit < 0) {
      while (c >= 0 && c != '>') c = GetByte();
      return TokInvalid;
    }
    if (high < 0) {
      high = digit;
    } else {
      AddToText(high << 4 | digit);
      high = -1;
    }
  }
  // A last digit without a partner is the high half: "<41 4>" ends in 0x40.
  if (high >= 0) AddToText(high << 4);
  return FinishText(token, TokString);
}

}  // namespace PDF
