#include "pdf/file/scanner.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "pdf/file/conformance.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/error.h"

namespace PDF {

namespace {

// The texts of the tokens from TokNull on, in their order; empty for those that are no keywords.
constexpr std::string_view Keywords[] = {
    "null", "false",  "true", "",        "",          "",   "",   "",    "",    "",   "",   "stream", "endstream", "R",
    "obj",  "endobj", "xref", "trailer", "startxref", "",   "",   "",    "'",   "\"", "B",  "B*",     "BDC",       "BI",
    "BMC",  "BT",     "BX",   "CS",      "Do",        "DP", "EI", "EMC", "ET",  "EX", "F",  "G",      "I",         "ID",
    "J",    "K",      "M",    "MP",      "Q",         "RG", "S",  "SC",  "SCN", "T*", "TD", "TJ",     "TL",        "Tc",
    "Td",   "Tf",     "Tj",   "Tm",      "Tr",        "Ts", "Tw", "Tz",  "W*",  "W",  "b",  "b*",     "c",         "cm",
    "cs",   "d",      "d0",   "d1",      "f",         "f*", "g",  "gs",  "h",   "i",  "j",  "k",      "l",         "m",
    "n",    "q",      "re",   "rg",      "ri",        "rl", "s",  "sc",  "scn", "sh", "v",  "w",      "y"};
static_assert(std::size(Keywords) == Op_y);
constexpr size_t LongestKeyword = 9;

EToken FindKeyword(std::string_view word) {
  auto found = std::find(std::begin(Keywords), std::end(Keywords), word);
  return found == std::end(Keywords) ? TokUnknown : EToken(TokNull + (found - Keywords));
}

int HexDigit(int c) {
  if (IsDigit(c)) return c - '0';
  if (c >= 'A' && c <= 'F') return c - 'A' + 10;
  if (c >= 'a' && c <= 'f') return c - 'a' + 10;
  return -1;
}

double TimesPowerOf10(double value, int exponent) {
  static constexpr double Powers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                                      1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};
  if (exponent <= 0 && exponent >= -22) return value / Powers[-exponent];
  if (exponent > 0 && exponent <= 22) return value * Powers[exponent];
  return value * std::pow(10.0, exponent);
}

// The window of a stream in local variables, for loops over many bytes.
class CWindow {
public:
  explicit CWindow(BSE::CBufferedInputStream& stream) : m_stream(stream), p(stream.m_cursor), end(stream.m_end) {}
  ~CWindow() { m_stream.m_cursor = p; }

  int Get() { return p < end || Refill() ? *p++ : -1; }
  int Peek() { return p < end || Refill() ? *p : -1; }
  void Back() { --p; }  // after Get has given a byte

private:
  bool Refill() {
    m_stream.m_cursor = p;
    bool filled = m_stream.Refill();
    p = m_stream.m_cursor;
    end = m_stream.m_end;
    return filled && p < end;
  }

  BSE::CBufferedInputStream& m_stream;

public:
  const unsigned char* p;
  const unsigned char* end;
};

// The byte that a backslash and what follows it stand for; -1 for none.
int ReadEscape(CWindow& w) {
  constexpr std::string_view Letters = "nrtbf", Meanings = "\n\r\t\b\f";
  auto isOctal = [](int c) { return c >= '0' && c <= '7'; };
  int c = w.Get();
  if (c == '\r' && w.Peek() == '\n') w.Get();
  if (c == '\r' || c == '\n') return -1;
  if (size_t letter = Letters.find(static_cast<char>(c)); letter != Letters.npos) return Meanings[letter];
  if (!isOctal(c)) return c;
  c -= '0';
  for (int i = 0; i < 2 && isOctal(w.Peek()); ++i) c = c * 8 + (w.Get() - '0');
  return c;
}

}  // namespace

