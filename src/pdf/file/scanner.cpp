/*
 * Cuts the bytes of a buffered input into PDF tokens, and offers raw reads and searches on the
 * same input. NextToken skips white space and comments, looks at one byte and hands over to a scan
 * method, which sets the token and its value: numbers as integer and real, names and strings as
 * text that the next of them overwrites. FindForward, FindBackward and ReadLine move the stream
 * but leave the token alone, so callers go on with NextToken from there. For look-ahead, the state
 * is saved and put back when the guess was wrong.
 */
#include "pdf/file/scanner.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "bse/filters/byte_cursor.h"
#include "bse/work_limit.h"
#include "pdf/file/conformance.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/token_parts.h"

namespace PDF {

namespace {

constexpr size_t LongestKeyword = 9;
constexpr int BytesForWork = 4;  // in a search

// In bytes, for files that are checked against a version or a PDF/A level.
constexpr int OldStringLimit = 65535, PdfAStringLimit = 32767, NameLimit = 127;

// Appends the bytes at hand for which the test holds, in one piece.
template <class IsPlain>
void AppendRun(BSE::CByteCursor& in, std::string& text, IsPlain isPlain) {
  const size_t length = std::find_if_not(in.Data(), in.Data() + in.AtHand(), isPlain) - in.Data();
  text.append(reinterpret_cast<const char*>(in.Data()), length);
  in.Take(length);
}

// The byte that the digits behind a "#" stand for; -1 without two of them.
int ReadHexPair(BSE::CByteCursor& in) {
  int value = 0;
  for (int i = 0; i < 2; ++i) {
    const int digit = BSE::GetHexDigit(in.Peek());
    if (digit < 0) return -1;
    in.Take(1);
    value = value << 4 | digit;
  }
  return value;
}

std::string_view GetTail(std::string_view text, size_t length) {
  return text.substr(text.size() - std::min(length, text.size()));
}

}  // namespace

CScanner::CScanner(BSE::CBufferedInputStream* stream, BSE::IErrorContext* context, int conformance)
    : m_stream(stream), m_errorContext(context) {
  CConformance target(conformance);
  m_isPdfA = target.IsPdfA();
  if (target.HasOldLimits())
    m_stringLimit = OldStringLimit;
  else if (target.GetPart() >= 2)
    m_stringLimit = PdfAStringLimit;
  if (target.IsSet() && conformance < CConformance::Pdf20) m_nameLimit = NameLimit;
}

// False only at the end of the data. A lone ">" or a broken hex string gives TokInvalid and true,
// so a caller's loop goes on.
bool CScanner::NextToken() {
  ForgetWhiteSpace();
  int c;
  while ((c = SkipWhiteSpace()) == '%') SkipComment();
  if (c < 0) {
    m_token = TokEnd;
    return false;
  }
  if (m_isRecording) m_tokenStart = m_stream->Tell();
  m_token = TokInvalid;
  if (IsDigit(c) || c == '+' || c == '-' || c == '.') {
    ScanNumber();
    return true;
  }
  ++m_stream->m_cursor;
  switch (c) {
    case '/':
      ScanName();
      break;
    case '(':
      ScanLiteral();
      break;
    case '[':
      m_token = TokArrayBegin;
      break;
    case ']':
      m_token = TokArrayEnd;
      break;
    case '<':
      if (m_stream->PeekByte() == '<') {
        ++m_stream->m_cursor;
        m_token = TokDictBegin;
      } else {
        ScanHex();
      }
      break;
    case '>':
      if (m_stream->PeekByte() == '>') {
        ++m_stream->m_cursor;
        m_token = TokDictEnd;
      }
      break;
    default:
      ScanKeyword(c);
  }
  return true;
}

// Returns the first other byte without consuming it, -1 at the end.
int CScanner::SkipWhiteSpace() {
  BSE::CByteCursor in(*m_stream);
  int c;
  for (int previous = -1; IsWhiteSpace(c = in.Peek()); previous = c) {
    in.Take(1);
    if (!m_isPdfA) continue;
    // Kept for PDF/A only. A second byte clears the single space, while a carriage return followed
    // by a line feed still counts as one line end.
    m_hadSingleSpace = previous < 0 && c == ' ';
    m_hadSingleEOL = previous < 0 ? IsLineEnd(c) : m_hadSingleEOL && previous == '\r' && c == '\n';
    m_wasLastEOL = IsLineEnd(c);
  }
  return c;
}

void CScanner::SkipComment() {
  BSE::CByteCursor in(*m_stream);
  int c = in.Next();
  while (c >= 0 && !IsLineEnd(c)) c = in.Next();
  if (c == '\r' && in.Peek() == '\n') in.Next();
}

// Collects the digits as a whole mantissa and a power of ten: "-12.50" gives 1250 and -2, thus
// -12.5. Of several leading signs the last one counts. A sign behind a digit ends the number:
// "4-5" gives 4, and the rest of the word is skipped.
void CScanner::ScanNumber() {
  BSE::CByteCursor in(*m_stream);
  uint64_t mantissa = 0;
  int exponent = 0;
  bool negative = false, digits = false, point = false, overflow = false;
  for (;; in.Take(1)) {
    const int c = in.Peek();
    if (IsDigit(c)) {
      digits = true;
      // Another digit might overflow now. Digits before the point then only raise the exponent,
      // and those behind it are dropped.
      if (mantissa > INT64_MAX / 10) {
        overflow = true;
        exponent += !point;
      } else {
        mantissa = mantissa * 10 + (c - '0');
        exponent -= point;
      }
    } else if (c == '.' && !point) {
      point = true;
    } else if ((c == '-' || c == '+') && !digits && !point) {
      negative = c == '-';
    } else {
      break;
    }
  }
  while (IsRegular(in.Peek())) in.Take(1);

  if (!digits && !point && m_isPdfA) return;  // signs alone
  // The test in the loop lets through up to 9223372036854775809, two more than an int64_t holds,
  // so the mantissa is tested again.
  if (point || overflow || mantissa > INT64_MAX) {
    m_token = TokReal;
    const double value = TimesPowerOf10(static_cast<double>(mantissa), exponent);
    m_real = negative ? -value : value;
    m_integer = CutToInteger(m_real);
  } else {
    m_token = TokInteger;
    m_integer = negative ? -static_cast<int64_t>(mantissa) : static_cast<int64_t>(mantissa);
    m_real = static_cast<double>(m_integer);
  }
}

// Balanced inner parentheses belong to the text: "(a(b)c)" gives "a(b)c". A string that is not
// closed ends with the data and keeps what was read.
void CScanner::ScanLiteral() {
  m_text.clear();
  BSE::CByteCursor in(*m_stream);
  int depth = 1;
  for (;;) {
    AppendRun(in, m_text, [](int c) { return c != '(' && c != ')' && c != '\\' && c != '\r'; });

    int c = in.Next();
    if (c < 0) break;
    if (c == '\\') {
      if ((c = ReadEscape([&] { return in.Peek(); }, [&] { return in.Next(); })) < 0) continue;
    } else if (c == '\r') {
      if (in.Peek() == '\n') in.Next();
      c = '\n';
    } else if (c == '(') {
      ++depth;
    } else if (c == ')' && --depth == 0) {
      break;
    }
    m_text += static_cast<char>(c);
  }
  m_token = TokString;
  CheckLimit(m_stringLimit, Code::StringTooLong);
}

// White space between digits is passed over and a missing last digit counts as 0: "<90 1>" gives
// the bytes 90 and 10. Any other byte drops the text and skips to the ">", which leaves the
// TokInvalid set by NextToken.
void CScanner::ScanHex() {
  m_text.clear();
  BSE::CByteCursor in(*m_stream);
  int high = -1, c;
  while ((c = in.Next()) >= 0 && c != '>') {
    int digit = BSE::GetHexDigit(c);
    if (digit < 0) {
      if (IsWhiteSpace(c)) continue;
      m_text.clear();
      while (c >= 0 && c != '>') c = in.Next();
      return;
    }
    if (high < 0) {
      high = digit;
    } else {
      m_text += static_cast<char>(high << 4 | digit);
      high = -1;
    }
  }
  if (high >= 0) {
    m_text += static_cast<char>(high << 4);
    if (m_isPdfA) Warn(Code::OddHexString);
  }
  m_token = TokString;
  CheckLimit(m_stringLimit, Code::StringTooLong);
}

void CScanner::ScanName() {
  m_text.clear();
  for (BSE::CByteCursor in(*m_stream); IsRegular(in.Peek());) {
    if (in.Peek() != '#') {
      AppendRun(in, m_text, [](int c) { return IsRegular(c) && c != '#'; });
      continue;
    }
    // An escaped byte is appended as it is, even a delimiter: "A#2FB" gives "A/B" as one name.
    in.Take(1);
    if (const int byte = ReadHexPair(in); byte >= 0) m_text += static_cast<char>(byte);  // else the "#" is dropped
  }
  m_token = TokName;
  CheckLimit(m_nameLimit, Code::NameTooLong);
}

void CScanner::ScanKeyword(int first) {
  BSE::CByteCursor in(*m_stream);
  char word[LongestKeyword + 1] = {static_cast<char>(first)};
  size_t length = 1;
  // The whole word is consumed, but ten bytes at most are kept. That is one more than the longest
  // keyword, so an overlong word cannot match by its beginning.
  for (int c; IsRegular(c = in.Peek()); in.Take(1))
    if (length < sizeof word) word[length++] = static_cast<char>(c);
  m_token = FindKeyword({word, length});
}

void CScanner::CheckLimit(int64_t limit, unsigned warning) {
  if (limit < 0 || int64_t(m_text.size()) <= limit) return;
  Warn(warning);
  if (m_token == TokName && m_isPdfA) m_text.resize(limit);
}

void CScanner::Warn(unsigned code) { BSE::ReportError(m_errorContext, new CError(code)); }

// For "12 0 R" with 12 current, this gives generation 0 and leaves the stream behind the "R", with
// 12 still the current integer. On failure the stream and the token are as before.
bool CScanner::TakeReference(int64_t& generation) {
  // Nearly always the window holds enough to decide.
  const unsigned char *p = m_stream->m_cursor, *end = m_stream->m_end;
  while (p < end && IsWhiteSpace(*p)) ++p;
  if (p < end && !IsDigit(*p) && *p != '%' && *p != '+' && *p != '-') return false;
  const unsigned char* digits = p;
  int64_t value = 0;
  while (p < end && IsDigit(*p) && p - digits < 10) value = value * 10 + (*p++ - '0');
  if (p < end && p > digits && IsWhiteSpace(*p)) {
    while (p < end && IsWhiteSpace(*p)) ++p;
    // The byte behind the "R" has to be in the window as well: in "1 0 RG" the word is another
    // one.
    if (p + 1 < end && *p != '%') {
      if (*p != 'R' || IsRegular(p[1])) return false;
      generation = value;
      m_stream->m_cursor = p + 1;
      return true;
    }
  }

  // Comments, signs, long numbers and the end of the window are left to the slower way over
  // tokens.
  SState state;
  SaveState(state);
  if (NextToken() && m_token == TokInteger) {
    int64_t number = m_integer;
    if (NextToken() && m_token == TokR) {
      generation = number;
      m_token = TokInteger;
      m_integer = state.integer;
      return true;
    }
  }
  RestoreState(state);
  return false;
}

// Positions.

bool CScanner::Seek(int64_t position) {
  if (position == m_stream->Tell()) return true;
  return position >= 0 && m_stream->Seek(position);
}

bool CScanner::Rewind() {
  m_lastError = m_stream->Rewind() ? 0 : Code::CannotSeek;
  return m_lastError == 0;
}

bool CScanner::SeekToEnd() {
  m_lastError = BSE::SeekToEnd(m_stream) ? 0 : Code::CannotSeek;
  return m_lastError == 0;
}

void CScanner::SaveState(SState& state) const {
  state.token = m_token;
  state.integer = m_integer;
  state.real = m_real;
  if (m_token == TokString || m_token == TokName) state.text = m_text;
  state.position = m_stream->Tell();
}

void CScanner::RestoreState(SState& state) {
  m_token = state.token;
  m_integer = state.integer;
  m_real = state.real;
  m_text = std::move(state.text);
  Seek(state.position);
  state = SState();
}

int64_t CScanner::SkipOneWhiteSpace() {
  int c = m_stream->PeekByte();
  if (c == ' ' || c == '\n' || c == '\r') ++m_stream->m_cursor;
  return m_stream->Tell();
}

int64_t CScanner::SkipToWhiteSpace() {
  int c;
  while ((c = m_stream->PeekByte()) >= 0 && !IsWhiteSpace(c)) ++m_stream->m_cursor;
  return m_stream->Tell();
}

// For PDF/A, notes whether a line feed, or a carriage return with one, follows directly. Blanks
// before it or a lone carriage return clear the flag but are consumed, so the returned position
// lies behind them.
int64_t CScanner::SkipEOLAfterStream() {
  m_hadStreamEOL = m_isPdfA;
  int c;
  while ((c = m_stream->PeekByte()) == ' ') {
    ++m_stream->m_cursor;
    m_hadStreamEOL = false;
  }
  if (c == '\r') {
    ++m_stream->m_cursor;
    c = m_stream->PeekByte();
    if (c != '\n') m_hadStreamEOL = false;
  }
  if (c == '\n')
    ++m_stream->m_cursor;
  else
    m_hadStreamEOL = false;
  return m_stream->Tell();
}

// On a mismatch the stream returns to the first byte behind the white space, so another keyword
// can be tried there. What follows the keyword is not looked at.
bool CScanner::TakeKeyword(EToken keyword) {
  m_token = TokUnknown;
  ForgetWhiteSpace();
  SkipWhiteSpace();
  int64_t start = m_stream->Tell();
  for (char expected : GetKeyword(keyword)) {
    if (m_stream->GetByte() == expected) continue;
    Seek(start);
    return false;
  }
  m_token = keyword;
  return true;
}

bool CScanner::TakeDigits(int64_t& value) {
  ForgetWhiteSpace();
  if (!IsDigit(SkipWhiteSpace())) return false;
  // Capped at each step, so that no number of digits can overflow: 99999999999 gives 2147483647.
  for (value = 0; IsDigit(m_stream->PeekByte());)
    value = std::min<int64_t>(value * 10 + (m_stream->GetByte() - '0'), INT32_MAX);
  return true;
}

// Both keywords begin with "end", so one search finds either. At a word such as "endless" one byte
// is consumed and the search goes on. The stream is left at the start of the keyword.
int64_t CScanner::FindEndStream() {
  for (int64_t position; (position = FindForward("end")) >= 0; m_stream->GetByte())
    if (TakeKeyword(TokEndStream) || TakeKeyword(TokEndObj)) return SeekAndTell(position);
  return -1;
}

int64_t CScanner::FindForward(const char* text) {
  const size_t length = text ? strlen(text) : 0;
  if (length == 0) return -1;
  std::string border;  // the end of the windows before, where a match may begin
  while (m_stream->PeekByte() >= 0) {
    const std::string_view window(reinterpret_cast<const char*>(m_stream->m_cursor),
                                  m_stream->m_end - m_stream->m_cursor);
    const int64_t position = m_stream->Tell();
    BSE::CWorkLimit::SpendOnStep(window.size() / BytesForWork);
    // The border is shorter than the text, and so is the piece added to it, so a match found here
    // spans windows. For "%%EOF", a border of "%%E" and a window that begins with "OF" join up.
    if (!border.empty()) {
      const size_t at = std::string(border).append(window.substr(0, length - 1)).find(text);
      if (at != border.npos) return SeekAndTell(position - std::ssize(border) + at);
    }
    if (const void* found = memmem(window.data(), window.size(), text, length)) {
      m_stream->m_cursor = static_cast<const unsigned char*>(found);
      return m_stream->Tell();
    }
    border.append(GetTail(window, length - 1));
    border = std::string(GetTail(border, length - 1));
    m_stream->m_cursor = m_stream->m_end;
  }
  return -1;
}

int64_t CScanner::FindBackward(const char* text) {
  size_t length = text ? strlen(text) : 0;
  if (length == 0) return -1;
  // What is looked for is mostly near the end, so the first steps are short.
  std::vector<unsigned char> block;
  int64_t end = m_stream->Tell() + int64_t(length) - 1;
  for (int64_t step = 1024; end >= int64_t(length); step = std::min<int64_t>(step * 4, 1 << 20)) {
    int64_t begin = std::max<int64_t>(0, end - step);
    block.resize(end - begin);
    if (!m_stream->Seek(begin)) return -1;
    const size_t size = m_stream->ReadBlock(block.data(), block.size());
    const size_t at = std::string_view(reinterpret_cast<const char*>(block.data()), size).rfind(text);
    if (at != std::string_view::npos) return SeekAndTell(begin + at);
    if (begin == 0) break;
    // Blocks overlap by one byte less than the text, so a match across their boundary is found.
    // For "startxref" and a begin of 1000, the next block ends at 1008.
    end = begin + int64_t(length) - 1;
  }
  return -1;
}

// A longer line is cut to `size` - 1 bytes but consumed in full. The line ends behind it are
// skipped together, so empty lines that follow are not returned.
bool CScanner::ReadLine(char* buffer, int size) {
  int c = m_stream->PeekByte();
  if (c < 0) return false;
  int length = 0;
  for (; (c = m_stream->PeekByte()) >= 0 && !IsLineEnd(c); ++m_stream->m_cursor)
    if (length < size - 1) buffer[length++] = static_cast<char>(c);
  buffer[length] = 0;
  while (IsLineEnd(m_stream->PeekByte())) ++m_stream->m_cursor;
  return true;
}

}  // namespace PDF
