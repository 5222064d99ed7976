/*
 * Cuts a content stream into tokens. Bytes pass through a window from m_cursor to m_end with a NUL
 * behind it, which counts as white space, so loops over regular characters stop there without
 * testing for the end at each byte. A number or word that reaches the end of the window is scanned
 * again after Extend has moved it to the front and read on. Names and strings are gathered in
 * m_text and copied to the arena, where they last until ReleaseTexts. Read and Unread move the
 * same cursor, so raw bytes can be taken or put back between two tokens.
 */
#include "pdf/content/content_scanner.h"

#include <algorithm>
#include <array>
#include <cstring>

#include "pdf/content/operators.h"

namespace PDF {
namespace {

constexpr size_t kWindow = 65536;
constexpr size_t kMaxText = 16 << 20;  // longer strings lose their end

enum EClass : uint8_t { kRegular, kSpace, kDelimiter };

constexpr std::array<uint8_t, 256> kClasses = [] {
  std::array<uint8_t, 256> classes{};
  for (int c : {0x00, 0x09, 0x0A, 0x0C, 0x0D, 0x20}) classes[c] = kSpace;
  for (char c : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'}) classes[static_cast<unsigned char>(c)] = kDelimiter;
  return classes;
}();

inline uint8_t GetClass(char c) { return kClasses[static_cast<unsigned char>(c)]; }
// A character below '0' wraps to a large unsigned value, so one comparison covers both ends.
inline bool IsDigit(char c) { return static_cast<unsigned char>(c - '0') < 10; }

// Setting 0x20 turns 'A' into 'a' and leaves a -1 for the end of the data negative, so that is no
// digit either.
int GetHexDigit(int c) {
  if (c >= '0' && c <= '9') return c - '0';
  c |= 0x20;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// Powers of ten up to 1e22 are exact in a double, so one step with this table rounds only once.
// Scale needs several steps beyond that: -45 divides by 1e22 twice and then by 10.
constexpr double kPowers[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8,  1e9,  1e10, 1e11,
                              1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18, 1e19, 1e20, 1e21, 1e22};

double Scale(double value, int exponent) {
  for (; exponent > 22; exponent -= 22) value *= 1e22;
  for (; exponent < -22; exponent += 22) value /= 1e22;
  return exponent >= 0 ? value * kPowers[exponent] : value / kPowers[-exponent];
}

}  // namespace

// Texts in blocks that stay where they are until all are released.
class CContentScanner::CArena {
public:
  char* Add(size_t size) {
    if (size > m_free) {
      if (!m_used.empty() && m_block + 1 < m_used.size() && m_used[m_block + 1].size() >= size) {
        ++m_block;
      } else {
        // The rest of the current block is given up. Growing the outer vector moves the blocks but
        // not their bytes, so texts handed out before stay where they are.
        m_used.emplace_back(std::max<size_t>(size, 4096));
        m_block = m_used.size() - 1;
      }
      m_next = m_used[m_block].data();
      m_free = m_used[m_block].size();
    }
    char* result = m_next;
    m_next += size;
    m_free -= size;
    return result;
  }

  size_t GetUsed() const { return m_block * kWindow + (m_used.empty() ? 0 : m_used[m_block].size() - m_free); }

  // Ends the life of all texts. The first block is kept for reuse unless it is larger than
  // kWindow, so one huge string does not hold on to its memory.
  void Clear() {
    if (m_used.empty()) return;
    if (m_used.size() > 1) m_used.resize(1);
    if (m_used[0].size() > kWindow) m_used.clear();
    m_block = 0;
    m_next = m_used.empty() ? nullptr : m_used[0].data();
    m_free = m_used.empty() ? 0 : m_used[0].size();
  }

private:
  std::vector<std::vector<char>> m_used;
  size_t m_block = 0;
  char* m_next = nullptr;
  size_t m_free = 0;
};

CContentScanner::CContentScanner(BSE::IStream* content)
    : m_stream(content), m_window(1), m_arena(std::make_unique<CArena>()) {
  // The window starts as a single NUL, so the first token runs into its end at once and triggers
  // the first read.
  m_cursor = m_end = m_window.data();
  m_atEnd = !BSE::IsValidStream(content);
}

CContentScanner::~CContentScanner() = default;

// Only the low eight bits count, so a -1 would pass as regular; test for the end of the data
// before.
bool CContentScanner::IsRegular(int byte) { return kClasses[byte & 0xFF] == kRegular; }

bool CContentScanner::Rewind() {
  ReleaseTexts();
  m_cursor = m_end = m_window.data();
  m_window[0] = 0;
  m_atEnd = !BSE::IsValidStream<unsigned char>(m_stream.Get()) || !m_stream->Rewind();
  return !m_atEnd;
}

void CContentScanner::ReleaseTexts() { m_arena->Clear(); }
bool CContentScanner::HasManyTexts() const { return m_arena->GetUsed() > kWindow; }

// True means to scan again from m_cursor, even if no more bytes came, since the window has moved
// and pointers into it are void; the next call then answers false. With more than kWindow bytes
// unread it refuses, which bounds the window and cuts such a token.
bool CContentScanner::Extend() {
  if (m_atEnd || m_end - m_cursor > static_cast<ptrdiff_t>(kWindow)) return false;
  Refill();
  return true;
}

// Moves the unread bytes to the front and reads up to kWindow behind them. Callers may keep at
// most kWindow bytes, or these, the new ones and the NUL might not fit. Only a read of 0 bytes
// counts as the end, not a short one.
bool CContentScanner::Refill() {
  if (m_atEnd) return false;
  const char* start = m_cursor;
  const size_t kept = m_end - start;
  if (m_window.size() < 2 * kWindow + 2) {
    std::vector<char> window(2 * kWindow + 2);
    std::memcpy(window.data(), start, kept);
    m_window.swap(window);
  } else {
    std::memmove(m_window.data(), start, kept);
  }
  char* data = m_window.data();
  size_t read = m_stream->Read(reinterpret_cast<unsigned char*>(data) + kept, kWindow);
  m_cursor = data;
  m_end = data + kept + read;
  data[kept + read] = 0;
  m_atEnd = read == 0;
  return !m_atEnd;
}

size_t CContentScanner::Read(unsigned char* buffer, size_t size) {
  size_t done = 0;
  while (done < size && (m_cursor != m_end || Refill())) {
    size_t part = std::min<size_t>(size - done, m_end - m_cursor);
    std::memcpy(buffer + done, m_cursor, part);
    m_cursor += part;
    done += part;
  }
  return done;
}

// Builds a new window because there may be no room in front of the cursor. It has space for the
// NUL and is at least as large as Refill requires.
void CContentScanner::Unread(const unsigned char* bytes, size_t size) {
  if (size == 0) return;
  const size_t rest = m_end - m_cursor;
  std::vector<char> window(std::max(2 * kWindow + 2, size + rest + 1));
  std::memcpy(window.data(), bytes, size);
  std::memcpy(window.data() + size, m_cursor, rest);
  m_window.swap(window);
  m_cursor = m_window.data();
  m_end = m_cursor + size + rest;
  m_window[size + rest] = 0;
}

uint32_t CContentScanner::Next(COperand& token) {
  for (;;) {
    // The NUL behind the window counts as white space, so the loop ends there by itself.
    while (GetClass(*m_cursor) == kSpace)
      if (m_cursor++ == m_end) {
        // Back onto the closing NUL, so that Refill has no bytes to keep. A NUL within the content
        // is passed like a blank.
        --m_cursor;
        if (!Refill()) return token.kind = kTokenEnd;
      }
    const char c = *m_cursor;
    token.real = 0.0;
    token.integer = 0;
    switch (c) {
      case '0':
      case '1':
      case '2':
      case '3':
      case '4':
      case '5':
      case '6':
      case '7':
      case '8':
      case '9':
      case '+':
      case '-':
      case '.':
        return token.kind = ScanNumber(token);
      case '/':
        ++m_cursor;
        return ScanName(token);
      case '(':
        ++m_cursor;
        return ScanLiteralString(token);
      case '[':
        ++m_cursor;
        return token.kind = kTokenArrayBegin;
      case ']':
        ++m_cursor;
        return token.kind = kTokenArrayEnd;
      case '<':
        ++m_cursor;
        if (PeekByte() != '<') return ScanHexString(token);
        ++m_cursor;
        return token.kind = kTokenDictionaryBegin;
      case '>':
        ++m_cursor;
        if (PeekByte() != '>') return token.kind = kTokenInvalid;
        ++m_cursor;
        return token.kind = kTokenDictionaryEnd;
      case '%':
        // The LF of a CR LF pair is left over and then skipped as white space.
        for (int byte = GetByte(); byte >= 0 && byte != '\r' && byte != '\n';) byte = GetByte();
        break;
      default:
        return token.kind = ScanWord(token);
    }
  }
}

// Gathers the digits in one integer and counts decimal places: "12.50" gives 1250 with exponent
// -2, so real is 12.5 and integer 12. Past kLimit digits are no longer taken in; those before the
// point raise the exponent instead, so twenty nines become a real with 18 digits and exponent 2.
// The last of several signs counts, and a sign or point alone gives 0.
uint32_t CContentScanner::ScanNumber(COperand& token) {
  constexpr int64_t kLimit = 0x0CCCCCCCCCCCCCCC;
  for (;;) {
    const char* p = m_cursor;
    bool negative = false;
    while (*p == '-' || *p == '+') negative = *p++ == '-';
    int64_t mantissa = 0;
    int exponent = 0;
    while (IsDigit(*p)) {
      if (mantissa <= kLimit)
        mantissa = mantissa * 10 + (*p - '0');
      else if (exponent < 400)
        ++exponent;
      ++p;
    }
    bool real = exponent > 0;
    if (*p == '.') {
      real = true;
      for (++p; IsDigit(*p); ++p)
        if (mantissa <= kLimit && exponent > -400) mantissa = mantissa * 10 + (*p - '0'), --exponent;
    }
    // What still belongs to the run is dropped, as in "12abc".
    while (GetClass(*p) == kRegular) ++p;
    if (p == m_end && Extend()) continue;  // the number may go on
    m_cursor = p;

    if (negative) mantissa = -mantissa;
    if (!real) {
      token.integer = mantissa;
      token.real = static_cast<double>(mantissa);
      return kTokenInteger;
    }
    double value = static_cast<double>(mantissa);
    if (exponent < 0 && exponent >= -22)
      value /= kPowers[-exponent];
    else if (exponent != 0)
      value = Scale(value, exponent);
    token.real = value;
    // Converting a double outside the range of int64_t is undefined, so large values are clamped
    // first. Others lose their fraction.
    token.integer = value > 9.2e18 ? INT64_MAX : value < -9.2e18 ? INT64_MIN : static_cast<int64_t>(value);
    return kTokenReal;
  }
}

uint32_t CContentScanner::ScanWord(COperand& token) {
  for (;;) {
    // Starts behind the first byte, so that a stray ')' or '}' is consumed and the scanner moves
    // on.
    const char* p = m_cursor + 1;
    while (GetClass(*p) == kRegular) ++p;
    if (p == m_end && Extend()) continue;
    uint32_t kind = FindKeyword(m_cursor, p - m_cursor);
    m_cursor = p;
    if (kind == kTokenTrue) token.integer = 1;
    return kind;
  }
}

uint32_t CContentScanner::FinishText(COperand& token, uint32_t kind) {
  // The extra byte is a NUL that makes the text a C string. Strings may contain NULs themselves,
  // so go by length there.
  char* text = m_arena->Add(m_text.size() + 1);
  std::memcpy(text, m_text.c_str(), m_text.size() + 1);
  token.text = text;
  token.length = static_cast<uint32_t>(m_text.size());
  return token.kind = kind;
}

uint32_t CContentScanner::ScanName(COperand& token) {
  m_text.clear();
  for (int c; (c = PeekByte()) >= 0 && kClasses[c] == kRegular;) {
    ++m_cursor;
    // '#' and two hex digits stand for one byte: "A#42" gives AB. If the digits are incomplete,
    // the '#' and a first digit already read are dropped.
    if (c == '#') {
      int high = GetHexDigit(PeekByte());
      if (high < 0) continue;
      ++m_cursor;
      int low = GetHexDigit(PeekByte());
      if (low < 0) continue;
      ++m_cursor;
      c = high << 4 | low;
    }
    if (m_text.size() < kMaxText) m_text += static_cast<char>(c);
  }
  return FinishText(token, kTokenName);
}

uint32_t CContentScanner::ScanLiteralString(COperand& token) {
  m_text.clear();
  for (int depth = 1;;) {
    // Plain runs are copied at once.
    const char* p = m_cursor;
    while (*p != '(' && *p != ')' && *p != '\\' && *p != '\r' && p != m_end) ++p;
    if (m_text.size() < kMaxText) m_text.append(m_cursor, p);
    m_cursor = p;
    int c = GetByte();
    if (c < 0) break;
    if (c == ')' && --depth == 0) break;
    // Inner pairs stay in the text: "(a(b)c)" gives a(b)c. Escaped brackets are taken in below and
    // do not change the depth.
    if (c == '(') ++depth;
    if (c == '\r') {
      if (PeekByte() == '\n') ++m_cursor;
      c = '\n';
    }
    if (c == '\\') {
      // Before a line end the backslash vanishes together with it; before a character without a
      // case here only the backslash does.
      c = GetByte();
      if (c < 0) break;
      switch (c) {
        case 'n':
          c = '\n';
          break;
        case 'r':
          c = '\r';
          break;
        case 't':
          c = '\t';
          break;
        case 'b':
          c = '\b';
          break;
        case 'f':
          c = '\f';
          break;
        case '\r':
          if (PeekByte() == '\n') ++m_cursor;
          continue;
        case '\n':
          continue;
        case '0':
        case '1':
        case '2':
        case '3':
        case '4':
        case '5':
        case '6':
        case '7':
          c -= '0';
          // Takes up to three octal digits: \101 goes through 1 and 8 to 65, an 'A'. \777 is 511,
          // of which the low byte 255 remains.
          for (int i = 0; i < 2 && PeekByte() >= '0' && PeekByte() <= '7'; ++i) c = c * 8 + (*m_cursor++ - '0');
          break;
      }
    }
    if (m_text.size() < kMaxText) m_text += static_cast<char>(c);
  }
  return FinishText(token, kTokenString);
}

uint32_t CContentScanner::ScanHexString(COperand& token) {
  m_text.clear();
  int high = -1;
  for (int c; (c = GetByte()) != '>' && c >= 0;) {
    if (kClasses[c] == kSpace) continue;
    int digit = GetHexDigit(c);
    // The rest up to '>' is skipped, so that the next token starts behind the faulty string.
    if (digit < 0) {
      while (c >= 0 && c != '>') c = GetByte();
      return token.kind = kTokenInvalid;
    }
    if (high < 0) {
      high = digit;
    } else {
      if (m_text.size() < kMaxText) m_text += static_cast<char>(high << 4 | digit);
      high = -1;
    }
  }
  // A missing last digit counts as 0: <414> gives the bytes 0x41 and 0x40.
  if (high >= 0) m_text += static_cast<char>(high << 4);
  return FinishText(token, kTokenString);
}

}  // namespace PDF