CScanner::CScanner(BSE::CBufferedInputStream* stream, BSE::IErrorContext* context, int conformance)
    : m_stream(stream), m_pContext(context) {
  CConformance target(conformance);
  m_bPdfA = target.IsPdfA();
  if (target.HasOldLimits())
    m_nStringLimit = 65535;
  else if (target.GetPart() >= 2)
    m_nStringLimit = 32767;
  if (target.IsSet() && conformance < CConformance::Pdf20) m_nNameLimit = 127;
}

bool CScanner::NextToken() {
  ForgetWhiteSpace();
  int c;
  while ((c = SkipWhiteSpace()) == '%') SkipComment();
  if (c < 0) {
    m_token = TokEnd;
    return false;
  }
  if (m_bRecording) m_nTokenStart = m_stream->Tell();
  ++m_stream->m_cursor;
  m_token = TokInvalid;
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
      if (IsDigit(c) || c == '+' || c == '-' || c == '.')
        ScanNumber(c);
      else
        ScanKeyword(c);
  }
  return true;
}

// Returns the first other byte without consuming it, -1 at the end.
int CScanner::SkipWhiteSpace() {
  CWindow w(*m_stream);
  int c;
  if (!m_bPdfA) {
    while ((c = w.Get()) >= 0 && CharClass[c] == CharSpace) {
    }
  } else {
    int last = -1;
    for (int count = 0; (c = w.Get()) >= 0 && CharClass[c] == CharSpace; last = c) {
      bool eol = c == '\r' || c == '\n';
      ++count;
      m_bSingleSpace = count == 1 && c == ' ';
      m_bSingleEOL = (count == 1 && eol) || (count == 2 && last == '\r' && c == '\n');
      m_bLastEOL = eol;
    }
  }
  if (c >= 0) w.Back();
  return c;
}

void CScanner::SkipComment() {
  CWindow w(*m_stream);
  int c;
  while ((c = w.Get()) >= 0 && c != '\r' && c != '\n') {
  }
  if (c == '\r' && w.Peek() == '\n') w.Get();
}

