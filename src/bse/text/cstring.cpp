#include "bse/text/cstring.h"

#include "bse/text/digits.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <iterator>
#include <utility>

namespace BSE {

namespace {

constexpr struct {
  WChar unit, folded;
} CaseFolding[] = {
#include "bse/text/case_folding_table.inc"
};

// The pairs as a table of two stages: a unit's high bits choose a block, and that says what folding adds to the unit.
// Block 0 is all zeros, for the many ranges without letters.
constexpr int BlockSize = 64;

constexpr int CountBlocks() {
  int count = 1, last = -1;
  for (const auto& pair : CaseFolding) count += std::exchange(last, pair.unit / BlockSize) != pair.unit / BlockSize;
  return count;
}

struct SFoldingTable {
  constexpr SFoldingTable() {
    unsigned char used = 0;
    for (const auto& pair : CaseFolding) {
      unsigned char& block = blockOf[pair.unit / BlockSize];
      if (block == 0) block = ++used;
      steps[block][pair.unit % BlockSize] = WChar(pair.folded - pair.unit);
    }
  }
  unsigned char blockOf[0x10000 / BlockSize] = {};
  WChar steps[CountBlocks()][BlockSize] = {};
};
constexpr SFoldingTable Folding;

unsigned char LowerByte(unsigned char c) {
  if ((c >= 'A' && c <= 'Z') || (c >= 0xC0 && c <= 0xDE)) return c + 32;
  if (c == 0x8A || c == 0x8C || c == 0x8E) return c + 16;
  return c;
}

// Digits from right to left, then padding.
template <class T>
T* WriteDigits(uint64_t value, unsigned base, T* buffer, int size, bool pad) {
  T* position = buffer + size - 1;
  *position = 0;
  do {
    if (position == buffer) return position;
    *--position = HexDigits[value % base];
    value /= base;
  } while (value);
  while (pad && position > buffer) *--position = '0';
  return position;
}

}  // namespace

char* StrUpr(char* text) {
  for (char* p = text; *p; ++p)
    if (*p >= 'a' && *p <= 'z') *p -= 32;
  return text;
}

char* StrLwr(char* text) {
  for (char* p = text; *p; ++p) *p = LowerByte(*p);
  return text;
}

int StrICmp(const char* a, const char* b) {
  for (;; ++a, ++b) {
    unsigned char x = LowerByte(*a), y = LowerByte(*b);
    if (x != y || !x) return x - y;
  }
}

size_t StrLen(const WChar* text) {
  size_t length = 0;
  if (text)
    while (text[length]) ++length;
  return length;
}

int StrCmp(const WChar* a, const WChar* b) { return StrNCmp(a, b, SIZE_MAX); }

int StrNCmp(const WChar* a, const WChar* b, size_t n) {
  for (; n; --n, ++a, ++b)
    if (*a != *b || !*a) return *a - *b;
  return 0;
}

const WChar* StrStr(const WChar* text, const WChar* part) {
  size_t length = StrLen(part);
  if (!length) return text;
  for (; *text; ++text)
    if (StrNCmp(text, part, length) == 0) return text;
  return nullptr;
}

const WChar* StrChr(const WChar* text, WChar unit) {
  for (; *text; ++text)
    if (*text == unit) return text;
  return nullptr;
}

const WChar* StrRChr(const WChar* text, WChar unit) {
  const WChar* found = nullptr;
  for (; *text; ++text)
    if (*text == unit) found = text;
  return found;
}

const WChar* StrPBrk(const WChar* text, const WChar* set) {
  for (; *text; ++text)
    if (StrChr(set, *text)) return text;
  return nullptr;
}

WChar* StrCpy(WChar* dest, const WChar* source) {
  memmove(dest, source, (StrLen(source) + 1) * sizeof(WChar));
  return dest;
}

WChar* StrCat(WChar* dest, const WChar* source) {
  StrCpy(dest + StrLen(dest), source);
  return dest;
}

WChar* StrNCpy(WChar* dest, const WChar* source, size_t n) {
  size_t i = 0;
  for (; i < n && source[i]; ++i) dest[i] = source[i];
  for (; i < n; ++i) dest[i] = 0;
  return dest;
}

WChar* StrDup(const WChar* text) {
  size_t bytes = (StrLen(text) + 1) * sizeof(WChar);
  void* copy = malloc(bytes);
  return copy ? static_cast<WChar*>(memcpy(copy, text, bytes)) : nullptr;
}

WChar FoldCase(WChar unit) { return WChar(unit + Folding.steps[Folding.blockOf[unit / BlockSize]][unit % BlockSize]); }

WChar* StrLwr(WChar* text) {
  for (WChar* p = text; *p; ++p) *p = FoldCase(*p);
  return text;
}

int StrICmp(const WChar* a, const WChar* b) { return StrNICmp(a, b, SIZE_MAX); }

int StrNICmp(const WChar* a, const WChar* b, size_t n) {
  for (; n; --n, ++a, ++b) {
    WChar x = FoldCase(*a), y = FoldCase(*b);
    if (x != y || !x) return x - y;
  }
  return 0;
}

char* FormatHex(uint64_t value, char* buffer, int size, bool pad) { return WriteDigits(value, 16, buffer, size, pad); }

char* FormatDecimal(int64_t value, char* buffer, int size, bool pad) {
  uint64_t magnitude = value < 0 ? 0 - uint64_t(value) : value;
  char* position = WriteDigits(magnitude, 10, buffer, size, pad);
  if (value < 0 && !pad && position > buffer) *--position = '-';
  return position;
}

char* FormatUnsigned(uint64_t value, char* buffer, int size, bool pad) {
  return WriteDigits(value, 10, buffer, size, pad);
}
WChar* FormatUnsigned(uint64_t value, WChar* buffer, int size, bool pad) {
  return WriteDigits(value, 10, buffer, size, pad);
}

namespace {

constexpr double Powers[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9, 1e10, 1e11, 1e12, 1e13, 1e14, 1e15};

constexpr double SmallestReal = 1.175e-38, LargestReal = 3.403e38;
constexpr int UsualDigits = 12, MostDigits = 15;

double PowerOfTen(int exponent) {
  return exponent < int(std::size(Powers)) ? Powers[exponent] : std::pow(10.0, exponent);
}

// Puts characters into a buffer that always keeps room for its terminator.
class CCutWriter {
public:
  CCutWriter(char* buffer, int size) : m_next(buffer), m_last(buffer + size - 1) {}
  ~CCutWriter() { *m_next = 0; }
  void Put(char c) {
    if (m_next < m_last) *m_next++ = c;
  }

private:
  char *m_next, *m_last;
};

// A magnitude as n x 10^(exponent - last): n has last + 1 digits. n is 0 for what would be written as "0".
struct SDigits {
  int64_t n = 0;
  int last = 0, exponent = 0;
};

SDigits RoundToDigits(double x, int digits, int decimals) {
  SDigits r;
  if (!(x >= SmallestReal)) return r;
  if (x < Powers[UsualDigits] && x == double(int64_t(x))) {  // whole numbers, the most frequent, need no logarithm
    r.n = int64_t(x);
    while (x >= Powers[r.last + 1]) ++r.last;
    r.exponent = r.last;
    return r;
  }
  r.exponent = int(std::floor(std::log10(x)));
  int last = std::clamp(r.exponent, UsualDigits - 1, MostDigits - 1);
  if (r.exponent < UsualDigits) {
    if (digits > 0) last = std::min(last, r.exponent < digits ? digits - 1 : r.exponent);
    if (decimals >= 0) last = std::min(last, decimals + r.exponent);
  }
  if (last < 0) return r;
  int shift = last - r.exponent;
  r.n = int64_t(std::floor((shift >= 0 ? x * PowerOfTen(shift) : x / PowerOfTen(-shift)) + 0.5));
  for (int64_t rest = r.n; rest >= 10; rest /= 10) ++r.last;
  r.exponent += r.last - last;  // rounding may have carried into a new digit
  return r;
}

}  // namespace

char* FormatReal(char* buffer, int size, int digits, int decimals, double value) {
  if (!buffer || size <= 0) return nullptr;
  CCutWriter out(buffer, size);
  SDigits r = RoundToDigits(std::min(std::fabs(value), LargestReal), digits, decimals);
  if (r.n == 0) {
    out.Put('0');
    return buffer;
  }
  char text[24];
  int last = r.last;
  for (int i = last; i >= 0; --i, r.n /= 10) text[i] = char('0' + r.n % 10);
  while (last > r.exponent && last > 0 && text[last] == '0') --last;

  if (value < 0) out.Put('-');
  if (r.exponent < 0) {
    out.Put('0');
    out.Put('.');
    for (int i = r.exponent + 1; i < 0; ++i) out.Put('0');
  }
  for (int i = 0; i <= last; ++i) {
    if (r.exponent >= 0 && i == r.exponent + 1) out.Put('.');
    out.Put(text[i]);
  }
  for (int i = last; i < r.exponent; ++i) out.Put('0');
  return buffer;
}

double AToF(const WChar* text) {
  bool negative = *text == '-';
  if (negative) ++text;
  uint64_t whole = 0;
  for (; IsDigit(*text); ++text) whole = whole * 10 + (*text - '0');
  double value = double(int64_t(whole));
  if (*text == '.')
    for (double weight = 0.1; IsDigit(*++text); weight /= 10) value += (*text - '0') * weight;
  return negative ? -value : value;
}

int64_t AToI64(const WChar* text) {
  uint64_t value = 0;
  if (text[0] == '0' && text[1] == 'x') {
    for (text += 2; GetHexDigit(*text) >= 0; ++text) value = value * 16 + GetHexDigit(*text);
    return int64_t(value);
  }
  bool negative = *text == '-';
  if (negative) ++text;
  for (; IsDigit(*text); ++text) value = value * 10 + (*text - '0');
  return int64_t(negative ? 0 - value : value);
}

}  // namespace BSE
