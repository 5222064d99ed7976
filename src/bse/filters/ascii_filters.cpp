#include "bse/filters/ascii_filters.h"

#include <algorithm>
#include <array>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/filters/byte_cursor.h"
#include "bse/text/digits.h"

namespace BSE {

namespace {

// Four bytes are five digits of base 85, from '!' to 'u'.
constexpr int Base = 85, GroupDigits = 5, GroupBytes = 4;

// For each character the value of its hexadecimal digit, or what else it is.
enum : signed char { White = -1, End = -2, NoDigit = -3 };
constexpr std::array<signed char, 256> HexValues = [] {
  std::array<signed char, 256> values{};
  for (int c = 0; c < 256; ++c) values[c] = static_cast<signed char>(GetHexDigit(c) >= 0 ? GetHexDigit(c) : NoDigit);
  std::fill_n(values.begin(), ' ' + 1, White);
  values['>'] = End;
  return values;
}();

}  // namespace

void CASCII85DecodeFilter::Report(unsigned code) { ReportError(m_errorContext, new CError(code)); }

bool CASCII85DecodeFilter::Rewind() {
  m_group = 0;
  m_pending = m_digits = 0;
  return CBufferedDecodeFilter::Rewind();
}

void CASCII85DecodeFilter::FinishGroup() {
  if (m_digits == 1) Report(Code::ASCII85LoneDigit);
  if (m_digits > 1) {
    uint64_t value = m_group;
    for (int i = m_digits; i < GroupDigits; ++i) value = value * Base + Base - 1;
    m_group = static_cast<uint32_t>(value);
    m_pending = m_digits - 1;
  }
  m_digits = 0;
}

inline void CASCII85DecodeFilter::TakeCharacter(CByteCursor& in) {
  const int c = in.Next();
  if (c >= '!' && c <= 'u') {
    const uint64_t value = uint64_t(m_group) * Base + static_cast<unsigned>(c - '!');
    if (value > UINT32_MAX) Report(Code::ASCII85GroupTooLarge);
    m_group = static_cast<uint32_t>(value);
    if (++m_digits < GroupDigits) return;
    m_digits = 0;
    m_pending = GroupBytes;
  } else if (c == 'z') {
    if (m_digits) return Report(Code::ASCII85ZeroGroupInside);
    m_pending = GroupBytes;
  } else if (c == '~') {
    in.Next();
    FinishGroup();
    m_endOfData = true;
  } else if (c < 0) {
    Report(Code::ASCII85MissingEnd);
    m_endOfData = true;
  } else if (c > ' ') {
    Report(Code::ASCII85InvalidCharacter);
  }
}

[[gnu::flatten]] size_t CASCII85DecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_input) return 0;
  unsigned char* out = buffer;
  unsigned char* const end = buffer + count;
  CByteCursor in(*m_input);
  while (true) {
    while (m_pending && out < end) {
      *out++ = static_cast<unsigned char>(m_group >> 24);
      m_group <<= 8;
      --m_pending;
    }
    if (m_pending || m_endOfData || out == end) break;
    if (!m_digits) m_group = 0;

    TakeCharacter(in);
  }
  m_position += out - buffer;
  return static_cast<size_t>(out - buffer);
}

bool CASCII85DecodeFilter::SkipToEnd() {
  if (m_endOfData) return true;
  m_endOfData = true;
  if (!m_input) return false;
  CByteCursor in(*m_input);
  for (int c; (c = in.Next()) >= 0;) {
    if (c != '~') continue;
    in.Next();
    return true;
  }
  Report(Code::ASCII85MissingEnd);
  return false;
}

bool CASCII85EncodeFilter::PutGroup(int characters) {
  unsigned char digits[GroupDigits];
  for (int i = GroupDigits; i-- > 0; m_group /= Base) digits[i] = static_cast<unsigned char>('!' + m_group % Base);
  for (int i = 0; i < characters; ++i)
    if (!m_output->PutByte(digits[i])) return false;
  return true;
}

size_t CASCII85EncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_output) return 0;
  size_t i = 0;
  for (; i < count; ++i) {
    // A full group waits for the next byte, since the last one is never written as "z".
    if (m_bytes == GroupBytes) {
      if (!(m_group ? PutGroup(GroupDigits) : m_output->PutByte('z'))) break;
      m_bytes = 0;
      m_group = 0;
    }
    m_group = m_group << 8 | buffer[i];
    ++m_bytes;
  }
  m_position += static_cast<int64_t>(i);
  return i;
}

bool CASCII85EncodeFilter::OnFinish() {
  if (!m_output) return false;
  if (m_bytes) {
    m_group <<= 8 * (GroupBytes - m_bytes);
    PutGroup(m_bytes + 1);
  }
  m_output->PutByte('~');
  m_output->PutByte('>');
  return CBufferedEncodeFilter::OnFinish();
}

size_t CASCIIHexDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_input || m_endOfData) return 0;
  unsigned char* out = buffer;
  unsigned char* const end = buffer + count;
  CByteCursor in(*m_input);
  int high = -1;
  while (out < end) {
    int c = in.Next();
    const int value = HexValues[c < 0 ? '>' : c];
    if (value >= 0) {
      if (high < 0) {
        high = value;
      } else {
        *out++ = static_cast<unsigned char>(high << 4 | value);
        high = -1;
      }
    } else if (value != White) {
      if (value == NoDigit) ReportError(m_errorContext, new CError(Code::InvalidHexCharacter));
      if (c == '>' && high >= 0) *out++ = static_cast<unsigned char>(high << 4);
      m_endOfData = true;
      break;
    }
  }
  m_position += out - buffer;
  return static_cast<size_t>(out - buffer);
}

bool CASCIIHexDecodeFilter::SkipToEnd() {
  if (m_endOfData) return true;
  m_endOfData = true;
  if (!m_input) return false;
  CByteCursor in(*m_input);
  for (int c; (c = in.Next()) >= 0;)
    if (c == '>') return true;
  return false;
}

size_t CASCIIHexEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!count || !buffer || !m_output) return 0;
  constexpr int LineLength = 160;
  size_t i = 0;
  for (; i < count; ++i) {
    if (!m_output->PutByte(HexDigits[buffer[i] >> 4]) || !m_output->PutByte(HexDigits[buffer[i] & 15])) break;
    m_lineLength += 2;
    if (m_lineLength == LineLength) {
      if (!m_output->PutByte('\n')) break;
      m_lineLength = 0;
    }
  }
  m_position += static_cast<int64_t>(i);
  return i;
}

bool CASCIIHexEncodeFilter::OnFinish() {
  if (!m_output) return false;
  m_output->PutByte('>');
  return CBufferedEncodeFilter::OnFinish();
}

}  // namespace BSE