void CScanner::ScanNumber(int c) {
  CWindow w(*m_stream);
  uint64_t mantissa = 0;
  int exponent = 0;
  bool negative = false, digits = false, point = false, overflow = false;
  for (;; c = w.Get()) {
    if (IsDigit(c)) {
      digits = true;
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
  while (c >= 0 && CharClass[c] == CharRegular) c = w.Get();
  if (c >= 0) w.Back();

  if (!digits && !point && m_bPdfA) return;  // signs alone
  if (point || overflow || mantissa > INT64_MAX) {
    m_token = TokReal;
    double value = TimesPowerOf10(static_cast<double>(mantissa), exponent);
    m_fReal = negative ? -value : value;
    m_nInteger = value < 9.2e18 ? static_cast<int64_t>(m_fReal) : negative ? INT64_MIN : INT64_MAX;
  } else {
    m_token = TokInteger;
    m_nInteger = negative ? -static_cast<int64_t>(mantissa) : static_cast<int64_t>(mantissa);
    m_fReal = static_cast<double>(m_nInteger);
  }
}

void CScanner::ScanLiteral() {
  m_text.clear();
  CWindow w(*m_stream);
  int depth = 1;
  for (;;) {
    // Most bytes stand for themselves.
    const unsigned char* run = w.p;
    while (w.p < w.end && *w.p != '(' && *w.p != ')' && *w.p != '\\' && *w.p != '\r') ++w.p;
    m_text.append(reinterpret_cast<const char*>(run), w.p - run);

    int c = w.Get();
    if (c < 0) break;
    if (c == '\\') {
      if ((c = ReadEscape(w)) < 0) continue;
    } else if (c == '\r') {
      if (w.Peek() == '\n') w.Get();
      c = '\n';
    } else if (c == '(') {
      ++depth;
    } else if (c == ')' && --depth == 0) {
      break;
    }
    m_text += static_cast<char>(c);
  }
  m_token = TokString;
  CheckLimit(m_nStringLimit, Code::StringTooLong);
}

void CScanner::ScanHex() {
  m_text.clear();
  CWindow w(*m_stream);
  int high = -1, c;
  while ((c = w.Get()) >= 0 && c != '>') {
    int digit = HexDigit(c);
    if (digit < 0) {
      if (CharClass[c] == CharSpace) continue;
      m_text.clear();
      while ((c = w.Get()) >= 0 && c != '>') {
      }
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
    if (m_bPdfA) Warn(Code::OddHexString);
  }
  m_token = TokString;
  CheckLimit(m_nStringLimit, Code::StringTooLong);
}

void CScanner::ScanName() {
  m_text.clear();
  {
    CWindow w(*m_stream);
    for (;;) {
      const unsigned char* run = w.p;
      while (w.p < w.end && CharClass[*w.p] == CharRegular && *w.p != '#') ++w.p;
      m_text.append(reinterpret_cast<const char*>(run), w.p - run);

      int c = w.Get();
      if (c < 0) break;
      if (c == '#') {
        int high = HexDigit(w.Peek());
        if (high < 0) continue;  // a "#" on its own is dropped
        w.Get();
        int low = HexDigit(w.Peek());
        if (low < 0) continue;
        w.Get();
        c = high << 4 | low;
      } else if (CharClass[c] != CharRegular) {
        w.Back();
        break;
      }
      m_text += static_cast<char>(c);
    }
  }
  m_token = TokName;
  CheckLimit(m_nNameLimit, Code::NameTooLong);
}

void CScanner::ScanKeyword(int first) {
  CWindow w(*m_stream);
  char word[LongestKeyword + 1] = {static_cast<char>(first)};
  size_t length = 1;
  int c;
  while ((c = w.Get()) >= 0 && CharClass[c] == CharRegular)
    if (length < sizeof word) word[length++] = static_cast<char>(c);
  if (c >= 0) w.Back();
  m_token = FindKeyword({word, length});
}

void CScanner::CheckLimit(int64_t limit, unsigned warning) {
  if (limit < 0 || int64_t(m_text.size()) <= limit) return;
  Warn(warning);
  if (m_token == TokName && m_bPdfA) m_text.resize(limit);
}

void CScanner::Warn(unsigned code) { BSE::ReportError(m_pContext, new CError(code)); }

bool CScanner::TakeReference(int64_t& generation) {
  // Nearly always the window holds enough to decide.
  const unsigned char *p = m_stream->m_cursor, *end = m_stream->m_end;
  while (p < end && CharClass[*p] == CharSpace) ++p;
  if (p < end && !IsDigit(*p) && *p != '%' && *p != '+' && *p != '-') return false;
  const unsigned char* digits = p;
  int64_t value = 0;
  while (p < end && IsDigit(*p) && p - digits < 10) value = value * 10 + (*p++ - '0');
  if (p < end && p > digits && CharClass[*p] == CharSpace) {
    while (p < end && CharClass[*p] == CharSpace) ++p;
    if (p + 1 < end && *p != '%') {
      if (*p != 'R' || CharClass[p[1]] == CharRegular) return false;
      generation = value;
      m_stream->m_cursor = p + 1;
      return true;
    }
  }

  SState state;
  SaveState(state);
  if (NextToken() && m_token == TokInteger) {
    int64_t number = m_nInteger;
    if (NextToken() && m_token == TokR) {
      generation = number;
      m_token = TokInteger;
      m_nInteger = state.integer;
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
  m_nLastError = m_stream->Rewind() ? 0 : Code::CannotSeek;
  return m_nLastError == 0;
}

bool CScanner::SeekToEnd() {
  m_nLastError = BSE::SeekToEnd(m_stream) ? 0 : Code::CannotSeek;
  return m_nLastError == 0;
}

void CScanner::SaveState(SState& state) const {
  state.token = m_token;
  state.integer = m_nInteger;
  state.real = m_fReal;
  if (m_token == TokString || m_token == TokName) state.text = m_text;
  state.position = m_stream->Tell();
}

void CScanner::RestoreState(SState& state) {
  m_token = state.token;
  m_nInteger = state.integer;
  m_fReal = state.real;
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
  while ((c = m_stream->PeekByte()) >= 0 && CharClass[c] != CharSpace) ++m_stream->m_cursor;
  return m_stream->Tell();
}

int64_t CScanner::SkipEOLAfterStream() {
  m_bStreamEOL = m_bPdfA;
  int c;
  while ((c = m_stream->PeekByte()) == ' ') {
    ++m_stream->m_cursor;
    m_bStreamEOL = false;
  }
  if (c == '\r') {
    ++m_stream->m_cursor;
    c = m_stream->PeekByte();
    if (c != '\n') m_bStreamEOL = false;
  }
  if (c == '\n')
    ++m_stream->m_cursor;
  else
    m_bStreamEOL = false;
  return m_stream->Tell();
}

bool CScanner::TakeKeyword(EToken keyword) {
  m_token = TokUnknown;
  ForgetWhiteSpace();
  SkipWhiteSpace();
  int64_t start = m_stream->Tell();
  for (char expected : Keywords[keyword - TokNull]) {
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
  for (value = 0; IsDigit(m_stream->PeekByte());)
    value = std::min<int64_t>(value * 10 + (m_stream->GetByte() - '0'), INT32_MAX);
  return true;
}

int64_t CScanner::FindEndStream() {
  for (int64_t position; (position = FindForward("end")) >= 0; m_stream->GetByte())
    if (TakeKeyword(TokEndStream) || TakeKeyword(TokEndObj)) return Seek(position) ? position : -1;
  return -1;
}

int64_t CScanner::FindForward(const char* text) {
  size_t length = text ? strlen(text) : 0;
  if (length == 0 || length > 64) return -1;
  unsigned char border[128];  // the end of one window and the start of the next
  size_t kept = 0;
  while (m_stream->PeekByte() >= 0) {
    const unsigned char *begin = m_stream->m_cursor, *end = m_stream->m_end;
    int64_t position = m_stream->Tell();
    if (kept > 0) {
      size_t added = std::min<size_t>(length - 1, end - begin);
      memcpy(border + kept, begin, added);
      if (auto* found = static_cast<unsigned char*>(memmem(border, kept + added, text, length))) {
        position += (found - border) - int64_t(kept);
        return Seek(position) ? position : -1;
      }
    }
    if (auto* found = static_cast<const unsigned char*>(memmem(begin, end - begin, text, length))) {
      m_stream->m_cursor = found;
      return position + (found - begin);
    }
    // Keep what may begin a match; a short window adds to what was kept before.
    size_t size = end - begin;
    if (size >= length - 1) {
      kept = length - 1;
      memcpy(border, end - kept, kept);
    } else {
      memcpy(border + kept, begin, size);
      kept += size;
      size_t surplus = kept > length - 1 ? kept - (length - 1) : 0;
      memmove(border, border + surplus, kept - surplus);
      kept -= surplus;
    }
    m_stream->m_cursor = end;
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
    size_t size = m_stream->ReadBlock(block.data(), block.size());
    for (size_t last = size; last >= length;) {
      auto* found = static_cast<unsigned char*>(memrchr(block.data(), text[0], last - length + 1));
      if (!found) break;
      if (memcmp(found, text, length) == 0) {
        int64_t position = begin + (found - block.data());
        return Seek(position) ? position : -1;
      }
      last = found - block.data() + length - 1;
    }
    if (begin == 0) break;
    end = begin + int64_t(length) - 1;
  }
  return -1;
}

bool CScanner::ReadLine(char* buffer, int size) {
  int c = m_stream->PeekByte();
  if (c < 0) return false;
  int length = 0;
  for (; c >= 0 && c != '\r' && c != '\n'; ++m_stream->m_cursor, c = m_stream->PeekByte())
    if (length < size - 1) buffer[length++] = static_cast<char>(c);
  buffer[length] = 0;
  for (; c == '\r' || c == '\n'; c = m_stream->PeekByte()) ++m_stream->m_cursor;
  return true;
}

}  // namespace PDF
