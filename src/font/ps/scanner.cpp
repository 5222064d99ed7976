#include "font/ps/scanner.h"

#include <array>
#include <cmath>
#include <cstring>

#include "bse/stream/stream.h"
#include "font/ps/operators.h"
#include "pdf/object/characters.h"

namespace PS {

namespace {

constexpr size_t BufferSize = 8192;
constexpr int MaxString = 65535;

using BSE::GetHexDigit;
using BSE::IsDigit;
using PDF::IsRegular;
using PDF::IsWhiteSpace;

constexpr size_t SlotCount = 2048;

constexpr size_t GetFirstSlot(std::string_view name) {
  size_t hash = 0;
  for (unsigned char c : name) hash = hash * 31 + c;
  return hash % SlotCount;
}

// The codes of the operators, each in the first free slot from its own on; 0 in the free ones.
constexpr auto Slots = [] {
  std::array<short, SlotCount> slots{};
  for (size_t i = 0; i < std::size(OperatorNames); ++i) {
    size_t slot = GetFirstSlot(OperatorNames[i]);
    while (slots[slot]) slot = (slot + 1) % SlotCount;
    slots[slot] = short(FirstOperator + i);
  }
  return slots;
}();

int FindOperator(std::string_view name) {
  if (name.size() < 2) return ExecutableName;
  for (size_t slot = GetFirstSlot(name); Slots[slot]; slot = (slot + 1) % SlotCount)
    if (OperatorNames[Slots[slot] - FirstOperator] == name) return Slots[slot];
  return ExecutableName;
}

}  // namespace

CScanner::CScanner(BSE::IStream* stream) : string(m_short), m_stream(stream) {
  name[0] = 0;
  m_short[0] = 0;
}

CScanner::CScanner(FONT::CBytes bytes)
    : string(m_short), m_next(bytes.data()), m_end(bytes.data() + bytes.size()), m_start(bytes.data()) {
  name[0] = 0;
  m_short[0] = 0;
}

CScanner::~CScanner() = default;

bool CScanner::Refill() {
  if (m_stream && !m_exhausted) {
    if (!m_buffer) m_buffer = std::make_unique_for_overwrite<unsigned char[]>(BufferSize);
    const size_t size = m_stream->Read(m_buffer.get(), BufferSize);
    m_next = m_buffer.get();
    m_end = m_next + size;
    if (size) return true;
  }
  m_exhausted = true;
  return false;
}

bool CScanner::Seek(int64_t position) {
  if (position < 0 || (!m_stream && position > m_end - m_start)) return false;
  m_exhausted = false;
  if (!m_stream) {
    m_next = m_start + position;
    return true;
  }
  m_next = m_end = nullptr;
  return position == 0 ? m_stream->Rewind() : m_stream->Seek(position);
}

size_t CScanner::ReadRaw(unsigned char* target, size_t size) {
  size_t done = 0;
  while (done < size && (m_next != m_end || Refill())) {
    const size_t part = std::min<size_t>(size - done, m_end - m_next);
    memcpy(target + done, m_next, part);
    m_next += part;
    done += part;
  }
  return done;
}

size_t CScanner::GetRemaining() const {
  const size_t here = m_end - m_next;
  if (!m_stream) return here;
  const int64_t length = m_stream->GetLength();
  return length < 0 ? SIZE_MAX : here + size_t(std::max<int64_t>(length - m_stream->Tell(), 0));
}

bool CScanner::GetToken() {
  integer = 0;
  real = 0;
  stringLength = 0;
  for (;;) {
    kind = Invalid;
    const int c = Peek();
    if (c < 0) {
      kind = EndOfInput;
      return false;
    }
    if (IsWhiteSpace(c)) {
      ++m_next;
    } else if (c == '%') {
      SkipComment();
    } else {
      if (!IsRegular(c) && c != ')')
        ReadDelimited(*m_next++);
      else if (IsDigit(c) || c == '+' || c == '-' || c == '.')
        ReadNumber();
      else
        ReadExecutableName();
      return true;
    }
  }
}

bool CScanner::Accept(int c) {
  if (Peek() != c) return false;
  ++m_next;
  return true;
}

void CScanner::ReadDelimited(int delimiter) {
  switch (delimiter) {
    case '[':
    case ']':
      kind = delimiter == '[' ? OpenArray : CloseArray;
      break;
    case '{':
    case '}':
      kind = delimiter == '{' ? OpenProcedure : CloseProcedure;
      break;
    case '>':
      if (Accept('>')) kind = CloseDictionary;
      break;
    case '<':
      if (Accept('<'))
        kind = OpenDictionary;
      else if (Accept('~'))
        ReadBase85String();
      else
        ReadHexString();
      break;
    case '(':
      return ReadLiteralString();
    default:
      return ReadLiteralName();
  }
}

void CScanner::SkipComment() {
  for (int c = Get(); c >= 0 && c != '\n' && c != '\r'; c = Get()) {
  }
}

void CScanner::ReadExecutableName() {
  nameLength = 0;
  PutName(Get());  // also a ")" without its partner
  while (IsRegular(Peek())) PutName(*m_next++);
  name[nameLength] = 0;
  kind = FindOperator({name, size_t(nameLength)});
}

void CScanner::ReadLiteralName() {
  kind = LiteralName;
  nameLength = 0;
  for (int c = Peek(); IsRegular(c); c = Peek()) {
    ++m_next;
    if (c == '#') {
      const int high = GetHexDigit(Get()), low = GetHexDigit(Get());
      if (high < 0 || low < 0) kind = Invalid;
      c = std::max(high, 0) << 4 | std::max(low, 0);
    }
    PutName(c);
  }
  name[nameLength] = 0;
}

void CScanner::ReadNumber() {
  kind = Integer;
  nameLength = 0;
  bool negative = false;
  int c = Peek();
  if (c == '+' || c == '-') {
    negative = c == '-';
    PutName(c);
    ++m_next;
    c = Peek();
  }
  unsigned value = 0;
  for (; IsDigit(c); c = Peek()) {
    value = value * 10 + (c - '0');
    PutName(c);
    ++m_next;
  }
  if (IsRegular(c)) value = ReadRestOfNumber(value);
  name[nameLength] = 0;
  if (kind == ExecutableName) {
    real = 0;
    return;
  }
  integer = int(negative ? 0u - value : value);
  real = kind == Integer ? integer : negative ? -real : real;
}

// What follows the first digits: a fraction, an exponent, digits of another base, or what makes a name of it all.
// Returns the whole part.
unsigned CScanner::ReadRestOfNumber(unsigned value) {
  unsigned radix = 10;
  double scale = 1;
  int exponent = 0;
  bool inExponent = false, negativeExponent = false, exponentBegins = false;
  for (int c = Peek(); IsRegular(c); c = Peek()) {
    PutName(c);
    ++m_next;
    if (kind == ExecutableName) continue;
    const int digit = GetHexDigit(c);
    if (c == '.') {
      kind = Real;
      real = int(value);
      scale = 1;
    } else if (c == '#') {
      radix = value;
      value = 0;
    } else if ((c | 0x20) == 'e' && radix <= 10) {
      if (kind == Integer) real = int(value);
      kind = Real;
      exponent = 0;
      negativeExponent = false;
      inExponent = exponentBegins = true;
      continue;
    } else if (inExponent) {
      if (exponentBegins && (c == '-' || c == '+'))
        negativeExponent = c == '-';
      else if (IsDigit(c))
        exponent = std::min(exponent * 10 + digit, 9999);
      else
        kind = ExecutableName;
      exponentBegins = false;
    } else if (digit >= 0 && (digit < 10 || radix > 10)) {
      if (kind == Integer) {
        value = value * radix + digit;
      } else {
        scale /= radix;
        real += digit * scale;
      }
    } else {
      kind = ExecutableName;
    }
  }
  if (exponent) real *= std::pow(10.0, negativeExponent ? -exponent : exponent);
  return value;
}

bool CScanner::GrowString() {
  if (m_stringRoom >= MaxString) return false;
  const int room = std::min(4 * m_stringRoom, MaxString);
  auto bytes = std::make_unique_for_overwrite<unsigned char[]>(room + 1);
  memcpy(bytes.get(), m_string, stringLength);
  m_long = std::move(bytes);
  m_string = m_long.get();
  m_stringRoom = room;
  return true;
}

void CScanner::EndString() {
  m_string[stringLength] = 0;
  string = m_string;
}

void CScanner::ReadLiteralString() {
  kind = String;
  int depth = 1;
  for (int c = Get(); c >= 0; c = Get()) {
    if (c == '(') {
      ++depth;
    } else if (c == ')') {
      if (!--depth) break;
    } else if (c == '\r') {
      Accept('\n');
      c = '\n';
    } else if (c == '\\') {
      c = Get();
      if (c < 0) break;
      if (c >= '0' && c <= '7') {
        int value = c - '0';
        for (int i = 0; i < 2 && Peek() >= '0' && Peek() <= '7'; ++i) value = value * 8 + Get() - '0';
        c = value;
      } else if (c == '\n') {
        continue;
      } else if (c == '\r') {
        Accept('\n');
        continue;
      } else if (const size_t escape = std::string_view("nrtbf").find(char(c)); escape != std::string_view::npos) {
        c = "\n\r\t\b\f"[escape];
      }
    }
    PutString(c);
  }
  EndString();
}

void CScanner::ReadHexString() {
  kind = String;
  int high = -1, c;
  while ((c = Get()) >= 0 && c != '>') {
    const int digit = GetHexDigit(c);
    if (digit >= 0) {
      if (high < 0) {
        high = digit;
      } else {
        PutString(high << 4 | digit);
        high = -1;
      }
    } else if (c == 0 || !IsWhiteSpace(c)) {
      // Filled up with "#" or "0" it still counts.
      while ((c = Get()) >= 0 && c != '>')
        if (c != '#' && c != '0') kind = Invalid;
      break;
    }
  }
  if (high >= 0) PutString(high << 4);
  EndString();
}

void CScanner::ReadBase85String() {
  kind = String;
  uint64_t group = 0;
  int count = 0, c;
  auto put = [&](int bytes) {
    if (group > UINT32_MAX) kind = Invalid;
    for (int i = 0; i < bytes; ++i) PutString(int(group >> (24 - 8 * i) & 0xFF));
    group = count = 0;
  };
  while ((c = Get()) >= 0 && c != '~') {
    if (c <= 32) continue;
    if (c == 'z') {
      if (count)
        kind = Invalid;
      else
        put(4);
    } else if (c >= '!' && c <= 'u') {
      group = group * 85 + (c - '!');
      if (++count == 5) put(4);
    } else {
      kind = Invalid;
      return EndString();
    }
  }
  if (c == '~') Accept('>');
  if (count == 1) kind = Invalid;
  if (count > 1) {
    const int bytes = count - 1;
    for (; count < 5; ++count) group = group * 85 + 84;
    put(bytes);
  }
  EndString();
}

}  // namespace PS
